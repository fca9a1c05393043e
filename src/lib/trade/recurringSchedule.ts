import { toNumber } from '../number.ts'
import { readList, readObject, readText } from '../read.ts'

interface Schedule {
  name?: string
  contact_id?: string | null
  next_date?: string | null
  interval_count?: number
  end_after_count?: number | null
  end_date?: string | null
  template_data?: unknown
}

const isCount = (value: number) => Number.isInteger(value) && value >= 1

/** Everything that is missing before a schedule can make invoices. */
export function validateRecurringSchedule(schedule: Schedule): string[] {
  const { next_date, end_date, end_after_count, interval_count = 1 } = schedule
  const lines = readList(readObject(schedule.template_data).lines).map(readObject)
  const checks: [wrong: unknown, message: string][] = [
    [!schedule.name?.trim(), 'Profile name is required'],
    [!schedule.contact_id, 'Customer is required'],
    [!next_date, 'Start date is required'],
    [!isCount(interval_count), 'Interval must be at least 1'],
    [
      end_after_count !== null && end_after_count !== undefined && !isCount(end_after_count),
      'End-after count must be at least 1',
    ],
    [end_date && next_date && end_date < next_date, 'End date must be on or after the start date'],
    [
      !lines.some((line) => readText(line.description, '').trim() && toNumber(line.amount) > 0),
      'At least one invoice line with a positive amount is required',
    ],
  ]
  return checks.filter(([wrong]) => wrong).map(([, message]) => message)
}
