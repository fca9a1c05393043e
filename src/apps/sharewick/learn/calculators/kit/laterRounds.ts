import { simulateRounds } from '#lib/equity/scenarios/simulateRounds.ts'

/** A round as the calculators ask for it. */
export interface LaterRound {
  name: string
  raised: number
  preMoney: number
  /** The new pool's part of all shares after the round, in percent. */
  pool: number
}

/** Rounds that a company with a good run may go through, for a first look. */
export const usualRounds: LaterRound[] = [
  { name: 'Series B', raised: 12_000_000, preMoney: 48_000_000, pool: 4 },
  { name: 'Series C', raised: 30_000_000, preMoney: 170_000_000, pool: 3 },
  { name: 'Series D', raised: 60_000_000, preMoney: 540_000_000, pool: 2 },
]

const wholeCompany = 100_000_000

/** What is left of a stake after each round, and what it is then worth. Stakes are fractions. */
export function stakeThrough(stake: number, rounds: readonly LaterRound[]) {
  const { roundResults } = simulateRounds(
    wholeCompany,
    rounds.map(({ name, raised, preMoney, pool }) => ({
      id: name,
      name,
      raiseAmount: raised,
      preMoneyValuation: preMoney,
      optionPoolExpansion: pool,
    })),
  )
  return roundResults.map(({ round, postMoneyShares, postMoneyValuation }) => {
    const left = (stake * wholeCompany) / postMoneyShares
    return { name: round.name, stake: left, value: left * postMoneyValuation, postMoneyValuation }
  })
}

/**
 * What it costs to take one's part of every round, and the stake after each. New pools thin out
 * everyone; the right covers the new money only, so the part falls with every pool.
 */
export function keepUp(stake: number, rounds: readonly LaterRound[]) {
  let part = stake
  return rounds.map(({ raised, pool }) => {
    const cost = raised * part
    part *= 1 - pool / 100
    return { cost, stake: part }
  })
}
