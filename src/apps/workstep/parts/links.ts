import { useEffect } from 'react'
import { useSearchParams } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import type { OpenTask } from './WorkstepAppProvider.tsx'

/**
 * A link to a task opens it once, in its own workspace: the reader may have been in another one last, where they have
 * other rights, labels and files. After that the address belongs to the view.
 */
export function useLinkedTask(workspaceId: string, openTask: (task: OpenTask) => void) {
  const { switchWorkspace } = useWorkspace()
  const [search, setSearch] = useSearchParams()
  const linked = search.get('task')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the router makes its setter anew with every address
  useEffect(() => {
    if (!linked) return
    let isOver = false
    const find = async () => {
      const task = dataOf(
        await supabase
          .from('workstep_tasks')
          .select('project_id, workspace_id')
          .eq('id', linked)
          .is('deleted_at', null)
          .maybeSingle(),
      )
      if (isOver) return
      // The app begins anew there, and finds the link again.
      if (task && task.workspace_id !== workspaceId) return switchWorkspace(task.workspace_id)
      if (task) openTask({ id: linked, projectId: task.project_id })
      else toast.error('This task is no longer there, or it isn’t shared with you.')
      forget()
    }
    const forget = () =>
      setSearch(
        (params) => {
          params.delete('task')
          return params
        },
        { replace: true },
      )
    find().catch(() => {
      if (isOver) return
      toast.error('The task could not be opened.')
      forget()
    })
    return () => {
      isOver = true
    }
  }, [linked, workspaceId, openTask, switchWorkspace])
}

/** Goes over to the workspace of a project that an address names and this one doesn't have. */
export function useLinkedProject(
  workspaceId: string,
  projectId: string | undefined,
  all: readonly { id: string }[],
) {
  const { switchWorkspace } = useWorkspace()
  const wanted = all.some(({ id }) => id === projectId) ? undefined : projectId
  useEffect(() => {
    if (!wanted) return
    let isOver = false
    const projects = supabase.from('workstep_projects').select('workspace_id').eq('id', wanted)
    projects.maybeSingle().then(({ data }) => {
      if (!isOver && data && data.workspace_id !== workspaceId) switchWorkspace(data.workspace_id)
    })
    return () => {
      isOver = true
    }
  }, [wanted, workspaceId, switchWorkspace])
}
