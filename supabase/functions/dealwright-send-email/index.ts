/*
 * Builds a mail from the caller's text and hands it to `dealwright_send_email` together with the
 * deal, author and recipient. Role, mail server and author's address are checked first, in that
 * order, so nothing is written if one of them fails. This code doesn't talk to the mail server
 * itself.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { authorOf, noMailServer, writeMail } from '../_shared/mail/writeMail.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  workspaceId: z.uuid(),
  dealId: z.uuid(),
  toEmail: z.email(),
  toName: z.string().max(500).optional(),
  subject: z.string().trim().min(1).max(500),
  bodyText: z.string().max(100_000),
  templateName: z.string().max(200).optional(),
})

/** Writes to a deal's customer in the caller's name, and notes it with the deal. */
export default async function sendDealEmail(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspaceId, dealId, toEmail, subject, bodyText, templateName } = await readBody(
    request,
    body,
  )
  await requireWorkspaceRole(person, workspaceId, 'editor')
  if (!host.env('SMTP_HOST')) {
    throw new Refusal(503, 'not_set_up', noMailServer)
  }
  const author = await authorOf(host, person.user.id)
  if (!author) throw new Refusal(422, 'invalid', 'Your account has no e-mail address.')
  const { data, error } = await asService(host).rpc('dealwright_send_email', {
    p_workspace_id: workspaceId,
    p_deal_id: dealId,
    p_author_id: person.user.id,
    p_to: toEmail,
    p_mail: writeMail(host, author, { subject, text: bodyText }),
    p_template: templateName,
  })
  if (error) {
    // The database chooses the HTTP status through its error code: "PT429" gives 429. Another
    // code, such as "23505", doesn't match, so `Number(undefined)` gives NaN and the error is
    // thrown on unchanged.
    const status = Number(/^PT(\d{3})$/.exec(error.code)?.[1])
    if (!status) throw error
    // The database's own message reaches the caller here, so it must be worded for people.
    throw new Refusal(status, status === 429 ? 'throttled' : 'invalid', error.message)
  }
  return reply({ id: data })
}
