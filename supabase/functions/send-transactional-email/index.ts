import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { type FunctionHost, requiredEnv } from '../_shared/host.ts'
import { letter } from '../_shared/mail/letter.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const line = z.string().trim().max(200)

export const body = z.object({
  templateName: z.literal('learn-certificate'),
  recipientEmail: z.string(),
  idempotencyKey: z.string().min(1).max(400),
  templateData: z.object({
    recipientName: line,
    courseTitle: line,
    orgName: line,
    serial: line,
    completedOn: z.iso.date(),
  }),
  attachments: z
    .array(
      z.object({
        filename: z.string().regex(/^[\p{L}\p{N}-]+\.pdf$/u),
        // Every PDF begins with "%PDF-", which is this in base64.
        content: z.base64().startsWith('JVBERi').max(10_000_000),
      }),
    )
    .length(1),
})

/**
 * Mails people something that their own page made. Each template says who may get it: a certificate
 * goes to the account that asks for it and nobody else, or anyone could send files in our name.
 */
export default async function sendTransactionalEmail(request: Request, host: FunctionHost) {
  const { user } = await caller(request, host)
  const { recipientEmail, idempotencyKey, templateData, attachments } = await readBody(
    request,
    body,
  )
  const to = user.email
  if (!to || recipientEmail.trim().toLowerCase() !== to.toLowerCase()) {
    throw new Refusal(403, 'forbidden', 'A certificate is only sent to your own address.')
  }
  const db = asService(host)
  const key = { user_id: user.id, idempotency_key: idempotencyKey }
  const known = dataOf(await db.from('sent_mail').select('sent_at').match(key).maybeSingle())
  if (known) return reply({ success: true })

  const { recipientName, courseTitle, orgName, serial, completedOn } = templateData
  const isSent = await host.sendMail({
    ...letter({
      from: 'Sharewick',
      to,
      subject: `Your certificate: ${courseTitle}`,
      heading: `Well done, ${recipientName}`,
      paragraphs: [
        `You finished every lesson of “${courseTitle}” on ${completedOn}. Your certificate from ${orgName} is attached.`,
        ...(serial ? [`Its number is ${serial}.`] : []),
      ],
      button: {
        label: 'Open the learning center',
        link: `${requiredEnv(host, 'PAGE_URL')}/sharewick/learn`,
      },
    }),
    attachments: attachments.map((file) => ({
      ...file,
      contentType: 'application/pdf',
      encoding: 'base64',
    })),
  })
  if (!isSent) {
    return reply({
      success: false,
      reason: 'no_mail_server',
      error: 'No mail server is set up. Download the certificate instead.',
    })
  }
  const { error } = await db.from('sent_mail').insert(key)
  if (error) console.error('A sent certificate was not noted:', error)
  return reply({ success: true })
}
