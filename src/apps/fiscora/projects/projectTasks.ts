import { useQuery } from '@tanstack/react-query'
import { type NewRow, type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type ProjectTask = Row<'ledgra_project_tasks'>

const none: ProjectTask[] = []
const changes = ['ledgra_project_tasks'] as const

const tasksOf = (projectId: string | null) =>
  tableQuery<ProjectTask[]>({
    key: ['fiscora-project-tasks', projectId],
    tables: ['ledgra_project_tasks'],
    enabled: projectId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_project_tasks')
          .select()
          .eq('project_id', projectId!)
          .order('position')
          .order('created_at')
          .abortSignal(signal),
      ) ?? [],
  })

const createTask = (task: NewRow<'ledgra_project_tasks'>) =>
  write({
    run: async () =>
      dataOf(await supabase.from('ledgra_project_tasks').insert(task).select().single())!,
    changes,
    success: 'Task created',
  })

const updateTask = ({ id, ...patch }: { id: string } & RowChange<'ledgra_project_tasks'>) =>
  write({
    run: async () => {
      const rows = dataOf(
        await supabase.from('ledgra_project_tasks').update(patch).eq('id', id).select('id'),
      )
      if (!rows?.length) throw new BackendError('refused', "You can't change this task.")
    },
    changes,
  })

const deleteTask = (id: string) =>
  write({
    run: async () => {
      const rows = dataOf(
        await supabase.from('ledgra_project_tasks').delete().eq('id', id).select('id'),
      )
      if (!rows?.length) throw new BackendError('refused', "You can't delete this task.")
    },
    // Hours that were logged for it stay, without a task.
    changes: [...changes, 'ledgra_time_entries'],
    success: 'Task deleted',
  })

const orderTasks = (projectId: string, tasks: readonly ProjectTask[]) =>
  write({
    run: () =>
      callDatabase('ledgra_order_tasks', {
        p_project_id: projectId,
        p_ids: tasks.map(({ id }) => id),
      }),
    changes,
    expect: { key: tasksOf(projectId).queryKey, update: () => tasks },
  })

export function useProjectTasks(projectId: string | null) {
  const query = useQuery(tasksOf(projectId))
  return {
    query,
    tasks: query.data ?? none,
    isLoading: query.isLoading,
    createTask,
    updateTask,
    deleteTask,
    orderTasks: (tasks: readonly ProjectTask[]) => orderTasks(projectId!, tasks),
  }
}
