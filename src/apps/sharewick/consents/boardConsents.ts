import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { isObject, readFilled, readList } from '#lib/read.ts'

export type BoardConsent = Row<'sharewick_board_consents'>

export type Signer = {
  name: string
  signed_at: string | null
}

export const consentRecords = defineRecords({
  table: 'sharewick_board_consents',
  key: 'sharewick-board-consents',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Board consent added', removed: 'Board consent deleted' },
  alsoChanges: ['sharewick_audit_log'],
})

export function useBoardConsents(companyId: string | null | undefined) {
  const { rows: consents, ...list } = consentRecords.useList(companyId)
  return {
    consents,
    ...list,
    addConsent: consentRecords.add,
    updateConsent: consentRecords.update,
    deleteConsent: consentRecords.remove,
  }
}

export const readSigners = ({ signers }: Pick<BoardConsent, 'signers'>): Signer[] =>
  readList(signers)
    .filter(isObject)
    .map(({ name, signed_at }) => ({
      name: readFilled(name) ?? '',
      signed_at: readFilled(signed_at) ?? null,
    }))
