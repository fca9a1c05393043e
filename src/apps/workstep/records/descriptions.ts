import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { descriptionKey } from './taskRows.ts'

/** A task's description, which comes only when the task is opened. */
export const descriptionOf = (taskId: string) =>
  tableQuery<string | null>({
    key: descriptionKey(taskId),
    tables: [],
    isKept: true,
    staleTime: 60_000,
    read: async (signal) => {
      const row = dataOf(
        await supabase
          .from('workstep_tasks')
          .select('description')
          .eq('id', taskId)
          .abortSignal(signal)
          .maybeSingle(),
      )
      return row?.description ?? null
    },
  })

/** The description of a task that lies open. */
export const knownDescription = (taskId: string) =>
  queryClient.getQueryData<string | null>(descriptionKey(taskId))

/** A task's description, read again when somebody has changed the task. */
export function useDescription({ id, updated_at }: WorkstepTask) {
  const query = useQuery(descriptionOf(id))
  const { refetch } = query
  // biome-ignore lint/correctness/useExhaustiveDependencies: the time of the last change is what it waits for
  useEffect(() => {
    void refetch()
  }, [updated_at, refetch])
  return query
}
