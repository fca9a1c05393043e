/*
 * Handles seven actions from outside, in two groups. `open`, `times` and `book` find a host's page
 * by name, and the latter two check the wanted length against the meeting type as it is now. The
 * others carry a token, which is turned into the id of one booking before anything is read or
 * changed. `move` and `cancel` fall through to the last lines, so they answer with the booking as
 * it stands after the change.
 */
import { z } from 'zod'
import { timesByDay } from '#lib/booking/freeTimes.ts'
import type { GuestType, HostPage } from '#lib/booking/guestPage.ts'
import { isOfferedIn, isZone } from '#lib/booking/meetingTime.ts'
import { addDays, daysBetween } from '#lib/day.ts'
import { isEmail } from '#lib/email.ts'
import { readObject } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { startOfDayIn } from '#lib/zone.ts'
import { moveBooking } from '../_shared/booking/moveBooking.ts'
import { readFree, readType, takes, takeTime } from '../_shared/booking/takeTime.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { keyedDigest } from '../_shared/outside/codes.ts'
import { openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { callerNetwork } from '../_shared/rights/callerAddress.ts'

const page = { name: z.string().max(100), slug: z.string().max(100) }
const token = z.string().max(100)
const moment = z.iso.datetime({ offset: true })
const days = {
  from: z.iso.date(),
  to: z.iso.date(),
  timezone: z.string().max(100).refine(isZone, 'This time zone isn’t known.'),
}

export const body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('open'), name: page.name, slug: page.slug.optional() }),
  z.object({ action: z.literal('times'), ...page, ...days, minutes: z.int() }),
  z.object({
    action: z.literal('book'),
    ...page,
    /** Of one press, so that a second one books nothing more. */
    requestId: z.uuid(),
    startsAt: moment,
    minutes: z.int(),
    timezone: days.timezone,
    /** It reaches everybody whom a guest invites. */
    guestName: z
      .string()
      .trim()
      .max(200)
      .refine(Boolean, 'Say your name.')
      .refine((name) => !/:\/\/|www\./i.test(name), 'Say your name, without a link.'),
    guestEmail: z
      .string()
      .trim()
      .max(320)
      .refine(isEmail, 'Write the address like ann@example.com.'),
    /** By the ids of the questions. */
    answers: z.record(z.string().max(100), z.string().max(5000)),
    attendees: z
      .array(
        z
          .string()
          .trim()
          .max(320)
          .refine(isEmail, { error: ({ input }) => `Write “${input}” like ann@example.com.` }),
      )
      .max(50)
      .default([]),
  }),
  z.object({ action: z.literal('booking'), token }),
  z.object({ action: z.literal('booking-times'), token, ...days }),
  z.object({ action: z.literal('move'), token, startsAt: moment }),
  z.object({ action: z.literal('cancel'), token, reason: z.string().max(2000).optional() }),
])

/** What guests do without an account: look at a host's page, book an hour, and look after their own booking. */
export default openToOutsiders(async (request, host) => {
  const asked = await readBody(request, body)
  const db = asService(host)
  const limit = async (about: string, most: number) => {
    // The visitor is passed on as the first 32 characters of a keyed digest, not as the network
    // address itself. The count is kept for each `about`, so that many requests for one meeting
    // don't use up another's.
    const p_visitor = keyedDigest(host, `visitor ${callerNetwork(request)}`).slice(0, 32)
    if (dataOf(await db.rpc('let_booking_guest', { p_about: about, p_visitor, p_most: most })))
      return
    throw new Refusal(
      429,
      'throttled',
      'There were very many requests from your network. Please try again in an hour.',
    )
  }

  if (asked.action === 'open') {
    // `host_id` is taken out here, so guests don't get it.
    const { host_id: _, ...shown } = await readPage(host, asked.name, asked.slug)
    return reply(shown as HostPage)
  }
  if (asked.action === 'times' || asked.action === 'book') {
    // The slug is required for these actions, and `readPage` refuses a slug without a type, so
    // there is a first one.
    const found = (await readPage(host, asked.name, asked.slug)).types[0]!
    const type = await readType(host, found.id)
    if (!takes(type, asked.minutes))
      throw new Refusal(
        422,
        'invalid',
        'This meeting has another length by now. Please load the page anew.',
      )
    if (asked.action === 'times') {
      await limit(`times ${found.id}`, 3000)
      const { starts } = await readFree(host, type, { ...stretchOf(asked), minutes: asked.minutes })
      return reply({ slots: timesByDay(starts, asked.timezone, type.show_remaining_spots) })
    }
    const start = Date.parse(asked.startsAt)
    const bookedAlready = async () =>
      dataOf(await db.rpc('find_booking', { p_request_id: asked.requestId }))[0]
    // Asked before the zone and the limit are checked, so that a repeated press still gets its
    // token when those would refuse it.
    const known = await bookedAlready()
    if (known) {
      // The answer was lost, and its guest has chosen another time since.
      if (Date.parse(known.starts_at) !== start) await moveBooking(host, known.id, start, true)
      return reply({ token: known.token })
    }
    if (!isOfferedIn(asked.timezone, found.allowed_timezones)) {
      throw new Refusal(422, 'invalid', 'This meeting isn’t offered in your time zone.')
    }
    await limit(`book ${found.id}`, 100)
    const { answers, notes, phone } = readAnswers(found, asked.answers)
    // The same address given twice counts once.
    const guests = [...new Set(asked.attendees)]
    // The guest takes one of the places: with `max_attendees` at 3, two others pass and three are
    // refused.
    if (guests.length >= found.max_attendees) {
      const most = plural(found.max_attendees - 1, 'other person', 'other people')
      throw new Refusal(422, 'invalid', `You can bring ${most} at most.`)
    }
    // `takeTime` picks the hosts and hands them to this callback with the versions and buffers,
    // and the callback writes the booking. A fixed location wins. Without one, a phone meeting
    // takes the guest's number, and anything else stays empty.
    const booking = await takeTime(
      host,
      type,
      { start, minutes: asked.minutes },
      ({ hosts, versions, buffers }) =>
        db.rpc('book_meeting', {
          p_versions: versions,
          p_booking: {
            workspace_id: type.workspace_id,
            meeting_type_id: type.id,
            title: type.title,
            host_ids: hosts,
            starts_at: new Date(start).toISOString(),
            ends_at: new Date(start + asked.minutes * 60_000).toISOString(),
            buffer_before_minutes: buffers.before,
            buffer_after_minutes: buffers.after,
            status: type.requires_confirmation ? 'pending' : 'confirmed',
            guest_name: asked.guestName,
            guest_email: asked.guestEmail,
            guest_timezone: asked.timezone,
            guest_notes: notes,
            answers,
            additional_attendees: guests.length > 0 ? guests.map((email) => ({ email })) : null,
            location_type: type.location_type,
            location: type.location_details || (type.location_type === 'phone' && phone) || '',
            request_id: asked.requestId,
          },
        }),
    ).catch(async (error) => {
      // Taken by this very press, which arrived twice.
      const booked = await bookedAlready()
      // The other copy of the press has the hour already, so both return the same booking. Any
      // other failure goes on to the caller.
      if (booked) return booked
      throw error
    })
    return reply({ token: booking.token })
  }

  const { id } = await openLink(host, 'daymark', asked.token)
  if (asked.action === 'booking-times') {
    const booking = dataOf(
      await db
        .from('bookings')
        .select('meeting_type_id, host_ids, starts_at, ends_at')
        .eq('id', id)
        .single(),
    )
    // The meeting type may be gone while the booking lives on. There are then no times to offer.
    if (!booking.meeting_type_id) return reply({ slots: {} })
    // The length comes from the booking, not the type, which may have changed since: 09:00 to
    // 09:45 gives 2,700,000 ms, or 45 minutes. `moved` names the booking and its hosts, as this
    // search is for a new time for it.
    const { starts } = await readFree(host, await readType(host, booking.meeting_type_id), {
      ...stretchOf(asked),
      minutes: (Date.parse(booking.ends_at) - Date.parse(booking.starts_at)) / 60_000,
      moved: { id, hosts: booking.host_ids, isByGuest: true },
    })
    return reply({ slots: timesByDay(starts, asked.timezone) })
  }
  if (asked.action === 'move') {
    // Counted by booking, and before the move is tried, so refused moves count as well.
    await limit(`move ${id}`, 20)
    await moveBooking(host, id, Date.parse(asked.startsAt), true)
  }
  if (asked.action === 'cancel') {
    dataOf(await db.rpc('cancel_as_guest', { p_id: id, p_reason: asked.reason ?? '' }))
  }
  const shown = readObject(dataOf(await db.rpc('booking_for_guest', { p_id: id })))
  // Promises letters only where the booking says so and this host has a mail server set.
  return reply({ ...shown, is_mailed: shown.is_mailed === true && Boolean(host.env('SMTP_HOST')) })
})

async function readPage(host: FunctionHost, name: string, slug?: string) {
  // An absent or empty slug is left out of the call altogether.
  const found = dataOf(
    await asService(host).rpc('find_booking_page', { p_name: name, ...(slug && { p_slug: slug }) }),
  ) as unknown as (HostPage & { host_id: string }) | null
  // A page without types is still shown when no slug was asked for. With a slug, no type means
  // that the link leads nowhere.
  if (found && (!slug || found.types.length > 0)) return found
  throw new Refusal(
    404,
    'not_found',
    'There is nothing to book at this address. Ask whoever sent it for a new one.',
  )
}

function stretchOf({ from, to, timezone }: { from: string; to: string; timezone: string }) {
  // Both are dates like 2027-06-15, which sort correctly as text. July and August together still
  // pass.
  if (to < from || daysBetween(from, to) > 62)
    throw new Refusal(422, 'invalid', 'Ask for two months at most.')
  // The stretch ends where the day after `to` begins, so the last day is whole, and the same date
  // twice gives one full day. Days are added as dates, so one of 23 or 25 hours comes out right.
  return { from: startOfDayIn(timezone, from), until: startOfDayIn(timezone, addDays(to, 1)) }
}

/** Where a guest is called, their number goes to everybody whom they invite: it holds no words. */
const phoneNumber = /^[+(\p{Nd}][\p{Nd}\p{Pd}\s()./−]{2,40}(\s*(ext|x)\.?\s*\p{Nd}{1,8})?$/iu

/** The answers with their questions, as these were asked. */
function readAnswers({ questions }: GuestType, given: Record<string, string>) {
  const answers: { question_id: string; label: string; answer: string }[] = []
  // Goes by the type's questions and not by what was sent, so answers under unknown ids are
  // dropped.
  for (const { id, label, is_required, built_in, question_type, options } of questions) {
    // The name and address come in fields of their own, so these two are never missed here, even
    // if required.
    if (built_in === 'name' || built_in === 'email') continue
    const answer = given[id]?.trim() ?? ''
    if (!answer && is_required) throw new Refusal(422, 'invalid', `Please answer “${label}”.`)
    // Several choices arrive as one text with a line for each. "Red\nBlue" passes if both are
    // options, and one unknown line refuses the whole answer.
    if (answer && options?.length && !answer.split('\n').every((part) => options.includes(part))) {
      throw new Refusal(422, 'invalid', `Please choose an answer to “${label}”.`)
    }
    // Normalizing turns full-width digits into plain ones for the test, while the answer is kept
    // as typed. The pattern names the minus sign separately, because it isn't among the dashes of
    // `\p{Pd}`.
    if (answer && question_type === 'phone' && !phoneNumber.test(answer.normalize('NFKC'))) {
      throw new Refusal(422, 'invalid', `Write “${label}” like +49 30 1234567.`)
    }
    if (answer) answers.push({ question_id: id, label, answer })
  }
  const own = (kind: string) => {
    const id = questions.find(({ built_in }) => built_in === kind)?.id
    // Without such a question the id is `undefined`, which matches no answer, so the result is
    // null, as it is for one left empty.
    return answers.find(({ question_id }) => question_id === id)?.answer ?? null
  }
  return { answers, notes: own('notes'), phone: own('phone') }
}
