export interface ScenarioRound {
  id: string
  name: string
  raiseAmount: number
  preMoneyValuation: number
  /** The new pool's part of all shares after the round, in percent. */
  optionPoolExpansion: number
  /** A pool made before the money comes in lowers the round's price; without it, it is made after. */
  poolTiming?: PoolTiming
  /** What the round's investors buy from a holder, at the round's price. */
  secondary?: SecondarySale
}

export type PoolTiming = 'pre_money' | 'post_money'

interface SecondarySale {
  amount: number
  /** The seller's row in the cap table; empty until one is chosen. */
  sellerId: string
}
