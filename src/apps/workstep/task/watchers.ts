/*
 * Lists who watches a task and turns the user's own watching on or off. Both sides name the same
 * table: the hook reads it by task, and the switch reports it as changed.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

const watcherRecords = defineRecords({
  table: 'workstep_task_watchers',
  key: 'workstep-watchers',
  scope: 'task_id',
  order: [],
})

/** Who hears of what happens to a task. */
export function useTaskWatchers(taskId: string, userId: string) {
  const { rows: watchers } = watcherRecords.useList(taskId)
  return {
    watchers,
    watcherCount: watchers.length,
    isWatching: watchers.some(({ user_id }) => user_id === userId),
  }
}

/**
 * isWatching is the state before the click, so true deletes the row and false adds one.
 */
export const toggleWatch = (taskId: string, userId: string, isWatching: boolean) =>
  write({
    run: async () => {
      // Supabase returns an error within its answer and does not throw, so the answer goes through
      // dataOf.
      const rows = supabase.from('workstep_task_watchers')
      dataOf(
        isWatching
          ? await rows.delete().match({ task_id: taskId, user_id: userId })
          : // The database knows whose workspace it is.
            await rows.insert({ task_id: taskId } as never),
      )
    },
    changes: ['workstep_task_watchers'],
    success: isWatching ? 'Stopped watching task' : 'Now watching task',
    failure: isWatching ? 'Failed to unwatch' : 'Failed to watch',
  })
