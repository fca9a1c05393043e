import type { Json } from '#lib/database.generated.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { linkPlace } from './letterLinks.ts'
import { mailboxOf } from './mailbox.ts'
import { lastingMailServer } from './smtp.ts'
import { whatBecame } from './whatBecame.ts'
import { type Letter, type Mailing, writeLetter } from './writeLetter.ts'

/** After this long others have their turn, and the rest goes on right after them. */
const slice = 10_000
/** The same where calls are brief, in letters. */
const briefly = 500
/** The next brief call comes after this long. */
const nextCall = 5000
/** Handed out at once: as many may be uncertain when this ends in the middle. */
const batch = 20
/** After this long a mail server may have been set up. */
const noServer = 300_000

interface Claimed {
  letters: Letter[]
  mailings: Mailing[]
  next?: string | null
}

/** Sends what waits. Each letter is marked in the database before the mail server hears of it. */
export async function sendLetters(_: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const server = lastingMailServer(host.env)
  const returns = mailboxOf(host.env)?.address
  const mailings = new Map<string, Mailing>()
  const underway = new Set<Promise<void>>()
  const news: Json[] = []
  const end = Date.now() + slice
  let left = host.isBrief ? briefly : Number.POSITIVE_INFINITY
  let isHeld = false
  // More than an hour's worth is never claimed, whoever else sends.
  const perHour = Number(host.env('MAIL_PER_HOUR')) || undefined

  async function claim(): Promise<Claimed> {
    const data = dataOf(
      await db.rpc('claim_letters', {
        p_most: server ? batch : 0,
        p_per_hour: perHour,
        p_known: [...mailings.keys()],
      }),
    )
    return data as unknown as Claimed
  }

  async function tell(): Promise<void> {
    const events = news.splice(0)
    if (events.length === 0) return
    try {
      await ask(db.rpc('note_letters', { p_events: events }))
    } catch (error) {
      news.push(...events)
      throw error
    }
  }

  const write = async (mailing: Mailing, letter: Letter) =>
    writeLetter(mailing, letter, {
      from: server?.from ?? '',
      links: linkPlace(host),
      returns,
      suite: host.env('PAGE_URL'),
    })

  async function send(letter: Letter): Promise<void> {
    const mailing = mailings.get(letter.mailing_id)
    if (!mailing || !server) return
    // Many wait for a connection while this may end. What one person wrote is noted when the server is about to get it:
    // until then, another runner can send it.
    let isHere = false
    const begin = async () => {
      isHere = true
      const { id, attempts } = letter
      const begun = dataOf(await db.rpc('begin_letter', { p_id: id, p_attempts: attempts }))
      if (!begun) throw new Error('Somebody else sends this letter.')
      isHere = false
    }
    const became = await write(mailing, letter).then(
      (message) =>
        server
          .send(mailing.can_leave ? message : { ...message, begin })
          .then(() => ({ event: 'sent' }), whatBecame),
      (error: Error) => ({ event: 'failed', error: error.message }),
    )
    if (isHere) return
    isHeld ||= became.event === 'held'
    news.push({ id: letter.id, at: new Date().toISOString(), ...became })
    // What one person wrote to another is noted at once: should this end now, nobody wonders whether it arrived. A
    // newsletter's letters wait for the next round, and so does what can't be noted.
    if (!mailing.can_leave) await tell().catch(() => {})
  }

  async function ask(result: PromiseLike<{ error: unknown }>): Promise<void> {
    const { error } = await result
    if (error) throw error
  }

  try {
    if (returns) await ask(db.rpc('wake_mailbox', { p_after: 60 }))
    let next: string | null | undefined = new Date().toISOString()
    while (Date.now() < end && left > 0 && !isHeld) {
      if (underway.size >= batch) {
        await Promise.race(underway)
        continue
      }
      await tell()
      const claimed = await claim()
      for (const mailing of claimed.mailings) mailings.set(mailing.id, mailing)
      left -= claimed.letters.length
      for (const letter of claimed.letters) {
        const sent = send(letter).finally(() => underway.delete(sent))
        underway.add(sent)
      }
      if (!server) {
        // There may be much to send, but nobody to take it: asked again and again, the others would wait.
        next = claimed.next && new Date(Date.now() + noServer).toISOString()
        break
      }
      if (claimed.letters.length > 0) continue
      if (underway.size > 0) await Promise.all(underway)
      else if (!claimed.next || Date.parse(claimed.next) > Date.now()) {
        next = claimed.next
        break
      }
    }
    if (left <= 0) next = new Date(Date.now() + nextCall).toISOString()
    await Promise.all(underway)
    await tell()
    // Whoever claims letters has them looked after again in a minute, which is soon enough for a server that is away.
    if (next && !isHeld) await ask(db.rpc('wake_mail', { p_at: next }))
  } finally {
    server?.close()
  }
}
