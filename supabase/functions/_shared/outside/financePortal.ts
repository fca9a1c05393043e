import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import type { OutsideLink } from './links.ts'

/** A way into a company's papers, for one contact or for an accountant. */
export interface FinanceLink extends OutsideLink {
  company_id: string
  email: string
  portal_type: 'client' | 'vendor' | 'accountant'
  identity_id: string | null
}

/** How the company has set up the portal behind a link. One that it closed refuses everyone. */
export async function financePortal(host: FunctionHost, link: FinanceLink) {
  const data = dataOf(await asService(host).rpc('ledgra_portal_of', { p_link_id: link.id }))
  if (!data) {
    throw new Refusal(
      403,
      'closed',
      'This portal is closed at the moment. Ask the company for your papers.',
    )
  }
  const portal = readObject(data)
  const company = readObject(portal.company)
  return {
    company,
    companyName: readText(company.name, ''),
    contact: portal.contact,
    supportEmail: portal.support_email,
    message: portal.message,
    hours: Number(portal.session_hours),
    minutes: Number(portal.code_minutes),
    isBound: portal.is_bound === true,
  }
}
