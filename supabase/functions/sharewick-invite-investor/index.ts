import { z } from 'zod'
import { caller } from '../_shared/caller.ts'
import { type FunctionHandler, requiredEnv } from '../_shared/host.ts'
import { letter } from '../_shared/letter.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal } from '../_shared/reply.ts'

const invitation = z.object({
  companyId: z.uuid(),
  email: z.string().trim().toLowerCase().pipe(z.email()),
  permission: z.enum(['own_holdings', 'cap_table']),
  shareholderId: z.uuid().nullable(),
  portalId: z.uuid().nullable(),
})

/**
 * Lets an investor look into a company and mails the link. `sent` is false when no mail server is
 * set up: the link is then for the admin to hand over.
 */
const inviteInvestor: FunctionHandler = async (request, host) => {
  const { db } = await caller(request, host)
  const { companyId, email, permission, shareholderId, portalId } = await readBody(
    request,
    invitation,
  )
  const { data, error } = await db.rpc('sharewick_invite_investor', {
    p_company_id: companyId,
    p_email: email,
    p_permission: permission,
    p_shareholder_id: shareholderId ?? undefined,
    p_portal_id: portalId ?? undefined,
  })
  if (error?.code === '42501') throw new Refusal(403, 'forbidden', error.message)
  if (error?.code === '23505') throw new Refusal(409, 'already_member', error.message)
  if (error) throw error

  const { token, company, inviter } = data as {
    token: string | null
    company: string
    inviter: string
  }
  const page = requiredEnv(host, 'PAGE_URL')
  const link = token ? `${page}/auth?invitation=${encodeURIComponent(token)}` : `${page}/sharewick`
  const sent = await host.sendMail(
    letter({
      to: email,
      subject: `${inviter} invited you to look into ${company}`,
      heading: `Your view of ${company}`,
      paragraphs: [
        `${inviter} opened ${company} to you as an investor.`,
        `Sign in or sign up with this address: ${email}`,
      ],
      button: { label: `Open ${company}`, link },
      note: token
        ? "The invitation is good for seven days. If you don't know the sender, ignore this message."
        : undefined,
    }),
  )
  return Response.json({ sent, link })
}
export default inviteInvestor
