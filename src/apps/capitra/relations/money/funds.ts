/*
 * Defines the registers for limited partners and for fund mandates, together with the look tables
 * that name and colour their choices. The same tables feed the form choices and the badges, so a
 * stored key has to exist in its table to be shown by it. A mandate is scored on four dimensions;
 * mandateScore reduces them to one rounded mean through averageScore, and mandateFit turns such a
 * number into a key of MANDATE_FIT_LEVELS.
 */
import {
  Briefcase,
  Building2,
  Crown,
  GraduationCap,
  HandCoins,
  Home,
  Landmark,
  Layers,
  type LucideIcon,
  PiggyBank,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { mean } from '#lib/number.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { companyEntries, roundEntries } from '../../records/entries.ts'

/**
 * The keys are what a partner's type field stores, so renaming one leaves existing records without
 * a match. The icon is an extra property beside the usual label and hue.
 */
export const LP_TYPES = looksOf<string, { icon: LucideIcon }>({
  sovereign_wealth: { label: 'Sovereign Wealth', hue: 'amber', icon: Crown },
  family_office: { label: 'Family Office', hue: 'purple', icon: Home },
  pension: { label: 'Pension Fund', hue: 'blue', icon: PiggyBank },
  endowment: { label: 'Endowment', hue: 'emerald', icon: GraduationCap },
  fund_of_funds: { label: 'Fund of Funds', hue: 'cyan', icon: Layers },
  corporate: { label: 'Corporate LP', hue: 'rose', icon: Building2 },
  dfi: { label: 'Dev Finance Institution', hue: 'green', icon: Landmark },
  hnwi: { label: 'HNWI', hue: 'orange', icon: Briefcase },
})

export const LP_FIT_LEVELS = looksOf({
  strong: { label: 'Strong Fit', hue: 'emerald' },
  moderate: { label: 'Moderate Fit', hue: 'amber' },
  weak: { label: 'Weak Fit', hue: 'rose' },
})

/** Somebody whose money a fund invests. */
export interface LimitedPartner {
  id: string
  name: string
  type: string
  /**
   * Holds a key of LP_FIT_LEVELS; the type is a plain string, so the compiler does not catch an
   * unknown one.
   */
  fit: string
  /** The funds that they are known to be in. */
  funds?: string[]
  interests?: string
  notes?: string
}

/**
 * Partners are kept through companyEntries, whereas the mandates below go through roundEntries.
 * The initial values must be keys of the two look tables, as they preselect a choice.
 */
export const limitedPartners = defineRegister({
  id: 'limited-partner',
  noun: 'limited partner',
  icon: HandCoins,
  hint: 'Whose money your investors invest: it tells what they may fund, and who else could come along.',
  records: companyEntries<LimitedPartner>('limited_partner'),
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'type',
      label: 'Type',
      kind: 'choice',
      choices: choicesOf(LP_TYPES),
      initial: 'family_office',
    },
    {
      key: 'fit',
      label: 'Fit',
      kind: 'choice',
      choices: choicesOf(LP_FIT_LEVELS),
      initial: 'moderate',
    },
    { key: 'funds', label: 'Invests in', kind: 'tags', isWide: true },
    { key: 'interests', label: 'What they care about', isWide: true },
    { key: 'notes', label: 'Notes', kind: 'long' },
  ],
})

/**
 * These keys are the return type of mandateFit, so renaming one here makes the compiler point at
 * the thresholds there.
 */
export const MANDATE_FIT_LEVELS = looksOf({
  strong_fit: { label: 'Strong Fit', hue: 'emerald' },
  good_fit: { label: 'Good Fit', hue: 'blue' },
  partial_fit: { label: 'Partial Fit', hue: 'amber' },
  weak_fit: { label: 'Weak Fit', hue: 'muted' },
})

/** What a fund may invest in, and how well the company fits on each point. */
export interface FundMandate {
  id: string
  fund: string
  firm?: string
  /**
   * The four scores run from 0 to 100 and are required in the form, because mandateScore reads
   * each of them without a fallback.
   */
  sector: number
  stage: number
  geography: number
  check: number
  notes?: string
}

/**
 * Shared by the four score fields, which spread it first and then add their own key, label and
 * check.
 */
const score = { kind: 'number' as const, required: true, initial: '50', list: false }
/**
 * Gets the typed text and returns a message on failure or undefined when it passes: '100' passes
 * and '101' does not. Text that is no number becomes NaN, fails the comparison and gets the same
 * message.
 */
const check = (text: string) => (Number(text) <= 100 ? undefined : 'At most 100.')

export const mandates = defineRegister({
  id: 'mandate',
  noun: 'fund',
  icon: Landmark,
  hint: 'Score each fund’s mandate against your company, and write to the best ones first.',
  records: roundEntries<FundMandate>('fund_mandate'),
  fields: [
    { key: 'fund', label: 'Fund', required: true },
    { key: 'firm', label: 'Firm' },
    { ...score, key: 'sector', label: 'Sector, 0 to 100', check },
    { ...score, key: 'stage', label: 'Stage, 0 to 100', check },
    { ...score, key: 'geography', label: 'Geography, 0 to 100', check },
    { ...score, key: 'check', label: 'Check size, 0 to 100', check },
    { key: 'notes', label: 'What the mandate says', kind: 'long' },
  ],
})

/**
 * Drives mandateScore as well as the labels: a key added here enters the mean with equal weight,
 * and it must name a numeric field of FundMandate.
 */
export const mandateDimensions = {
  sector: 'Sector',
  stage: 'Stage',
  geography: 'Geography',
  check: 'Check size',
} as const

/** The rounded mean; 0 of none. */
export const averageScore = (items: readonly { score: number }[]): number =>
  Math.round(mean(items.map((item) => item.score)))

/**
 * Scores of 80, 60, 70 and 50 add up to 260, so the result is 65, which mandateFit calls good_fit.
 */
export const mandateScore = (mandate: FundMandate): number =>
  averageScore(
    Object.keys(mandateDimensions).map((key) => ({
      score: mandate[key as keyof typeof mandateDimensions],
    })),
  )

/**
 * Each lower bound belongs to the better level, so 80 is strong_fit and 79 is good_fit. As
 * mandateScore rounds first, a mean of 79.5 arrives here as 80 and counts as strong_fit.
 */
export const mandateFit = (score: number): keyof typeof MANDATE_FIT_LEVELS =>
  score >= 80 ? 'strong_fit' : score >= 60 ? 'good_fit' : score >= 40 ? 'partial_fit' : 'weak_fit'
