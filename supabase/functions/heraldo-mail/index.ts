import { z } from 'zod'
import { usualTexts } from '#lib/marketing/emailBlocks.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { countLetter } from '../_shared/mail/countLetter.ts'
import { linkPlace } from '../_shared/mail/letterLinks.ts'
import { writeLetter } from '../_shared/mail/writeLetter.ts'
import { campaignMailing } from '../_shared/marketing/campaignMailing.ts'
import { sendingState } from '../_shared/marketing/sendingState.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ test_campaign_id: z.uuid().optional() })

/** Says what is missing before newsletters can go out, or mails one to whoever is writing it. */
export default async function heraldoMail(request: Request, host: FunctionHost) {
  const { user, db } = await caller(request, host)
  const { test_campaign_id } = await readBody(request, body)
  if (!test_campaign_id) return reply(sendingState(host))

  const data = dataOf(
    await db
      .from('heraldo_campaigns')
      .select('workspace_id, subject, preheader, content, updated_at')
      .eq('id', test_campaign_id)
      .maybeSingle(),
  )
  if (!data || !user.email) throw new Refusal(404, 'not_found', 'This campaign no longer exists.')
  await countLetter(host, {
    to: user.email,
    senderId: user.id,
    workspaceId: data.workspace_id,
    // Whoever changes a few words looks again.
    about: `test of ${test_campaign_id} ${data.updated_at}`,
  })

  const mailing = await campaignMailing(host, data)
  const fields = {
    ...usualTexts(data.content),
    first_name: user.user_metadata.display_name ?? 'Reader',
    email: user.email,
  }
  // As its readers get it, without the links that are theirs alone.
  const alike = { is_proven: false, can_leave: false, is_followed: false, is_automatic: false }
  const { subject, html, text } = writeLetter(
    { ...mailing, ...alike, app: 'heraldo', plain: null, pictures: null },
    { id: '', mark: '', email: user.email, fields, answers: null },
    { from: '', links: linkPlace(host), returns: undefined, suite: host.env('PAGE_URL') },
  )
  const isSent = await host.sendMail({
    to: user.email,
    subject: `[Test] ${subject}`,
    html: String(html),
    text: String(text),
    attachments: mailing.pictures,
  })
  return reply({ isSent, to: user.email })
}
