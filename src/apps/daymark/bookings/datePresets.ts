/*
 * Turns a named period, or days picked by hand, into the moments that bound a search. Presets work
 * in whole days, and `momentsOf` converts these to ISO times at the end.
 */
import { addDays, addMonths, type Day, localToday } from '#lib/day.ts'

export interface DateRange {
  from?: Day
  to?: Day
}

const monthStart = (day: Day): Day => `${day.slice(0, 8)}01`
/**
 * `getUTCDay` counts from Sunday as 0, so the shift makes Monday 0: Wednesday goes back (3 + 6) %
 * 7 = 2 days, Sunday 6.
 */
const monday = (day: Day): Day =>
  addDays(day, -((new Date(`${day}T00:00:00Z`).getUTCDay() + 6) % 7))

/** Each gives its days, the last one included. */
export const datePresets: { value: string; label: string; rangeOf: (today: Day) => DateRange }[] = [
  { value: 'all', label: 'All Time', rangeOf: () => ({}) },
  { value: 'today', label: 'Today', rangeOf: (today) => ({ from: today, to: today }) },
  {
    value: 'week',
    label: 'This week',
    rangeOf: (today) => ({ from: monday(today), to: addDays(monday(today), 6) }),
  },
  {
    value: 'next-week',
    label: 'Next week',
    rangeOf: (today) => ({ from: addDays(monday(today), 7), to: addDays(monday(today), 13) }),
  },
  {
    value: 'month',
    label: 'This month',
    rangeOf: (today) => ({
      from: monthStart(today),
      to: addDays(addMonths(monthStart(today), 1), -1),
    }),
  },
  {
    value: 'last-30',
    label: 'Last 30 days',
    // Today counts too, so 29 days back make 30.
    rangeOf: (today) => ({ from: addDays(today, -29), to: today }),
  },
  { value: 'custom', label: 'Custom range', rangeOf: () => ({}) },
]

/** The moments between which bookings begin, by the reader's clock. */
export function momentsOf(preset: string, custom: DateRange): { from?: string; until?: string } {
  // An unknown preset sets no bounds.
  const chosen = datePresets.find(({ value }) => value === preset)
  const { from, to } = preset === 'custom' ? custom : (chosen?.rangeOf(localToday()) ?? {})
  // Times without a zone are read as local midnight. `until` is the start of the day after `to`,
  // which takes in that whole day.
  return {
    ...(from && { from: new Date(`${from}T00:00:00`).toISOString() }),
    ...(to && { until: new Date(`${addDays(to, 1)}T00:00:00`).toISOString() }),
  }
}
