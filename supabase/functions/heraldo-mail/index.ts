import { z } from 'zod'
import { usualTexts } from '#lib/marketing/emailBlocks.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { countLetter } from '../_shared/mail/countLetter.ts'
import { campaignMailing } from '../_shared/marketing/campaignMailing.ts'
import { sendingState } from '../_shared/marketing/sendingState.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  test_campaign_id: z.uuid().optional(),
  /** Further mailboxes, such as one at each large provider. */
  also_to: z.array(z.email().max(254)).max(10).default([]),
})

/** Says what is missing before newsletters can go out, or mails one to whoever is writing it, as its readers get it. */
export default async function heraldoMail(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { user, db } = person
  const { test_campaign_id, also_to } = await readBody(request, body)
  if (!test_campaign_id) return reply(sendingState(host))

  const data = dataOf(
    await db
      .from('heraldo_campaigns')
      .select('workspace_id, subject, preheader, content, updated_at')
      .eq('id', test_campaign_id)
      .maybeSingle(),
  )
  if (!data || !user.email) throw new Refusal(404, 'not_found', 'This campaign no longer exists.')
  if (also_to.length > 0) await requireWorkspaceRole(person, data.workspace_id, 'editor')
  const to = [...new Set([user.email, ...also_to].map((address) => address.toLowerCase()))]
  for (const address of to) {
    await countLetter(host, {
      to: address,
      senderId: user.id,
      workspaceId: data.workspace_id,
      // Whoever changes a few words looks again.
      about: `test of ${test_campaign_id} ${data.updated_at}`,
    })
  }
  dataOf(
    await asService(host).rpc('heraldo_send_test', {
      p_workspace_id: data.workspace_id,
      p_mailing: (await campaignMailing(host, data)) as never,
      p_to: to,
      p_fields: {
        ...usualTexts(data.content),
        first_name: user.user_metadata.display_name ?? 'Reader',
      } as never,
    }),
  )
  return reply({ isSent: !sendingState(host).missing, to: to.join(', ') })
}
