import { addDays, type Day, daysBetween } from '../day.ts'
import { roundTo, sum } from '../number.ts'

export interface LeaveDays {
  employee_id: string
  start_date: Day
  end_date: Day
  days: number
  unpaid: boolean
}

export const daysIn = (start: Day, end: Day): number => daysBetween(start, end) + 1

/**
 * How many of a leave's days lie in a period. The days up to any date are rounded, never those between two,
 * so that the parts of a leave over several months add up to the whole.
 */
export function daysWithin(
  { start_date, end_date, days }: Pick<LeaveDays, 'start_date' | 'end_date' | 'days'>,
  start: Day,
  end: Day,
): number {
  const length = daysIn(start_date, end_date)
  const until = (day: Day) => {
    const passed = Math.min(Math.max(daysIn(start_date, day), 0), length)
    return roundTo((days * passed) / length, 2)
  }
  return roundTo(until(end) - until(addDays(start, -1)), 2)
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
