import type { NewRow, Row } from '#core/data/client.ts'
import { BackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { invalidateFinanceSummaries } from '../kit/invalidateFinanceSummaries.ts'

export type RecurringJournal = Row<'ledgra_recurring_journals'>

/** What a run changes beside its schedule. */
const booked = [
  'ledgra_journal_entries',
  'ledgra_journal_lines',
  'ledgra_number_sequences',
  'ledgra_audit_log',
] as const

const schedules = defineRecords({
  table: 'ledgra_recurring_journals',
  key: 'fiscora-recurring-journals',
  scope: 'company_id',
  order: [['next_run_date', 'asc']],
  messages: { added: 'Saved', updated: 'Saved', removed: 'Deleted' },
  alsoChanges: ['ledgra_audit_log'],
})

/** Books the entry that comes next. The one that the caller saw as the last tells a second press apart. */
const run = async ({ id, generated_count }: RecurringJournal): Promise<void> => {
  await write({
    run: async () => {
      const [row] = await callDatabase('ledgra_run_recurring_journal', {
        p_id: id,
        p_generated_count: generated_count,
      })
      if (!row) throw new BackendError('refused', 'Schedule not found')
    },
    changes: ['ledgra_recurring_journals', ...booked],
    success: 'Journal generated',
  })
  invalidateFinanceSummaries(queryClient)
}

/** The company's schedules, the next one to book first. */
export function useRecurringJournals() {
  const { companyId } = useCompanyContext()
  const { rows, isLoading, query } = schedules.useList(companyId)
  return {
    schedules: rows,
    isLoading,
    query,
    upsert: async ({
      id,
      ...schedule
    }: Omit<NewRow<'ledgra_recurring_journals'>, 'company_id'>): Promise<void> => {
      if (!companyId) throw new Error('No company')
      await (id
        ? schedules.update({ id, ...schedule })
        : schedules.add({ company_id: companyId, ...schedule }))
    },
    setActive: (id: string, is_active: boolean) => schedules.update({ id, is_active }),
    remove: schedules.remove,
    runNow: async (id: string): Promise<void> => {
      const schedule = rows.find((row) => row.id === id)
      if (!schedule) throw new Error('Schedule not found')
      await run(schedule)
    },
  }
}
