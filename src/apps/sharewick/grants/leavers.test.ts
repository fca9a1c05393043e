/** Ten people who leave: month by month, sale, cap table, pool and expense count the same of each. */
import { expect, it } from 'vitest'
import { addDays, addMonths, type Day, monthsBetween } from '#lib/day.ts'
import { withWrites } from '#lib/equity/capTablePlan.ts'
import { planExerciseDecision } from '#lib/equity/exerciseGrant.ts'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import { prepareExit } from '#lib/equity/scenarios/prepareExit.ts'
import { computeGrantBudgetUsage, defaultCef } from '#lib/grants/budget.ts'
import { summarizeOutstanding } from '#lib/grants/budgetUnits.ts'
import { computeGrantFairValue, defaultAssumptions } from '#lib/grants/fairValue.ts'
import type { Grant } from '#lib/grants/grant.ts'
import { buildRecognizedExpense } from '#lib/grants/recognizedExpense.ts'
import { sum } from '#lib/number.ts'
import type { Capital } from '../parts/useCapTable.ts'

const start = '2025-01-15'
/** Each has 4,800 options over four years, and nothing before the first one is over. */
const leavers: { left: Day; window?: number }[] = [
  { left: '2025-03-10' },
  { left: '2025-06-30' },
  { left: '2026-01-14' },
  { left: '2026-01-15' },
  { left: '2026-03-31' },
  { left: '2026-06-30', window: 365 },
  { left: '2026-10-02' },
  { left: '2027-01-31', window: 30 },
  { left: '2027-03-20' },
  { left: '2027-11-30' },
]
/** Whoever left as the ninth exercises 1,000 options within the window. */
const exercise = { by: 8, on: '2027-05-12', shares: 1000 }

const stored = { updated_at: '', archived_at: null }
const shareClasses = [
  {
    id: 'common',
    name: 'Common',
    class_type: 'common',
    authorized_shares: 1e7,
    issued_shares: 1e6,
    ...stored,
  },
]
const founder = { id: 'f', name: 'Founder', type: 'founder', share_class_id: 'common', ...stored }
const grants = leavers.map(({ left, window }, i) => ({
  id: `g${i}`,
  recipient_name: `Leaver ${i}`,
  status: 'vesting',
  grant_type: 'nso',
  shares_granted: 4800,
  shares_exercised: 0,
  strike_price: 1,
  grant_date_fmv: 1,
  grant_date: start,
  vesting_start_date: start,
  vesting_period_months: 48,
  cliff_months: 12,
  vesting_schedule: 'monthly',
  exercise_window_days: 90,
  ptt_window_days_override: window ?? null,
  termination_date: left,
  ...stored,
}))
const before = { shareClasses, shareholders: [{ ...founder, shares: 1e6 }], grants }

function afterExercise() {
  const { plan } = planExerciseDecision(
    { action: 'approve' },
    {
      id: 'r',
      grant_id: `g${exercise.by}`,
      status: 'pending',
      shares: exercise.shares,
      exercise_date: exercise.on,
      ...stored,
    },
    { ...before, rounds: [] },
    { today: addDays(exercise.on, 60), newId: () => 'leaver' },
  )
  return {
    shareClasses: withWrites(shareClasses, plan!.shareClasses!),
    shareholders: withWrites(before.shareholders, plan!.shareholders!),
    grants: withWrites(grants, plan!.grants!),
  }
}

/** By hand: what each has on a day. */
function expectedOn(day: Day) {
  return leavers.map(({ left, window = 90 }, i) => {
    const months = monthsBetween(start, left < day ? left : day)
    const vested = months < 12 ? 0 : months * 100
    const exercised = i === exercise.by && day >= exercise.on ? exercise.shares : 0
    const stays = day <= left
    const canExercise = day <= addDays(left, window)
    const options = stays ? 4800 : canExercise ? vested - exercised : 0
    // Everybody serves a whole month for 100 options; whoever leaves has cost what had vested.
    const served = monthsBetween('2025-01-01', addDays(day, 1))
    return { options, exercised, expensed: left <= day ? vested : served * 100 }
  })
}

const months = Array.from({ length: 38 }, (_, i) => addDays(addMonths('2025-02-01', i), -1))

it.each(months)('count the same everywhere on %s', (today) => {
  const records = today < exercise.on ? before : afterExercise()
  const people = expectedOn(today)
  const options = sum(people.map((one) => one.options))
  const exercised = sum(people.map((one) => one.exercised))

  const table = buildCapTable({ ...records, optionPoolAuthorized: 100_000, today })
  const taken = options + exercised
  expect(table.reservedShares).toBe(100_000 - taken)
  expect(table.fullyDilutedShares).toBe(1e6 + 100_000)
  const pool = { authorized_shares: 1e7, option_pool_authorized: 100_000 }
  const usage = computeGrantBudgetUsage(pool, records.grants as Grant[], defaultCef, 2027, today)
  expect(usage.poolRemaining).toBe(100_000 - taken)
  const summary = summarizeOutstanding(records.grants as Grant[], today)
  expect(summary.outstanding).toBe(taken)
  const gone = people.filter((_, i) => leavers[i]!.left < today)
  const kept = sum(gone.map((one) => one.options + one.exercised))
  expect(summary.fromLeavers).toBe(gone.length * 4800 - kept)

  // Options pay their strike price of 1 into what is shared out.
  const capital = { ...records, table, warrants: [], safes: [], roundEntries: [] }
  const sale = prepareExit(capital as unknown as Capital, today)(1e7)!
  const perShare = (1e7 + options) / (1e6 + exercised + options)
  const paid = new Map(sale.payouts.map(({ name, payout }) => [name, payout]))
  for (const [i, one] of people.entries()) {
    const worth = one.options * (perShare - 1) + one.exercised * perShare
    expect(Math.abs((paid.get(`Leaver ${i}`) ?? 0) - worth)).toBeLessThan(0.02)
  }

  const each = computeGrantFairValue(grants[0]!, defaultAssumptions).totalFairValue / 4800
  const expense = buildRecognizedExpense(records.grants as Grant[], defaultAssumptions)
  const booked = expense.findLast(({ monthKey }) => monthKey <= today.slice(0, 7))!.cumulative
  const cost = each * sum(people.map((one) => one.expensed))
  expect(Math.abs(booked - cost)).toBeLessThan(0.5)
})
