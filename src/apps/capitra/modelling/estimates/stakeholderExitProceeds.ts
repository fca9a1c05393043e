/** A price that somebody may pay for the company, in millions. */
export interface ExitScenario {
  id: string
  label: string
  exitValuation: number
  /** In percent. */
  probability: number
  /** Begins with the number of years: "3-5 years". */
  timeline: string
}

interface StakeholderProceeds {
  stakeholder: string
  shares: number
  ownership: number
  liquidationPref: number
  participating: boolean
  /** By the scenarios' ids, in millions. */
  proceeds: Record<string, number>
}

/** Who holds what after a round, in shares and millions. */
const afterSeriesA = { totalShares: 1_250_000, investorPart: 0.143, poolPart: 0.2, preference: 25 }

/**
 * A quick estimate for three kinds of holders, of whom the investors have a preference that does not participate. What a
 * sale pays the company's own holders comes from `prepareExit`.
 */
export function stakeholderExitProceeds(
  scenarios: readonly Pick<ExitScenario, 'id' | 'exitValuation'>[],
  { totalShares, investorPart, poolPart, preference } = afterSeriesA,
): StakeholderProceeds[] {
  const investors = Math.round(totalShares * investorPart)
  const pool = Math.round(totalShares * poolPart)
  const founders = totalShares - investors - pool
  const forInvestors = (exit: number) =>
    exit <= preference ? exit : Math.max(preference, exit * investorPart)
  const forCommon = (shares: number) => (exit: number) =>
    ((exit - forInvestors(exit)) * shares) / (founders + pool)
  const row = (
    stakeholder: string,
    shares: number,
    ownership: number,
    liquidationPref: number,
    paid: (exit: number) => number,
  ) => ({
    stakeholder,
    shares,
    ownership,
    liquidationPref,
    participating: false,
    proceeds: Object.fromEntries(
      scenarios.map(({ id, exitValuation }) => [id, paid(exitValuation)]),
    ),
  })
  const percent = (part: number) => Math.round(part * 1000) / 10
  return [
    row('Founders', founders, (founders / totalShares) * 100, 0, forCommon(founders)),
    row('Series A Investors', investors, percent(investorPart), preference, forInvestors),
    row('ESOP Pool', pool, percent(poolPart), 0, forCommon(pool)),
  ]
}
