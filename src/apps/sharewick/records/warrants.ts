import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type Warrant = Row<'sharewick_warrants'>

export const warrantRecords = defineRecords({
  table: 'sharewick_warrants',
  key: 'sharewick-warrants',
  scope: 'company_id',
  order: [['issue_date', 'desc']],
  messages: {
    added: 'Warrant added',
    removed: 'Warrant deleted',
    archived: 'Warrant archived',
    restored: 'Warrant restored',
  },
  alsoChanges: ['sharewick_audit_log'],
})

const writes = {
  addWarrant: warrantRecords.add,
  updateWarrant: warrantRecords.update,
  deleteWarrant: warrantRecords.remove,
  archiveWarrant: warrantRecords.archive,
  restoreWarrant: warrantRecords.restore,
}

export function useWarrants(companyId: string | null | undefined) {
  const { rows: allWarrants, ...list } = warrantRecords.useList(companyId)
  const warrants = useMemo(
    () => allWarrants.filter((warrant) => !warrant.archived_at),
    [allWarrants],
  )
  return { warrants, allWarrants, ...list, ...writes }
}
