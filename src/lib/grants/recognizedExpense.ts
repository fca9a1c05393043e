/**
 * The expense that a company shows and books. It begins when a grant exists. What has vested has cost its
 * full value, and what its holder left behind has cost nothing; in between, the forfeiture rate estimates
 * how much of what is still to vest will get there.
 */
import { addDays, type Day, readDay } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { type ExpenseMonth, monthAfter, monthIndex, toExpenseMonths } from './expense.ts'
import { computeGrantFairValue, type FairValueAssumptions } from './fairValue.ts'
import { type Grant, isClosed, wholeNumber } from './grant.ts'
import { buildVestEvents, splitByConditions, vestingTerms, vestPlain } from './vesting.ts'

/** What a grant was measured with, once and for all. The forfeiture rate stays an estimate. */
export type GrantMeasure = Omit<FairValueAssumptions, 'forfeitureRate'>

export type MeasuredGrant = Grant & { measured_with?: unknown }

/** A grant's own assumptions; one that has none yet is measured with the company's. */
export const assumptionsFor = (
  { measured_with: own }: MeasuredGrant,
  company: FairValueAssumptions,
): FairValueAssumptions =>
  own && typeof own === 'object'
    ? { ...(own as GrantMeasure), forfeitureRate: company.forfeitureRate }
    : company

/** Some of a grant's shares, and what becomes of them. */
interface Piece {
  shares: number
  /** Months of service until they are planned to vest. */
  service: number
  vestedOn?: Day
  missedOn?: Day
  /** Waits for a condition or a contribution, and not for a day. */
  isOpen?: boolean
}

function piecesOf(grant: Grant, start: Day): { pieces: Piece[]; service: number } {
  const terms = vestingTerms(grant)
  const monthsTo = (day: Day) => Math.max(1, monthIndex(day) - monthIndex(start))
  const last = buildVestEvents(grant).at(-1)?.vestDate
  const service = last ? monthsTo(last) : 1
  const granted = wholeNumber(terms.sharesGranted)
  if (terms.earned) {
    let left = granted
    const lots = [...terms.earned, ...(terms.early ?? [])]
    const earned = lots
      .sort((a, b) => a.day.localeCompare(b.day))
      .map(({ day, shares }) => {
        const part = Math.min(left, shares)
        left -= part
        return { shares: part, service, vestedOn: day, isOpen: true }
      })
    return { pieces: [...earned, { shares: left, service, isOpen: true }], service }
  }
  const { parts, byTime } = splitByConditions(terms)
  const timed = vestPlain(terms, byTime).map(({ shares, vestDate }) => ({
    shares,
    service: monthsTo(vestDate),
    vestedOn: vestDate,
  }))
  const conditional = parts.map(({ shares, isEarned, decidedOn }) => ({
    shares,
    service,
    isOpen: true,
    ...(decidedOn && (isEarned ? { vestedOn: decidedOn } : { missedOn: decidedOn })),
  }))
  return { pieces: [...timed, ...conditional], service }
}

/** What the grant has cost by the end of each month since its start, not yet rounded. */
function cumulativeCost(grant: Grant, start: Day, value: number, plan: FairValueAssumptions) {
  const { pieces, service } = piecesOf(grant, start)
  const left = readDay(grant.termination_date)
  const whole = wholeNumber(grant.shares_granted)
  const isGraded = plan.attribution === 'graded'
  const survival = (months: number) => (1 - plan.forfeitureRate) ** (Math.max(0, months) / 12)

  const days = pieces.flatMap(({ vestedOn, missedOn }) => vestedOn ?? missedOn ?? [])
  const lastDay = left ?? days.sort().at(-1) ?? start
  const count = Math.max(left ? 1 : service, monthIndex(lastDay) - monthIndex(start) + 1)

  return Array.from({ length: count }, (_, i) => {
    const until = addDays(monthAfter(start, i + 1), -1)
    const served = i + 1
    const hasLeft = left !== undefined && left <= until
    const hasVested = ({ vestedOn }: Piece) =>
      vestedOn !== undefined && vestedOn <= (hasLeft ? left : until)
    const vested = sum(pieces.filter(hasVested).map(({ shares }) => shares))
    if (hasLeft) return (value * vested) / whole

    const waiting = pieces.filter(
      (piece) => !hasVested(piece) && !(piece.missedOn && piece.missedOn <= until),
    )
    // Evenly over the whole service, the next shares to vest first. What had vested when the grant was
    // made has cost its value already.
    const timed = pieces.filter(({ isOpen }) => !isOpen)
    const before = sum(
      timed.filter(({ vestedOn }) => vestedOn && vestedOn <= start).map(({ shares }) => shares),
    )
    const ofTime = sum(timed.map(({ shares }) => shares)) - before
    const vestedInTime = sum(timed.filter(hasVested).map(({ shares }) => shares))
    let covered = Math.max(
      0,
      before + (ofTime * Math.min(served, service)) / service - vestedInTime,
    )

    const accrued = waiting.map((piece) => {
      const part = Math.min(1, served / piece.service)
      if (piece.isOpen || isGraded) return piece.shares * part * survival(piece.service - served)
      const own = Math.min(covered, piece.shares)
      covered -= own
      return own * survival(piece.service - served)
    })
    return (value * (vested + sum(accrued))) / whole
  })
}

/** One that was put away has cost its part all the same, once its options became shares or its holder left. */
export const isExpensed = (grant: Grant): boolean =>
  !grant.archived_at || wholeNumber(grant.shares_exercised) > 0 || Boolean(grant.termination_date)

/**
 * The cost of all grants month by month, oldest first. A closed grant costs nothing, unless its holder
 * left: then what had vested stays.
 */
export function buildRecognizedExpense(
  grants: readonly MeasuredGrant[],
  company: FairValueAssumptions,
  /** Of the currency: a ledger in yen takes no parts of a yen. */
  digits = 2,
): ExpenseMonth[] {
  return toExpenseMonths(
    grants.flatMap((grant) => {
      const plan = assumptionsFor(grant, company)
      const value = computeGrantFairValue(grant, plan).totalFairValue
      const days = [readDay(grant.vesting_start_date), readDay(grant.grant_date)]
      const start = days
        .filter((day) => day !== undefined)
        .sort()
        .at(-1)
      if (!start || value <= 0 || !isExpensed(grant)) return []
      if (isClosed(grant) && !grant.termination_date) return []
      const cost = cumulativeCost(grant, start, value, plan)
      const amounts = cost.map((amount, i) => amount - (cost[i - 1] ?? 0))
      return [{ grant, start, amounts }]
    }),
    digits,
  )
}
