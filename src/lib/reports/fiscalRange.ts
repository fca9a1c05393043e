import { addDays, addMonths, type Day, localToday } from '../day.ts'
import { fiscalYearStart, monthEnd, monthStart } from './period.ts'

export const chartPeriods = {
  last_12_months: 'Last 12 months',
  this_fiscal_year: 'This fiscal year',
  last_fiscal_year: 'Last fiscal year',
} as const
export type ChartPeriod = keyof typeof chartPeriods

/** The first and the last day of a chart's period. The fiscal year begins with a month from 1 to 12. */
export function fiscalRange(
  startMonth: number,
  period: ChartPeriod,
  today: Day = localToday(),
): { from: Day; to: Day } {
  if (period === 'last_12_months') return { from: monthStart(today, -11), to: monthEnd(today) }
  const from = addMonths(
    fiscalYearStart(today, startMonth),
    period === 'last_fiscal_year' ? -12 : 0,
  )
  return { from, to: addDays(addMonths(from, 12), -1) }
}
