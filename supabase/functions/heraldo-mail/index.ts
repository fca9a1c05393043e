import { z } from 'zod'
import { fillIn } from '#lib/fillIn.ts'
import { usualTexts } from '#lib/marketing/emailBlocks.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { plainText } from '../_shared/mail/plainText.ts'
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
      .select('workspace_id, subject, preheader, content')
      .eq('id', test_campaign_id)
      .maybeSingle(),
  )
  if (!data || !user.email) throw new Refusal(404, 'not_found', 'This campaign no longer exists.')
  const counted = await asService(host).rpc('count_letter', { p_to: user.email, p_sender: user.id })
  if (counted.error) throw new Refusal(429, 'throttled', counted.error.message)

  const { subject, html, footer, pictures } = await campaignMailing(host, data)
  const fields = {
    ...usualTexts(data.content),
    first_name: user.user_metadata.display_name ?? 'Reader',
    email: user.email,
  }
  const page = fillIn(html, fields)
  const isSent = await host.sendMail({
    to: user.email,
    subject: `[Test] ${fillIn(subject, fields, (value) => value)}`,
    html: page,
    text: [plainText(page), footer].filter(Boolean).join('\n\n'),
    attachments: pictures,
  })
  return reply({ isSent, to: user.email })
}
