import { expect, it } from 'vitest'
import { type BookableType, freeStarts, type HostState, timesByDay } from './freeTimes.ts'

const type: BookableType = {
  id: 'intro',
  buffer_before_minutes: 0,
  buffer_after_minutes: 0,
  min_notice_hours: 0,
  max_days_ahead: 0,
  scheduling_mode: 'individual',
  is_group_booking: false,
  spots_per_slot: 1,
}
const everyDay = (start: string, end: string) =>
  Object.fromEntries([0, 1, 2, 3, 4, 5, 6].map((weekday) => [weekday, [{ start, end }]]))
const host = (more: Partial<HostState> = {}): HostState => ({
  version: 1,
  zone: 'Europe/Berlin',
  step: null,
  hours: everyDay('09:00', '11:00'),
  away: [],
  bookings: [],
  busy: [],
  meetings: [],
  rules: [],
  ...more,
})
const at = (text: string) => Date.parse(text)
const wish = (day: string, more = {}) => ({
  from: at(`${day}T00:00Z`) - 12 * 3_600_000,
  until: at(`${day}T00:00Z`) + 36 * 3_600_000,
  minutes: 30,
  now: at('2027-01-01T00:00Z'),
  ...more,
})
const timesOn = (
  day: string,
  own: Partial<BookableType>,
  state: Partial<HostState>,
  more = {},
  zone = 'Europe/Berlin',
) =>
  (
    timesByDay(
      freeStarts({ ...type, ...own }, [{ id: 'ann', state: host(state) }], wish(day, more)),
      zone,
    )[day] ?? []
  )
    .map(({ time }) => time)
    .join(' ')
/** On 12 January, by Berlin's clocks. */
const berlin = (time: string) => at(`2027-01-12T${time}+01:00`)

it.each<[string, Partial<BookableType>, Partial<HostState>, string, object?]>([
  ['the hours alone', {}, {}, '09:00 09:30 10:00 10:30'],
  [
    'a booking',
    {},
    { bookings: [[berlin('09:30'), berlin('10:00'), 0, 0, null]] },
    '09:00 10:00 10:30',
  ],
  [
    'its buffers, of which the longer holds',
    { buffer_after_minutes: 15 },
    { bookings: [[berlin('10:00'), berlin('10:15'), 30, 15, null]] },
    '09:00 10:30',
  ],
  [
    'a buffer of a workflow',
    {},
    {
      busy: [[berlin('09:00'), berlin('09:30')]],
      rules: [{ type: 'buffer_time', config: { before_minutes: 30 }, meeting_type_id: null }],
    },
    '10:00 10:30',
  ],
  ['a day away', {}, { away: [['2027-01-12', '2027-01-12']] }, ''],
  [
    'a limit that is reached',
    {},
    {
      bookings: [[berlin('18:00'), berlin('19:00'), 0, 0, null]],
      rules: [{ type: 'booking_limit', config: { max_per_day: 1 }, meeting_type_id: null }],
    },
    '',
  ],
  [
    'a limit of 0, which is none',
    {},
    {
      rules: [
        {
          type: 'booking_limit',
          config: { max_per_day: 0, max_per_week: 0 },
          meeting_type_id: null,
        },
      ],
    },
    '09:00 09:30 10:00 10:30',
  ],
  [
    'a series of meetings',
    {},
    {
      meetings: [
        {
          starts_at: '2026-07-07T07:00:00Z',
          ends_at: '2026-07-07T07:30:00Z',
          recurrence_type: 'weekly',
          recurrence_end_date: '2027-01-12',
          timezone: 'Europe/Berlin',
        },
      ],
    },
    '09:30 10:00 10:30',
  ],
  ['notice', { min_notice_hours: 2 }, {}, '10:30', { now: berlin('08:10') }],
  ['a last day', { max_days_ahead: 10 }, {}, ''],
  ['hours that fit once, off the clock', {}, { hours: everyDay('09:10', '09:40') }, '09:10'],
  ['no hours on this day', {}, { hours: {} }, ''],
])('offers what is left by %s', (_, own, state, expected, more) => {
  expect(timesOn('2027-01-12', own, state, more)).toBe(expected)
})

it('gives a night on which clocks change the hours that it has', () => {
  const night = { hours: everyDay('01:00', '04:00') }
  // 02:00 to 03:00 is missing in March and comes twice in October.
  expect(timesOn('2027-03-28', {}, night, { minutes: 60 })).toBe('01:00 01:30 03:00')
  // In New York, two is three in that night, and whoever works until then does so for two hours.
  const evening = { zone: 'America/New_York', hours: everyDay('00:00', '02:00') }
  const there = timesOn('2027-03-14', {}, evening, { minutes: 60 }, 'America/New_York')
  expect(there).toBe('00:00 00:30 01:00')
  const october = freeStarts(
    type,
    [{ id: 'ann', state: host(night) }],
    wish('2027-10-31', { minutes: 60 }),
  )
  const times = timesByDay(october, 'Europe/Berlin')['2027-10-31']!
  expect(
    times.filter(({ time }) => time === '02:30').map(({ startsAtUtc }) => startsAtUtc),
  ).toEqual(['2027-10-31T00:30:00.000Z', '2027-10-31T01:30:00.000Z'])
  // Nine in Berlin is three in New York for most of the year, and four between the two changes.
  expect(timesOn('2027-03-10', {}, {}, {}, 'America/New_York')).toMatch(/^03:00/)
  expect(timesOn('2027-03-16', {}, {}, {}, 'America/New_York')).toMatch(/^04:00/)
})

it('asks one host after the other, or needs all of them', () => {
  const ann = { id: 'ann', state: host({ busy: [[berlin('09:00'), berlin('10:00')]] }) }
  const ben = {
    id: 'ben',
    state: host({ zone: 'Europe/London', hours: everyDay('08:00', '09:30') }),
  }
  const offered = (scheduling_mode: string, hosts: Parameters<typeof freeStarts>[1]) =>
    freeStarts({ ...type, scheduling_mode }, hosts, wish('2027-01-12'))
      .filter(({ start }) => start >= berlin('00:00') && start < berlin('23:00'))
      .map((free) => `${new Date(free.start).toISOString().slice(11, 16)} ${free.hosts.join()}`)
  expect(offered('round_robin', [ann, ben])).toEqual([
    '08:00 ben',
    '08:30 ben',
    '09:00 ann,ben',
    '09:30 ann',
  ])
  expect(offered('collective', [ann, ben])).toEqual(['09:00 ann,ben'])
  expect(offered('collective', [ann, { id: 'new', state: undefined }])).toEqual([])
})

it('offers the same times whatever part of them is asked for, and in whichever order hosts stand', () => {
  // Twenty minutes on either side of midnight.
  const late = host({
    hours: everyDay('00:00', '24:00'),
    busy: [
      [berlin('00:00') - 86_400_000, berlin('23:40')],
      [berlin('23:40') + 50 * 60_000, berlin('23:40') + 86_400_000],
    ],
  })
  const midnight = berlin('23:00') + 3_600_000
  const offered = (from: number, until: number) =>
    freeStarts(type, [{ id: 'ann', state: late }], { ...wish('2027-01-12'), from, until })
  expect(offered(berlin('00:00'), midnight)).toEqual([])
  expect(offered(midnight, midnight + 1).map(({ start }) => start)).toEqual([midnight])

  const team = [
    { id: 'ann', state: host({ step: 60 }) },
    {
      id: 'raj',
      state: host({ step: 60, zone: 'Asia/Kolkata', hours: everyDay('14:00', '15:00') }),
    },
  ]
  for (const scheduling_mode of ['round_robin', 'collective']) {
    const [one, other] = [team, team.toReversed()].map((hosts) =>
      freeStarts({ ...type, scheduling_mode }, hosts, wish('2027-01-12')).map(({ start }) => start),
    )
    expect(one).toEqual(other)
    expect(one).not.toEqual([])
  }
})

it('lets several guests into one meeting until it is full', () => {
  const guests = (count: number): HostState['bookings'] =>
    Array.from({ length: count }, () => [berlin('09:30'), berlin('10:00'), 0, 0, 'intro'])
  const group = { is_group_booking: true, spots_per_slot: 3 }
  expect(timesOn('2027-01-12', group, { bookings: guests(2) })).toBe('09:00 09:30 10:00 10:30')
  expect(timesOn('2027-01-12', group, { bookings: guests(3) })).toBe('09:00 10:00 10:30')
})
