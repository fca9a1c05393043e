import type { Day } from '#lib/day.ts'
import type { Capital } from '../capital.ts'
import { withWrites } from '../capTablePlan.ts'
import { buildCapTable } from '../fullyDiluted.ts'
import { planRoundClose } from '../planRoundClose.ts'
import type { Numeric } from '../records.ts'
import { roundCloseRequest } from '../roundClose.ts'
import type { WaterfallClassRow } from '../waterfall/waterfall.ts'
import type { RoundScenario } from './computeRoundScenario.ts'

/** What the round's new shares are promised in a sale. */
export type RoundRights = Pick<
  WaterfallClassRow,
  'liquidation_preference' | 'participation_type' | 'participation_cap'
>

interface AfterRoundOptions {
  rights?: RoundRights
  /** The pool's size in the company's profile, for companies without a class for it. */
  poolInProfile: Numeric
  today: Day
}

/**
 * The company as it will stand once the first round of a scenario has closed: closed by the rules that close a real one.
 * Nothing where such a round can't close.
 */
export function capitalAfterRound(
  capital: Capital,
  { roundResults: [result], conversions }: RoundScenario,
  { rights, poolInProfile, today }: AfterRoundOptions,
): Capital | undefined {
  if (!result) return undefined
  const stored = <Row extends object>(rows: readonly Row[]) =>
    rows.map((row) => ({ ...row, updated_at: '' }))
  const { round: terms, pricePerShare, newShares, poolShares } = result
  const round = {
    id: terms.id,
    name: terms.name,
    status: 'open',
    updated_at: '',
    lead_investor: `${terms.name} Investors`,
    pre_money_valuation: terms.preMoneyValuation,
    pool_increase_shares: poolShares,
    share_class_id: null,
    round_date: null,
  }
  const investors = new Map(capital.safes.map((safe) => [safe.id, safe]))
  const decisions = conversions
    .filter(({ shares }) => shares > 0)
    .map(({ id, shares, pricePerShare: price }) => ({
      safe_id: id,
      seen: '',
      shares,
      price_per_share: price,
      shareholder_name: investors.get(id)?.investor_name ?? '',
      shareholder_email: investors.get(id)?.investor_email ?? null,
    }))
  const newMoney = {
    raisedAmount: terms.raiseAmount,
    pricePerShare,
    shares: newShares,
    shareClassId: null,
    newClassName: terms.name,
  }
  const { plan } = planRoundClose(
    roundCloseRequest(round, decisions, newMoney, false),
    {
      rounds: [round as never],
      shareholders: stored(capital.shareholders),
      shareClasses: stored(capital.shareClasses),
      safes: stored(capital.safes),
      grants: capital.grants,
      warrants: capital.warrants,
      optionPoolAuthorized: poolInProfile,
      today,
    },
    newIds(terms.id),
  )
  if (!plan) return undefined

  const known = new Set(capital.shareClasses.map(({ id }) => id))
  const shareClasses = withWrites(capital.shareClasses, plan.shareClasses).map((row) =>
    known.has(row.id) || row.class_type !== 'preferred' ? row : { ...row, ...rights },
  )
  const records = {
    shareholders: withWrites(capital.shareholders, plan.shareholders),
    shareClasses,
    grants: capital.grants,
    warrants: capital.warrants,
    safes: withWrites(capital.safes, plan.safes),
    roundEntries: capital.roundEntries,
  }
  const table = buildCapTable({
    ...records,
    convertibles: records.safes,
    optionPoolAuthorized: poolInProfile,
    today,
  })
  return { ...records, table }
}

/** The same ids each time, so that what is worked out again is known by them. */
function newIds(prefix: string) {
  let count = 0
  return () => `${prefix}-${++count}`
}
