import { addMonths, type Day, dayOf, monthNames } from '../day.ts'

/** Both days included. An absent or empty bound leaves its side open. */
export interface ReportPeriod {
  from?: Day
  to?: Day
}

export const periodPresets = {
  this_month: 'This month',
  this_quarter: 'This quarter',
  this_year: 'This year',
  last_month: 'Last month',
  last_quarter: 'Last quarter',
  last_12_months: 'Last 12 months',
  all_time: 'All time',
  custom: 'Custom',
} as const
export type PeriodPreset = keyof typeof periodPresets

interface PeriodConfig extends ReportPeriod {
  preset: PeriodPreset
}

/** The first day of the month that lies so many months before or after a day's. */
export const monthStart = (day: Day, months = 0): Day => addMonths(`${day.slice(0, 7)}-01`, months)

/** The last day of a month. Counted from a 31st, so that it is the last one of any month. */
export const monthEnd = (day: Day, months = 0): Day =>
  addMonths(`${Number(day.slice(0, 4)) - 1}-12-31`, Number(day.slice(5, 7)) + months)

/** A period without its empty bounds. */
export const tidyPeriod = ({ from, to }: ReportPeriod): ReportPeriod => ({
  ...(from && { from }),
  ...(to && { to }),
})

export function resolveReportPeriod(
  { preset, from, to }: PeriodConfig,
  now: Date = new Date(),
): ReportPeriod {
  const today = dayOf(now)
  const month = now.getMonth()
  switch (preset) {
    case 'this_month':
      return { from: monthStart(today), to: monthEnd(today) }
    case 'this_quarter':
      return { from: monthStart(today, -(month % 3)), to: monthEnd(today, 2 - (month % 3)) }
    case 'this_year':
      return { from: monthStart(today, -month), to: monthEnd(today, 11 - month) }
    case 'last_month':
      return { from: monthStart(today, -1), to: monthEnd(today, -1) }
    case 'last_quarter':
      return { from: monthStart(today, -(month % 3) - 3), to: monthEnd(today, -(month % 3) - 1) }
    case 'last_12_months':
      return { from: monthStart(today, -11), to: today }
    case 'all_time':
      return {}
    case 'custom':
      return tidyPeriod({ from, to })
  }
}

/** The preset that a period is, for the control that shows it. */
export const presetOf = (period: ReportPeriod, now?: Date): PeriodPreset =>
  (Object.keys(periodPresets) as PeriodPreset[]).find((preset) => {
    const { from, to } = resolveReportPeriod({ preset }, now)
    return from === (period.from || undefined) && to === (period.to || undefined)
  }) ?? 'custom'

/** The first day of the fiscal year that a day lies in; its first month is 1 to 12. */
export function fiscalYearStart(day: Day, firstMonth = 1): Day {
  const month = Number(day.slice(5, 7))
  return monthStart(day, -((month - firstMonth + 12) % 12))
}

export const reportComparisons = {
  none: 'No comparison',
  prior_period: 'Previous period',
  prior_year: 'Previous year',
} as const
export type ReportComparison = keyof typeof reportComparisons

/** What a period is set beside; nothing where it has an open side. Whole months stay whole months. */
export function comparedPeriod(
  { from, to }: ReportPeriod,
  comparison: ReportComparison,
): ReportPeriod | undefined {
  if (!from || !to || from > to || comparison === 'none') return undefined
  const isWhole = from === monthStart(from) && to === monthEnd(to)
  const monthsOf = (day: Day) => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7))
  const months = comparison === 'prior_year' ? 12 : monthsOf(to) - monthsOf(from) + 1
  return {
    from: addMonths(from, -months),
    to: isWhole ? monthEnd(to, -months) : addMonths(to, -months),
  }
}

/** "March 2025" */
export const monthLabel = (day: Day): string =>
  `${monthNames[Number(day.slice(5, 7)) - 1]} ${day.slice(0, 4)}`

const dayLabel = (day: Day): string => {
  const [year, month, date] = day.split('-')
  return `${Number(date)} ${monthNames[Number(month) - 1]} ${year}`
}

/** The line below a report's title: "1 January 2025 to 31 March 2025", "As of 31 March 2025". */
export function periodSubtitle(from?: Day | null, to?: Day | null): string {
  if (from && to) {
    if (from === monthStart(from) && to === monthEnd(from)) return monthLabel(from)
    return `${dayLabel(from)} to ${dayLabel(to)}`
  }
  if (to) return `As of ${dayLabel(to)}`
  return from ? `Since ${dayLabel(from)}` : 'All time'
}
