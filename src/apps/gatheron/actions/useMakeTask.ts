import { useNavigate } from 'react-router'
import { addItems, beginProject, useTargetProject } from '#apps/workstep/public.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { toast } from '#core/ui/toast.tsx'
import { useOpenApps } from '#core/workspaces/useOpenApps.ts'
import { useGatheron } from '../parts/useGatheron.ts'
import { type ActionItem, updateActionItem } from '../records/actionItems.ts'

/** Makes a task in Workstep of what somebody promised. Nothing where the reader may not, or doesn't use it. */
export function useMakeTask() {
  const { workspaceId, canEdit } = useGatheron()
  const project = useTargetProject(canEdit ? workspaceId : undefined)
  const isOpen = useOpenApps().some(({ id }) => id === 'workstep')
  const navigate = useNavigate()
  if (!workspaceId || !canEdit || !isOpen || project === undefined) return undefined
  return async (item: ActionItem) => {
    try {
      const id = project?.id ?? (await beginProject(workspaceId, 'From meetings'))
      await addItems(id, [
        {
          title: item.text,
          owner: item.assignee_name ?? undefined,
          due_date: item.due_date ?? undefined,
          description: publicLink(`/gatheron/library/${item.recording_id}`),
        },
      ])
      // Somebody works with it now: it stays when the recording is written down anew.
      void updateActionItem(item.id, { text: item.text })
      toast.success('The task stands in Workstep', {
        action: { label: 'Open', onClick: () => void navigate(`/workstep/project/${id}`) },
      })
    } catch (error) {
      toast.error('No task was made', { description: (error as Error).message })
    }
  }
}
