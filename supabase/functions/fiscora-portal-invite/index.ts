import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { type FunctionHost, requiredEnv } from '../_shared/host.ts'
import { countLetter } from '../_shared/mail/countLetter.ts'
import { letter } from '../_shared/mail/letter.ts'
import { financePortal } from '../_shared/outside/financePortal.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ link_id: z.uuid() })

const lines = {
  client: 'See your invoices, estimates and payments at any time, and take them along as PDF.',
  vendor: 'See your bills, orders and payments at any time, and take them along as PDF.',
  accountant: 'See the balances of the books at any time.',
}

/**
 * Mails the link of a portal to whom it is for. The caller's own rights decide whether there is such a
 * link. `sent` is false without a mail server.
 */
export default async function invite(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const { link_id } = await readBody(request, body)
  const link = dataOf(await db.from('ledgra_portal_links').select().eq('id', link_id).maybeSingle())
  const isOver = link?.expires_at && Date.parse(link.expires_at) <= Date.now()
  if (!link?.is_active || isOver) {
    throw new Refusal(404, 'not_found', 'This invitation has ended, or is not yours to send.')
  }
  const type = link.portal_type as keyof typeof lines
  const { companyName } = await financePortal(host, { ...link, portal_type: type })
  const company = dataOf(
    await asService(host)
      .from('ledgra_companies')
      .select('workspace_id')
      .eq('id', link.company_id)
      .single(),
  )
  await countLetter(host, {
    ...{ to: link.email, senderId: user.id, workspaceId: company.workspace_id },
    about: `portal link ${link.id}`,
  })
  const url = `${requiredEnv(host, 'PAGE_URL')}/fiscora/portal/accept/${link.token}`
  const sent = await host.sendMail(
    letter({
      from: 'Fiscora',
      company: companyName,
      to: link.email,
      subject: `Your papers at ${companyName}`,
      heading: `Your papers at ${companyName}`,
      paragraphs: [lines[type]],
      button: { label: 'Open my papers', link: url },
      note: 'You will be asked for this address, and get a code by mail. Keep this message: its link stays yours.',
    }),
  )
  return reply({ sent, link: url })
}
