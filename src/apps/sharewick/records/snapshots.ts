import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type CapTableSnapshot = Row<'sharewick_snapshots'>

const snapshotRecords = defineRecords({
  table: 'sharewick_snapshots',
  key: 'sharewick-snapshots',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Snapshot saved', removed: 'Snapshot deleted' },
})

export function useCapTableSnapshots(companyId: string | null | undefined) {
  const { rows: snapshots, ...list } = snapshotRecords.useList(companyId)
  return {
    snapshots,
    ...list,
    createSnapshot: snapshotRecords.add,
    deleteSnapshot: snapshotRecords.remove,
  }
}
