/** What is known of a round and the company before it. Amounts are in one currency, the parts in percent. */
export interface RoundSimulationInput {
  roundSize: number
  preMoneyValuation: number
  /** New shares for the option pool, in percent of the existing shares. */
  optionPoolIncrease: number
  existingShares: number
  founderOwnershipPre: number
  esopPre: number
  existingInvestorsPre: number
  monthlyBurn: number
  currentCash: number
}

export interface RoundSimulationResult {
  postMoneyValuation: number
  newShares: number
  totalShares: number
  founderOwnershipPost: number
  esopPost: number
  existingInvestorsPost: number
  newInvestorsPost: number
  pricePerShare: number
  /** The founders' part before less after, in percentage points. */
  dilution: number
  runwayMonths: number
  impliedARRMultiple: number
}

/** Stands for a company that spends nothing. */
export const endlessRunway = 999

/** How long money lasts, in whole months. */
export const runwayOf = (cash: number, monthlyBurn: number): number =>
  monthlyBurn > 0 ? Math.round(cash / monthlyBurn) : endlessRunway

export const multipleOf = (valuation: number, arr: number): number => Math.round(valuation / arr)

/**
 * A quick estimate from a few typed figures: it knows neither SAFEs and notes nor who holds what. What people are shown
 * of their own company comes from `prepareOutcomes`.
 */
export function simulateRound(input: RoundSimulationInput, arr = 1_390_000): RoundSimulationResult {
  const { roundSize, preMoneyValuation, existingShares, founderOwnershipPre } = input
  const postMoneyValuation = preMoneyValuation + roundSize
  const pricePerShare = preMoneyValuation / existingShares
  const newShares = roundSize / pricePerShare
  const poolShares = (input.optionPoolIncrease / 100) * existingShares
  const totalShares = existingShares + newShares + poolShares
  const partOf = (shares: number) => (shares / totalShares) * 100
  const held = (percent: number) => (percent / 100) * existingShares
  const founderOwnershipPost = partOf(held(founderOwnershipPre))
  return {
    postMoneyValuation,
    newShares: Math.round(newShares),
    totalShares: Math.round(totalShares),
    founderOwnershipPost,
    esopPost: partOf(held(input.esopPre) + poolShares),
    existingInvestorsPost: partOf(held(input.existingInvestorsPre)),
    newInvestorsPost: partOf(newShares),
    pricePerShare,
    dilution: founderOwnershipPre - founderOwnershipPost,
    runwayMonths: runwayOf(input.currentCash + roundSize, input.monthlyBurn),
    impliedARRMultiple: multipleOf(postMoneyValuation, arr),
  }
}
