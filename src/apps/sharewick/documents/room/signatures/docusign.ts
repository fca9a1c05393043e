import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { type EnvelopeRef, normalizeEnvelopeStatus } from './envelope.ts'
import type { SendRequest } from './sendDocumentForSignature.ts'

const service = 'sharewick-esign-docusign'

/** Whether this backend has a DocuSign account to send with. */
export async function hasDocuSign(companyId: string): Promise<boolean> {
  const answer = await callFunction(service, { action: 'account', companyId })
  return answer.isSet === true
}

/** Sends a stored document through DocuSign. The backend reads the file itself. */
export async function sendViaDocuSign({
  document,
  companyId,
  signers,
  message,
  signingOrder,
}: SendRequest): Promise<EnvelopeRef> {
  if (!document.file_url) throw new Error('Document has no stored file')
  const { envelopeId } = await callFunction(service, {
    action: 'send',
    companyId,
    documentId: document.id,
    signers: signers.map(({ name, email }) => ({ name, email })),
    message: message || null,
    sequential: signingOrder === 'sequential',
  }).catch((error: Error) => {
    const isMissing =
      /not found|404/.test(error.message) && !(error instanceof BackendError && error.code)
    throw new Error(
      isMissing
        ? 'DocuSign integration is not deployed in this environment yet.'
        : `DocuSign error: ${error.message}`,
      { cause: error },
    )
  })
  if (!envelopeId) throw new Error('DocuSign did not return an envelope id')
  void refreshTables(['sharewick_docusign_envelopes'])
  return { provider: 'docusign', envelopeId }
}

/** What the backend last heard of these envelopes; it asks DocuSign by itself. */
export async function fetchDocuSignStatuses(ids: readonly string[], companyId: string) {
  const rows = dataOf(
    await supabase
      .from('sharewick_docusign_envelopes')
      .select('envelope_id, status, completed_at')
      .eq('company_id', companyId)
      .in('envelope_id', ids),
  )
  return new Map(
    (rows ?? []).map(({ envelope_id, status, completed_at }) => [
      envelope_id,
      { status: normalizeEnvelopeStatus(status), completedAt: completed_at },
    ]),
  )
}
