import { agreementFileAddress } from '#apps/inkseal/public.ts'
import type { EquityDocument } from '../../../records/documents.ts'
import { envelopeOf } from '../signatures/envelope.ts'
import { fetchEnvelopeStatuses } from '../signatures/syncSignatureStatuses.ts'

/** A document with the file that counts: once all have signed, the one that holds their signatures. */
export async function withCurrentFile<
  Document extends Pick<EquityDocument, 'status' | 'tags' | 'file_url'>,
>(document: Document): Promise<Document> {
  const ref = document.status === 'executed' ? envelopeOf(document.tags) : undefined
  if (ref?.provider !== 'inkseal') return document
  const envelope = (await fetchEnvelopeStatuses([ref.envelopeId])).get(ref.envelopeId)
  if (!envelope?.signedFileUrl) return document
  return { ...document, file_url: await agreementFileAddress(envelope.signedFileUrl) }
}
