import type { Row } from '#core/data/client.ts'
import { callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { toast } from '#core/ui/toast.tsx'
import { type ConsentSigner, readConsentSigners } from '#lib/equity/board.ts'

export type BoardConsent = Row<'sharewick_board_consents'>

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

export const readSigners = ({ signers }: Pick<BoardConsent, 'signers'>): ConsentSigner[] =>
  readConsentSigners(signers)

/** Puts a consent before the directors who have yet to sign it. */
export const circulateConsent = ({ id }: Pick<BoardConsent, 'id'>) =>
  write({
    run: async () => {
      const answer = await callFunction('sharewick-circulate-consent', {
        consentId: id,
      })
      if (!answer.notified) {
        toast.warning('Ready to be signed, but no e-mail was sent', {
          description: 'Copy each director’s link from the consent and hand it over.',
        })
      }
      return answer
    },
    changes: ['sharewick_board_consents', 'inkseal_documents', 'sharewick_audit_log'],
    success: ({ notified }) => (notified ? 'Consent sent to the directors' : ''),
  })
