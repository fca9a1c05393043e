/*
 * Sends two kinds of portal letters as due work: one to a customer about a new paper, one to a
 * colleague about an answer. Both read an untyped payload, look up the workspace, count the letter
 * against it and only then send it. When the link, the address or the company no longer serves,
 * they return quietly, which finishes the work instead of having it tried again.
 */
import { isEmail } from '#lib/email.ts'
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { financeLink } from '../finance/financeLink.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { countLetter } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'

/** Tells someone with access to the portal that a new paper waits there. */
export async function tellOfPaper(payload: unknown, host: FunctionHost): Promise<void> {
  const { link_id, kind, number } = readObject(payload)
  const db = asService(host)
  // The two lookups don't depend on each other, so they run side by side.
  const [link, portal] = await Promise.all([
    db.from('ledgra_portal_links').select().eq('id', String(link_id)).maybeSingle(),
    db.rpc('ledgra_portal_of', { p_link_id: String(link_id) }),
  ])
  // A failed query must throw, since returning would count the work as done and the letter would
  // never go out.
  if (link.error ?? portal.error) throw link.error ?? portal.error
  // A link that was deleted or switched off since the work was planned ends it without a letter.
  if (!link.data?.is_active || !portal.data) return
  const { name, workspace_id } = readObject(readObject(portal.data).company)
  const company = readText(name, '')
  // Whatever isn't exactly 'invoice' is written about as an estimate.
  const paper = kind === 'invoice' ? 'invoice' : 'estimate'
  await countLetter(host, {
    ...{ to: link.data.email, workspaceId: readText(workspace_id, '') },
    about: `portal paper ${readText(number, '')}`,
  })
  await host.sendMail(
    letter({
      from: 'Fiscora',
      company,
      to: link.data.email,
      subject: `New ${paper} from ${company}`,
      heading: `${company} has sent you ${paper} ${readText(number, '')}`,
      paragraphs: ['Read it and take it along as PDF in your portal.'],
      button: {
        label: `Open the ${paper}`,
        link: `${requiredEnv(host, 'PAGE_URL')}/fiscora/portal/accept/${link.data.token}`,
      },
    }),
  )
}

/** Tells one of the company's own people how a customer answered an estimate. */
export async function tellOfAnswer(payload: unknown, host: FunctionHost): Promise<void> {
  const { to, company_id, number, answer, name } = readObject(payload)
  const address = readText(to, '')
  if (!isEmail(address)) return
  // Only 'accepted' reads as a yes; a missing or unknown answer is told as declined.
  const told = `${readText(name, 'A customer')} ${answer === 'accepted' ? 'accepted' : 'declined'} estimate ${readText(number, '')}`
  const companyId = readText(company_id, '')
  const company = dataOf(
    await asService(host)
      .from('ledgra_companies')
      .select('workspace_id')
      .eq('id', companyId)
      .maybeSingle(),
  )
  // The company row gives the workspace that the letter is counted for, so without it nothing is
  // sent.
  if (!company) return
  await countLetter(host, {
    ...{ to: address, workspaceId: company.workspace_id },
    about: `estimate ${companyId} ${readText(number, '')}`,
  })
  await host.sendMail(
    letter({
      from: 'Fiscora',
      to: address,
      subject: told,
      heading: told,
      paragraphs: ['The answer was given in the customer portal.'],
      button: { label: 'Open Fiscora', link: financeLink(host, companyId) },
    }),
  )
}
