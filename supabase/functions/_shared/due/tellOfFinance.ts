/*
 * Spreads the news of one finance event over mail, chat channels, digests and escalations. A
 * notice without a channel is the first pass: it sends nothing itself but plans further work
 * through the schedule_work function. That work comes back to the same handler with a channel set,
 * and is then delivered to a single recipient. Digests take another path: their work carries only
 * a starting time, and the notices since then are read from the database when the letter is due.
 */
import { randomUUID } from 'node:crypto'
import { isEmail } from '#lib/email.ts'
import { eventLabel } from '#lib/ledger/financeEvents.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { readLocaleSettings } from '#lib/ledger/localeSettings.ts'
import { nextDigest, quietUntil, readNotificationSettings } from '#lib/ledger/notifications.ts'
import { readNumber, readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { financeLink } from '../finance/financeLink.ts'
import type { FunctionHost } from '../host.ts'
import { countLetter } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'

/**
 * Tells those whom a company wants told of an event. Each of them becomes due work of its own, so that one
 * address that fails is tried again without writing to the others twice.
 */
export async function tellOfFinance(payload: unknown, host: FunctionHost): Promise<void> {
  const notice = readObject(payload)
  const event = readText(notice.event, '')
  const companyId = readText(notice.company_id, '')
  const db = asService(host)
  const [company, stored] = await Promise.all([
    db
      .from('ledgra_companies')
      .select('id, workspace_id, name, settings')
      .eq('id', companyId)
      .maybeSingle(),
    db
      .from('ledgra_admin_settings')
      .select('value, secrets')
      .match({ company_id: companyId, key: 'notifications' })
      .maybeSingle(),
  ])
  if (company.error ?? stored.error) throw company.error ?? stored.error
  // A company deleted since the work was planned has nobody left to tell.
  if (!company.data) return
  const { name, settings } = company.data
  const own = readNotificationSettings(stored.data?.value)
  // Planned work carries this text along, so the second pass shows the same words as the first.
  const text = readText(notice.text, '') || eventLabel(event)

  if (notice.channel === 'email') {
    const hours = readNumber(notice.waited_hours, 0)
    // Only escalations carry waited_hours. Whether the matter still waits is asked now, at
    // delivery, so something settled in the meantime brings no letter.
    if (hours > 0) {
      const waits = dataOf(
        await db.rpc('ledgra_still_waits', {
          p_event: event,
          p_id: readText(notice.id, ''),
        }),
      )
      if (!waits) return
    }
    await writeTo(host, readText(notice.to, ''), company.data, eventLabel(event), [
      text,
      ...(hours > 0 ? [`Nobody has seen to it in ${plural(hours, 'hour')}.`] : []),
    ])
    return
  }
  if (notice.channel) {
    // Channel addresses are kept in the secrets column, apart from the settings, and are looked up
    // at delivery. A channel whose address was removed after planning is skipped.
    const address = readText(readObject(stored.data?.secrets)[String(notice.channel)], '')
    if (!address) return
    const { status } = await outgoingFetch(host, address, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ text: `${name}: ${text}` }),
      timeLimit: 10_000,
      sizeLimit: 100_000,
    })
    // Throwing marks the work as failed. A plain return would count an answer such as 404 or 500
    // as delivered.
    if (status < 200 || status > 299) throw new Error(`The channel answered ${status}.`)
    return
  }

  // Without a stored row nothing is wanted, whatever defaults the settings reader gives. Otherwise
  // the channel must be on and the event ticked for it.
  const isWanted = (channel: string) =>
    stored.data !== null && own.channels[channel]?.enabled && own.events[event]?.[channel]
  const { rules } = readFinanceSettings(settings, 'automation')
  const { timezone } = readLocaleSettings(readObject(settings).locale)
  // The occasion names a piece of work. A random one keeps recipients apart; the digest passes its
  // own, so that events of the same period share it.
  const plan = async (kind: string, more: object, dueAt: Date, occasion: string = randomUUID()) => {
    dataOf(
      await db.rpc('schedule_work', {
        p_kind: kind,
        p_payload: { company_id: companyId, event, text, ...more },
        p_due_at: dueAt.toISOString(),
        p_occasion: occasion,
      }),
    )
  }
  if (isWanted('email') && own.digest.enabled) {
    // The first of its time plans the letter, which then tells of the others too.
    const time = nextDigest(new Date(), own.digest, timezone)
    // The first event's time becomes the start of the digest. Later events before the same digest
    // time produce the same occasion, as it is made of the company and that time.
    await plan('fiscora-digest', { from: notice.at }, time, `${companyId} ${time.toISOString()}`)
  }
  for (const { event: about, after_hours, email } of own.escalations) {
    // An escalation needs the id of the matter, because its later check asks about exactly that
    // one.
    if (about !== event || !isEmail(email) || !notice.id) continue
    const later = { channel: 'email', to: email, id: notice.id, waited_hours: after_hours }
    // Hours become milliseconds: 24 hours are 86,400,000. Quiet hours don't move an escalation.
    await plan('fiscora-notice', later, new Date(Date.now() + after_hours * 3_600_000))
  }
  // The general address gets a single letter only while the digest is off. Rules write to their
  // own address regardless of the digest and of the mail channel's switch. The filter drops the
  // false values that unmet conditions leave behind.
  const letters = [
    isWanted('email') && !own.digest.enabled && own.channels.email?.target,
    ...rules.map((rule) => rule.enabled === true && rule.event === event && rule.email),
  ].filter((to): to is string => typeof to === 'string' && isEmail(to))
  // The set gives one letter to an address that is both the general target and named by a rule.
  // Two rules with one address and the general target there too still make one recipient.
  const recipients = [
    ...[...new Set(letters)].map((to) => ({ channel: 'email', to })),
    ...['slack', 'teams'].filter(isWanted).map((channel) => ({ channel })),
  ]
  // Within quiet hours everything waits until they end; outside them quietUntil gives nothing and
  // the work is due at once.
  const due = quietUntil(new Date(), own.quiet_hours, timezone) ?? new Date()
  for (const recipient of recipients) await plan('fiscora-notice', recipient, due)
}

/**
 * Shared by single notices and digests. The letter is counted before it is sent, under a key of
 * company, heading and the first 200 characters of the text, so a different text makes a different
 * key.
 */
async function writeTo(
  host: FunctionHost,
  to: string,
  company: { id: string; workspace_id: string; name: string },
  heading: string,
  paragraphs: string[],
): Promise<void> {
  await countLetter(host, {
    ...{ to, workspaceId: company.workspace_id },
    about: `notice ${company.id} ${heading} ${paragraphs.join(' ').slice(0, 200)}`,
  })
  await host.sendMail(
    letter({
      from: 'Fiscora',
      to,
      subject: `${company.name}: ${heading}`,
      heading,
      paragraphs,
      button: { label: `Open ${company.name}`, link: financeLink(host, company.id) },
      note: 'Admins of the company choose in its settings who is written to, and about what.',
    }),
  )
}

/** One letter about all that has happened since the last one. */
export async function mailDigest(payload: unknown, host: FunctionHost): Promise<void> {
  // Settings are read afresh here, so a digest planned earlier still stops if mail was turned off
  // or the address was cleared in the meantime. The value of "from" must be a readable date, as
  // toISOString throws on an invalid one.
  const { company_id, from } = readObject(payload)
  const companyId = readText(company_id, '')
  const db = asService(host)
  const [company, stored, notices] = await Promise.all([
    db.from('ledgra_companies').select('id, workspace_id, name').eq('id', companyId).maybeSingle(),
    db
      .from('ledgra_admin_settings')
      .select('value')
      .match({ company_id: companyId, key: 'notifications' })
      .maybeSingle(),
    db
      .from('ledgra_notices')
      .select('event, text')
      .eq('company_id', companyId)
      // The moment of an event is taken just after its notice was written.
      .gte('created_at', new Date(Date.parse(readText(from, '')) - 1000).toISOString())
      .order('created_at')
      .order('id')
      .limit(500),
  ])
  const error = company.error ?? stored.error ?? notices.error
  if (error) throw error
  const { channels, events } = readNotificationSettings(stored.data?.value)
  // Up to 500 notices are read, oldest first, and those whose event isn't ticked for mail are
  // dropped only afterwards.
  const told = (notices.data ?? []).filter(({ event }) => events[event]?.email)
  const to = channels.email?.target ?? ''
  if (!company.data || !channels.email?.enabled || !isEmail(to) || told.length === 0) return
  await writeTo(
    host,
    to,
    company.data,
    'What happened in the books',
    told.map(({ text }) => text),
  )
}
