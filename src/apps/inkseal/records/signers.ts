import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

/** Someone who has to act on an agreement. Nobody reads the token: `signingLink` hands out a link. */
export type Signer = Omit<Row<'inkseal_signers'>, 'signing_token'>

const columns = [
  'id',
  'document_id',
  'name',
  'email',
  'role',
  'status',
  'order_position',
  'auth_method',
  'signed_at',
  'reminder_count',
  'reminders_paused',
  'reminders_snoozed_until',
  'notified_at',
  'mail_error',
  'viewed_at',
  'consented_at',
  'declined_at',
  'decline_reason',
  'created_at',
  'updated_at',
] as const satisfies readonly (keyof Signer)[]

export const signerRecords = defineRecords({
  table: 'inkseal_signers',
  key: 'inkseal-signers',
  scope: 'document_id',
  order: [['order_position', 'asc']],
  columns,
})

interface SignersChange {
  /** What one leaves out stays as it is. */
  signers: readonly (Pick<Signer, 'id'> & Partial<Signer>)[]
  signingOrder?: 'parallel' | 'sequential'
  /** The list is complete: whoever is missing in it is removed. */
  isWhole?: boolean
}

/** Writes signers together with the agreement's order: all of it, or nothing. */
export const writeSigners = (documentId: string, change: SignersChange) =>
  write({
    run: () =>
      callDatabase('inkseal_write_signers', {
        p_document_id: documentId,
        p_signers: [...change.signers],
        p_signing_order: change.signingOrder,
        p_is_whole: change.isWhole,
      }),
    changes: ['inkseal_signers', 'inkseal_documents', 'inkseal_audit_trail'],
  })

/** An agreement's signers in signing order. */
export function useInksealSigners(documentId: string | null | undefined) {
  const { rows, ...list } = signerRecords.useList(documentId)
  return {
    signers: rows as Signer[],
    ...list,
    addSigner: signerRecords.add,
    updateSigner: signerRecords.update,
    removeSigner: signerRecords.remove,
  }
}
