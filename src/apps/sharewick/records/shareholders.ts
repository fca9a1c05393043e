import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type Shareholder = Row<'sharewick_shareholders'>

export const shareholderRecords = defineRecords({
  table: 'sharewick_shareholders',
  key: 'sharewick-shareholders',
  scope: 'company_id',
  order: [['shares', 'desc']],
  messages: {
    added: 'Shareholder added',
    updated: 'Shareholder updated',
    removed: 'Shareholder removed',
    archived: 'Shareholder archived',
    restored: 'Shareholder restored',
  },
  alsoChanges: ['sharewick_audit_log'],
})

const writes = {
  addShareholder: shareholderRecords.add,
  updateShareholder: shareholderRecords.update,
  deleteShareholder: shareholderRecords.remove,
  archiveShareholder: shareholderRecords.archive,
  restoreShareholder: shareholderRecords.restore,
}

export function useShareholders(companyId: string | null | undefined) {
  const { rows: shareholders, ...list } = shareholderRecords.useList(companyId)
  return { shareholders, ...list, ...writes }
}
