import { addDays, addMonths, type Day, readDay } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { computeGrantFairValue, type FairValueAssumptions } from './fairValue.ts'
import { type Grant, isClosed, wholeNumber } from './grant.ts'
import {
  buildVestEvents,
  plannedVests,
  splitByConditions,
  type VestEvent,
  vestingTerms,
} from './vesting.ts'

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
export const monthAfter = (day: Day, months: number): Day =>
  addMonths(`${day.slice(0, 7)}-01`, months)

export const monthIndex = (day: Day): number =>
  Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7))

/**
 * What a grant costs in each month after its start, not yet rounded. Shares that will never vest,
 * since their holder left or their condition was missed, are taken back in the month in which that
 * happened, so that months already closed stay as they are.
 */
function monthlyCost(grant: Grant, start: Day, value: number, plan: FairValueAssumptions) {
  const events = buildVestEvents(grant)
  const shares = sum(events.map((event) => event.shares))
  const wholeService = events.at(-1)?.months ?? 0
  const isGraded = plan.attribution === 'graded'
  const tranches = isGraded ? events : [{ shares, months: wholeService }]
  const costPerShare = (months: number) =>
    (value * (1 - plan.forfeitureRate) ** (Math.max(1, months) / 12)) / shares

  const asPlanned: number[] = []
  for (const tranche of tranches) {
    const service = Math.max(1, tranche.months)
    for (let i = 0; i < service; i++) {
      asPlanned[i] = (asPlanned[i] ?? 0) + (costPerShare(tranche.months) * tranche.shares) / service
    }
  }

  const total = sum(asPlanned)
  const months: number[] = []
  const book = (month: number, amount: number) => {
    months[month] = (months[month] ?? 0) + amount
  }
  const left = readDay(grant.termination_date)
  const costOf = (vests: VestEvent[]) =>
    sum(vests.map((vest) => vest.shares * costPerShare(isGraded ? vest.months : wholeService)))
  for (const part of costParts(grant, left, costOf)) {
    const fraction = part.shares / shares
    const end = part.end ? Math.max(0, monthIndex(part.end.day) - monthIndex(start)) : Infinity
    const before = asPlanned.slice(0, end)
    before.forEach((amount, i) => {
      book(i, amount * fraction)
    })
    if (part.end) book(end, (part.end.kept * total - sum(before)) * fraction)
  }
  return Array.from(months, (amount = 0) => amount)
}

/** Some of a grant's shares. Their cost runs as planned, or ends on a day with the part that is kept. */
interface CostPart {
  shares: number
  end?: { day: Day; kept: number }
}

function costParts(
  grant: Grant,
  left: Day | undefined,
  costOf: (vests: VestEvent[]) => number,
): CostPart[] {
  const terms = vestingTerms(grant)
  const endsWith = (kept: number) => (left ? { day: left, kept } : undefined)
  if (terms.earned) {
    const shares = wholeNumber(terms.sharesGranted)
    const earned = sum(plannedVests(grant).map((event) => event.shares))
    return [{ shares, end: endsWith(earned / shares) }]
  }
  const { parts, byTime } = splitByConditions(terms)
  const vests = buildVestEvents(grant, byTime)
  const vested = vests.filter(({ vestDate }) => !left || vestDate <= left)
  return [
    {
      shares: byTime,
      end: vested.length < vests.length ? endsWith(costOf(vested) / costOf(vests)) : undefined,
    },
    ...parts.map(({ shares, isEarned, decidedOn }): CostPart => {
      const inTime = decidedOn && (!left || decidedOn <= left)
      if (inTime && !isEarned) return { shares, end: { day: decidedOn, kept: 0 } }
      return { shares, end: endsWith(inTime ? 1 : 0) }
    }),
  ]
}

/** Amounts in the smallest unit whose running sum is always the rounded one of the exact amounts. */
function toSmallestUnit(amounts: number[], unit: number): number[] {
  let exact = 0
  let booked = 0
  return amounts.map((amount) => {
    exact += amount
    const whole = Math.round(exact * unit) - booked
    booked += whole
    return whole
  })
}

/**
 * The cost of all grants month by month, oldest first, by the plain formula: the forfeiture rate lowers
 * every month alike. What people are shown and what is booked comes from `buildRecognizedExpense`.
 */
export function buildSbcExpenseSchedule(
  grants: Grant[],
  assumptions: FairValueAssumptions,
  /** Of the currency: a ledger in yen takes no parts of a yen. */
  digits = 2,
): ExpenseMonth[] {
  return toExpenseMonths(
    grants.flatMap((grant) => {
      const start = readDay(grant.vesting_start_date) ?? readDay(grant.grant_date)
      const value = computeGrantFairValue(grant, assumptions).totalFairValue
      if (!start || value <= 0 || (isClosed(grant) && !grant.termination_date)) return []
      return [{ grant, start, amounts: monthlyCost(grant, start, value, assumptions) }]
    }),
    digits,
  )
}

interface GrantCost {
  grant: Grant
  start: Day
  /** For each month from the start on, not yet rounded. */
  amounts: number[]
}

/** The months of all grants, each grant's amounts adding up to the smallest unit. */
export function toExpenseMonths(costs: readonly GrantCost[], digits: number): ExpenseMonth[] {
  const unit = 10 ** digits
  const byMonth = new Map<Day, ExpenseMonth['perGrant']>()
  for (const { grant, start, amounts } of costs) {
    toSmallestUnit(amounts, unit).forEach((amount, i) => {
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
          .map((entry) => ({ ...entry, amount: entry.amount / unit }))
          .sort((a, b) => b.amount - a.amount),
        total: total / unit,
        cumulative: running / unit,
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
