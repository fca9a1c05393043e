/*
 * Declares three registers of market records: the competitors, the features compared with theirs,
 * and the scored dimensions of the market. Each register couples a record shape with its field
 * list and with a source from companyEntries, whose text argument names the kind of record.
 * Category and support labels live in plain maps from which the choice fields derive their
 * options, so a new key in a map becomes a new option in the form. The records themselves hold the
 * key and not the label.
 */
import {
  CircleCheck,
  CircleDashed,
  CircleX,
  Gauge,
  type LucideIcon,
  Sparkles,
  Swords,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { looksOf } from '../../parts/looks.ts'
import { companyEntries } from '../../records/entries.ts'

/**
 * The order of the keys matters, as the groups of the competitors register take their number from
 * it: direct gives 0, adjacent 1 and potential 2.
 */
export const COMPETITOR_CATEGORY_LABELS = {
  direct: { label: 'Direct Competitors' },
  adjacent: { label: 'Adjacent Players' },
  potential: { label: 'Regional and Potential' },
}

export interface Competitor {
  id: string
  name: string
  logo?: string
  /**
   * Meant to be a key of COMPETITOR_CATEGORY_LABELS, yet typed as plain text, so readers must cope
   * with a key that the map lacks.
   */
  category: string
  region?: string
  hq?: string
  founded?: number
  funding?: string
  valuation?: string
  arr?: string
  employees?: string
  focus?: string
}

export const competitors = defineRegister({
  id: 'competitor',
  noun: 'competitor',
  icon: Swords,
  hint: 'Know whom investors will name, before they do.',
  records: companyEntries<Competitor>('competitor'),
  groups: {
    // A category outside the map gives -1, so all such records carry the same number, whatever
    // their text says.
    by: ({ category }) => Object.keys(COMPETITOR_CATEGORY_LABELS).indexOf(category),
    // The first record speaks for its group. An unknown category finds no label and shows its own
    // raw text instead; a group without records gives undefined rather than an error.
    head: ([first]) =>
      COMPETITOR_CATEGORY_LABELS[first?.category as keyof typeof COMPETITOR_CATEGORY_LABELS]
        ?.label ?? first?.category,
  },
  fields: [
    { key: 'name', label: 'Company', required: true },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      choices: Object.entries(COMPETITOR_CATEGORY_LABELS).map(([value, { label }]) => ({
        value,
        label,
      })),
      initial: 'direct',
      isKept: true,
      list: 'more',
    },
    { key: 'founded', label: 'Founded', kind: 'number', isPlain: true, width: 90 },
    { key: 'hq', label: 'HQ', width: 120 },
    { key: 'region', label: 'Region', list: 'more' },
    { key: 'funding', label: 'Funding', width: 100 },
    { key: 'valuation', label: 'Valuation', width: 100 },
    { key: 'arr', label: 'ARR', width: 90 },
    { key: 'employees', label: 'Employees', width: 100, list: 'more' },
    { key: 'focus', label: 'Focus', isWide: true },
    { key: 'logo', label: 'Sign, such as an emoji', list: false },
  ],
})

/**
 * The keys are what a feature stores under `own`, and their order here is the order of the choices
 * for it.
 */
export const SUPPORT_LEVELS = looksOf<SupportLevel, { icon: LucideIcon }>({
  full: { label: 'Yes', hue: 'emerald', icon: CircleCheck },
  partial: { label: 'Partial', hue: 'amber', icon: CircleDashed },
  none: { label: 'No', hue: 'red', icon: CircleX },
  superior: { label: 'Superior', hue: 'violet', icon: Sparkles },
})
export type SupportLevel = 'full' | 'partial' | 'none' | 'superior'

export const FEATURE_CATEGORY_LABELS = {
  core: { label: 'Core Productivity' },
  advanced: { label: 'Advanced / Vertical' },
  ai: { label: 'AI & Deep Tech' },
}

export interface FeatureComparison {
  id: string
  feature: string
  category: string
  /** The company's own support. */
  own: string
  /** By the competitors' ids; whoever is missing has none. */
  competitors?: Record<string, string>
}

export const features = defineRegister({
  id: 'feature',
  noun: 'feature',
  icon: Sparkles,
  hint: 'Set what you do beside what they do.',
  records: companyEntries<FeatureComparison>('feature'),
  fields: [
    { key: 'feature', label: 'Feature', required: true, isWide: true },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      choices: Object.entries(FEATURE_CATEGORY_LABELS).map(([value, { label }]) => ({
        value,
        label,
      })),
      initial: 'core',
      isKept: true,
    },
    {
      key: 'own',
      label: 'You',
      kind: 'choice',
      choices: Object.entries(SUPPORT_LEVELS).map(([value, { label }]) => ({ value, label })),
      initial: 'full',
    },
  ],
})

export interface CompetitiveDimension {
  id: string
  dimension: string
  /** Both from 0 to 100. */
  ownScore: number
  avgCompetitor: number
  description?: string
}

/**
 * The bounds themselves pass: 0 and 100 give undefined, while -1 and 101 give the message. Input
 * that is no number turns into NaN, for which both comparisons are false, so only the range is
 * judged here.
 */
const score = (value: unknown) =>
  Number(value) < 0 || Number(value) > 100 ? 'From 0 to 100.' : undefined

export const dimensions = defineRegister({
  id: 'dimension',
  noun: 'dimension',
  icon: Gauge,
  hint: 'Score what counts in your market: yourself, and the average competitor.',
  records: companyEntries<CompetitiveDimension>('competitive_dimension'),
  fields: [
    { key: 'dimension', label: 'Dimension', required: true, isWide: true },
    { key: 'ownScore', label: 'You, of 100', kind: 'number', required: true, check: score },
    {
      key: 'avgCompetitor',
      label: 'The average competitor, of 100',
      kind: 'number',
      required: true,
      check: score,
    },
    { key: 'description', label: 'Why', kind: 'long' },
  ],
})
