import type { Editor } from '@tiptap/core'
import { useMemo } from 'react'
import { useTargetProject } from '#apps/workstep/public.ts'
import { toast } from '#core/ui/toast.tsx'
import { addAiTasksToWorkstep } from '../changes/addAiTasksToWorkstep.ts'
import { createPageFromAi } from '../changes/createPageFromAi.ts'
import { replaceText } from '../changes/replaceText.ts'
import type { ToolHandlers } from './ToolCallCard.tsx'

interface ToolPlace {
  workspaceId: string
  /** The page that is open, and its editor where it can be changed. */
  pageId: string | undefined
  editor: Editor | undefined
  canEdit: boolean
}

/** What the assistant's proposals can do where its reader is. */
export function useToolHandlers({ workspaceId, pageId, editor, canEdit }: ToolPlace): ToolHandlers {
  const project = useTargetProject(canEdit ? workspaceId : undefined)
  return useMemo<ToolHandlers>(
    () => ({
      onCreatePage: canEdit
        ? ({ title, markdown, isBelowOpenPage }) =>
            createPageFromAi(workspaceId, {
              title,
              markdown,
              parentId: isBelowOpenPage ? pageId : null,
            })
        : undefined,
      taskProject: project?.name,
      // Not before it is known where they would go.
      onAddTasks:
        canEdit && project !== undefined
          ? (items) => addAiTasksToWorkstep(workspaceId, project, items)
          : undefined,
      onChangeText:
        editor &&
        ((original, proposed) => {
          const isDone = replaceText(editor, original, proposed)
          if (!isDone) toast.error('This passage isn’t on the page as it was')
          return isDone
        }),
    }),
    [canEdit, editor, pageId, project, workspaceId],
  )
}
