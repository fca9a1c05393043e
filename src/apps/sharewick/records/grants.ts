import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type OptionGrant = Row<'sharewick_option_grants'>

export const grantRecords = defineRecords({
  table: 'sharewick_option_grants',
  key: 'sharewick-option-grants',
  scope: 'company_id',
  order: [
    ['grant_date', 'desc'],
    ['created_at', 'desc'],
  ],
  messages: {
    added: 'Grant added',
    updated: 'Grant updated',
    removed: 'Grant removed',
    archived: 'Grant archived',
    restored: 'Grant restored',
  },
})

const writes = {
  addGrant: grantRecords.add,
  updateGrant: grantRecords.update,
  deleteGrant: grantRecords.remove,
  archiveGrant: grantRecords.archive,
  restoreGrant: grantRecords.restore,
}

export function useGrants(companyId: string | null | undefined) {
  const { rows: grants, ...list } = grantRecords.useList(companyId)
  return { grants, ...list, ...writes }
}
