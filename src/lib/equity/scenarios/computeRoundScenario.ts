import type { Day } from '#lib/day.ts'
import { convertAtRound, type RoundConversion } from '#lib/equity/conversion.ts'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import type { Numeric, OptionGrant, SafeInstrument } from '#lib/equity/records.ts'
import { percentOfWhole, sum, toNumber } from '#lib/number.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { nameKey } from '#lib/text.ts'
import type { ScenarioRound } from './scenarioRound.ts'
import { poolSharesBeforeMoney, type RoundResult, simulateRounds } from './simulateRounds.ts'

/** Grants as far as they count here; one without a status is live. */
export type CountedGrant = Partial<OptionGrant> & Pick<OptionGrant, 'shares_granted'>

interface RoundScenarioInput {
  /** Everyone with shares, in common ones. */
  shareholders: readonly { id?: string; name: string; type: string; shares: Numeric }[]
  grants: readonly CountedGrant[]
  /** All that the shareholders hold. */
  totalShares: number
  rounds: readonly ScenarioRound[]
  convertibles?: readonly SafeInstrument[]
  authorizedPool?: Numeric
  poolLabel?: string
  /** The day up to which notes earn interest. */
  today: Day
}

export interface OwnershipRow {
  id: string
  name: string
  /** A kind of holder, "pool" or "investor". */
  type: string
  currentShares: number
  currentPct: number
  finalShares: number
  finalPct: number
  /** Percentage points lost. */
  dilution: number
  /** What SAFEs and notes brought. */
  convertedShares?: number
  /** The part of the company after each round, in percent. */
  pctAfter: number[]
}

export interface RoundScenario {
  roundResults: RoundResult[]
  finalOwnership: OwnershipRow[]
  currentShares: number
  finalShares: number
  convertedShares: number
  /** What each SAFE and note became at the first round. */
  conversions: RoundConversion['conversions']
}

/** What the pool holds now, granted or not. Exercised options have left it as shares. */
const poolNow = rememberLast(
  (grants: readonly CountedGrant[], authorized: Numeric, today: Day): number =>
    buildCapTable({
      shareholders: [],
      grants: grants.map((grant) => ({ status: 'accepted', ...grant })),
      optionPoolAuthorized: authorized,
      today,
    }).fullyDilutedShares,
)

/** Who owns the company after each of these rounds. SAFEs and notes become shares at the first. */
export function computeRoundScenario({
  shareholders,
  grants,
  totalShares,
  rounds,
  convertibles = [],
  authorizedPool = 0,
  poolLabel = 'Option Pool',
  today,
}: RoundScenarioInput): RoundScenario {
  const pool = poolNow(grants, authorizedPool, today)
  const currentShares = totalShares + pool
  const lines = shareholders.map(({ id, name, type, shares }, position) =>
    lineOf(id ?? `holder-${position}`, name, type, toNumber(shares)),
  )
  const holders = new Map<string, Line>()
  for (const line of lines) {
    if (!holders.has(nameKey(line.name))) holders.set(nameKey(line.name), line)
  }
  if (pool > 0) lines.push(lineOf('pool', poolLabel, 'pool', pool))

  const conversion = convertAtFirstRound(convertibles, currentShares, rounds[0], today)
  const investors = new Map(convertibles.map(({ id, investor_name: name }) => [id, name || id]))
  for (const { id, shares } of conversion?.conversions ?? []) {
    if (shares <= 0) continue
    const name = investors.get(id) ?? id
    let line = holders.get(nameKey(name))
    if (!line) {
      line = lineOf(`convertible-${id}`, name, 'investor', 0)
      holders.set(nameKey(name), line)
      lines.push(line)
    }
    line.converted += shares
  }

  const start = conversion?.preRoundShares ?? currentShares
  const { roundResults, finalShares } = simulateRounds(start, rounds)
  const newPool = lineOf('new-pool', 'New Option Pool', 'pool', 0)
  for (const [position, result] of roundResults.entries()) {
    const { round, newShares, poolShares, pricePerShare } = result
    const investor = lineOf(`round-${round.id}`, `${round.name} Investors`, 'investor', 0)
    investor.gains[position] = newShares
    newPool.gains[position] = poolShares
    const seller = lines.find(({ id }) => id === round.secondary?.sellerId)
    if (seller && pricePerShare > 0) {
      const wanted = Math.round(toNumber(round.secondary?.amount) / pricePerShare)
      const sold = Math.min(wanted, heldAfter(seller, position))
      seller.gains[position] = (seller.gains[position] ?? 0) - sold
      investor.gains[position] = newShares + sold
      result.secondaryShares = sold
    }
    lines.push(investor)
  }
  if (sum(newPool.gains) > 0) lines.push(newPool)

  const finalOwnership = lines.map((line): OwnershipRow => {
    const shares = heldAfter(line, rounds.length)
    const currentPct = percentOfWhole(line.shares, currentShares)
    const finalPct = percentOfWhole(shares, finalShares)
    return {
      id: line.id,
      name: line.name,
      type: line.type,
      currentShares: line.shares,
      currentPct,
      finalShares: shares,
      finalPct,
      dilution: Math.max(0, currentPct - finalPct),
      ...(line.converted > 0 && { convertedShares: line.converted }),
      pctAfter: roundResults.map(({ postMoneyShares }, position) =>
        percentOfWhole(heldAfter(line, position), postMoneyShares),
      ),
    }
  })
  return {
    roundResults,
    finalOwnership: finalOwnership.sort((a, b) => b.finalPct - a.finalPct),
    currentShares,
    finalShares,
    convertedShares: sum(lines.map(({ converted }) => converted)),
    conversions: conversion?.conversions ?? [],
  }
}

interface Line {
  id: string
  name: string
  type: string
  shares: number
  converted: number
  /** What each round brings, with gaps where it is nothing; below 0 where shares are sold. */
  gains: number[]
}

const lineOf = (id: string, name: string, type: string, shares: number): Line => ({
  id,
  name,
  type,
  shares,
  converted: 0,
  gains: [],
})

const heldAfter = ({ shares, converted, gains }: Line, position: number): number =>
  shares + converted + sum(gains.slice(0, position + 1))

/**
 * A pool made before the money lowers the round's price, a lower price gives the SAFEs more shares,
 * and more shares need a larger pool: it grows step by step until all three agree.
 */
function convertAtFirstRound(
  convertibles: readonly SafeInstrument[],
  sharesBefore: number,
  round: ScenarioRound | undefined,
  asOf: Day,
) {
  if (!round || convertibles.length === 0 || !(round.preMoneyValuation > 0)) return undefined
  let poolIncrease = 0
  for (let step = 0; step < 200; step++) {
    const preMoney = round.preMoneyValuation
    const conversion = convertAtRound(convertibles, { sharesBefore, preMoney, poolIncrease, asOf })
    if (!conversion || round.poolTiming !== 'pre_money') return conversion
    const needed = poolSharesBeforeMoney(conversion.preRoundShares, round)
    if (needed === undefined) return undefined
    if (needed <= poolIncrease) return conversion
    poolIncrease = needed
  }
  return undefined
}
