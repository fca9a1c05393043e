import type { Editor } from '@tiptap/core'
import { useMemo } from 'react'
import { toast } from '#core/ui/toast.tsx'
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
      onChangeText:
        editor &&
        ((original, proposed) => {
          const isDone = replaceText(editor, original, proposed)
          if (!isDone) toast.error('This passage isn’t on the page as it was')
          return isDone
        }),
    }),
    [canEdit, editor, pageId, workspaceId],
  )
}
