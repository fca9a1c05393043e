import { type FunctionHost, requiredEnv } from '../_shared/host.ts'
import {
  agreementBucket,
  grantRequest,
  writeGrantAgreement,
} from '../_shared/papers/agreement/grantAgreement.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireCompany } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const days30 = 30 * 24 * 3600 * 1000

export const body = grantRequest

/** Puts a grant's agreement before the people who sign it: the company's signer, then the recipient. */
export default async function createEnvelope(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { grantId } = await readBody(request, body)
  const { grant, title, companyName, workspaceId, signer, pdf } = await writeGrantAgreement(
    person,
    grantId,
  )
  await requireCompany(person, grant.company_id, 'people', true)
  const recipientEmail = grant.recipient_email?.trim().toLowerCase()
  if (!recipientEmail) {
    throw new Refusal(422, 'no_recipient', 'Add the recipient’s e-mail to the grant first.')
  }
  if (signer.isNeeded && !(signer.name && signer.email)) {
    const where = 'Settings, under grant agreements'
    throw new Refusal(422, 'no_signer', `Say who signs for the company first: ${where}.`)
  }

  const bucket = person.db.storage.from(agreementBucket)
  const path = `${workspaceId}/grants/${crypto.randomUUID()}.pdf`
  const stored = await bucket.upload(path, pdf.bytes, { contentType: 'application/pdf' })
  if (stored.error) throw stored.error

  const [boardPlace, recipientPlace] = pdf.signing.filter(({ field }) => field === 'signature')
  const signers = [
    ...(signer.isNeeded ? [{ name: signer.name, email: signer.email, place: boardPlace }] : []),
    { name: grant.recipient_name, email: recipientEmail, place: recipientPlace },
  ]
  const origin = { source: 'sharewick-grants', grant_id: grantId, company_id: grant.company_id }
  const { data, error } = await person.db.rpc('inkseal_add_envelope', {
    p_document: {
      workspace_id: workspaceId,
      title,
      description: `Sent from the grants of ${companyName} (Sharewick)`,
      status: 'sent',
      document_type: 'contract',
      priority: 'high',
      file_url: bucket.getPublicUrl(path).data.publicUrl,
      file_name: `${title}.pdf`,
      file_size: pdf.bytes.length,
      page_count: pdf.pages,
      expires_at: new Date(Date.now() + days30).toISOString(),
      message: `Please review and sign "${title}" for ${companyName}.`,
      signing_order: 'parallel',
      tags: ['sharewick', 'grants'],
      custom_fields: { sharewick: origin },
    },
    p_signers: signers.map(({ name, email, place }) => ({
      name,
      email,
      fields: [
        {
          field_type: 'signature',
          page_number: place?.page,
          x: place?.x,
          y: place?.y,
          width: place?.width,
          height: place?.height,
          label: `Signature — ${name}`,
        },
      ],
    })),
    p_event: origin,
  })
  if (error) {
    await bucket.remove([path])
    throw error
  }

  const envelope = data as { id: string; signers: { email: string; signing_token: string }[] }
  const sent = await person.db.functions.invoke('inkseal-send', {
    body: { document_id: envelope.id },
  })
  return reply({
    signing_links: envelope.signers.map(({ email, signing_token: token }, i) => ({
      url: `${requiredEnv(host, 'PAGE_URL')}/sign/${token}`,
      email,
      party: signer.isNeeded && i === 0 ? 'board' : 'recipient',
    })),
    /** Whether the signers have their links by mail; else they are to be handed over. */
    notified: !sent.error && sent.data?.success === true,
  })
}
