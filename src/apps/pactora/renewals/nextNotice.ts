import { addDays, addMonths, type Day, daysBetween } from '#lib/day.ts'

interface Term {
  expiration_date: Day | null
  renewal_notice_date: Day | null
  notice_period_days: number | null
}

/**
 * The last day for notice once a contract has another end. One that was agreed on as a day, such as the last of November,
 * stays that day of its month where the term moves by whole months. `app.next_notice` says the same in the database.
 */
export function nextNotice(term: Term, end: Day): Day | null {
  const { expiration_date: before, renewal_notice_date: notice, notice_period_days: days } = term
  const distance = before && notice ? daysBetween(notice, before) : days
  if (distance === null) return null
  if (before && notice && distance !== days) {
    const [from, to] = [addDays(before, 1), addDays(end, 1)]
    const months = 12 * (yearOf(to) - yearOf(from)) + monthOf(to) - monthOf(from)
    if (addMonths(from, months) === to) return addDays(addMonths(addDays(notice, 1), months), -1)
  }
  return addDays(end, -distance)
}

const yearOf = (day: Day) => Number(day.slice(0, 4))
const monthOf = (day: Day) => Number(day.slice(5, 7))
