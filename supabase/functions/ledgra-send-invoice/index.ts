import { z } from 'zod'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { mailInvoice } from '../_shared/finance/mailInvoice.ts'
import { paperFile, paperSourceOf } from '../_shared/finance/tradePaper.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  invoice_id: z.uuid(),
  recipient_email: z.email().max(254),
  custom_message: z.string().trim().max(10_000).optional(),
  attachment: z
    .object({
      filename: z.string().regex(/^[^/\\]{1,150}\.pdf$/i, 'The file must be a PDF'),
      // "%PDF-", and at most 8 MB.
      content_base64: z.string().startsWith('JVBERi0').max(11_200_000),
    })
    .optional(),
})

/**
 * Mails an invoice to one address. A draft is posted with it: one that can't be is refused before anything is
 * sent, and it becomes "sent" only once it has been.
 */
export default async function sendInvoice(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const asked = await readBody(request, body)
  const { invoice_id: id, attachment } = asked
  const tried = await db.rpc('ledgra_try_sending', { p_id: id })
  if (tried.error) throw databaseRefusal(tried.error)
  const source = await paperSourceOf(host, 'invoice', id)
  if (!source) throw new Refusal(404, 'not_found', 'Invoice not found')
  // Whoever may not post an invoice doesn't write one by bringing a paper of their own, which could name another
  // account to pay to.
  const companyId = String(source.document.company_id)
  const rights = dataOf(await db.rpc('ledgra_my_capabilities', { p_company_id: companyId }))
  const file =
    attachment &&
    (rights.includes('sales.post')
      ? { filename: attachment.filename, content: attachment.content_base64 }
      : await paperFile(host, 'invoice', source))
  const sent = await mailInvoice(host, source, {
    to: asked.recipient_email,
    message: asked.custom_message,
    senderId: user.id,
    ...(file && { file }),
  })
  if (!sent) throw new Refusal(503, 'mail_not_set_up', 'Mail is not set up on this system.')
  if (source.document.status === 'draft') {
    const moved = await db.rpc('ledgra_move_document', {
      p_kind: 'invoice',
      p_id: id,
      p_status: 'sent',
    })
    if (moved.error) throw databaseRefusal(moved.error)
  }
  return reply({ sent: true, attachment_filename: file?.filename })
}
