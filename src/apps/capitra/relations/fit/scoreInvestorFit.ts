/*
 * Judges an investor against a profile of the company and gives a sentence for each judgement.
 * Sector, stage, check size, portfolio and warmth each yield a score with a fixed weight, and
 * compositeOf adds up score times weight. Without a profile the usual one is used; it names no
 * companies, so the portfolio signal is then 60.
 */
import { formatCompactCurrency } from '#lib/fundraising/compactCurrency.ts'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { roundTo, sum } from '#lib/number.ts'
import { nameKey } from '#lib/text.ts'

export interface FitSignal {
  label: string
  /** From 0 to 100. */
  score: number
  /** The five add up to 1. */
  weight: number
  reasoning: string
}

/** What a company looks for, and whom it would rather not meet in a portfolio. */
export interface FitProfile {
  sectors: readonly string[]
  targetCheck: number
  competitors: readonly string[]
  complements: readonly string[]
  currency?: string
  /** The round's own kind, and the one before it. */
  stages?: readonly [string, string]
}

const usualProfile: FitProfile = {
  sectors: ['SaaS', 'AI/ML', 'Enterprise', 'Productivity', 'DeepTech'],
  targetCheck: 5_000_000,
  competitors: [],
  complements: [],
}

type Judged = Pick<
  FundraiseInvestor,
  'sectorFocus' | 'stageFocus' | 'checkSizeMin' | 'checkSizeMax' | 'portfolioCompanies' | 'warmth'
>

/** How well an investor fits, in five weighted signals, each with its reason. */
export function scoreInvestorFit(investor: Judged, profile = usualProfile): FitSignal[] {
  const { sectors, targetCheck, competitors, complements, currency = 'USD' } = profile
  const [stage, before] = profile.stages ?? ['Series A', 'Seed']
  const focus = investor.sectorFocus ?? []
  // Sectors must match letter for letter, unlike company names, which go through nameKey. Three
  // matches are enough for the full score: 2 give about 66.7, and a fourth adds nothing.
  const matches = focus.filter((sector) => sectors.includes(sector)).length
  const backs = (one: string) => investor.stageFocus?.includes(one)
  const { checkSizeMin: least = 0, checkSizeMax: most = 0, warmth } = investor
  // Both ends count as inside. A missing size is 0, so without an upper size a target above 0 is
  // out of range.
  const isInRange = least <= targetCheck && most >= targetCheck
  // A missing portfolio gives an empty set, and the signal settles at 60.
  const held = new Set(investor.portfolioCompanies?.map(nameKey))
  const holdsAny = (names: readonly string[]) => names.some((name) => held.has(nameKey(name)))
  // A competitor outweighs a complement: whoever holds both gets 35. These three numbers also
  // serve as keys to the reasoning below, so a change here needs the same change there.
  const synergy = holdsAny(competitors) ? 35 : holdsAny(complements) ? 85 : 60
  const compact = (amount: number) => formatCompactCurrency(amount, currency)
  return [
    {
      label: 'Sector Alignment',
      weight: 0.3,
      score: Math.min(100, (matches / 3) * 100),
      reasoning: `${matches} of ${focus.length} sectors overlap with your focus areas.`,
    },
    {
      label: 'Stage Fit',
      weight: 0.2,
      score: backs(stage) ? 100 : backs(before) ? 50 : 20,
      reasoning: backs(stage)
        ? `Actively investing at ${stage} stage.`
        : 'Not a primary focus stage — may require stronger conviction.',
    },
    {
      label: 'Check Size Match',
      weight: 0.15,
      score: isInRange ? 90 : 40,
      reasoning: isInRange
        ? `${inMillions(targetCheck, currency)} falls within their ${compact(least)}-${compact(most)} range.`
        : 'Target check may be outside their sweet spot.',
    },
    {
      label: 'Portfolio Synergy',
      weight: 0.2,
      score: synergy,
      reasoning: {
        35: '⚠️ Has a potential competitor in portfolio — may create conflict.',
        85: 'Strong complementary portfolio — good ecosystem fit.',
        60: 'No direct conflicts or synergies detected.',
      }[synergy],
    },
    {
      label: 'Relationship Warmth',
      weight: 0.15,
      score: { hot: 95, warm: 60 }[warmth] ?? 25,
      reasoning:
        {
          hot: 'Active engagement with strong signals.',
          warm: 'Moderate engagement — needs nurturing.',
        }[warmth] ?? 'Cold relationship — requires outreach.',
    },
  ]
}

/** Whole millions stand without decimals. */
const inMillions = (amount: number, currency: string) =>
  formatCompactCurrency(amount, currency).replace('.0M', 'M')

/**
 * Two matching sectors, the right stage, a check in range, a neutral portfolio and a warm contact
 * give 20 + 20 + 13.5 + 12 + 9 = 74.5 before rounding.
 */
export const compositeOf = (signals: readonly FitSignal[]): number =>
  roundTo(sum(signals.map(({ score, weight }) => score * weight)))
