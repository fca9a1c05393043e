import { defineRecords } from '#core/data/records.ts'

export const leaveTypes = defineRecords({
  table: 'ledgra_leave_types',
  key: 'fiscora-leave-types',
  scope: 'company_id',
  order: [['name', 'asc']],
  messages: { added: 'Saved', updated: 'Saved', removed: 'Deleted' },
})

export const leaveRecords = defineRecords({
  table: 'ledgra_leave_records',
  key: 'fiscora-leave-records',
  scope: 'company_id',
  order: [['start_date', 'desc']],
  messages: { added: 'Leave recorded', updated: 'Leave recorded', removed: 'Deleted' },
  alsoChanges: ['ledgra_audit_log'],
})

/** Where someone's days in a year differ from those of the type. */
export const leaveBalances = defineRecords({
  table: 'ledgra_leave_balances',
  key: 'fiscora-leave-balances',
  scope: 'company_id',
  order: [],
  messages: { added: 'Saved', updated: 'Saved', removed: 'Saved' },
})
