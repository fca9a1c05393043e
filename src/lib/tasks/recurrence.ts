import { addDays, addMonths, type Day, dayOf, daysBetween, readDay } from '#lib/day.ts'

/** How a task repeats, as it is stored with the task. */
export interface RecurrenceRule {
  frequency: string
  interval?: number
  /** 0 is Sunday. */
  days_of_week?: number[]
  day_of_month?: number
  end_date?: string
  paused?: boolean
}

interface Repeating {
  due_date: string | null
  recurrence_rule: RecurrenceRule | null
}

export const recurrenceFrequencyLabels: Record<string, string | undefined> = {
  daily: 'Daily',
  weekly: 'Weekly',
  biweekly: 'Every 2 Weeks',
  monthly: 'Monthly',
  quarterly: 'Quarterly',
  yearly: 'Yearly',
  custom: 'Custom',
}

export const weekdayNames = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

export function ordinalSuffix(day: number): string {
  if (day % 100 >= 11 && day % 100 <= 13) return 'th'
  return { 1: 'st', 2: 'nd', 3: 'rd' }[day % 10] ?? 'th'
}

/** A rule in words. */
export function describeRecurrence(rule: RecurrenceRule): string {
  const { frequency, interval: n = 1, days_of_week: days = [], day_of_month: day } = rule
  if (frequency === 'custom') return `Every ${n} day${n > 1 ? 's' : ''}`
  if (frequency === 'daily' && n > 1) return `Every ${n} days`
  if (frequency === 'weekly' && days.length) {
    return `Weekly on ${days.map((each) => weekdayNames[each]).join(', ')}`
  }
  if (frequency === 'monthly' && day) return `Monthly on the ${day}${ordinalSuffix(day)}`
  return recurrenceFrequencyLabels[frequency] ?? 'Recurring'
}

/** One step of the rule's frequency from the due day, or from today where there is none. */
export function nextOccurrence({ due_date, recurrence_rule: rule }: Repeating): Day | undefined {
  if (!rule || rule.paused) return undefined
  const base = readDay(due_date) ?? dayOf(new Date())
  const n = rule.interval ?? 1
  switch (rule.frequency) {
    case 'daily':
    case 'custom':
      return addDays(base, n)
    case 'biweekly':
      return addDays(base, 14)
    case 'monthly':
      return addMonths(base, n)
    case 'quarterly':
      return addMonths(base, 3)
    case 'yearly':
      return addMonths(base, 12 * n)
    default:
      return addDays(base, 7)
  }
}

const isoWeekday = (day: Day) => new Date(`${day}T00:00Z`).getUTCDay() || 7

function stepOf(rule: RecurrenceRule, from: Day): (day: Day) => Day {
  const n = Math.max(1, rule.interval ?? 1)
  const anchor = rule.day_of_month || Number(from.slice(8))
  const months = (count: number) => (day: Day) => {
    const first = addMonths(`${day.slice(0, 8)}01`, count)
    const last = addDays(addMonths(first, 1), -1)
    const wanted = addDays(first, anchor - 1)
    if (wanted < last) return wanted
    return last
  }
  const days = [...new Set(rule.days_of_week ?? [])].map((day) => day || 7).sort((a, b) => a - b)
  const weeks = (count: number) => (day: Day) => {
    const today = isoWeekday(day)
    const next = days.find((each) => each > today)
    if (next) return addDays(day, next - today)
    return addDays(day, days[0] ? 7 * count - today + days[0] : 7 * count)
  }
  switch (rule.frequency) {
    case 'daily':
    case 'custom':
      return (day) => addDays(day, n)
    case 'biweekly':
      return (day) => addDays(day, 14)
    case 'monthly':
      return months(n)
    case 'quarterly':
      return months(3)
    case 'yearly':
      return months(12 * n)
    default:
      return weeks(n)
  }
}

/** No task is due later: from there a rule could step out of the calendar. */
const lastDay = '2999-12-31'

/** After how many days a rule begins anew, so that nobody goes through each day of a task that was long forgotten. */
function roundOf({ frequency, interval = 1 }: RecurrenceRule): number | undefined {
  if (frequency === 'monthly' || frequency === 'quarterly' || frequency === 'yearly') return
  if (frequency === 'biweekly') return 14
  return Math.max(1, interval) * (frequency === 'daily' || frequency === 'custom' ? 1 : 7)
}

/**
 * The day for which finishing the task makes the next one: the rule's first that lies ahead, and none once it
 * has ended. The database works out the same one.
 */
export function nextDueDate(
  { due_date, recurrence_rule: rule }: Repeating,
  today: Day,
): Day | undefined {
  if (!rule || rule.paused) return undefined
  const from = readDay(due_date) ?? today
  const step = stepOf(rule, from)
  const limit = addDays(from, 40_000)
  const round = roundOf(rule)
  const behind = daysBetween(from, today)
  let day = step(round && behind > 0 ? addDays(from, behind - (behind % round)) : from)
  while (day <= today && day <= limit) day = step(day)
  return day > (readDay(rule.end_date) ?? lastDay) ? undefined : day
}
