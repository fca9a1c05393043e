/*
 * Reads the hours recorded on tasks and the running timer, and writes both. The list hooks page
 * through the entries of a task or of a week, while the timer is one row per user, read together
 * with its task's title. Starting, stopping and cancelling go through database functions; manual
 * entries and deletions go to the table itself. Reads name the tables they come from and writes
 * the tables they change, so a new query or write here has to name its tables too.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { refreshTaskFigures } from '../records/taskRows.ts'

export type WorkstepTimeEntry = Row<'workstep_time_entries'>

/**
 * Shared by all the writes here, so both tables are named even where a call touches one of them,
 * as deleteEntry does.
 */
const changes = ['workstep_time_entries', 'workstep_timers'] as const

/** What everybody recorded on a task, newest first. */
export const useTaskEntries = (taskId: string) =>
  useQuery(
    tableQuery<WorkstepTimeEntry[]>({
      key: ['workstep-entries', 'task', taskId],
      tables: ['workstep_time_entries'],
      // Two rows can have the same created_at. The id settles their order, without which a row
      // could be repeated or skipped between one range and the next.
      read: (signal) =>
        readAll((from, to) =>
          supabase
            .from('workstep_time_entries')
            .select()
            .eq('task_id', taskId)
            .order('created_at', { ascending: false })
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        ),
    }),
  )

/** A week of one person, or of everyone in the workspace. */
export const useWeekEntries = (workspaceId: string, start: Day, userId?: string) =>
  useQuery(
    tableQuery<WorkstepTimeEntry[]>({
      key: ['workstep-entries', 'week', workspaceId, start, userId ?? null],
      tables: ['workstep_time_entries'],
      // Many entries share a day, so id is the second key that keeps the pages from overlapping.
      read: (signal) =>
        readAll((from, to) => {
          // Both bounds are inclusive, hence 6 and not 7: a start of 2027-01-04 reaches to
          // 2027-01-10, seven days.
          const week = supabase
            .from('workstep_time_entries')
            .select()
            .eq('workspace_id', workspaceId)
            .gte('day', start)
            .lte('day', addDays(start, 6))
          // Without a userId the filter is left off, and the key holds null in its place, so the
          // week of the whole workspace is cached apart from one person's.
          return (userId ? week.eq('user_id', userId) : week)
            .order('day')
            .order('id')
            .range(from, to)
            .abortSignal(signal)
        }),
    }),
  )

const timerOf = (userId: string) =>
  tableQuery({
    key: ['workstep-timer', userId],
    tables: ['workstep_timers'],
    // It may have been stopped in another window.
    staleTime: 0,
    // No row is the usual case when nothing runs: maybeSingle then gives null, not an error. More
    // than one row for a user would be an error.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('workstep_timers')
          .select('task_id, started_at, workstep_tasks (title, project_id)')
          .eq('user_id', userId)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

/** The timer that runs for the reader, in whichever window it was started. */
export const useTimer = (userId: string) => useQuery(timerOf(userId)).data

export const startTimer = (taskId: string) =>
  write({
    run: () => callDatabase('workstep_start_timer', { p_task_id: taskId }),
    changes,
  })

/** Records what the timer ran for. One that was forgotten needs its minutes said: then this gives "too_long". */
export async function stopTimer(minutes?: number): Promise<'too_long' | undefined> {
  try {
    // The await has to stay inside the try, or a rejection would pass the catch below.
    await write({
      // Undefined and 0 both spread to nothing, so p_minutes is sent just for a real number:
      // stopTimer(90) sends 90, stopTimer() leaves it out.
      run: () =>
        callDatabase('workstep_stop_timer', {
          p_day: localToday(),
          ...(minutes && { p_minutes: minutes }),
        }),
      changes,
      success: (tracked) => (tracked ? `Tracked ${tracked} min` : 'No timer was running'),
      failure: false,
    })
    // Not waited for: the caller goes on as soon as the timer has stopped.
    void refreshTaskFigures()
  } catch (error) {
    // The case is known by the wording of the database's message alone, so a change of that text
    // has to be made here too. Other errors go on to the caller.
    if (error instanceof BackendError && /more than a day/.test(error.message)) return 'too_long'
    throw error
  }
}

export const cancelTimer = () =>
  write({ run: () => callDatabase('workstep_cancel_timer', {}), changes })

/**
 * The fields carry the names of the columns, as the object is inserted as it is.
 */
interface ManualEntry {
  task_id: string
  duration_minutes: number
  day: Day
  description: string | null
}

export const addManualEntry = (entry: ManualEntry) =>
  write({
    // The cast is there because the entry lacks columns that the row type asks for. It also turns
    // off the check of the others.
    run: async () => {
      // The database knows whose workspace and project it is.
      dataOf(await supabase.from('workstep_time_entries').insert(entry as never))
      void refreshTaskFigures()
    },
    changes,
    success: `Added ${entry.duration_minutes} min`,
    failure: 'Failed to add time entry',
  })

export const deleteEntry = (id: string) =>
  write({
    run: () => removeRow('workstep_time_entries', id),
    changes,
    failure: 'Failed to delete time entry',
  })
