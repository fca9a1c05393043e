/*
 * Reads which tasks of a project wait for which others, and adds or removes such links. The query,
 * the live subscription and both writes name the same table, so a new way to change links has to
 * name it too.
 */
import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export interface TaskDependency {
  id: string
  /** The task that waits. */
  task_id: string
  depends_on_task_id: string
  /** Whether the blocker is open; of a task in another project nobody else here knows it. */
  is_open: boolean
  waiting_title: string
  blocker_title: string
}

export const dependenciesOf = (projectId: string) =>
  tableQuery<readonly TaskDependency[]>({
    key: ['workstep-dependencies', projectId],
    tables: ['workstep_task_dependencies'],
    isKept: true,
    // readAll hands in the bounds of each range, so a project with more links than one answer
    // holds still comes whole.
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .rpc('workstep_dependencies', { p_project_id: projectId })
          .range(from, to)
          .abortSignal(signal),
      ),
  })

export const useLiveDependencies = (projectId: string) =>
  useLiveRows(['workstep_task_dependencies'], 'project_id', projectId)

/**
 * The waiting task comes first, its blocker second. Both are plain strings, so swapped arguments
 * would compile and ask for the reverse link.
 */
export const addDependency = (taskId: string, blockerId: string) =>
  write({
    run: () =>
      callDatabase('workstep_add_dependency', {
        p_task_id: taskId,
        p_depends_on_task_id: blockerId,
      }),
    changes: ['workstep_task_dependencies'],
    success: 'Dependency added',
  })

export const removeDependency = (id: string) =>
  write({
    run: () => removeRow('workstep_task_dependencies', id),
    changes: ['workstep_task_dependencies'],
    success: 'Dependency removed',
    failure: 'Failed to remove dependency',
  })
