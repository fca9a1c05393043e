import { addDays, type Day, daysBetween } from '../day.ts'
import { roundTo, sum, toNumber } from '../number.ts'

export interface LeaveDays {
  employee_id: string
  start_date: Day
  end_date: Day
  days: number
  unpaid: boolean
}

export const daysIn = (start: Day, end: Day): number => daysBetween(start, end) + 1

/** Days away, as a form has them. Without a last day it is one; without a number, all of them count. */
export interface TypedDays {
  start: Day | null
  end: Day | null
  days: string
}

/** How many days there are to take from, once that is known. */
export const daysToTake = ({ start, end }: Pick<TypedDays, 'start' | 'end'>): number | undefined =>
  start && (!end || end >= start) ? daysIn(start, end ?? start) : undefined

/** What was typed, complete, or what is wrong with it by field. */
export function readTypedDays(
  typed: TypedDays,
): { start: Day; end: Day; days: number } | { mistakes: Partial<Record<keyof TypedDays, string>> } {
  const { start, end } = typed
  const all = daysToTake(typed)
  if (!start) return { mistakes: { start: 'Enter the first day.' } }
  if (!all) return { mistakes: { end: 'The last day comes before the first.' } }
  const days = typed.days ? toNumber(typed.days) : all
  return days > 0 && days <= all
    ? { start, end: end ?? start, days }
    : { mistakes: { days: `From the first to the last day it is ${all}.` } }
}

/** How many weekdays there are from one day to another, both included. */
function weekdaysIn(start: Day, end: Day): number {
  // Counted from a Monday.
  const until = (day: Day) => {
    const days = daysIn('1900-01-01', day)
    return Math.floor(days / 7) * 5 + Math.min(days % 7, 5)
  }
  return until(end) - until(addDays(start, -1))
}

/**
 * How many of a leave's days lie in a period. They are its weekdays, the first ones first: of nine over New Year, the tenth
 * is the holiday that nobody takes. Where more were entered than it has, weekends count too. The days up to any date are
 * rounded, never those between two, so that the parts of a leave over several months add up to the whole.
 */
export function daysWithin(
  { start_date, end_date, days }: Pick<LeaveDays, 'start_date' | 'end_date' | 'days'>,
  start: Day,
  end: Day,
): number {
  const length = daysIn(start_date, end_date)
  const isWorkdays = days <= weekdaysIn(start_date, end_date)
  const until = (day: Day) => {
    if (day < start_date) return 0
    if (isWorkdays) return Math.min(days, weekdaysIn(start_date, day < end_date ? day : end_date))
    const passed = Math.min(Math.max(daysIn(start_date, day), 0), length)
    return roundTo((days * passed) / length, 2)
  }
  return roundTo(until(end) - until(addDays(start, -1)), 2)
}

/** What is left of a leave without the days of another, such as those on which somebody fell ill: up to two parts. */
export function leaveAround<Leave extends Pick<LeaveDays, 'start_date' | 'end_date' | 'days'>>(
  leave: Leave,
  { start_date, end_date }: Pick<LeaveDays, 'start_date' | 'end_date'>,
): Leave[] {
  const parts = [
    { start_date: leave.start_date, end_date: addDays(start_date, -1) },
    { start_date: addDays(end_date, 1), end_date: leave.end_date },
  ]
  return parts
    .filter((part) => part.start_date <= part.end_date)
    .map((part) => ({
      ...leave,
      ...part,
      days: daysWithin(leave, part.start_date, part.end_date),
    }))
    .filter(({ days }) => days > 0)
}

/** The days without pay that someone was on leave in a period. */
export const unpaidDaysIn = (
  records: readonly LeaveDays[],
  employeeId: string,
  start: Day,
  end: Day,
): number =>
  roundTo(
    sum(
      records
        .filter(
          (record) =>
            record.unpaid &&
            record.employee_id === employeeId &&
            record.end_date >= start &&
            record.start_date <= end,
        )
        .map((record) => daysWithin(record, start, end)),
    ),
    2,
  )

interface Employment {
  id: string
  hire_date: Day | null
  termination_date: Day | null
}

/** The last day of whoever leaves. One before the first day is from an earlier time here. */
export const lastDayOf = ({ hire_date, termination_date }: Omit<Employment, 'id'>) =>
  termination_date && termination_date >= (hire_date ?? '') ? termination_date : null

/** The days of a period that someone isn't paid for: before they came, on leave without pay, after they left. */
export function daysWithoutPay(
  person: Employment,
  leave: readonly LeaveDays[],
  start: Day,
  end: Day,
): number {
  const { hire_date: first } = person
  const last = lastDayOf(person)
  const from = first && first > start ? first : start
  const until = last && last < end ? last : end
  if (until < from) return daysIn(start, end)
  const away = daysIn(start, end) - daysIn(from, until)
  return roundTo(away + unpaidDaysIn(leave, person.id, from, until), 2)
}
