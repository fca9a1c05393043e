import type { Row } from '#core/data/client.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { plural } from '#lib/text.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { changeDocuments } from '../../trade/documents.ts'

export type RecurringSchedule = Row<'ledgra_recurring_schedules'>

export const recurringInvoices = defineRecords({
  table: 'ledgra_recurring_schedules',
  key: 'fiscora-recurring',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  where: { source_type: 'invoice' },
  messages: {
    added: 'Recurring schedule created',
    updated: 'Schedule saved',
    removed: 'Schedule deleted',
  },
})

/** Makes every invoice that is due, without waiting for the backend's own round. */
export async function runRecurringNow(): Promise<void> {
  const { ran = 0 } = await changeDocuments(() => callFunction('ledgra-recurring-runner', {}))
  await refreshTables(['ledgra_recurring_schedules'])
  financeToast.success(`Runner executed (${plural(ran, 'schedule')} processed)`)
}
