import { createAgreement, sendAgreement } from '#apps/inkseal/public.ts'
import { supabase } from '#core/data/client.ts'
import { normalizeEmail } from '#lib/email.ts'
import type { EquityDocument } from '../../../records/documents.ts'
import { readableAddress } from '../files/storedFiles.ts'
import { extensionOf } from '../intake/fileNames.ts'
import { type EnvelopeRef, envelopeOf } from './envelope.ts'
import type { SendRequest } from './sendDocumentForSignature.ts'
import type { SignerInput } from './validateSigners.ts'

const lifetime = 720 * 3_600_000

export async function downloadDocumentBlob({
  file_url,
}: Pick<SendRequest['document'], 'file_url'>): Promise<Blob> {
  if (!file_url) throw new Error('Document has no stored file')
  const response = await fetch(await readableAddress(file_url, 'Could not sign the file URL'))
  if (!response.ok) throw new Error(`Could not download the file (${response.status})`)
  return response.blob()
}

/** What signers read where the sender wrote nothing. "Inc." brings its own full stop. */
export const defaultMessage = (title: string, companyName: string): string =>
  `Please review and sign "${title}" for ${companyName.replace(/\.$/, '')}.`

const rowsInColumn = 9

/** Signatures go up from the foot of the first page, then up again to their left. */
export function signatureField(position: number, name: string) {
  const [column, row] = [Math.floor(position / rowsInColumn) % 2, position % rowsInColumn]
  return {
    field_type: 'signature',
    page_number: 1,
    x: 360 - 200 * column,
    y: 700 - 80 * row,
    width: 180,
    height: 50,
    required: true,
    label: `Signature — ${name || `Signer ${position + 1}`}`,
  }
}

/** On the lines that the file has for this signer, or else in a free place of its first page. */
function fieldsOf({ name, places = [] }: SignerInput, position: number) {
  const usual = signatureField(position, name)
  const fields = places.flatMap(({ field, page: page_number, x, y, width, height }) => {
    const place = { page_number, x, y, width, height }
    if (field === 'signature') return [{ ...usual, ...place }]
    return field === 'date'
      ? [{ ...usual, ...place, field_type: 'date_signed', label: `Date — ${name}` }]
      : []
  })
  return fields.length > 0 ? fields : [usual]
}

/**
 * An agreement that was made for this document and these people, but could not be mailed or noted. Only
 * where the document has none yet: whoever sends it once more wants a new one.
 */
async function findUnsent({ document, signers, workspaceId, signingOrder }: SendRequest) {
  if (envelopeOf(document.tags)) return undefined
  const { data } = await supabase
    .from('inkseal_documents')
    .select('id, inkseal_signers (id, email, order_position)')
    .match({ workspace_id: workspaceId, signing_order: signingOrder })
    .in('status', ['sent', 'pending'])
    .eq('custom_fields->sharewick->>sharewick_document_id', document.id)
    .order('created_at', { ascending: false })
    .limit(1)
  const [found] = data ?? []
  const people = found?.inkseal_signers
    .sort((a, b) => a.order_position - b.order_position)
    .map(({ email }) => email)
  const isSame = people?.join() === signers.map(({ email }) => normalizeEmail(email)).join()
  return isSame ? found : undefined
}

const needsPdf = 'Inkseal signs PDF files. Save this document as a PDF and add that one first.'

/** Why Inkseal can't have a document signed; nothing when it can. */
export const inksealProblem = ({ file_name }: Pick<EquityDocument, 'file_name'>) =>
  file_name && extensionOf(file_name) !== 'pdf' ? needsPdf : undefined

async function stage({ document, workspaceId }: SendRequest) {
  const problem = inksealProblem(document)
  if (problem) throw new Error(problem)
  const file = await downloadDocumentBlob(document)
  const path = `${workspaceId}/${crypto.randomUUID()}.pdf`
  const bucket = supabase.storage.from('inkseal-documents')
  const contentType = document.mime_type || 'application/pdf'
  const { error } = await bucket.upload(path, file, { contentType })
  if (error) throw new Error(`Could not stage the file for signing: ${error.message}`)
  return {
    file_url: bucket.getPublicUrl(path).data.publicUrl,
    file_name: document.file_name || `${document.title}.pdf`,
    file_size: document.file_size,
  }
}

async function create(request: SendRequest) {
  const { document, companyId, companyName, workspaceId, signers, signingOrder } = request
  const origin = {
    source: 'sharewick-data-room',
    sharewick_document_id: document.id,
    company_id: companyId,
  }
  const agreement = {
    workspace_id: workspaceId,
    title: document.title,
    description: `Sent from the ${companyName} Data Room (Sharewick)`,
    status: 'sent',
    document_type: 'contract',
    priority: 'high',
    ...(await stage(request)),
    expires_at: new Date(Date.now() + lifetime).toISOString(),
    message: request.message?.trim() || defaultMessage(document.title, companyName),
    signing_order: signingOrder,
    tags: ['sharewick', 'data-room'],
    custom_fields: { sharewick: origin },
  }
  const people = signers.map((signer, position) => ({
    name: signer.name.trim(),
    email: normalizeEmail(signer.email),
    role: 'signer',
    auth_method: 'email',
    order_position: position,
    fields: fieldsOf(signer, position),
  }))
  return createAgreement(agreement, people, origin).catch((error: Error) => {
    throw new Error(`Could not create the Inkseal envelope: ${error.message || 'unknown error'}`, {
      cause: error,
    })
  })
}

export interface SentEnvelope extends EnvelopeRef {
  /** Why people have to be given their links by hand, and whose these are. */
  unmailed?: { reason: string; signers: { id: string; email: string }[] }
}

/** Makes an agreement of the e-signature app from a document, and mails the signing links. */
export async function createInksealEnvelope(request: SendRequest): Promise<SentEnvelope> {
  const unsent = await findUnsent(request)
  const { id, signers } = unsent
    ? { id: unsent.id, signers: unsent.inkseal_signers }
    : await create(request)
  const result = await sendAgreement(id).catch((error: Error) => {
    throw new Error(
      `Envelope created, but signing emails failed to send: ${error.message}. Resend from Inkseal.`,
      { cause: error },
    )
  })
  const unmailed = result.success ? undefined : { reason: result.error ?? '', signers }
  return { provider: 'inkseal', envelopeId: id, unmailed }
}
