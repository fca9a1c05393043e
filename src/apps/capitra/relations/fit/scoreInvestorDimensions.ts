/*
 * Rates an investor on several dimensions and turns the average into a tier.
 * scoreInvestorDimensions builds the rows, overallOf takes their rounded mean, and scorecardTier
 * looks such a number up. Several scores, like the tiers, come from lists of lower bounds read
 * from the top, so the bounds must go from high to low; otherwise a low bound would win too early.
 */
import { type FundraiseInvestor, fundraiseStages, stageIndex } from '#lib/fundraising/records.ts'
import { mean, roundTo } from '#lib/number.ts'
import type { hues } from '../../parts/styles.ts'
import { daysSince } from '../daysSince.ts'

export interface ScoreDimension {
  key: string
  label: string
  score: number
  detail: string
}

type Scored = Pick<
  FundraiseInvestor,
  | 'stage'
  | 'warmth'
  | 'lastContactDate'
  | 'checkSizeMin'
  | 'checkSizeMax'
  | 'thesisFitScore'
  | 'portfolioCompanies'
>

/** The score of the first bound that a value reaches. */
const bandOf = (value: number, bands: readonly (readonly [from: number, score: number])[]) =>
  bands.find(([from]) => value >= from)?.[1] ?? 0

/** What speaks for an investor, in six scores of 0 to 100. */
export function scoreInvestorDimensions(
  investor: Scored,
  now = new Date(),
  inMillions: (amount: number) => string = (amount) => `$${roundTo(amount / 1e6, 1).toFixed(1)}M`,
): ScoreDimension[] {
  const { stage, warmth, lastContactDate, checkSizeMin = 0, checkSizeMax = 0 } = investor
  // Without a contact date 60 days are assumed, which is past the 30-day bound and scores 10. Days
  // are negated when they meet the bands, so that fewer days reach a higher bound: 5 days become
  // -5, miss -3, reach -7 and score 75.
  const days = lastContactDate ? daysSince(lastContactDate, now) : 60
  // Sizes of 1M and 5M give 3M, which reaches the 2M bound and scores 70. With neither size known
  // this is 0, and the capacity score is 15.
  const check = (checkSizeMin + checkSizeMax) / 2
  // Both a missing score and a 0 count as 50.
  const fit = investor.thesisFitScore || 50
  const companies = investor.portfolioCompanies.length
  return [
    {
      key: 'pipeline',
      label: 'Pipeline Progress',
      score: Math.round((100 * (stageIndex(stage) + 1)) / fundraiseStages.length),
      detail: `Stage: ${stage.replaceAll('_', ' ')}`,
    },
    {
      key: 'warmth',
      label: 'Warmth',
      score: { hot: 90, warm: 55 }[warmth] ?? 20,
      detail: `${warmth} engagement`,
    },
    {
      key: 'engagement',
      label: 'Engagement Recency',
      score: bandOf(-days, [
        [-3, 95],
        [-7, 75],
        [-14, 50],
        [-30, 25],
        [-Infinity, 10],
      ]),
      detail: `${days}d since contact`,
    },
    {
      key: 'capacity',
      label: 'Check Capacity',
      score:
        check > 0
          ? bandOf(check, [
              [5_000_000, 90],
              [2_000_000, 70],
              [500_000, 50],
              [0, 30],
            ])
          : 15,
      detail: check > 0 ? `~${inMillions(check)} avg` : 'Unknown',
    },
    { key: 'fit', label: 'Thesis Fit', score: fit, detail: `${fit}/100 fit score` },
    {
      key: 'network',
      label: 'Portfolio Depth',
      score: bandOf(companies, [
        [5, 85],
        [3, 65],
        [1, 45],
        [0, 20],
      ]),
      detail: `${companies} companies`,
    },
  ]
}

/** All six count the same. */
export const overallOf = (dimensions: readonly ScoreDimension[]): number =>
  Math.round(mean(dimensions.map(({ score }) => score)))

const tiers: readonly (readonly [from: number, label: string, hue: keyof typeof hues])[] = [
  [80, 'S-Tier', 'emerald'],
  [65, 'A-Tier', 'green'],
  [50, 'B-Tier', 'amber'],
  [35, 'C-Tier', 'orange'],
  [-Infinity, 'D-Tier', 'red'],
]

/**
 * The last bound takes in every real number; NaN fails each comparison and gets the lowest tier
 * through the fallback. A 64 misses 65 and is B-Tier.
 */
export function scorecardTier(score: number): { label: string; hue: keyof typeof hues } {
  const [, label, hue] = tiers.find(([from]) => score >= from) ?? tiers.at(-1)!
  return { label, hue }
}
