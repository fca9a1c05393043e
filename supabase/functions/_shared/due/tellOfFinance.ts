import { randomUUID } from 'node:crypto'
import { isEmail } from '#lib/email.ts'
import { eventLabel } from '#lib/ledger/financeEvents.ts'
import { readLocaleSettings } from '#lib/ledger/localeSettings.ts'
import { quietUntil, readNotificationSettings } from '#lib/ledger/notifications.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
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
    db.from('ledgra_companies').select('name, settings').eq('id', companyId).maybeSingle(),
    db
      .from('ledgra_admin_settings')
      .select('value, secrets')
      .match({ company_id: companyId, key: 'notifications' })
      .maybeSingle(),
  ])
  if (company.error ?? stored.error) throw company.error ?? stored.error
  if (!company.data) return
  const { name, settings } = company.data
  const own = readNotificationSettings(stored.data?.value)
  const text = readText(notice.text, '') || eventLabel(event)

  if (notice.channel === 'email') {
    const to = readText(notice.to, '')
    const counted = await db.rpc('count_letter', { p_to: to, p_sender: null as never })
    if (counted.error) throw counted.error
    await host.sendMail(
      letter({
        to,
        subject: `${name}: ${eventLabel(event)}`,
        heading: eventLabel(event),
        paragraphs: [text],
        button: { label: `Open ${name}`, link: `${requiredEnv(host, 'PAGE_URL')}/fiscora` },
        note: 'Admins of the company choose in its settings who is written to, and about what.',
      }),
    )
    return
  }
  if (notice.channel) {
    const address = readText(readObject(stored.data?.secrets)[String(notice.channel)], '')
    if (!address) return
    const { status } = await outgoingFetch(host, address, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ text: `${name}: ${text}` }),
      timeLimit: 10_000,
      sizeLimit: 100_000,
    })
    if (status < 200 || status > 299) throw new Error(`The channel answered ${status}.`)
    return
  }

  const isWanted = (channel: string) =>
    stored.data !== null && own.channels[channel]?.enabled && own.events[event]?.[channel]
  const rules = readList(readObject(readObject(settings).automation).rules).map(readObject)
  const letters = [
    isWanted('email') && own.channels.email?.target,
    ...rules.map((rule) => rule.enabled === true && rule.event === event && rule.email),
  ].filter((to): to is string => typeof to === 'string' && isEmail(to))
  const recipients = [
    ...[...new Set(letters)].map((to) => ({ channel: 'email', to })),
    ...['slack', 'teams'].filter(isWanted).map((channel) => ({ channel })),
  ]
  const { timezone } = readLocaleSettings(readObject(settings).locale)
  const due = quietUntil(new Date(), own.quiet_hours, timezone) ?? new Date()
  for (const recipient of recipients) {
    const { error } = await db.rpc('schedule_work', {
      p_kind: 'fiscora-notice',
      p_payload: { company_id: companyId, event, text, ...recipient },
      p_due_at: due.toISOString(),
      p_occasion: randomUUID(),
    })
    if (error) throw error
  }
}
