/*
 * Rates how well an investor suits a round on seven axes and merges them into one figure. Each
 * axis carries its weight, a function that scores and one that puts the reason into words, so a
 * screen can show the parts beside the sum. The weights add up to 100, which keeps the merged
 * figure between 0 and 100 as long as each axis stays in that range. Whoever changes one weight
 * has to balance it with another.
 */
import { clamp, percentOfWhole } from '#lib/number.ts'
import { formatCompactCurrency } from './compactCurrency.ts'
import {
  type FundraiseInvestor,
  type FundraiseRound,
  fundraiseStages,
  stageIndex,
  stageLabel,
} from './records.ts'

export interface InvestorScoreDimension {
  id: string
  label: string
  /** Of a hundred. */
  weight: number
  /** From 0 to 100; not rounded unless the figure is a place among stages. */
  evaluate: (investor: FundraiseInvestor, round: FundraiseRound) => number
  /** With the round's currency, where it shows an amount. */
  explain: (investor: FundraiseInvestor, currency?: string) => string
}

/**
 * Used when the round's details name no sectors at all. An empty list there is taken as it is, and
 * then nothing overlaps.
 */
const usualSectors = ['SaaS', 'AI/ML', 'Enterprise', 'Productivity']
const typeScores: Readonly<Record<string, number>> = {
  lead: 95,
  strategic: 85,
  growth: 75,
  cvc: 70,
  follow_on: 65,
  family_office: 60,
  micro_vc: 50,
  angel: 40,
}

/** A good check is 30 % of the round. */
function checkSizeMatch({ checkSizeMin, checkSizeMax }: FundraiseInvestor, target: number): number {
  if (!checkSizeMin && !checkSizeMax) return 50
  // A missing bound leaves that side open, so a minimum alone fits any larger check.
  const low = checkSizeMin || 0
  const high = checkSizeMax || Number.POSITIVE_INFINITY
  const ideal = target * 0.3
  if (low <= ideal && ideal <= high) return 95
  const distance = ideal < low ? low - ideal : ideal - high
  // For a target of 1,000,000 the ideal is 300,000. A range from 400,000 to 600,000 misses it by
  // 100,000, a third of the ideal, and scores 80 - 13.3 = 66.7. The floor of 20 is reached at one
  // and a half times the ideal. A target of 0 would divide by zero, hence the test.
  return ideal > 0 ? Math.max(20, 80 - (distance / ideal) * 40) : 20
}

function sectorOverlap({ sectorFocus }: FundraiseInvestor, own: readonly string[]): number {
  const wanted = own.map((sector) => sector.toLowerCase())
  // The investor's sector has to contain ours, not the reverse: "Enterprise SaaS" matches "SaaS",
  // but "SaaS" doesn't match "Enterprise SaaS".
  const shared = sectorFocus.filter((sector) =>
    wanted.some((one) => sector.toLowerCase().includes(one)),
  )
  // The divisor stays between 1 and 4, so an empty focus gives 0 and a broad one isn't punished:
  // three shared out of eight make 75.
  return Math.min(100, (shared.length / clamp(sectorFocus.length, 1, 4)) * 100)
}

function valueAdd({ tags, type, portfolioCompanies }: FundraiseInvestor): number {
  // Added to a base of 50. All five would make 125, which is why the sum is capped.
  const points = [
    tags.includes('top-tier') && 25,
    tags.includes('board-seat') && 15,
    tags.includes('platform-team') && 10,
    type === 'strategic' && 15,
    portfolioCompanies.length > 3 && 10,
  ]
  return Math.min(
    100,
    points.reduce<number>((sum, more) => sum + (more || 0), 50),
  )
}

/** How well an investor suits the round, on seven axes. */
export const investorScoreDimensions: readonly InvestorScoreDimension[] = [
  {
    id: 'thesis_fit',
    label: 'Thesis Fit',
    weight: 25,
    // A score of 0 counts as missing here and becomes 50, as it does in the explanation.
    evaluate: ({ thesisFitScore }) => thesisFitScore || 50,
    explain: ({ thesisFitScore, sectorFocus }) =>
      `Thesis fit score: ${thesisFitScore || 50}/100. Sectors: ${sectorFocus.join(', ')}`,
  },
  {
    id: 'check_size',
    label: 'Check Size Match',
    weight: 20,
    evaluate: (investor, { targetAmount }) => checkSizeMatch(investor, targetAmount),
    explain: ({ checkSizeMin: low, checkSizeMax: high }, currency) =>
      `Check range: ${low ? formatCompactCurrency(low, currency) : '?'} — ${high ? formatCompactCurrency(high, currency) : '?'}`,
  },
  {
    id: 'warmth',
    label: 'Relationship Warmth',
    weight: 15,
    // Any other warmth, known or not, is treated as cold.
    evaluate: ({ warmth }) => (warmth === 'hot' ? 95 : warmth === 'warm' ? 60 : 25),
    explain: ({ warmth, lastContactDate }) =>
      `Current warmth: ${warmth}. Last contact: ${lastContactDate ?? 'never'}`,
  },
  {
    id: 'stage_progress',
    label: 'Pipeline Progress',
    weight: 15,
    // An unknown stage has index -1 and is raised to 0. partner_meeting is 4 of 8 steps, so 50.
    evaluate: ({ stage }) =>
      Math.round(percentOfWhole(Math.max(0, stageIndex(stage)), fundraiseStages.length - 1)),
    explain: ({ stage }) => `Stage: ${stageLabel(stage)}`,
  },
  {
    id: 'sector_overlap',
    label: 'Sector Alignment',
    weight: 10,
    evaluate: (investor, { details }) => sectorOverlap(investor, details.sectors ?? usualSectors),
    explain: ({ sectorFocus }) => `Sectors: ${sectorFocus.join(', ')}`,
  },
  {
    id: 'value_add',
    label: 'Value-Add Potential',
    weight: 10,
    evaluate: valueAdd,
    explain: ({ tags, portfolioCompanies }) =>
      `Tags: ${tags.join(', ')}. Portfolio: ${portfolioCompanies.length} companies`,
  },
  {
    id: 'investor_type',
    label: 'Investor Profile',
    weight: 5,
    // A type that isn't in the table gets the middle score.
    evaluate: ({ type }) => typeScores[type] ?? 50,
    explain: ({ type }) => `Type: ${type}`,
  },
]

/** All seven in one figure, by their weights; rounded. */
export const investorScore = (investor: FundraiseInvestor, round: FundraiseRound): number =>
  Math.round(
    investorScoreDimensions.reduce(
      (sum, { weight, evaluate }) => sum + (evaluate(investor, round) * weight) / 100,
      0,
    ),
  )
