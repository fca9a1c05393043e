import { isEmail } from '#lib/email.ts'
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'

async function count(host: FunctionHost, to: string) {
  const { error } = await asService(host).rpc('count_letter', {
    p_to: to,
    p_sender: null as never,
  })
  if (error) throw error
}

/** Tells someone with access to the portal that a new paper waits there. */
export async function tellOfPaper(payload: unknown, host: FunctionHost): Promise<void> {
  const { link_id, kind, number } = readObject(payload)
  const db = asService(host)
  const [link, portal] = await Promise.all([
    db.from('ledgra_portal_links').select().eq('id', String(link_id)).maybeSingle(),
    db.rpc('ledgra_portal_of', { p_link_id: String(link_id) }),
  ])
  if (link.error ?? portal.error) throw link.error ?? portal.error
  if (!link.data?.is_active || !portal.data) return
  const company = readText(readObject(readObject(portal.data).company).name, '')
  const paper = kind === 'invoice' ? 'invoice' : 'estimate'
  await count(host, link.data.email)
  await host.sendMail(
    letter({
      from: 'Fiscora',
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
  const { to, number, answer, name } = readObject(payload)
  const address = readText(to, '')
  if (!isEmail(address)) return
  const told = `${readText(name, 'A customer')} ${answer === 'accepted' ? 'accepted' : 'declined'} estimate ${readText(number, '')}`
  await count(host, address)
  await host.sendMail(
    letter({
      from: 'Fiscora',
      to: address,
      subject: told,
      heading: told,
      paragraphs: ['The answer was given in the customer portal.'],
      button: { label: 'Open Fiscora', link: `${requiredEnv(host, 'PAGE_URL')}/fiscora` },
    }),
  )
}
