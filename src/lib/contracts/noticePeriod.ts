import { addDays, addMonths, type Day } from '#lib/day.ts'

export interface NoticePeriod {
  unit: 'days' | 'months'
  count: number
}

const units: [RegExp, NoticePeriod['unit'], number][] = [
  [/^(days?|tage?n?)?$/, 'days', 1],
  [/^(weeks?|wochen?)$/, 'days', 7],
  [/^(months?|monate?n?)$/, 'months', 1],
  [/^(years?|jahre?n?)$/, 'months', 12],
]

/** "90", "30 days", "6 weeks", "3 months", as contracts and their lists say it. */
export function readNoticePeriod(text: string): NoticePeriod | undefined {
  const [, number, word = ''] = /^(\d{1,4}) *(\p{L}*)$/u.exec(text.trim().toLowerCase()) ?? []
  const found = units.find(([name]) => name.test(word))
  if (!number || !found) return undefined
  const [, unit, times] = found
  const count = Number(number) * times
  return count <= (unit === 'days' ? 3650 : 120) ? { unit, count } : undefined
}

/**
 * Months are counted back from the end: three before 28 February is 30 November, which no number of days says of every
 * year. Without an end they are taken as long ones, since a reminder may come early, but not late.
 */
export function noticeTerms({ unit, count }: NoticePeriod, end: Day | null) {
  if (unit === 'days') return { notice_period_days: count }
  return end
    ? { renewal_notice_date: addDays(addMonths(addDays(end, 1), -count), -1) }
    : { notice_period_days: count * 31 }
}
