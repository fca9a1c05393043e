import { addDays, addMonths, type Day, readDay } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { computeGrantFairValue, type FairValueAssumptions } from './fairValue.ts'
import { type Grant, isClosed } from './grant.ts'
import { buildVestEvents } from './vesting.ts'

export interface ExpenseMonth {
  /** "2025-03" */
  monthKey: string
  /** "Mar 2025" */
  monthLabel: string
  perGrant: { grantId: string; recipient: string; amount: number }[]
  total: number
  cumulative: number
}

export interface SbcJournalLine {
  date: Day
  account: string
  memo: string
  debit: number
  credit: number
}

const monthName = new Intl.DateTimeFormat('en-US', {
  month: 'short',
  year: 'numeric',
  timeZone: 'UTC',
})

/** The first day of the nth calendar month after the month of a day. */
const monthAfter = (day: Day, months: number): Day => addMonths(`${day.slice(0, 7)}-01`, months)

const monthIndex = (day: Day): number => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7))

/**
 * What a grant costs in each month after its start, not yet rounded. When the holder leaves, the
 * month of leaving takes back what was booked for shares that will never vest, so that months
 * already closed stay as they are.
 */
function monthlyCost(grant: Grant, start: Day, value: number, plan: FairValueAssumptions) {
  const events = buildVestEvents(grant)
  const shares = sum(events.map((event) => event.shares))
  const left = readDay(grant.termination_date)
  const vested = events.filter((event) => !left || event.vestDate <= left)
  const kept = sum(vested.map((event) => event.shares))
  const last = events.at(-1)?.months ?? 0
  const parts =
    plan.attribution === 'graded'
      ? events.map((event) => ({ ...event, kept: vested.includes(event) ? event.shares : 0 }))
      : [{ shares, months: last, kept }]

  const months: number[] = []
  let earned = 0
  for (const part of parts) {
    const service = Math.max(1, part.months)
    const perShare = (value * (1 - plan.forfeitureRate) ** (service / 12)) / shares
    earned += perShare * part.kept
    for (let i = 0; i < service; i++) {
      months[i] = (months[i] ?? 0) + (perShare * part.shares) / service
    }
  }
  if (!left || kept === shares) return months
  const leaving = Math.max(0, monthIndex(left) - monthIndex(start))
  const before = months.slice(0, leaving)
  before[leaving] = earned - sum(before)
  return before
}

/** Amounts in cents whose running sum is always the rounded running sum of the exact ones. */
function toCents(amounts: number[]): number[] {
  let exact = 0
  let booked = 0
  return amounts.map((amount) => {
    exact += amount
    const cents = Math.round(exact * 100) - booked
    booked += cents
    return cents
  })
}

/**
 * The cost of all grants month by month, oldest first. A closed grant costs nothing, unless its
 * holder left: then what was earned up to leaving stays.
 */
export function buildSbcExpenseSchedule(
  grants: Grant[],
  assumptions: FairValueAssumptions,
): ExpenseMonth[] {
  const byMonth = new Map<Day, ExpenseMonth['perGrant']>()
  for (const grant of grants) {
    const start = readDay(grant.vesting_start_date) ?? readDay(grant.grant_date)
    const value = computeGrantFairValue(grant, assumptions).totalFairValue
    if (!start || value <= 0 || (isClosed(grant) && !grant.termination_date)) continue
    toCents(monthlyCost(grant, start, value, assumptions)).forEach((amount, i) => {
      if (amount === 0) return
      const month = monthAfter(start, i)
      const entries = byMonth.get(month) ?? []
      entries.push({ grantId: grant.id, recipient: grant.recipient_name || 'Unknown', amount })
      byMonth.set(month, entries)
    })
  }

  let running = 0
  return [...byMonth]
    .sort(([a], [b]) => a.localeCompare(b))
    .map(([month, entries]) => {
      const total = sum(entries.map((entry) => entry.amount))
      running += total
      return {
        monthKey: month.slice(0, 7),
        monthLabel: monthName.format(new Date(`${month}T00:00:00Z`)),
        perGrant: entries
          .map((entry) => ({ ...entry, amount: entry.amount / 100 }))
          .sort((a, b) => b.amount - a.amount),
        total: total / 100,
        cumulative: running / 100,
      }
    })
}

/** The month-end entries. A month in which more was taken back than earned is booked the other way. */
export function buildSbcJournalLines(schedule: ExpenseMonth[]): SbcJournalLine[] {
  return schedule
    .filter((month) => month.total !== 0)
    .flatMap(({ monthKey, monthLabel, total }) => {
      const line = {
        date: addDays(monthAfter(monthKey, 1), -1),
        memo: `Stock-based compensation — ${monthLabel}`,
      }
      const debit = Math.max(0, total)
      const credit = Math.max(0, -total)
      return [
        { ...line, account: '6300 — Stock-based compensation expense', debit, credit },
        { ...line, account: '3200 — Additional paid-in capital', debit: credit, credit: debit },
      ]
    })
}
