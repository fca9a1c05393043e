import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type ShareClass = Row<'sharewick_share_classes'>

export const shareClassRecords = defineRecords({
  table: 'sharewick_share_classes',
  key: 'sharewick-share-classes',
  scope: 'company_id',
  // Most companies have many of one rank: these stand as they came.
  order: [
    ['seniority', 'asc'],
    ['created_at', 'asc'],
    ['name', 'asc'],
  ],
  messages: {
    added: 'Share class added',
    updated: 'Share class updated',
    removed: 'Share class removed',
    archived: 'Share class archived',
    restored: 'Share class restored',
  },
  alsoChanges: ['sharewick_audit_log'],
})

const writes = {
  addShareClass: shareClassRecords.add,
  updateShareClass: shareClassRecords.update,
  deleteShareClass: shareClassRecords.remove,
  archiveShareClass: shareClassRecords.archive,
  restoreShareClass: shareClassRecords.restore,
}

export function useShareClasses(companyId: string | null | undefined) {
  const { rows: shareClasses, ...list } = shareClassRecords.useList(companyId)
  return { shareClasses, ...list, ...writes }
}
