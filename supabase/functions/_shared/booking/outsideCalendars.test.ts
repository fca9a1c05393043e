/*
 * Checks that a connected Google calendar keeps hours from being booked, with a test backend and a
 * small JSON server that plays Google. The server answers from shared variables: `events` is the
 * calendar, `isSilent` makes it fail, `isWrong` makes it answer like a stranger. The single test
 * is one long sequence that changes these, calls `later` so that the calendar is asked again, and
 * books. Earlier bookings and events stay, so its steps can't be reordered freely.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openJsonServer } from '../../../../tests/ground/jsonServer.ts'

let backend: TestBackend
let google: Awaited<ReturnType<typeof openJsonServer>>
let ann: TestUser
let slug: string
let events: Record<'start' | 'end', { dateTime: string }>[] = []
let isSilent = false
let isWrong = false

/**
 * Open around the clock, and below on all seven weekdays, so that no refusal comes from the
 * booking hours.
 */
const whole = [{ start: '00:00', end: '24:00' }]
const day = '2027-04-06'

beforeAll(async () => {
  // One server stands for sign-in, Meet and calendar. What ends in neither `/token` nor `/spaces`
  // is taken for a question about events.
  google = await openJsonServer(({ path, query }) => {
    if (path.endsWith('/token')) {
      // The claims of an id token are its middle part, between two dots. The address in them is
      // what `finish` is expected to give back.
      const claims = Buffer.from(JSON.stringify({ email: 'ann@gmail.example' })).toString(
        'base64url',
      )
      return {
        access_token: 'key',
        refresh_token: 'another',
        expires_in: 3600,
        id_token: `x.${claims}.x`,
        scope:
          'https://www.googleapis.com/auth/calendar.events.readonly https://www.googleapis.com/auth/meetings.space.created',
      }
    }
    if (path.endsWith('/spaces')) return { meetingUri: 'https://meet.example/abc' }
    // Comes after sign-in and Meet, which go on answering while the calendar is silent or wrong.
    if (isSilent) throw 500
    if (isWrong) return { message: 'Please sign in to this network.' }
    // Leaves out what starts at or after `timeMax`, so the event of 2028 appears only if the
    // reader looks that far ahead. Dates written this way sort as text.
    const until = query.get('timeMax') ?? ''
    return { items: events.filter(({ start }) => start.dateTime < until) }
  })
  backend = await openTestBackend({
    PAGE_URL: 'https://page.example.com',
    ALLOW_LOCAL_CALLS: 'true',
    GOOGLE_CLIENT_ID: 'us',
    GOOGLE_LOGIN_SERVER: google.url,
    GOOGLE_API_SERVER: google.url,
    GOOGLE_MEET_SERVER: google.url,
  })
  ann = await backend.user('ann')
  const workspace_id = await backend.workspace(ann)
  await ann.client.from('profiles').update({ username: 'ann' }).eq('user_id', ann.id).throwOnError()
  const p_days = Object.fromEntries([0, 1, 2, 3, 4, 5, 6].map((weekday) => [weekday, whole]))
  await ann.client.rpc('save_booking_hours', { p_days, p_zone: 'UTC' }).throwOnError()
  // A step shorter than the meeting: it can move into its own half hour.
  await ann.client
    .from('daymark_settings')
    .upsert({ user_id: ann.id, step_minutes: 15 }, { onConflict: 'user_id' })
    .throwOnError()
  // Zero days ahead means no last day, which the booking in 2028 needs.
  const type = {
    workspace_id,
    title: 'Call',
    min_notice_hours: 0,
    max_days_ahead: 0,
    location_type: 'google_meet',
  }
  const { data } = await ann.client
    .from('meeting_types')
    .insert(type)
    .select('slug')
    .single()
    .throwOnError()
  slug = data.slug
})
afterAll(async () => {
  await backend.close()
  await google.close()
})

/**
 * Sent without signing in, as a guest does. The status joins the answer as `code`.
 */
const call = async (body: object) => {
  const request = new Request('http://backend.test/functions/v1/daymark-page', {
    method: 'POST',
    body: JSON.stringify(body),
  })
  const response = await backend.app.fetch(request)
  const answer: Record<string, unknown> = await response.json()
  return { ...answer, code: response.status } as Record<string, unknown>
}
/**
 * Half an hour from `time` in UTC: `10:30` lies within an event from ten to eleven.
 */
const book = (time: string, on = day) =>
  call({
    action: 'book',
    name: 'ann',
    slug,
    requestId: crypto.randomUUID(),
    startsAt: `${on}T${time}:00Z`,
    minutes: 30,
    timezone: 'UTC',
    guestName: 'Gus',
    guestEmail: 'gus@guests.example',
    answers: {},
  })
/**
 * The summary is there to be searched for at the end, when no stored row may contain it. `more`
 * comes last and so can replace any field.
 */
const event = (from: string, to: string, more: object = {}) => ({
  iCalUID: crypto.randomUUID(),
  summary: 'Surgery, do not tell',
  start: { dateTime: `${day}T${from}:00Z` },
  end: { dateTime: `${day}T${to}:00Z` },
  ...more,
})
/** What was read half a minute ago is asked about anew. */
const later = () =>
  backend.context.engine.asOwner((db) =>
    db.query(`update daymark_connections set read_at = now() - interval '1 hour'`),
  )

it('keeps the hours free at which a host is busy elsewhere, also once that calendar falls silent', async () => {
  const connect = async (body: object) =>
    (await ann.client.functions.invoke('daymark-connect', { body })).data
  const { url } = await connect({
    action: 'begin',
    provider: 'google',
    returnTo: 'https://page.example.com/daymark',
  })
  // Ties `finish` to the sign-in that `begin` opened.
  const state = new URL(url).searchParams.get('state')
  // The first event blocks its hour, the second is marked as transparent and doesn't: hence 409 at
  // 10:30 and 200 at 12:00.
  events = [event('10:00', '11:00'), event('12:00', '13:00', { transparency: 'transparent' })]
  expect(await connect({ action: 'finish', code: 'code', state })).toMatchObject({
    address: 'ann@gmail.example',
  })

  expect((await book('10:30')).code).toBe(409)
  expect((await book('12:00')).code).toBe(200)
  // Asked afresh: something came in since.
  events.push(event('14:00', '15:00'))
  // Without this the calendar would still count as fresh for thirty seconds, and the new event
  // would go unseen.
  await later()
  expect((await book('14:30')).code).toBe(409)
  // With no answer to be had, 10:00 must be refused from what was stored before, while 16:00 stays
  // bookable.
  isSilent = true
  await later()
  expect((await book('10:00')).code).toBe(409)
  const booked = await book('16:00')
  expect(booked.code).toBe(200)
  isSilent = false
  // A network that wants a password answers for the calendar: that isn't an empty one.
  isWrong = true
  await later()
  expect((await book('10:00')).code).toBe(409)
  isWrong = false
  // Guests of this event type can book as far ahead as they like.
  const surgery = '2028-01-11'
  const [start, end] = ['10:00', '11:00'].map((time) => ({ dateTime: `${surgery}T${time}:00Z` }))
  events.push({ ...event('10:00', '11:00'), start: start!, end: end! })
  await later()
  expect((await book('10:30', surgery)).code).toBe(409)

  // Our own letter came back as an event: it doesn't keep the booking from moving by half an hour.
  const { data } = await ann.client
    .from('bookings')
    .select('id')
    .eq('starts_at', `${day}T16:00:00Z`)
    .single()
    .throwOnError()
  events.push(event('16:00', '16:30', { iCalUID: `booking-${data.id}@daymark` }))
  await later()
  // The new half hour from 16:15 overlaps both the booking's old one and the event that mirrors
  // it, so the move succeeds only if neither counts.
  const moved = await call({ action: 'move', token: booked.token, startsAt: `${day}T16:15:00Z` })
  expect(moved.code).toBe(200)
  // What she has booked with somebody else keeps her busy, though the letter was ours as well.
  events.push(event('18:00', '18:30', { iCalUID: `booking-${crypto.randomUUID()}@daymark` }))
  await later()
  expect((await book('18:00')).code).toBe(409)
  // What the hours are for is kept nowhere.
  const { rows } = await backend.context.engine.asOwner((db) =>
    db.query(`select b::text from daymark_busy_times b where b::text ilike '%surgery%'`),
  )
  expect(rows).toEqual([])
  // Does the work still due, after which the booking is expected to bear the link the server gives
  // for `/spaces`.
  await backend.service.functions.invoke('run-due-work')
  expect(await call({ action: 'booking', token: booked.token })).toMatchObject({
    meeting_url: 'https://meet.example/abc',
  })
}, 60_000)
