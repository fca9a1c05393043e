import { defineRecords } from '#core/data/records.ts'

export const sequences = defineRecords({
  table: 'ledgra_number_sequences',
  key: 'fiscora-sequences',
  scope: 'company_id',
  order: [['sequence_type', 'asc']],
  alsoChanges: ['ledgra_audit_log'],
})
