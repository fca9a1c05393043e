import { useRef } from 'react'
import { queryClient } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import type { Day } from '#lib/day.ts'
import type { WeekRow } from '#lib/projects/week.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { financeToast } from '../kit/financeToast.ts'
import {
  createEntry,
  deleteEntry,
  type StoredEntry,
  timeEntriesOf,
  updateEntry,
} from './timeEntries.ts'
import { useUsualRate } from './usualRates.ts'

/**
 * Writes the hours of one cell. The week shows them at once, and the writes go one after another, so that
 * typing on in the same cell never logs its hours twice.
 */
export function useWeekWrites(filter: { from: Day; to: Day; userId: string }) {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const usual = useUsualRate()
  const last = useRef<Promise<unknown>>(Promise.resolve())
  const { queryKey } = timeEntriesOf(companyId, filter)

  const show = async (update: (entries: StoredEntry[]) => StoredEntry[]) => {
    await queryClient.cancelQueries({ queryKey })
    queryClient.setQueryData<StoredEntry[]>(queryKey, (entries) => entries && update(entries))
  }
  const queue = (run: () => Promise<unknown>) => {
    // A failure tells of itself, and the next write still has its turn.
    last.current = last.current.then(run).catch(() => {})
  }

  return async (row: WeekRow<StoredEntry>, day: Day, hours: number) => {
    const [entry] = row.cells.flat().filter(({ date }) => date === day)
    if (!entry) {
      if (hours === 0) return
      const { project_id, task_id } = row
      const added = { id: crypto.randomUUID(), project_id, task_id, date: day, hours }
      const values = { ...added, ...usual(project_id) }
      await show((entries) => [
        ...entries,
        {
          description: null,
          approval_status: 'unsubmitted',
          approval_id: null,
          invoice_id: null,
          invoice_line_id: null,
          timer_started_at: null,
          company_id: companyId!,
          user_id: user!.id,
          created_by: user!.id,
          created_at: '',
          updated_at: '',
          ...values,
        },
      ])
      return queue(() => createEntry(companyId, user?.id, values, true))
    }
    const { id } = entry
    if (hours > 0) {
      await show((entries) => entries.map((each) => (each.id === id ? { ...each, hours } : each)))
      return queue(() => updateEntry({ id, hours }, true))
    }
    await show((entries) => entries.filter((each) => each.id !== id))
    queue(async () => {
      await deleteEntry(id, true)
      const { project_id, task_id, date, rate, is_billable, description } = entry
      const again = {
        project_id,
        task_id,
        date,
        hours: entry.hours,
        rate,
        is_billable,
        description,
      }
      financeToast.undo('Hours removed', () => createEntry(companyId, user?.id, again, true))
    })
  }
}
