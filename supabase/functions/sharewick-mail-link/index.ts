import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { type FunctionHost, requiredEnv } from '../_shared/host.ts'
import { countLetter } from '../_shared/mail/countLetter.ts'
import { letter } from '../_shared/mail/letter.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ kind: z.enum(['equity', 'grant']), id: z.uuid() })

/**
 * Mails a link of the portal or of an offer to the person it is for. The caller's own rights decide
 * whether there is such a link. `sent` is false without a mail server.
 */
export default async function mailLink(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const { kind, id } = await readBody(request, body)
  const { data: link, error } =
    kind === 'equity'
      ? await db
          .from('sharewick_portal_tokens')
          .select('token, to:email, company_id, is_active, expires_at')
          .eq('id', id)
          .maybeSingle()
      : await readGrantLink(db, id)
  if (error) throw error
  const isOver = link?.expires_at && Date.parse(link.expires_at) <= Date.now()
  if (!link?.is_active || isOver) {
    throw new Refusal(404, 'not_found', 'This link has ended, or is not yours to send.')
  }
  if (!link.to) throw new Refusal(422, 'no_address', 'There is no address to send the link to.')
  if (!z.email().safeParse(link.to).success) {
    throw new Refusal(422, 'no_address', `“${link.to}” is not one valid e-mail address.`)
  }

  await countLetter(host, { to: link.to, senderId: user.id })
  const company = dataOf(
    await asService(host)
      .from('sharewick_companies')
      .select('name')
      .eq('id', link.company_id)
      .single(),
  )
  const { name } = company
  const words = {
    equity: {
      subject: `Your equity in ${name}`,
      heading: `Your equity in ${name}`,
      line: 'See what you hold, what it is worth and what vests next.',
      button: 'Open my equity',
      note: 'You will be asked for this address, and get a code by mail.',
    },
    grant: {
      subject: `${name} offers you equity`,
      heading: `An equity grant from ${name}`,
      line: 'Read the terms, then accept or decline the offer.',
      button: 'Read the offer',
      note: 'To decide, you will be asked for the address that this message reached.',
    },
  }[kind]
  const url = `${requiredEnv(host, 'PAGE_URL')}/${kind}/${link.token}`
  const sent = await host.sendMail(
    letter({
      from: 'Sharewick',
      company: name,
      to: link.to,
      subject: words.subject,
      heading: words.heading,
      paragraphs: [words.line],
      button: { label: words.button, link: url },
      note: words.note,
    }),
  )
  return reply({ sent, link: url })
}

async function readGrantLink(db: Awaited<ReturnType<typeof caller>>['db'], id: string) {
  const { data, error } = await db
    .from('sharewick_grant_links')
    .select(
      'token, company_id, is_active, expires_at, grant:sharewick_option_grants (recipient_email)',
    )
    .eq('id', id)
    .maybeSingle()
  return { error, data: data && { ...data, to: data.grant.recipient_email?.trim() || null } }
}
