import { z } from 'zod'
import { readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { openableUrl } from '../_shared/files/openableUrl.ts'
import { paperFile, paperSourceOf } from '../_shared/finance/tradePaper.ts'
import { type FunctionHost, requiredEnv } from '../_shared/host.ts'
import { countLetter } from '../_shared/mail/countLetter.ts'
import { mailCode, openSession } from '../_shared/outside/codes.ts'
import { type FinanceLink, financePortal } from '../_shared/outside/financePortal.ts'
import { openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { visitor } from '../_shared/outside/visitor.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { callerAddress } from '../_shared/rights/callerAddress.ts'

const email = z.string().trim().toLowerCase().max(254).includes('@')
const token = z.string().max(200)
export const body = z.union([
  z.object({ estimate: z.uuid(), answer: z.enum(['accepted', 'declined']) }),
  z.object({ token, email, code: z.string().regex(/^\d{6}$/, 'Enter the 6-digit code') }),
  z.object({ token, email }),
])

const paper = z.object({
  kind: z.enum(['invoice', 'estimate', 'bill', 'purchase_order']),
  id: z.uuid(),
})

const gone = () => new Refusal(404, 'not_found', 'This paper is no longer here.')

/**
 * The portal in which customers and suppliers read their own papers: mails the code that opens it, trades
 * the code for a session, and answers whoever has one.
 */
export default openToOutsiders(async (request, host) => {
  if (request.method !== 'POST') return reply(await read(request, host))
  const asked = await readBody(request, body)
  if ('estimate' in asked) {
    const link = await visitor<FinanceLink>(request, host, 'finance')
    await financePortal(host, link)
    if (link.portal_type !== 'client') throw gone()
    const data = dataOf(
      await asService(host).rpc('ledgra_answer_estimate', {
        p_link_id: link.id,
        p_id: asked.estimate,
        p_answer: asked.answer,
      }),
    )
    if (!data) {
      throw new Refusal(409, 'answered', 'This estimate no longer waits for an answer.')
    }
    return reply({ answer: asked.answer })
  }

  const link = await openLink<FinanceLink>(host, 'finance', asked.token)
  const { company, companyName, hours, minutes, isBound } = await financePortal(host, link)
  const who = { link, email: asked.email, owner: link.email }
  if ('code' in asked) {
    const address = isBound ? (callerAddress(request) ?? 'unknown') : undefined
    const session = await openSession(host, { ...who, hours, address }, asked.code)
    dataOf(await asService(host).rpc('ledgra_enter_portal', { p_link_id: link.id }))
    return reply(session)
  }
  // Each link has its own limit, but anyone can make many links for a stranger.
  await countLetter(host, {
    ...{ to: link.email, workspaceId: readText(company.workspace_id, '') },
    about: `portal code ${link.id}`,
  })
  await mailCode(host, {
    ...who,
    minutes,
    opens: `your papers at ${companyName}`,
    company: companyName,
    page: `${requiredEnv(host, 'PAGE_URL')}/fiscora/portal/accept/${asked.token}`,
  })
  return reply({ masked: asked.email.replace(/^(.)[^@]*/, '$1•••'), minutes })
})

/** Everything of the first page, or one paper with its lines. */
async function read(request: Request, host: FunctionHost) {
  const link = await visitor<FinanceLink>(request, host, 'finance')
  const portal = await financePortal(host, link)
  const query = new URL(request.url).searchParams
  if (query.has('id')) {
    const asked = paper.safeParse(Object.fromEntries(query))
    if (!asked.success) throw gone()
    const { kind, id } = asked.data
    const data = dataOf(
      await asService(host).rpc('ledgra_portal_paper', {
        p_link_id: link.id,
        p_kind: kind,
        p_id: id,
      }),
    )
    if (!data) throw gone()
    if (!query.has('file')) return data
    // The same paper as the company prints and mails, without what it noted on a supplier's bill.
    const source = await paperSourceOf(host, kind, id)
    if (source && kind === 'bill') source.document.notes = null
    return source && paperFile(host, kind, source)
  }
  const data = dataOf(await asService(host).rpc('ledgra_portal_papers', { p_link_id: link.id }))
  const { workspace_id, logo_url, ...company } = portal.company
  return {
    company: {
      ...company,
      logo_url:
        typeof logo_url === 'string' && logo_url
          ? openableUrl(host, String(workspace_id), logo_url)
          : null,
    },
    contact: portal.contact,
    portal_type: link.portal_type,
    support_email: portal.supportEmail,
    message: portal.message,
    ...(data as object),
  }
}
