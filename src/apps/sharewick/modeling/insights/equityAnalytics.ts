import type { Day } from '#lib/day.ts'
import { buildCapTable, poolSize } from '#lib/equity/fullyDiluted.ts'
import { holderType } from '#lib/equity/holders.ts'
import type {
  FundingRound,
  Numeric,
  OptionGrant,
  ShareClass,
  Shareholder,
  Warrant,
} from '#lib/equity/records.ts'
import { grantBudgetUnits, openGrantShares } from '#lib/grants/budgetUnits.ts'
import { isOutstanding, wholeNumber } from '#lib/grants/grant.ts'
import { grantVesting } from '#lib/grants/vesting.ts'
import { percentOfWhole, sum, toNumber } from '#lib/number.ts'
import { capitalize } from '#lib/text.ts'
import { type Stage, type StageBenchmark, stageBenchmarks } from './stageBenchmarks.ts'

type Round = Pick<FundingRound, 'name' | 'status'> &
  Partial<FundingRound> & { shares_issued?: Numeric; archived_at?: string | null }

interface AnalyticsRecords<Valuation> {
  shareholders: readonly (Pick<Shareholder, 'name' | 'type' | 'shares'> & Partial<Shareholder>)[]
  grants: readonly OptionGrant[]
  shareClasses: readonly ShareClass[]
  rounds: readonly Round[]
  valuations: readonly Valuation[]
  warrants?: readonly Warrant[]
  /** The size of the pool where no share class stands for it. */
  optionPoolAuthorized?: Numeric
  today: Day
}

export interface EquityAnalytics<Valuation = { valuation_date: Day }> {
  totalShares: number
  founderShares: number
  founderPct: number
  /** The founders' part once every right to shares is used. */
  founderDilutedPct: number
  /** Options that can still become shares. */
  totalGranted: number
  /** Those of them that can be exercised now. */
  totalVested: number
  totalExercised: number
  /** What is granted or free in the pool, as a part of the fully diluted shares. */
  optionPoolPct: number
  /** What grants have taken of the pool. */
  poolUtilizationPct: number
  /** In all closed rounds, those of SAFEs and notes included. */
  totalRaised: number
  totalInvested: number
  latestValuation?: Valuation
  closedRounds: Round[]
  stage: Stage
  benchmark: StageBenchmark
  dilutionPerRound: { name: string; dilution: number; raised: number }[]
  ownershipByType: { name: string; value: number; pct: number }[]
  valHistory: { name: string; preMoney: number; postMoney: number }[]
}

const stages: Stage[] = ['pre_seed', 'seed', 'series_a', 'series_b', 'series_c']

const sharesOf = (holders: readonly { shares: Numeric }[]) =>
  sum(holders.map(({ shares }) => toNumber(shares)))

/**
 * The part of the company that each round sold, of all shares that there were right after it: what it
 * was then worth by the price per share, or else today's shares without those of later rounds.
 */
function dilutionOf(rounds: readonly Round[], totalShares: number) {
  let sharesAfter = totalShares
  return rounds
    .toReversed()
    .map((round) => {
      const issued = toNumber(round.shares_issued)
      const price = toNumber(round.price_per_share)
      const priced = price > 0 ? toNumber(round.post_money_valuation) / price : 0
      const whole = priced || sharesAfter
      sharesAfter -= issued
      return {
        name: round.name,
        dilution: whole > issued ? percentOfWhole(issued, whole) : 0,
        raised: toNumber(round.raised_amount),
      }
    })
    .reverse()
}

export function computeEquityAnalytics<Valuation extends { valuation_date: Day }>({
  shareholders: allHolders,
  grants,
  shareClasses,
  rounds,
  valuations,
  warrants = [],
  optionPoolAuthorized,
  today,
}: AnalyticsRecords<Valuation>): EquityAnalytics<Valuation> {
  const shareholders = allHolders.filter((holder) => !holder.archived_at)
  const capTable = buildCapTable({
    shareholders,
    shareClasses,
    grants,
    warrants,
    optionPoolAuthorized,
    today,
  })
  const inGroup = (key: string) => capTable.groups.find((group) => group.key === key)?.subtotal

  const totalShares = sharesOf(shareholders)
  const founderShares = sharesOf(shareholders.filter(({ type }) => type === 'founder'))
  const totalGranted = sum(grants.map((grant) => openGrantShares(grant, today)))
  const free = inGroup('pool')?.totalSecurities ?? 0
  const taken = sum(grants.map((grant) => grantBudgetUnits(grant, today)))
  const pool = Math.max(taken, poolSize(shareClasses, optionPoolAuthorized))

  const closedRounds = rounds
    .filter((round) => round.status === 'closed' && !round.archived_at)
    .sort((a, b) => (a.round_date ?? '').localeCompare(b.round_date ?? ''))
  const stage = stages[Math.min(closedRounds.length, stages.length - 1)]!

  return {
    totalShares,
    founderShares,
    founderPct: percentOfWhole(founderShares, totalShares),
    founderDilutedPct: inGroup('founders')?.fullyDilutedPct ?? 0,
    totalGranted,
    totalVested: sum(
      grants
        .filter(isOutstanding)
        .map((grant) =>
          Math.max(
            0,
            grantVesting(grant, today).vestedShares - wholeNumber(grant.shares_exercised),
          ),
        ),
    ),
    totalExercised: sum(grants.map((grant) => wholeNumber(grant.shares_exercised))),
    optionPoolPct: percentOfWhole(totalGranted + free, capTable.fullyDilutedShares),
    poolUtilizationPct: percentOfWhole(taken, pool),
    totalRaised: sum(closedRounds.map((round) => toNumber(round.raised_amount))),
    totalInvested: sum(shareholders.map((holder) => toNumber(holder.invested_amount))),
    latestValuation: valuations
      .toSorted((a, b) => a.valuation_date.localeCompare(b.valuation_date))
      .at(-1),
    closedRounds,
    stage,
    benchmark: stageBenchmarks[stage],
    dilutionPerRound: dilutionOf(closedRounds, totalShares),
    ownershipByType: [...Map.groupBy(shareholders, ({ type }) => type)]
      .map(([type, holders]) => ({
        name: holderType(type)?.label ?? capitalize(type),
        value: sharesOf(holders),
        pct: percentOfWhole(sharesOf(holders), totalShares),
      }))
      .sort((a, b) => b.value - a.value),
    valHistory: closedRounds.map((round) => ({
      name: round.name,
      preMoney: toNumber(round.pre_money_valuation),
      postMoney: toNumber(round.post_money_valuation),
    })),
  }
}
