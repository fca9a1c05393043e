import { z } from 'zod'
import { companyIdFromName } from '#lib/deals/names.ts'
import { isEmail } from '#lib/email.ts'
import { readTypedNumber } from '#lib/numericText.ts'
import { readText } from '#lib/read.ts'
import { currencyOfSign, currencySignOf } from '#lib/tables/amountCurrency.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { countVisitor, loggedCall, openProgramKey } from '../_shared/deals/programKey.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { Refusal, reply } from '../_shared/reply.ts'

const text = z.string().trim().max(500).default('')
const lead = z.object({
  name: text,
  email: text,
  phone: z.string().trim().max(200).default(''),
  company: text,
  title: text,
  value: z.union([z.string().trim().max(500), z.number().transform(String)]).catch(''),
  message: z.string().trim().max(20_000).default(''),
  source: text,
})

const mostBytes = 100_000

/** Something that whoever filled in the form can correct. */
class Mistake extends Refusal {}

/** What a form sent, as JSON or as browsers send forms. */
async function readForm(request: Request): Promise<Record<string, unknown>> {
  const body = await request.text()
  if (body.length > mostBytes) throw new Mistake(413, 'too_long', 'This is too long.')
  const type = request.headers.get('content-type') ?? ''
  if (type.includes('multipart/form-data')) {
    // As scripts send a form that they took whole. A broken one holds nothing, and so no address.
    const sent = new Response(body, { headers: { 'content-type': type } })
    return Object.fromEntries(await sent.formData().catch(() => new FormData()))
  }
  if (!type.includes('json')) return Object.fromEntries(new URLSearchParams(body))
  try {
    return Object(JSON.parse(body))
  } catch {
    throw new Refusal(400, 'invalid_request', 'This is no JSON.')
  }
}

/** What an amount is in: of "$" and the like, the workspace's own comes first. Nothing where nobody can tell. */
async function currencyOf(host: FunctionHost, workspaceId: string, amount: string) {
  const sign = currencySignOf(amount)
  if (!sign) return null
  const { value } =
    dataOf(
      await asService(host)
        .from('dealwright_settings')
        .select('value')
        .match({ workspace_id: workspaceId, key: 'currency' })
        .maybeSingle(),
    ) ?? {}
  return currencyOfSign(sign, readText(value, 'USD'))
}

/** A contact and a deal for whoever filled in the form. */
async function takeLead(request: Request, host: FunctionHost): Promise<void> {
  if (request.method !== 'POST') throw new Refusal(405, 'not_allowed', 'Use POST.')
  const { searchParams } = new URL(request.url)
  const secret = searchParams.get('key') ?? ''
  await countVisitor(host, request, secret)
  const key = await openProgramKey(host, secret)
  await loggedCall(host, key, 'form', async () => {
    if (!key.permissions.includes('form')) {
      throw new Refusal(403, 'forbidden', 'This key isn’t one for forms.')
    }
    const read = lead.safeParse(await readForm(request))
    if (!read.success) {
      const [issue] = read.error.issues
      const field = String(issue?.path[0])
      const isLong = issue?.code === 'too_big'
      const reason = isLong ? `The ${field} is too long.` : `${field}: ${issue?.message}`
      throw new Mistake(422, 'invalid', reason)
    }
    const { name, email, phone, company, title, value, message, source } = read.data
    if (!isEmail(email)) throw new Mistake(422, 'invalid', 'An e-mail address is needed.')
    // People write "12.500 €". What can't be read stands among the notes, or nobody would know of it.
    const amount = readTypedNumber(value, 'en', { decimals: true }).number
    const currency = await currencyOf(host, key.workspaceId, value)
    const isAmount = amount !== '' && Number(amount) < 1e15 && currency !== undefined
    const notes = [message, value && !isAmount && `Value: ${value}`].filter(Boolean).join('\n\n')
    const { error } = await asService(host).rpc('dealwright_take_lead', {
      p_key_id: key.id,
      p_lead: {
        title: title || `Request of ${name || email}`,
        value: isAmount ? Number(amount) : 0,
        currency: isAmount ? currency : null,
        contact_name: name || null,
        contact_email: email,
        phone,
        company_name: company,
        company_id: companyIdFromName(company) ?? null,
        notes: notes || null,
        source: source || readText(searchParams.get('source'), '') || null,
      },
    })
    if (error) throw databaseRefusal(error)
  })
}

/** A plain form shows the answer in place of its page. It learns nothing of the workspace. */
const page = (text: string, status = 200) =>
  new Response(text, { status, headers: { 'content-type': 'text/plain; charset=utf-8' } })

/**
 * Where the forms of a website send people who ask for something. The address holds a key that can do nothing else,
 * since everybody can read it in the page.
 */
export default openToOutsiders(async (request, host) => {
  const isPage = request.headers.get('accept')?.includes('text/html')
  try {
    await takeLead(request, host)
    return isPage ? page('Thank you. We will get back to you.') : reply({ success: true })
  } catch (error) {
    if (!isPage) throw error
    if (error instanceof Mistake) {
      return page(`${error.message} Please go back and correct it.`, error.status)
    }
    if (!(error instanceof Refusal)) console.error('A form could not be taken:', error)
    // The reason is for whoever runs the website, and stands in the log.
    const status = error instanceof Refusal ? error.status : 500
    return page('Your message did not arrive. Please try again later.', status)
  }
})
