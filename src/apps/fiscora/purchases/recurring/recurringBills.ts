import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type RecurringBill = Row<'ledgra_recurring_schedules'>

/** The backend makes each bill as a draft on its day, also while nobody looks. */
export const recurringBills = defineRecords({
  table: 'ledgra_recurring_schedules',
  key: 'fiscora-recurring-bills',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  where: { source_type: 'bill' },
  messages: { added: 'Recurring bill created', removed: 'Recurring bill deleted' },
})

export interface NewRecurringBill {
  name: string
  contact_id: string | null
  amount: string
  frequency: string
  start_date: string
}

export const createRecurringBill = (
  company_id: string,
  currency: string,
  { name, contact_id, amount, frequency, start_date }: NewRecurringBill,
) => {
  const line = {
    description: name,
    quantity: 1,
    unit_price: Number(amount),
    amount: Number(amount),
  }
  return recurringBills.add({
    company_id,
    name,
    contact_id,
    source_type: 'bill',
    frequency,
    next_date: start_date,
    template_data: { currency, lines: [line] },
  })
}
