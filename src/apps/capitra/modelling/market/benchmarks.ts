/*
 * Defines the four registers behind the market comparison: metrics, terms, rounds of other
 * companies and rated factors. Each one joins its record source to the fields that describe its
 * columns and form. The tables of labels and hues at the top feed the choices, the badges and the
 * group headings, so a category or an assessment is changed there. The badge component and this
 * module import each other, which works because the badge calls `positionOf` only when it renders.
 */
import { Building2, Gauge, Scale, Target } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { choicesOf, type Hue, looksOf } from '../../parts/looks.ts'
import { companyEntries, roundEntries } from '../../records/entries.ts'
import { PositionBadge } from './PositionBadge.tsx'

/**
 * Hues without an entry, such as violet, end up neutral. The cast to string lets any hue be looked
 * up in a table that holds just four.
 */
const toned = (hue: Hue) =>
  (({ emerald: 'success', blue: 'primary', amber: 'warning', red: 'destructive' })[hue as string] ??
    'neutral') as 'success' | 'primary' | 'warning' | 'destructive' | 'neutral'

/**
 * Keeps the order of the table, which `positionOf` relies on when it picks by index.
 */
const toneChoices = (table: Record<string, { label: string; hue: Hue }>) =>
  Object.entries(table).map(([value, { label, hue }]) => ({ value, label, tone: toned(hue) }))

/**
 * `satisfies` checks the entries but keeps the exact keys in the type, which an annotation as a
 * Record would widen to string.
 */
export const TERM_ASSESSMENTS = {
  favorable: { label: 'Founder-Friendly', hue: 'emerald' },
  standard: { label: 'Market Standard', hue: 'blue' },
  unfavorable: { label: 'Investor-Leaning', hue: 'red' },
} satisfies Record<string, { label: string; hue: Hue }>

export const TERM_CATEGORY_LABELS = {
  economics: 'Economics',
  governance: 'Governance',
  founder: 'Founder Terms',
  protective: 'Protective Provisions',
} as const
/**
 * Follows the order in which the labels are written, so moving a label moves its category.
 */
export const TERM_CATEGORY_ORDER = Object.keys(TERM_CATEGORY_LABELS)

/**
 * `below` has to stay third: `positionOf` falls back to the choice at index 2.
 */
const positions = {
  above: { label: 'Above median', hue: 'emerald' },
  at: { label: 'At median', hue: 'blue' },
  below: { label: 'Below median', hue: 'amber' },
} satisfies Record<string, { label: string; hue: Hue }>

/** Whatever isn't known stands below. */
export const positionOf = (position: string) =>
  positionChoices.find(({ value }) => value === position) ?? positionChoices[2]!
/**
 * May stand after `positionOf`, since that function reads it when called and not when defined. It
 * has to come before `metricBenchmarks`, which reads it while the module loads.
 */
const positionChoices = toneChoices(positions)

const metricCategories = looksOf({
  valuation: { label: 'Valuation', hue: 'blue' },
  traction: { label: 'Traction', hue: 'emerald' },
  team: { label: 'Team', hue: 'violet' },
})

/** One figure of the company between the market's quartiles, as its author found them. */
export interface MetricBenchmark {
  id: string
  label: string
  category: string
  /**
   * This and the market's figures are free text, so they can carry units. Nothing can be computed
   * from them, which is why `position` is chosen by hand.
   */
  ownValue: string
  p25?: string
  median?: string
  p75?: string
  topDecile?: string
  position: string
  note?: string
}

/** A heading above the rows of each category, in the order of the categories. */
const byCategory = (categories: Record<string, { label: string }>) => {
  // Taken once per table and shared by every call of `by`.
  const order = Object.keys(categories)
  return {
    // A category that is not in the table gets -1, a lower number than any known one.
    by: ({ category }: { category: string }) => order.indexOf(category),
    // One row is enough, as all rows of a group share the category. An unknown category is shown
    // by its raw value, and an empty group has no heading.
    head: ([first]: readonly { category: string }[]) =>
      categories[first?.category ?? '']?.label ?? first?.category,
  }
}

export const metricBenchmarks = defineRegister({
  id: 'metric-benchmark',
  noun: 'benchmark',
  icon: Gauge,
  hint: 'Set your figures beside those of companies like yours, with a source that you can name.',
  records: roundEntries<MetricBenchmark>('metric_benchmark'),
  groups: byCategory(metricCategories),
  fields: [
    { key: 'label', label: 'Metric', required: true },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      choices: choicesOf(metricCategories),
      initial: 'traction',
      isKept: true,
      list: 'more',
    },
    { key: 'ownValue', label: 'You', required: true, width: 110 },
    { key: 'p25', label: 'P25', width: 90 },
    { key: 'median', label: 'Median', width: 90 },
    { key: 'p75', label: 'P75', width: 90 },
    { key: 'topDecile', label: 'Top 10%', width: 90 },
    {
      key: 'position',
      label: 'Position',
      kind: 'choice',
      choices: positionChoices,
      initial: 'at',
      cell: PositionBadge,
    },
    { key: 'note', label: 'Source or note', isWide: true, list: 'more' },
  ],
})

/** A negotiated term beside what is usual and the two ends of the range. */
export interface TermComparison {
  id: string
  term: string
  category: string
  /**
   * The terms are wording and not numbers, so where they stand is a separate choice in
   * `assessment`.
   */
  ownPosition: string
  marketStandard?: string
  founderFriendly?: string
  investorFriendly?: string
  assessment: string
}

/**
 * `byCategory` expects objects with a label, while the category labels are plain strings, so they
 * are wrapped first.
 */
export const termComparisons = defineRegister({
  id: 'term-comparison',
  noun: 'term',
  icon: Scale,
  hint: 'Where your terms stand between the kindest and the harshest.',
  records: roundEntries<TermComparison>('term_comparison'),
  groups: byCategory(
    Object.fromEntries(
      Object.entries(TERM_CATEGORY_LABELS).map(([value, label]) => [value, { label }]),
    ),
  ),
  fields: [
    { key: 'term', label: 'Term', required: true },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      choices: Object.entries(TERM_CATEGORY_LABELS).map(([value, label]) => ({ value, label })),
      initial: 'economics',
      isKept: true,
      list: 'more',
    },
    { key: 'ownPosition', label: 'You', required: true },
    { key: 'marketStandard', label: 'Market standard' },
    { key: 'founderFriendly', label: 'Founder-friendly' },
    { key: 'investorFriendly', label: 'Investor-friendly' },
    {
      key: 'assessment',
      label: 'Assessment',
      kind: 'choice',
      choices: toneChoices(TERM_ASSESSMENTS),
      initial: 'standard',
    },
  ],
})

/** A round of another company. */
export interface ComparableRound {
  id: string
  company: string
  round: string
  year?: number
  /** In millions, as such rounds are told. */
  amount?: number
  /**
   * Before the new money, so the dilution adds `amount` to it to get the whole.
   */
  valuation?: number
  arrAtRaise?: number
  leadInvestor?: string
  sector?: string
  region?: string
}

/**
 * A missing or zero part, or a whole of zero, gives a dash, so there is no division by zero.
 */
const partOf = (part: number | undefined, whole: number) =>
  part && whole ? `${Math.round((part / whole) * 100)}%` : '—'

/**
 * `dilution` and `arrMultiple` are worked out in their cells and kept out of the form. The record
 * type names them as `never` so that they can serve as field keys although no record holds a value
 * for them.
 */
export const comparableRounds = defineRegister({
  id: 'comparable-round',
  noun: 'round',
  icon: Building2,
  hint: 'Rounds of companies like yours, for when somebody asks how you came to your price.',
  records: companyEntries<ComparableRound & { dilution?: never; arrMultiple?: never }>(
    'comparable_round',
  ),
  fields: [
    { key: 'company', label: 'Company', required: true },
    { key: 'round', label: 'Round', width: 100 },
    { key: 'year', label: 'Year', kind: 'number', isPlain: true },
    { key: 'amount', label: 'Raised, millions', kind: 'decimal' },
    { key: 'valuation', label: 'Pre-money, millions', kind: 'decimal' },
    {
      key: 'dilution',
      label: 'Dilution',
      form: false,
      width: 90,
      // 5 raised on 20 before the money is 5 / 25, shown as 20%.
      cell: ({ amount, valuation }) => partOf(amount, (amount ?? 0) + (valuation ?? 0)),
    },
    { key: 'arrAtRaise', label: 'Revenue then, millions', kind: 'decimal', list: 'more' },
    {
      key: 'arrMultiple',
      label: 'Times revenue',
      form: false,
      width: 110,
      // Both figures are in millions, so the unit cancels out: 30 / 2 is 15x. Revenue of zero
      // gives a dash.
      cell: ({ valuation, arrAtRaise }) =>
        valuation && arrAtRaise ? `${Math.round(valuation / arrAtRaise)}x` : '—',
    },
    { key: 'leadInvestor', label: 'Lead investor' },
    { key: 'sector', label: 'Sector', list: 'more' },
    { key: 'region', label: 'Region', list: 'more' },
  ],
})

/** What speaks for the deal, from 0 to 100. */
export interface DealFactor {
  id: string
  factor: string
  score: number
}

export const dealFactors = defineRegister({
  id: 'deal-factor',
  noun: 'factor',
  icon: Target,
  hint: 'Rate what speaks for this round, such as its valuation, terms and traction.',
  records: roundEntries<DealFactor>('deal_factor'),
  fields: [
    { key: 'factor', label: 'Factor', required: true },
    {
      key: 'score',
      label: 'Score, 0 to 100',
      kind: 'number',
      required: true,
      // Returns the message to show, or undefined when the score is accepted. Text that is no
      // number becomes NaN, fails the comparison and gets the same message. The score card divides
      // by 100 to fill its bars, so a higher score would overfill them.
      check: (text) => (Number(text) <= 100 ? undefined : 'At most 100.'),
    },
  ],
})
