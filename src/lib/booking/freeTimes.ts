import { addDays, type Day } from '../day.ts'
import { dayIn, momentIn, startOfDayIn, timeIn } from '../zone.ts'
import { occurrencesBetween, type Series } from './occurrences.ts'
import { common, holds, joined, type Range, without } from './ranges.ts'

/**
 * When somebody can be booked. Pages, the picker and the booking itself all ask here; nothing else knows these rules.
 */

/** Hours of a day, as "09:00" to "17:00"; a day ends at "24:00". */
export interface AvailabilitySlot {
  start: string
  end: string
}

/** What is known of one host, as the database gives it. Moments are in milliseconds. */
export interface HostState {
  version: number
  /** By which hours and absences are read. */
  zone: string
  step: number | null
  /** By weekday, 0 is Sunday. */
  hours: Record<string, AvailabilitySlot[]> | null
  away: [first: Day, last: Day][]
  bookings: [start: number, end: number, before: number, after: number, typeId: string | null][]
  busy: Range[]
  meetings: Series[]
  rules: {
    type: string
    config: Partial<
      Record<'before_minutes' | 'after_minutes' | 'max_per_day' | 'max_per_week', number | null>
    >
    meeting_type_id: string | null
  }[]
}

/** What an event type says about its hours. */
export interface BookableType {
  id: string
  buffer_before_minutes: number
  buffer_after_minutes: number
  min_notice_hours: number
  max_days_ahead: number
  scheduling_mode: string
  is_group_booking: boolean
  spots_per_slot: number
}

interface Wish {
  from: number
  until: number
  minutes: number
  now: number
  /** Begins on any of these minutes, whatever its hosts have chosen. */
  step?: number
}

export interface FreeStart {
  start: number
  /** Who can meet the guest then, the first to be asked first. */
  hosts: string[]
  /** Of a meeting with room for several. */
  spotsLeft?: number
}

const minute = 60_000
const day = 24 * 60 * minute

/** Of the two places where a buffer is set, the longer one holds. */
export function buffersOf(type: BookableType, { rules }: Pick<HostState, 'rules'>) {
  const longest = (own: number, name: 'before_minutes' | 'after_minutes') =>
    Math.max(
      own,
      ...rules.flatMap(({ type: kind, config }) =>
        kind === 'buffer_time' ? (config[name] ?? 0) : [],
      ),
    )
  return {
    before: longest(type.buffer_before_minutes, 'before_minutes'),
    after: longest(type.buffer_after_minutes, 'after_minutes'),
  }
}

/** The days that a stretch of time touches in a zone. */
function daysBetween(zone: string, from: number, until: number): Day[] {
  const days: Day[] = []
  for (let each = dayIn(zone, from); each <= dayIn(zone, until); each = addDays(each, 1))
    days.push(each)
  return days
}

function workingHours({ zone, hours, away }: HostState, from: number, until: number): Range[] {
  const slots = daysBetween(zone, from, until).flatMap((each) => {
    if (away.some(([first, last]) => first <= each && each <= last)) return []
    const weekday = new Date(`${each}T00:00:00Z`).getUTCDay()
    return (hours?.[weekday] ?? []).map(
      ({ start, end }): Range => [
        momentIn(zone, each, start),
        end === '24:00' ? startOfDayIn(zone, addDays(each, 1)) : momentIn(zone, each, end),
      ],
    )
  })
  return joined(slots)
}

/** Days and weeks in which a host meets nobody more. Those who come to the same meeting are one. */
function fullTimes(host: HostState): Range[] {
  const { zone, rules, bookings } = host
  const full: Range[] = []
  for (const { type, config, meeting_type_id } of rules) {
    if (type !== 'booking_limit') continue
    const counted = bookings.filter(
      ([, , , , typeId]) => !meeting_type_id || typeId === meeting_type_id,
    )
    const days = [...new Set(counted.map(([start]) => start))].map((start) => dayIn(zone, start))
    const close = (most: number | null | undefined, keyOf: (day: Day) => Day, length: number) => {
      // No limit can't mean that nobody comes at all.
      if (!most) return
      for (const [first, own] of Map.groupBy(days, keyOf)) {
        if (own.length >= most)
          full.push([startOfDayIn(zone, first) - 1, startOfDayIn(zone, addDays(first, length))])
      }
    }
    close(config.max_per_day, (each) => each, 1)
    close(config.max_per_week, mondayOf, 7)
  }
  return full
}

const mondayOf = (each: Day): Day =>
  addDays(each, -((new Date(`${each}T00:00:00Z`).getUTCDay() + 6) % 7))

/** The moments at which a meeting with one host can begin, and the meetings that still have room. */
function startsWith(type: BookableType, host: HostState, { from, until, minutes, now }: Wish) {
  const length = minutes * minute
  const { before, after } = buffersOf(type, host)
  const lastDay = type.max_days_ahead && addDays(dayIn(host.zone, now), type.max_days_ahead + 1)
  const earliest = Math.max(from, now + type.min_notice_hours * 60 * minute)
  const latest = Math.min(
    until - 1,
    lastDay ? startOfDayIn(host.zone, lastDay) - 1 : Number.POSITIVE_INFINITY,
  )
  if (latest < earliest) return { ranges: [], shared: [] }

  /** Nothing can begin while this goes on, nor so shortly before that it would reach into it. */
  const block = (start: number, end: number, own = 0, others = 0): Range => [
    start - length - Math.max(after, own) * minute,
    end + Math.max(before, others) * minute,
  ]
  const inHours = workingHours(host, earliest - day, latest + length + day).map(
    ([start, end]): Range => [start, end - length],
  )
  const isShared = (booking: HostState['bookings'][number]) =>
    type.is_group_booking && booking[4] === type.id
  const taken = [
    ...host.busy.map(([start, end]) => block(start, end)),
    ...host.meetings
      .flatMap((meeting) => occurrencesBetween(meeting, earliest - day, latest + length + day))
      .map(({ starts_at, ends_at }) => block(Date.parse(starts_at), Date.parse(ends_at))),
    ...host.bookings
      .filter((booking) => !isShared(booking))
      .map(([start, end, own, others]) => block(start, end, own, others)),
  ]
  const open = common(
    without(
      inHours.filter(([start, end]) => end >= start),
      taken,
    ),
    [[earliest, latest]],
  )

  const joinable = [...Map.groupBy(host.bookings.filter(isShared), ([start]) => start)]
  const shared = joinable.flatMap(([start, guests]) => {
    const spotsLeft = type.spots_per_slot - guests.length
    const isSameLength = guests.every(([, end]) => end - start === length)
    return spotsLeft > 0 && isSameLength && holds(open, start) ? [{ start, spotsLeft }] : []
  })
  const closed = joinable.flatMap(([, guests]) =>
    guests.map(([start, end, own, others]) => block(start, end, own, others)),
  )
  return { ranges: without(open, [...closed, ...fullTimes(host)]), shared }
}

/**
 * When an event type can be booked, and with whom. `hosts` come in the order in which they are asked; one whose state is
 * missing never saved their hours, and can't be booked.
 */
export function freeStarts(
  type: BookableType,
  hosts: readonly { id: string; state: HostState | undefined }[],
  wish: Wish,
): FreeStart[] {
  const needsAll = type.scheduling_mode === 'collective'
  if (needsAll && hosts.some(({ state }) => !state)) return []
  // A little beyond both ends: a stretch that midnight cuts off would offer other times than the whole of it.
  const wide = { ...wish, from: wish.from - longestStep, until: wish.until + longestStep }
  const own = hosts.flatMap(({ id, state }) =>
    state ? [{ id, state, ...startsWith(type, state, wide) }] : [],
  )
  if (own.length === 0) return []
  const stepOf = ({ step }: HostState) => wish.step ?? step ?? usualStep(wish.minutes)
  // Each host begins when they like to. Those who come together go by one of them, always the same: their order changes
  // with each booking, and a time that was offered would be gone.
  const { state: steady } = own.reduce((one, other) => (other.id < one.id ? other : one))
  const asked = needsAll
    ? [
        {
          ids: own.map(({ id }) => id),
          ranges: own.map(({ ranges }) => ranges).reduce(common),
          state: steady,
        },
      ]
    : own.map(({ id, ranges, state }) => ({ ids: [id], ranges, state }))
  const free = new Map<number, string[]>()
  for (const { ids, ranges, state } of asked) {
    for (const start of onTheClock(ranges, stepOf(state), state.zone))
      free.set(start, [...(free.get(start) ?? []), ...ids])
  }
  const round = [...free.keys()]
  for (const range of joined(asked.flatMap(({ ranges }) => ranges))) {
    // Where no round time fits in, its own beginning is offered.
    const start = Math.ceil(range[0] / (5 * minute)) * 5 * minute
    if (start > range[1] || round.some((each) => holds([range], each))) continue
    free.set(
      start,
      asked.flatMap(({ ids, ranges }) => (holds(ranges, start) ? ids : [])),
    )
  }
  const starts = new Map<number, FreeStart>()
  for (const [start, ids] of free) {
    starts.set(start, {
      start,
      hosts: ids,
      ...(type.is_group_booking && { spotsLeft: type.spots_per_slot }),
    })
  }
  for (const { id, shared } of own) {
    for (const { start, spotsLeft } of shared) {
      if (needsAll && !own.every((host) => host.shared.some((each) => each.start === start)))
        continue
      // Guests of one meeting meet one host.
      if (!needsAll || !starts.has(start)) {
        starts.set(start, { start, hosts: needsAll ? own.map((host) => host.id) : [id], spotsLeft })
      }
    }
  }
  return [...starts.values()]
    .filter(({ start }) => wish.from <= start && start < wish.until)
    .sort((a, b) => a.start - b.start)
}

const longestStep = 60 * minute
const usualStep = (minutes: number): number => (minutes % 30 === 0 ? 30 : 15)

/** The round times within each range. */
function onTheClock(ranges: readonly Range[], minutes: number, zone: string): number[] {
  const step = minutes * minute
  return ranges.flatMap(([from, to]) => {
    // Some zones are half an hour apart from the others.
    const past = (Number(timeIn(zone, from).slice(3)) * minute + (from % minute)) % step
    const starts: number[] = []
    for (let at = past === 0 ? from : from + step - past; at <= to; at += step) starts.push(at)
    return starts
  })
}

export interface OfferedTime {
  time: string
  startsAtUtc: string
  spotsLeft?: number
}

/** By the days of whoever looks at them. Where clocks go back, one time stands there twice, each with its own moment. */
export function timesByDay(
  starts: readonly FreeStart[],
  zone: string,
  showSpots = false,
): Record<Day, OfferedTime[]> {
  const days: Record<Day, OfferedTime[]> = {}
  for (const { start, spotsLeft } of starts) {
    const day = dayIn(zone, start)
    days[day] ??= []
    days[day].push({
      time: timeIn(zone, start),
      startsAtUtc: new Date(start).toISOString(),
      ...(showSpots && spotsLeft !== undefined && { spotsLeft }),
    })
  }
  return days
}
