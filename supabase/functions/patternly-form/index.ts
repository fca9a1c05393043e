/*
 * Serves a template link to outsiders in two rounds at one address. A request without values gets
 * the form: title, branding and the fields that the text uses. A request with values fills the
 * template, stores the document through use_patternly_link and gets it back. Both rounds first
 * pass enter, which checks the token and password, and then open_patternly_link, which may find
 * the link used up. Letters about a new document are handed to the host for later, so their
 * failure is logged and doesn't fail the visitor's request.
 */
import { z } from 'zod'
import { isEmail } from '#lib/email.ts'
import { readObject, readText } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { fillTemplate, fillTitle, formatsOf, readRegistry } from '#lib/templates/fillTemplate.ts'
import { collectVariableKeys } from '#lib/templates/resolveVariables.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { countLetter } from '../_shared/mail/countLetter.ts'
import { letter } from '../_shared/mail/letter.ts'
import { storable } from '../_shared/mail/storable.ts'
import { keyedDigest } from '../_shared/outside/codes.ts'
import { countTry, type OutsideLink, openLink } from '../_shared/outside/links.ts'
import { OutsideRefusal, openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { isPassword } from '../_shared/outside/passwords.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { callerNetwork } from '../_shared/rights/callerAddress.ts'

/** As the database takes it. */
const typed = (most: number) =>
  z
    .string()
    .max(most)
    .transform((text) => storable(text))

const place = { token: z.string().max(100), password: z.string().max(200).optional() }

/**
 * A union takes the first shape that fits. The longer one has to stand first: z.object drops
 * unknown keys, so the short one would also accept a filled-in form and lose its values.
 */
export const body = z.union([
  z.object({
    ...place,
    name: typed(300),
    email: typed(320).pipe(z.string().trim()),
    values: z.record(
      z.string().max(100),
      z.union([typed(5000), z.number(), z.boolean(), z.null()]),
    ),
  }),
  z.object(place),
])

interface TemplateLink extends OutsideLink {
  workspace_id: string
  title: string | null
  description: string | null
  output_format: 'pdf' | 'docx' | 'html'
  collect_email: boolean
  password_hash: string | null
  brand_color: string | null
  brand_logo_url: string | null
  thank_you_message: string | null
  notify_emails: string[]
}

/**
 * Thrown at two points: when the link is opened, and again when the document is stored, because
 * other visitors may take the last use in between.
 */
const usedUp = () =>
  new Refusal(410, 'used', 'This link has been used as often as it may be. Ask for a new one.')

/** Whoever has the link, and its password where it has one. */
async function enter(host: FunctionHost, asked: { token: string; password?: string }) {
  const link = await openLink<TemplateLink>(host, 'patternly', asked.token)
  if (!link.password_hash) return link
  if (!asked.password) throw new Refusal(401, 'password', 'This link needs a password.')
  // The try is counted before the password is compared, so a wrong guess has already been counted
  // when the refusal is thrown. A right password then clears the count, and earlier slips don't
  // add up for people who know it.
  await countTry(host, link, 'password')
  if (!(await isPassword(asked.password, link.password_hash))) {
    throw new Refusal(403, 'wrong_password', 'This password is wrong.')
  }
  dataOf(await asService(host).rpc('forget_outside_tries', { p_link_id: link.id }))
  return link
}

/**
 * Letters go out one after another. The first failure in counting or sending ends the loop, and
 * the addresses after it get nothing; the caller catches the error. A title may hold line breaks,
 * so the subject is brought onto one line and cut to 200 characters.
 */
async function tellOfUse(host: FunctionHost, link: TemplateLink, title: string, who: string) {
  for (const to of link.notify_emails) {
    await countLetter(host, { to, workspaceId: link.workspace_id, about: `template ${link.id}` })
    await host.sendMail(
      letter({
        to,
        subject: `“${title}” was filled in`.replace(/\s+/g, ' ').slice(0, 200),
        heading: 'A new document',
        paragraphs: [`${who} filled in “${title}”. The document stands in your library.`],
        note: 'Whoever made the link has asked for these letters to reach you.',
        from: 'Templates',
      }),
    )
  }
}

/** A template for whoever has its link: the fields to fill in, and then the document. */
export default openToOutsiders(async (request, host) => {
  const asked = await readBody(request, body)
  const link = await enter(host, asked)
  const db = asService(host)
  const opened = { p_link_id: link.id, p_is_filled_in: 'values' in asked }
  const template = readObject(dataOf(await db.rpc('open_patternly_link', opened)))
  if (!template.id) throw usedUp()
  const registry = readRegistry(template.variables)
  const text = template.body as RichDocument
  const title = link.title || readText(template.title, '')
  const currency = readText(template.currency, 'USD')
  const { output_format: format, collect_email: collectsEmail } = link
  if (!('values' in asked)) {
    // Nothing is filled in yet, so each variable in the title is shown by its label. A key
    // client_name without a registry entry reads “client name”, and the title “Offer for
    // {{client_name}}” becomes “Offer for client name”.
    const named = collectVariableKeys({ type: 'text', text: title }).map((key) => [
      key,
      registry[key]?.label ?? key.replaceAll('_', ' '),
    ])
    return reply({
      title: fillTitle(title, registry, Object.fromEntries(named), {}),
      description: link.description,
      company: readText(template.workspace, ''),
      color: link.brand_color,
      logo: link.brand_logo_url,
      collectsEmail,
      currency,
      format,
      fields: collectVariableKeys(text).map(
        (key) =>
          registry[key] ?? {
            key,
            label: key.replaceAll('_', ' '),
            variable_type: 'string' as const,
          },
      ),
    })
  }
  const { name, email, values } = asked
  // The address is checked only where the link collects it. Otherwise whatever was typed, even
  // nothing, goes on to the database.
  if (collectsEmail && !isEmail(email)) {
    throw new OutsideRefusal(422, 'email', 'Please enter your e-mail address.', { field: 'email' })
  }
  const formats = formatsOf(template.notation, currency, readText(template.language, 'en'))
  const filled = fillTemplate(text, registry, values, formats)
  if (!filled.check.ok) {
    const reasons = filled.check.issues.map(({ message }) => message).join('. ')
    throw new OutsideRefusal(422, 'values', `${reasons}.`, {})
  }
  const documentTitle = storable(fillTitle(title, registry, values, formats), 500) || title
  // An agreement that is signed has a line for each side.
  const signers = Array.isArray(template.signers) ? template.signers.map(String) : undefined
  // Three cases: no list of signers leaves parties undefined, an empty list gives the two default
  // lines, and a filled one gives a party for each entry. So ['Tenant'] becomes [{ key: 'Tenant',
  // name: '' }].
  const parties = (signers?.length === 0 ? ['First signature', 'Second signature'] : signers)?.map(
    (key) => ({ key, name: '' }),
  )
  // The database gets 32 characters of a keyed digest instead of the network address, which is
  // enough to tell that two requests came from the same network.
  const visitor = keyedDigest(host, `visitor ${callerNetwork(request)}`).slice(0, 32)
  const { data: id, error } = await db.rpc('use_patternly_link', {
    p_link_id: link.id,
    p_name: name,
    p_email: email,
    p_visitor: visitor,
    p_document: {
      title: documentTitle,
      body: filled.document,
      text: filled.text,
      values,
      parties,
    } as never,
  })
  // This code is the database's word for too many documents from one visitor. It is caught before
  // the general throw, so that the visitor reads a 429 with a reason.
  if (error?.code === 'PT429') {
    throw new Refusal(
      429,
      'throttled',
      'Very many documents come from here. Please try again later.',
    )
  }
  if (error) throw error
  if (!id) throw usedUp()
  const told = tellOfUse(host, link, documentTitle, name || email || 'A visitor')
  host.finishLater(told.catch((cause) => console.error('A letter was not sent:', cause)))
  return reply({
    title: documentTitle,
    language: readText(template.language, 'en'),
    format,
    body: filled.document,
    parties: parties ?? [],
    thanks: link.thank_you_message,
  })
})
