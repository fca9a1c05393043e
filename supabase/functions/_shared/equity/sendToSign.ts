import type { Json } from '#lib/database.generated.ts'
import type { SigningPlace } from '#lib/papers/paper.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { agreementBucket } from '../papers/agreement/grantAgreement.ts'
import type { Caller } from '../rights/caller.ts'

const days30 = 30 * 24 * 3600 * 1000

interface SentPaper {
  workspaceId: string
  companyName: string
  title: string
  /** The part of the company that it comes from. */
  from: 'grants' | 'board'
  /** The records behind it, by which the page finds it again. */
  origin: Record<string, Json>
  pdf: { bytes: Uint8Array; pages: number }
  signers: { name: string; email: string; place: SigningPlace | undefined }[]
}

/** Puts a paper before the people who sign it, all at once, and mails them where there is mail. */
export async function sendToSign(
  host: FunctionHost,
  { db }: Caller,
  { workspaceId, companyName, title, from, origin, pdf, signers }: SentPaper,
) {
  const bucket = db.storage.from(agreementBucket)
  const path = `${workspaceId}/grants/${crypto.randomUUID()}.pdf`
  dataOf(await bucket.upload(path, pdf.bytes, { contentType: 'application/pdf' }))

  const { data, error } = await db.rpc('inkseal_add_envelope', {
    p_document: {
      workspace_id: workspaceId,
      title,
      description: `Sent from the ${from} of ${companyName} (Sharewick)`,
      status: 'sent',
      document_type: 'contract',
      priority: 'high',
      file_url: bucket.getPublicUrl(path).data.publicUrl,
      file_name: `${title}.pdf`,
      file_size: pdf.bytes.length,
      page_count: pdf.pages,
      expires_at: new Date(Date.now() + days30).toISOString(),
      message: `Please review and sign "${title}" for ${companyName.replace(/\.$/, '')}.`,
      signing_order: 'parallel',
      tags: ['sharewick', from],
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
  const envelope = data as {
    id: string
    signers: { id: string; email: string; signing_token: string }[]
  }
  return {
    id: envelope.id,
    signers: envelope.signers.map(({ id, email, signing_token: token }) => ({
      id,
      email,
      url: `${requiredEnv(host, 'PAGE_URL')}/sign/${token}`,
    })),
    /** Mails the links. False where the signers got none, and need them from somebody. */
    notify: async () => {
      const sent = await db.functions.invoke('inkseal-send', { body: { document_id: envelope.id } })
      return !sent.error && sent.data?.success === true
    },
  }
}
