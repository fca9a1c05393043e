import { z } from 'zod'
import { dataOf } from '../_shared/dataOf.ts'
import { type FunctionHost, requiredEnv } from '../_shared/host.ts'
import { countLetter, isThrottled } from '../_shared/mail/countLetter.ts'
import { letter } from '../_shared/mail/letter.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  updateShareId: z.uuid(),
  recipients: z.array(z.string().trim().toLowerCase().pipe(z.email())).min(1).max(200),
  customMessage: z.string().max(5000).nullish(),
})

/** How many letters are on their way at a time: mail servers turn away a crowd. */
const atOnce = 5

/**
 * Mails the link of an investor update, to each recipient alone. The caller's own rights decide whether
 * there is such a link. `sent` is 0 without a mail server; `error` names whom the server didn't take.
 */
export default async function sendUpdate(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const { updateShareId, recipients, customMessage } = await readBody(request, body)
  const share = dataOf(
    await db
      .from('sharewick_investor_update_shares')
      .select(
        'token, period_label, is_active, expires_at, company:sharewick_companies (name, workspace_id)',
      )
      .eq('id', updateShareId)
      .maybeSingle(),
  )
  const isOver = share?.expires_at && Date.parse(share.expires_at) <= Date.now()
  if (!share?.is_active || isOver) {
    throw new Refusal(404, 'not_found', 'This link has ended, or is not yours to send.')
  }

  const { name, workspace_id: workspaceId } = share.company
  const message = customMessage?.trim() || `${name} has written an update for its investors.`
  const about = `investor update ${updateShareId}`
  const mail = async (to: string) => {
    await countLetter(host, { to, senderId: user.id, workspaceId, about })
    return host.sendMail(
      letter({
        from: 'Sharewick',
        company: name,
        to,
        subject: `${name}: ${share.period_label}`,
        heading: `${name}: ${share.period_label}`,
        paragraphs: message.split(/\n+/),
        button: {
          label: 'Read the update',
          link: `${requiredEnv(host, 'PAGE_URL')}/investor-update/${share.token}`,
        },
        note: 'Whoever has this link can read the update. Please keep it to yourself.',
      }),
    )
  }

  const people = [...new Set(recipients)]
  const refused: string[] = []
  let mustWait: Error | undefined
  let sent = 0
  for (let i = 0; i < people.length; i += atOnce) {
    const some = people.slice(i, i + atOnce)
    const results = await Promise.allSettled(some.map(mail))
    for (const [place, result] of results.entries()) {
      if (result.status === 'rejected') {
        refused.push(some[place]!)
        if (isThrottled(result.reason)) mustWait = result.reason
      } else if (result.value) sent += 1
    }
  }
  return reply({
    sent,
    recipients: people.length,
    ...(refused.length > 0 && {
      error: `Sent to ${sent} of ${people.length}. ${mustWait?.message ?? 'The mail server refused the others.'} Left out: ${refused.join(', ')}.`,
    }),
  })
}
