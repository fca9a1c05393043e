/*
 * Plays guests, hosts and colleagues against a test backend and checks answers, stored rows and
 * the calendar files in the letters sent. The tests share one backend, one workspace and the users
 * ann and ben, and run in order: names, bookings and deletions stay for the tests after them.
 * Their dates are therefore spread out, so that one test's bookings don't fill another's hours.
 * Most go through `addType` for a meeting type of their own, `book` and `call` for the guest's
 * side, and `work` before they read letters.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openMailServer } from '../../../tests/ground/mailServer.ts'

let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
let ann: TestUser
let ben: TestUser
let workspace_id: string

/**
 * Each weekday is open around the clock, so a refusal below comes from the rule under test and not
 * from the hour or weekday chosen.
 */
const week = Object.fromEntries(
  [0, 1, 2, 3, 4, 5, 6].map((day) => [day, [{ start: '00:00', end: '24:00' }]]),
)

beforeAll(async () => {
  // The mail server comes first because the backend is opened with its settings. They are closed
  // the other way round.
  server = await openMailServer()
  backend = await openTestBackend({ PAGE_URL: 'https://page.example.com', ...server.settings })
  ;[ann, ben] = await Promise.all([backend.user('ann'), backend.user('ben')])
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
  // This username is the `name` under which `book` looks for the page.
  await ann.client.from('profiles').update({ username: 'ann' }).eq('user_id', ann.id).throwOnError()
  // Ben needs saved hours too: a colleague without them can't be added as a host, as a later test
  // shows with Eve.
  for (const { client } of [ann, ben]) {
    await client.rpc('save_booking_hours', { p_days: week, p_zone: 'Europe/Berlin' }).throwOnError()
  }
})
afterAll(async () => {
  await backend.close()
  await server.close()
})

const call = async (body: object) => {
  const response = await backend.app.fetch(
    new Request('http://backend.test/functions/v1/daymark-page', {
      method: 'POST',
      body: JSON.stringify(body),
    }),
  )
  const answer: Record<string, unknown> = await response.json()
  // The HTTP status is spread in last, so it wins over a `code` in the body itself.
  return { ...answer, code: response.status } as Record<string, unknown>
}
const addType = async (more: object = {}) => {
  // `more` comes last and can override the defaults, such as the notice of 0 hours.
  const row = { workspace_id, title: 'Intro', min_notice_hours: 0, max_days_ahead: 0, ...more }
  const { data } = await ann.client
    .from('meeting_types')
    .insert(row)
    .select()
    .single()
    .throwOnError()
  return data
}
/**
 * Each call gets a new `requestId` and guest address, so two calls count as two presses. A test
 * that wants a repeated press passes its own `requestId`.
 */
const book = (slug: string, startsAt: string, more: object = {}) =>
  call({
    action: 'book',
    name: 'ann',
    slug,
    requestId: randomUUID(),
    startsAt,
    minutes: 30,
    timezone: 'America/New_York',
    guestName: 'Gus',
    guestEmail: `${randomUUID()}@guests.example`,
    answers: {},
    ...more,
  })
/** What some lines of the calendar files say that came with somebody's letters. */
const filesTo = (address: string, names: string[]) =>
  server.lettersTo(address).flatMap((letter) => {
    // Skips from the calendar part's type to the blank line that ends its headers, then takes the
    // run of base64 after it. A letter without such a part adds nothing to the list.
    const [, base64] = /text\/calendar[\s\S]*?\r\n\r\n([A-Za-z0-9+/=\r\n]+)/.exec(letter) ?? []
    if (!base64) return []
    const file = Buffer.from(base64, 'base64').toString()
    // Takes the first line that begins with the name and a colon. A name that isn't there gives
    // `undefined`, and so would one followed by parameters, like `DTSTART;TZID=…`.
    return [names.map((name) => new RegExp(`^${name}:(.*)$`, 'm').exec(file)?.[1]?.trim())]
  })
const work = async () => {
  // Goes through the due work three times in a row and stops the test at the first run that
  // reports an error.
  for (let run = 0; run < 3; run += 1) {
    expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  }
}

it('gives each hour once, however many press for it in the night when clocks change', async () => {
  const type = await addType({ title: 'Race' })
  // 02:30 comes twice in Berlin that night.
  const hours = ['2027-10-31T00:30:00Z', '2027-10-31T01:30:00Z', '2027-10-31T02:00:00Z']
  const zones = ['Europe/Berlin', 'America/New_York', 'Asia/Kolkata', 'Pacific/Auckland', 'UTC']
  // Press 0 takes the first hour in Berlin, press 1 the second in New York, press 3 the first
  // again in Auckland. With 3 hours and 5 zones, all 15 pairs come up, and each hour is pressed 16
  // or 17 times.
  const presses = Array.from({ length: 50 }, (_, i) =>
    book(type.slug, hours[i % hours.length]!, { timezone: zones[i % zones.length] }),
  )
  const answers = await Promise.all(presses)
  expect(answers.filter(({ code }) => code === 200)).toHaveLength(hours.length)
  // The 47 others must be told that the hour is taken. Any other status, such as a 500 from a
  // clash in the database, fails here.
  expect(new Set(answers.map(({ code }) => code))).toEqual(new Set([200, 409]))
  const { data } = await ann.client
    .from('bookings')
    .select('starts_at')
    .eq('meeting_type_id', type.id)
    .throwOnError()
  // `sort()` compares as text, which suits these numbers because all have 13 digits. `hours` is
  // already in order.
  expect(data.map(({ starts_at }) => Date.parse(starts_at)).sort()).toEqual(
    hours.map((hour) => Date.parse(hour)),
  )
}, 120_000)

it('books once for two presses, and moves the same event in everybody’s calendar', async () => {
  const type = await addType({ title: 'Moving' })
  const guestEmail = 'gus@guests.example'
  const requestId = randomUUID()
  // Both presses carry one `requestId` and run at the same time, so either may come first. Both
  // must end with the same token.
  const [first, second] = await Promise.all(
    [1, 2].map(() => book(type.slug, '2027-05-03T09:00:00Z', { requestId, guestEmail })),
  )
  expect([first!.code, second!.token]).toEqual([200, first!.token])
  await work()
  const { token } = first!
  // Half an hour on: its own hour doesn't stand in its way.
  const moved = await call({ action: 'move', token, startsAt: '2027-05-03T09:30:00Z' })
  expect(moved).toMatchObject({ code: 200, starts_at: '2027-05-03T09:30:00+00:00' })
  await work()
  expect((await call({ action: 'cancel', token, reason: 'Measles' })).code).toBe(200)
  await work()
  // The guest's reason for cancelling is for the host: Ann's letters hold it, the guest's don't.
  const tell = (address: string) => server.lettersTo(address).join('').includes('Measles')
  expect([tell(ann.email), tell(guestEmail)]).toEqual([true, false])
  const files = filesTo(guestEmail, ['METHOD', 'UID', 'SEQUENCE', 'DTSTART'])
  const uid = files[0]![1]
  // The UID stays the same while the sequence rises from 0 to 2, which is how a calendar knows the
  // event as one and takes the newer version. The cancellation carries the moved time, 09:30, not
  // the first one.
  expect(files).toEqual([
    ['REQUEST', uid, '0', '20270503T090000Z'],
    ['REQUEST', uid, '1', '20270503T093000Z'],
    ['CANCEL', uid, '2', '20270503T093000Z'],
  ])
  // The hour is free again.
  expect((await book(type.slug, '2027-05-03T09:30:00Z')).code).toBe(200)
}, 60_000)

it('gives no time that isn’t offered', async () => {
  const type = await addType({ title: 'Round hours' })
  // The whole day is free, so 09:05 fails because starts aren't offered at that minute, not
  // because something is in the way.
  expect((await book(type.slug, '2027-06-01T09:05:00Z')).code).toBe(409)
  const { token } = await book(type.slug, '2027-06-01T09:00:00Z')
  // Moving keeps to the same starts: 09:35 is refused although the booking ends at 09:30, while
  // 09:30 itself is fine.
  expect((await call({ action: 'move', token, startsAt: '2027-06-01T09:35:00Z' })).code).toBe(409)
  expect((await call({ action: 'move', token, startsAt: '2027-06-01T09:30:00Z' })).code).toBe(200)
}, 30_000)

it('lets no host act as their guest', async () => {
  const type = await addType({ title: 'Guarded' })
  const { token } = await book(type.slug, '2027-09-01T09:00:00Z')
  expect(token).toEqual(expect.any(String))
  // With the id of the press, a second press gives the guest’s link.
  for (const secret of ['token', 'request_id'] as const) {
    // The select itself has to fail, even for the host. An empty list wouldn't do, as it could
    // also mean that there are no bookings.
    const { error } = await ann.client.from('bookings').select(secret)
    expect(error?.code).toBe('42501')
  }
})

it('keeps the hour of a request until its host answers', async () => {
  const type = await addType({ title: 'Asked', requires_confirmation: true })
  const start = '2027-06-01T10:00:00Z'
  const { token } = await book(type.slug, start)
  // Nobody has confirmed yet, but the pending request already holds the hour against another
  // guest.
  expect((await book(type.slug, start)).code).toBe(409)
  const { data } = await ann.client
    .from('bookings')
    .select('id, status')
    .eq('meeting_type_id', type.id)
    .single()
    .throwOnError()
  expect(data.status).toBe('pending')
  const answer = (client: TestUser['client'], p_status: string) =>
    client.rpc('settle_bookings', { p_ids: [data.id], p_status }).throwOnError()
  // The call returns how many bookings it settled. Ben is an editor in the workspace but not the
  // host, so his answer changes none, and Ann's afterwards still finds the request open.
  expect((await answer(ben.client, 'confirmed')).data).toBe(0)
  expect((await answer(ann.client, 'confirmed')).data).toBe(1)
  expect(await call({ action: 'booking', token })).toMatchObject({ status: 'confirmed' })
}, 60_000)

it('lets a host move a booking to an hour for which guests would be too late', async () => {
  const type = await addType({ title: 'Early', min_notice_hours: 72 })
  const hour = 3_600_000
  // Rounds up to the next full hour before adding: at 10:20, `inHours(5)` is 16:00. Full hours are
  // among the starts on offer.
  const inHours = (count: number) =>
    new Date((Math.ceil(Date.now() / hour) + count) * hour).toISOString()
  const { token } = await book(type.slug, inHours(80))
  const { data } = await ann.client.from('bookings').select('id').eq('meeting_type_id', type.id)
  // The first hour, 80 ahead, meets the notice of 72. Five hours ahead doesn't, so the guest is
  // refused where the host, through daymark-move, isn't.
  expect((await call({ action: 'move', token, startsAt: inHours(5) })).code).toBe(409)
  const body = { bookingId: data![0]!.id, startsAt: inHours(5) }
  expect((await ann.client.functions.invoke('daymark-move', { body })).error).toBeNull()
  const moved = await call({ action: 'booking', token })
  expect(Date.parse(String(moved.starts_at))).toBe(Date.parse(inHours(5)))
}, 60_000)

it('takes a meeting out of all calendars whose guest asks for another time that doesn’t suit', async () => {
  const type = await addType({ title: 'Declined', requires_confirmation: true })
  const [guestEmail, friend] = ['gil@guests.example', 'fay@guests.example']
  const { token } = await book(type.slug, '2027-06-08T10:00:00Z', {
    guestEmail,
    attendees: [friend],
  })
  const { data } = await ann.client.from('bookings').select('id').eq('meeting_type_id', type.id)
  // Work runs before and after the answer, so that the letters of the step before go out on their
  // own and aren't overtaken by the next change.
  const answer = async (p_status: string) => {
    await work()
    const p_ids = data!.map(({ id }) => id)
    await ann.client.rpc('settle_bookings', { p_ids, p_status }).throwOnError()
    await work()
  }
  await answer('confirmed')
  // The guest's move turns the confirmed booking back into a request, which is why the host can
  // reject it afterwards.
  expect((await call({ action: 'move', token, startsAt: '2027-06-08T12:00:00Z' })).code).toBe(200)
  await answer('rejected')
  // The first file already has sequence 1, because the unanswered request put nothing into a
  // calendar. Its confirmation is 1, the guest's move 2 and still tentative, the rejection 3.
  const expected = [
    ['REQUEST', '1', 'CONFIRMED'],
    ['REQUEST', '2', 'TENTATIVE'],
    ['CANCEL', '3', 'CANCELLED'],
  ]
  // Ann's letters also hold files from other tests, so the list is cut down to this title before
  // it is compared.
  for (const reader of [guestEmail, friend, ann.email]) {
    const files = filesTo(reader, ['METHOD', 'SEQUENCE', 'STATUS', 'SUMMARY'])
      .filter(([, , , title]) => title?.startsWith('Declined'))
      .map((file) => file.slice(0, 3))
    expect(files, reader).toEqual(expected)
  }
}, 60_000)

it('refuses an hour into which a meeting reaches that was planned after the page was opened', async () => {
  const type = await addType({ title: 'Stale' })
  const start = '2027-06-15T15:30:00Z'
  // Tokyo is nine hours ahead of UTC, so this day runs from 15:00Z on the 14th to 15:00Z on the
  // 15th.
  const day = { from: '2027-06-15', to: '2027-06-15', timezone: 'Asia/Tokyo' }
  const offered = async () => {
    const { slots } = await call({
      action: 'times',
      name: 'ann',
      slug: type.slug,
      minutes: 30,
      ...day,
    })
    return JSON.stringify(slots)
  }
  // The last half hour of a day in Tokyo, and a meeting that begins with the next one.
  const last = '2027-06-15T14:30:00.000Z'
  expect(await offered()).toContain(last)
  const plan = (starts_at: string, ends_at: string) =>
    ann.client
      .from('workspace_meetings')
      .insert({ workspace_id, title: 'Board', starts_at, ends_at })
      .throwOnError()
  // The booking at 15:30Z would last until 16:00Z and run into this meeting at 15:45Z, although
  // its start is still free.
  await plan('2027-06-15T15:45:00Z', '2027-06-15T16:30:00Z')
  expect((await book(type.slug, start)).code).toBe(409)
  await ann.client
    .from('meeting_types')
    .update({ buffer_after_minutes: 60 })
    .eq('id', type.id)
    .throwOnError()
  // The slot from 14:30Z to 15:00Z needs an hour after it now, until 16:00Z. That reaches into the
  // meeting at 15:45Z, which lies on the next day in Tokyo, so the search must look past the day
  // asked for.
  expect(await offered()).not.toContain(last)
}, 60_000)

it('moves the booking whose answer was lost once its guest presses for another hour', async () => {
  const type = await addType({ title: 'Lost' })
  const requestId = randomUUID()
  const { token } = await book(type.slug, '2027-06-21T10:00:00Z', { requestId })
  // The same press with another hour moves the first booking instead of adding one, hence the same
  // token.
  const again = await book(type.slug, '2027-06-21T12:00:00Z', { requestId })
  expect(again.token).toBe(token)
  expect((await call({ action: 'booking', token })).starts_at).toBe('2027-06-21T12:00:00+00:00')
  // It came to nothing meanwhile: the next press is a new booking.
  await call({ action: 'cancel', token })
  // A cancelled booking no longer answers to its `requestId`, so this press goes through as new.
  const anew = await book(type.slug, '2027-06-21T14:00:00Z', { requestId })
  expect(await call({ action: 'booking', token: anew.token })).toMatchObject({
    status: 'confirmed',
    starts_at: '2027-06-21T14:00:00+00:00',
  })
}, 60_000)

it('takes a phone number for what it is', async () => {
  const type = await addType({ title: 'Call', location_type: 'phone' })
  const { data } = await ann.client
    .from('meeting_type_questions')
    .insert({ meeting_type_id: type.id, built_in: 'phone', label: 'Phone', question_type: 'phone' })
    .select('id')
    .single()
    .throwOnError()
  const answer = async (number: string, startsAt: string) =>
    (await book(type.slug, startsAt, { answers: { [data.id]: number } })).code
  // Words are refused. An extension passes, and so do full-width digits with minus signs.
  const numbers = ['Win at x.example/1234', '(030) 123 45-67 ext. 8', '０９０−1234−5678']
  const codes = []
  // The answers take 10:00, 11:00 and 12:00 in turn, so that no number is refused for a taken
  // hour.
  for (const [i, number] of numbers.entries()) {
    codes.push(await answer(number, `2027-06-24T1${i}:00:00Z`))
  }
  expect(codes).toEqual([422, 200, 200])
}, 60_000)

it('drops nobody whom a guest wants to bring', async () => {
  const type = await addType({ title: 'Trio', is_group_booking: true, max_attendees: 3 })
  const [one, two, three] = ['one@x.example', 'two@x.example', 'three@x.example']
  const bring = (...attendees: unknown[]) => book(type.slug, '2027-06-22T10:00:00Z', { attendees })
  // `max_attendees` counts the guest as well: three others would make four people, two make three.
  // The refused press leaves the hour free for the next one.
  expect((await bring(one, two, three)).code).toBe(422)
  expect((await bring(one, two)).code).toBe(200)
}, 60_000)

it('lets no colleague close somebody’s hours with a meeting that nothing can write', async () => {
  const meetings = () => ben.client.from('workspace_meetings')
  const row = { workspace_id, title: 'Trap', starts_at: '2027-06-23T10:00:00Z' }
  // An end without limit, one in the year 12000 and a made-up zone are each turned down on insert,
  // so none of them can block a calendar.
  const refused = await Promise.all([
    meetings().insert({ ...row, ends_at: 'infinity' }),
    meetings().insert({ ...row, ends_at: '12000-01-01T00:00:00Z' }),
    meetings().insert({ ...row, ends_at: '2027-06-23T11:00:00Z', timezone: 'Foo+3' }),
  ])
  expect(refused.map(({ error }) => error?.code)).toEqual(['23514', '23514', '23514'])
  const planned = await meetings()
    .insert({ ...row, ends_at: '2027-06-23T11:00:00Z' })
    .select('id')
    .single()
    .throwOnError()
  const changed = await meetings()
    .update({ people: [ann.id] })
    .eq('id', planned.data.id)
    .select('people')
    .single()
    .throwOnError()
  // The update succeeds, but `people` comes back as Ben alone: writing the column directly can't
  // put Ann into his meeting.
  expect(changed.data.people).toEqual([ben.id])
  // Whoever planned it hears when somebody else calls it off.
  await ann.client.from('workspace_meetings').delete().eq('id', planned.data.id).throwOnError()
  const { data: told } = await ben.client.from('notices').select('title').eq('event', 'deleted')
  expect(told).toEqual([{ title: 'A meeting is cancelled' }])
}, 60_000)

it('tells whoever is asked to a meeting later on, and counts them in under another name, too', async () => {
  const name = (display_name: string) =>
    ben.client.from('profiles').update({ display_name }).eq('user_id', ben.id).throwOnError()
  await name('Ben Older')
  const row = { workspace_id, title: 'Late', starts_at: '2027-06-25T10:00:00Z' }
  const { data } = await ann.client
    .from('workspace_meetings')
    .insert({ ...row, ends_at: '2027-06-25T11:00:00Z' })
    .select('id')
    .single()
    .throwOnError()
  const change = async (values: object) =>
    (
      await ann.client
        .from('workspace_meetings')
        .update(values)
        .eq('id', data.id)
        .select('people')
        .single()
        .throwOnError()
    ).data.people.sort()
  // Both lists are sorted, because the order of `people` doesn't matter here.
  const both = [ann.id, ben.id].sort()
  // The mention in the description is what adds Ben. He gets a single notice, that of a planned
  // meeting.
  expect(await change({ description: 'With @Ben Older' })).toEqual(both)
  const { data: told } = await ben.client
    .from('notices')
    .select('event')
    .contains('record_ids', [data.id])
  expect(told).toEqual([{ event: 'planned' }])
  await name('Ben Newer')
  // The text still says "Ben Older", a name that nobody has now. Changing just the time must not
  // drop him, while a new text without the mention does.
  expect(await change({ starts_at: '2027-06-25T10:30:00Z' })).toEqual(both)
  expect(await change({ description: 'Alone after all' })).toEqual([ann.id])
  // Puts back the name that later tests expect among the hosts.
  await name('ben')
}, 30_000)

it('shows nothing to whom it doesn’t belong', async () => {
  const type = await addType({ title: 'Closed' })
  const { token } = await book(type.slug, '2027-07-01T10:00:00Z', {
    guestEmail: 'secret@guests.example',
  })
  // Ben shares the workspace, but the booking isn't his: he gets an empty list, not an error.
  expect(
    (await ben.client.from('bookings').select('id').eq('meeting_type_id', type.id)).data,
  ).toEqual([])
  expect((await call({ action: 'booking', token: `${token}x` })).code).toBe(404)
  // Nobody else gets the name that customers know.
  const taken = await ben.client.from('profiles').update({ username: 'ann' }).eq('user_id', ben.id)
  expect(taken.error?.message).toMatch(/already taken/)
  await ann.client
    .from('profiles')
    .update({ username: 'anna' })
    .eq('user_id', ann.id)
    .throwOnError()
  // Ann has given up the name by now, yet it stays hers. Customers' old links still open her page,
  // and the later tests go on booking under "ann".
  expect(
    (await ben.client.from('profiles').update({ username: 'ann' }).eq('user_id', ben.id)).error,
  ).not.toBeNull()
  expect((await call({ action: 'open', name: 'ann' })).code).toBe(200)
  // A colleague who never saved their hours can't be booked by strangers.
  const eve = await backend.user('eve')
  // The service adds Eve straight to the members, so she belongs to the workspace and lacks
  // nothing but saved hours.
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: eve.id, role: 'viewer' })
    .throwOnError()
  const added = await ann.client
    .from('team_meeting_members')
    .insert({ meeting_type_id: type.id, user_id: eve.id })
  expect(added.error?.message).toMatch(/saved their hours/)
}, 60_000)

it('has a team take turns, also with requests, and after one is cancelled', async () => {
  const team = await ann.client
    .from('daymark_teams')
    .insert({ workspace_id, name: 'Sales' })
    .select('id')
    .single()
    .throwOnError()
  const team_id = team.data.id
  await ann.client
    .from('daymark_team_members')
    .insert([ann, ben].map(({ id }) => ({ team_id, user_id: id })))
    .throwOnError()
  const mode = { scheduling_mode: 'round_robin', requires_confirmation: true }
  const type = await addType({ title: 'Turns', team_id, ...mode })
  const hostOn = async (day: number) => {
    const { token } = await book(type.slug, `2027-07-0${day}T10:00:00Z`)
    const { hosts } = await call({ action: 'booking', token })
    // `hosts` is a list. With one host its text is just the name; two would give "ann,ben" and
    // fail the comparison below.
    return { token, host: String(hosts) }
  }
  const first = await hostOn(5)
  const second = await hostOn(6)
  // Either of them may be first, so the test asks for two different hosts and not for an order.
  expect([first.host, second.host].sort()).toEqual(['ann', 'ben'])
  await call({ action: 'cancel', token: second.token })
  // After the cancellation the second host has no booking left in this type and the first has one,
  // so the turn goes back to the second.
  expect((await hostOn(7)).host).toBe(second.host)
}, 60_000)

it('hands the guests of somebody who leaves to a colleague who is free', async () => {
  const type = await addType({ title: 'Team', scheduling_mode: 'round_robin' })
  await ann.client
    .from('team_meeting_members')
    .insert([
      { meeting_type_id: type.id, user_id: ben.id, priority: 0 },
      { meeting_type_id: type.id, user_id: ann.id, priority: 1 },
    ])
    .throwOnError()
  // Nobody's hours are given away without their knowing.
  const { data: told } = await ben.client
    .from('notices')
    .select('title')
    .eq('event', 'hosting')
    .contains('record_ids', [type.id])
  expect(told).toEqual([{ title: 'Guests can book you now' }])
  // Gives Ben a page of his own, whose links are followed again after he has left.
  await ben.client.from('profiles').update({ username: 'ben' }).eq('user_id', ben.id).throwOnError()
  // Both have one of the same name.
  const own = { workspace_id, title: 'Team', description: 'With Ben' }
  await ben.client.from('meeting_types').insert(own).throwOnError()
  const ownPage = () => call({ action: 'open', name: 'ben', slug: 'team' })
  expect((await ownPage()).name).toBe('ben')
  const { token } = await book(type.slug, '2027-08-02T10:00:00Z')
  await work()
  const hostOf = async () => ((await call({ action: 'booking', token })).hosts as string[])[0]
  expect(await hostOf()).toBe('ben')
  // Changed between the two bookings on purpose: the one at 10:00 is confirmed, the one at 12:00
  // stays a request.
  await ann.client
    .from('meeting_types')
    .update({ requires_confirmation: true })
    .eq('id', type.id)
    .throwOnError()
  await book(type.slug, '2027-08-02T12:00:00Z')
  await ann.client
    .rpc('remove_from_workspace', { p_workspace_id: workspace_id, p_user_id: ben.id })
    .throwOnError()
  expect(await hostOf()).toBe('ann')
  await work()
  const inHisCalendar = filesTo(ben.email, ['METHOD', 'SEQUENCE', 'SUMMARY'])
  // Only the confirmed booking shows up. The request never reached his calendar, so there is
  // nothing to take out for it.
  expect(inHisCalendar.filter(([, , title]) => title?.startsWith('Team'))).toEqual([
    ['REQUEST', '0', 'Team: Gus and ben'],
    ['CANCEL', '1', 'Team: Gus and ben'],
  ])
  // Also where she took him out herself.
  const { data: hers } = await ann.client.from('notices').select('title').eq('event', 'handed_on')
  expect(hers?.map(({ title }) => title)).toContain('You take over a booking')
  // A request is still one, and would lapse if she took it for a booking.
  const { data: asked } = await ann.client
    .from('notices')
    .select('message')
    .eq('event', 'requested')
    .like('message', 'Team%')
  expect(asked).toHaveLength(1)
  // His links go on, and say who is there now.
  expect(await ownPage()).toMatchObject({ name: 'ann', types: [{ description: 'With Ben' }] })
  const day = { from: '2027-08-03', to: '2027-08-03', timezone: 'UTC', minutes: 30 }
  // His old name and slug must still lead to bookable times, not just to a page.
  const times = await call({ action: 'times', name: 'ben', slug: 'team', ...day })
  expect(times.code).toBe(200)
  // Also once his account is gone.
  await backend.context.engine.asOwner((db) =>
    db.query('delete from auth.users where id = $1', [ben.id]),
  )
  // The row in auth.users is gone, so the old name has to work without it. Ben can't be used in
  // tests after this one.
  expect((await ownPage()).name).toBe('ann')
}, 60_000)

it('tells guests that nobody will be there once the whole workspace is deleted', async () => {
  const type = await addType({ title: 'Doomed' })
  const guestEmail = 'guy@guests.example'
  expect((await book(type.slug, '2027-08-03T10:00:00Z', { guestEmail })).code).toBe(200)
  // The invitation has to go out before the deletion, so that there is something to cancel.
  await work()
  // This takes away the workspace that `addType` writes to, so the test has to stay last. The
  // cancellation must reach the guest although the workspace is gone.
  await ann.client.from('workspaces').delete().eq('id', workspace_id).throwOnError()
  await work()
  expect(filesTo(guestEmail, ['METHOD', 'SEQUENCE'])).toEqual([
    ['REQUEST', '0'],
    ['CANCEL', '1'],
  ])
}, 60_000)
