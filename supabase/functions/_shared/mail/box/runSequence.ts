/*
 * Takes the people standing in a sequence from the database, decides for each whether the letter
 * may go now or has to wait, and writes the moves back with the finished letters. The three
 * callbacks are handed to runSteps; the letters go to the database rather than to a mail server.
 * The window travels from take to act in a shared variable, so take has to come first. nextOpening
 * shifts a due time into that window.
 */
import type { Json } from '#lib/database.generated.ts'
import { fillIn } from '#lib/fillIn.ts'
import { isObject, readList, readNumber, readObject, readText } from '#lib/read.ts'
import { escapeHtml } from '#lib/text.ts'
import { asService } from '../../clients.ts'
import { dataOf } from '../../dataOf.ts'
import type { FunctionHost } from '../../host.ts'
import type { Step } from '../../steps/route.ts'
import { runSteps, type Standing } from '../../steps/runSteps.ts'

interface LetterStep extends Step {
  delayDays: number
  subject: string
  body: string
}

interface Enrolled extends Standing {
  id: string
  email: string
  name: string
  variables: object
}

/** Writes to the people of a sequence whose time has come. An answer ends it for whoever gave one. */
export async function runSequence(host: FunctionHost, p_sequence_id: string): Promise<void> {
  const db = asService(host)
  let hours: SendWindow = {}
  await runSteps<Enrolled, LetterStep>({
    async take() {
      const { steps, standing, window } = readObject(
        dataOf(await db.rpc('postara_take_enrolled', { p_sequence_id })),
      )
      hours = readObject(window)
      const first = readText(readObject(readList(steps)[0]).subject, '')
      return {
        steps: readList(steps)
          .filter(isObject)
          .map(({ id, delay_days, subject, body }, at) => ({
            id: readText(id, ''),
            errorHandling: 'continue',
            delayDays: readNumber(delay_days, 0),
            // Later letters follow up on the first.
            subject: readText(subject, '') || (at > 0 && first ? `Re: ${first}` : ''),
            body: readText(body, ''),
          })),
        standing: readList(standing)
          .filter(isObject)
          .map(({ id, step, tries, woken, email, name, variables }) => ({
            id: readText(id, ''),
            step: readText(step, '') || null,
            tries: readNumber(tries, 0),
            ...(woken === 'time' && { woken }),
            email: readText(email, ''),
            name: readText(name, ''),
            variables: readObject(variables),
          })),
      }
    },
    async act({ delayDays }, standing) {
      const now = new Date()
      return standing.map(({ woken }) => {
        // Whoever was woken has served the delay, so counting it again would put the letter off
        // anew at each look. With 2 days, Friday 10:00 gives Sunday 10:00; a window of weekdays
        // from 09:00 makes that Monday 09:00.
        const due = woken ? now : new Date(now.getTime() + delayDays * 86_400_000)
        const open = nextOpening(due, hours)
        return open > now ? { until: open } : {}
      })
    },
    async settle(moves, step) {
      // A pause is stored as woken by time, the mark by which act later skips the delay. A letter
      // goes along only with a completed step.
      const p_moves = moves.map(({ subject, state, next, dueAt, end, outcome }) => ({
        id: subject.id,
        stood: subject.step,
        next: next?.id ?? null,
        woken: state === 'paused' ? 'time' : null,
        due_at: dueAt?.toISOString() ?? null,
        end: end ?? null,
        error: outcome.failure ?? null,
        ...(state === 'completed' && step && { letter: letterTo(subject, step) }),
      }))
      dataOf(
        await db.rpc('postara_settle_enrolled', {
          p_sequence_id,
          p_step_id: step?.id ?? (null as never),
          p_moves: p_moves as unknown as Json,
        }),
      )
    },
  })
}

function letterTo({ email, name, variables }: Enrolled, { subject, body }: LetterStep) {
  const values = {
    first_name: name.split(/\s+/)[0] || email.split('@')[0],
    recipient_name: name || email,
    recipient_email: email,
    ...variables,
  }
  // The subject is plain text and takes values unchanged. The body is escaped before its line
  // breaks become tags, or those tags would be escaped too.
  return {
    to: [{ email, name }],
    subject: fillIn(subject, values, (value) => value),
    body_html: fillIn(escapeHtml(body).replace(/\n/g, '<br>'), values),
  }
}

/** When letters may leave: hours of some weekdays, 1 being Monday, in somebody's own zone. */
interface SendWindow {
  from?: unknown
  until?: unknown
  zone?: unknown
  days?: unknown
}

/** The time itself where it lies in the window, and otherwise the next quarter of an hour that does. */
export function nextOpening(at: Date, { from, until, zone, days }: SendWindow): Date {
  const start = readText(from, '00:00')
  const end = readText(until, '24:00')
  const weekdays = readList(days)
  const clock = new Intl.DateTimeFormat('en-GB', {
    timeZone: readText(zone, 'UTC'),
    weekday: 'short',
    hour: '2-digit',
    minute: '2-digit',
  })
  const isOpen = (time: Date) => {
    const parts = Object.fromEntries(
      clock.formatToParts(time).map(({ type, value }) => [type, value]),
    )
    const hour = `${parts.hour}:${parts.minute}`
    const day = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'].indexOf(parts.weekday ?? '') + 1
    // Two-digit times compare correctly as text. The end is exclusive: with until at 17:00, 16:59
    // is open and 17:00 is not.
    return hour >= start && hour < end && (weekdays.length === 0 || weekdays.includes(day))
  }
  const quarter = 15 * 60_000
  if (isOpen(at)) return at
  // 700 quarters are 175 hours, a little over a week, so each weekday is tried. From 18:07 the
  // search begins at 18:15.
  for (
    let time = Math.ceil(at.getTime() / quarter) * quarter, tries = 0;
    tries < 700;
    time += quarter, tries++
  ) {
    if (isOpen(new Date(time))) return new Date(time)
  }
  // A window that never opens, such as one whose start equals its end, holds nothing back.
  return at
}
