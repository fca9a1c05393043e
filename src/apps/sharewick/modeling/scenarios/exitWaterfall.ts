import type { Numeric, Shareholder } from '#lib/equity/records.ts'
import type { CountedGrant } from '#lib/equity/scenarios/computeRoundScenario.ts'
import { type ExitPayout, type ExitResult, perShareOf } from '#lib/equity/scenarios/prepareExit.ts'
import type { WaterfallClassRow } from '#lib/equity/waterfall/waterfall.ts'
import { isOutstanding } from '#lib/grants/grant.ts'
import { sum, toNumber } from '#lib/number.ts'

type ExitClass = Pick<WaterfallClassRow, 'id' | 'name' | 'class_type' | 'issued_shares'> &
  Partial<WaterfallClassRow>
type ExitHolder = Pick<Shareholder, 'name' | 'type' | 'shares'> & Partial<Shareholder>

const multipleOf = (payout: number, invested: Numeric): number | null =>
  toNumber(invested) > 0 ? payout / toNumber(invested) : null

/**
 * A quick estimate by class. What classes gain beside their preference is not taken from the common
 * holders, so its payouts may add up to more than the exit. What people are shown comes from
 * `prepareExit`.
 */
export function computeScenarioExitWaterfall(
  exitValue: number,
  totalShares: number,
  shareClasses: readonly ExitClass[],
  shareholders: readonly ExitHolder[],
  grants: readonly CountedGrant[],
): ExitResult | undefined {
  if (!(exitValue > 0) || !(totalShares > 0)) return undefined
  const granted = sum(
    grants
      .filter(({ status = 'accepted', archived_at }) => isOutstanding({ status, archived_at }))
      .map((grant) =>
        Math.max(0, toNumber(grant.shares_granted) - toNumber(grant.shares_exercised)),
      ),
  )
  const fullyDilutedShares = totalShares + granted
  const preferred = shareClasses
    .filter(({ class_type: type }) => type === 'preferred')
    .sort((a, b) => toNumber(b.seniority) - toNumber(a.seniority))
  const investedIn = (row: ExitClass) => toNumber(row.issued_shares) * toNumber(row.price_per_share)
  const preferenceOf = (row: ExitClass) => investedIn(row) * toNumber(row.liquidation_preference)
  const totalLiqPref = sum(preferred.map(preferenceOf))

  const payouts: ExitPayout[] = []
  let remaining = exitValue
  for (const row of totalLiqPref > 0 ? preferred : []) {
    const paid = Math.min(remaining, preferenceOf(row))
    remaining -= paid
    const shares = toNumber(row.issued_shares)
    const asCommon = (shares / fullyDilutedShares) * exitValue
    const type = row.participation_type || (row.is_participating ? 'full' : 'non_participating')
    const cap = type === 'capped' ? toNumber(row.participation_cap) : 0
    const payout =
      type === 'non_participating'
        ? Math.max(paid, asCommon)
        : Math.min(paid + asCommon, cap > 0 ? cap * investedIn(row) : Infinity)
    payouts.push({
      name: row.name,
      shares,
      payout,
      perShare: perShareOf(payout, shares),
      returnMultiple: multipleOf(payout, investedIn(row)),
      type: 'preferred',
    })
  }

  const preferredIds = new Set(preferred.map(({ id }) => id))
  const holders = shareholders.filter((holder) => !preferredIds.has(holder.share_class_id ?? ''))
  const commonShares = sum(holders.map(({ shares }) => toNumber(shares))) + granted
  const forCommon = preferred.length === 0 ? exitValue : Math.max(remaining, 0)
  const commonPayout = (shares: number) => perShareOf(shares * forCommon, commonShares)
  for (const holder of holders) {
    const shares = toNumber(holder.shares)
    const payout = commonPayout(shares)
    payouts.push({
      name: holder.name,
      shares,
      payout,
      perShare: perShareOf(payout, shares),
      returnMultiple: multipleOf(payout, holder.invested_amount),
      type: holder.type,
    })
  }
  if (granted > 0) {
    const payout = commonPayout(granted)
    payouts.push({
      name: 'Option Pool (Vested)',
      shares: granted,
      payout,
      perShare: perShareOf(payout, granted),
      returnMultiple: null,
      type: 'pool',
    })
  }
  return {
    payouts: payouts.sort((a, b) => b.payout - a.payout),
    totalDistributed: sum(payouts.map(({ payout }) => payout)),
    pricePerShare: exitValue / fullyDilutedShares,
    exitVal: exitValue,
    totalLiqPref,
    fullyDilutedShares,
  }
}
