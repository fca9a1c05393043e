import { z } from 'zod'
import type { FunctionHost } from '../_shared/host.ts'
import { mailInvitation, refuseInvitation } from '../_shared/mail/mailInvitation.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  companyId: z.uuid(),
  email: z.string().trim().toLowerCase().pipe(z.email()),
  permission: z.enum(['own_holdings', 'cap_table']),
  shareholderId: z.uuid().nullable(),
  portalId: z.uuid().nullable(),
})

/** Lets an investor look into a company and mails the link. */
export default async function inviteInvestor(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const { companyId, email, permission, shareholderId, portalId } = await readBody(request, body)
  const { data, error } = await db.rpc('sharewick_invite_investor', {
    p_company_id: companyId,
    p_email: email,
    p_permission: permission,
    p_shareholder_id: shareholderId ?? undefined,
    p_portal_id: portalId ?? undefined,
  })
  if (error) refuseInvitation(error)

  const { token, company, inviter } = data as {
    token: string | null
    company: string
    inviter: string
  }
  return reply(
    await mailInvitation(
      host,
      {
        to: email,
        token,
        subject: `${inviter} invited you to look into ${company}`,
        heading: `Your view of ${company}`,
        line: `${inviter} opened ${company} to you as an investor.`,
        button: `Open ${company}`,
        path: `/sharewick?company=${companyId}`,
      },
      user.id,
    ),
  )
}
