import { addDays, addMonths, type Day, daysBetween } from '#lib/day.ts'

export interface Term {
  expiration_date: Day | null
  renewal_notice_date: Day | null
  notice_period_days: number | null
}

/**
 * The last day for notice once a contract has another end. One that was agreed on as a day, such as the last of November,
 * stays that day of its month where the term moves by whole months. `app.next_notice` says the same in the database.
 */
export function nextNotice(term: Term, end: Day | null): Day | null {
  const { expiration_date: before, renewal_notice_date: notice, notice_period_days: days } = term
  const byPeriod = end && days !== null ? addDays(end, -days) : null
  if (!before) return notice ?? byPeriod
  if (!notice || daysBetween(notice, before) === days) return byPeriod
  if (!end) return notice
  const [from, to] = [addDays(before, 1), addDays(end, 1)]
  const months = 12 * (yearOf(to) - yearOf(from)) + monthOf(to) - monthOf(from)
  return addMonths(from, months) === to
    ? addDays(addMonths(addDays(notice, 1), months), -1)
    : addDays(end, -daysBetween(notice, before))
}

const yearOf = (day: Day) => Number(day.slice(0, 4))
const monthOf = (day: Day) => Number(day.slice(5, 7))
