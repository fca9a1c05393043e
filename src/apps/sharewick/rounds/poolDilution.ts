import { percentOfWhole } from '#lib/number.ts'

export interface PoolDilutionInput {
  /** Fully diluted, before the round. */
  baselineFdShares: number
  newRoundShares: number
  poolIncreaseShares: number
  /** The pool that grows; none where the round makes the first. */
  currentPoolShares?: number
  founderShares: number
  /** What they hold after the round, where it adds something, such as a SAFE of their own. */
  founderSharesAfter?: number
}

interface PoolDilution {
  poolShares: number
  /** Of all shares after the round, in percent. */
  poolPercent: number
  /** Missing where there are no founders, or nothing to compare with. */
  founders?: { before: number; after: number }
}

/**
 * What a larger pool does to the founders. When it grows decides who pays for it through the price; the
 * founders' part of all shares is the same either way, and nothing is taken from them twice.
 */
export function poolDilution(input: PoolDilutionInput): PoolDilution {
  const { baselineFdShares: baseline, poolIncreaseShares: pool, founderShares: founders } = input
  const total = baseline + input.newRoundShares + pool
  const poolShares = (input.currentPoolShares ?? 0) + pool
  return {
    poolShares,
    poolPercent: percentOfWhole(poolShares, total),
    ...(founders !== 0 &&
      baseline > 0 && {
        founders: {
          before: percentOfWhole(founders, baseline),
          after: percentOfWhole(input.founderSharesAfter ?? founders, total),
        },
      }),
  }
}
