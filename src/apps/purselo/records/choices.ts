/*
 * Holds the fixed vocabularies of the records, in two shapes: plain lists whose text is both the
 * stored value and its label, and tables keyed by the stored value. `optionsOf` turns the first
 * shape into what a form offers, and `labelled` the second, both in the order written here. The
 * defaults in `records.ts` and `rows.ts` repeat some of these values as literals, such as 'Seed',
 * 'Other' and `on_track`, so a renamed value has to change there as well.
 */
import type { Tone } from '#core/ui/Badge.tsx'

/** What the forms offer, and what a file's values are checked against. */
export const roundTypes = [
  'Pre-Seed',
  'Seed',
  'Series A',
  'Series B',
  'Series C',
  'Series D',
  'Growth',
  'Bridge',
  'Secondary',
]

/** Each with the colour in which tables name it. */
export const sectorColors: Readonly<Record<string, string>> = {
  SaaS: '#6366f1',
  AI: '#a855f7',
  Fintech: '#0ea5e9',
  Health: '#ef4444',
  Climate: '#22c55e',
  Biotech: '#14b8a6',
  Consumer: '#f59e0b',
  Marketplace: '#f97316',
  Hardware: '#64748b',
  'Deep Tech': '#3b82f6',
  Other: '#94a3b8',
}
/**
 * Follows the order in which the colours are written, so 'SaaS' comes first and 'Other' last.
 */
export const sectors = Object.keys(sectorColors)

/**
 * The slice goes by position: the first seven run from 'Pre-Seed' to 'Growth' and leave out
 * 'Bridge' and 'Secondary'. A round type inserted before 'Growth' would push 'Growth' out of this
 * list.
 */
export const companyStages = [...roundTypes.slice(0, 7), 'Public']

export const personRoles = [
  'Founder',
  'Executive',
  'Investor',
  'Limited Partner',
  'Advisor',
  'Expert',
  'Other',
]

interface Look {
  label: string
  tone: Tone
}

/** From the closest down: their order is their rank. */
export const warmths: Record<string, Look> = {
  hot: { label: 'Hot', tone: 'destructive' },
  warm: { label: 'Warm', tone: 'warning' },
  cold: { label: 'Cold', tone: 'primary' },
}

export const committeeStatuses: Record<string, Look> = {
  pending: { label: 'Pending', tone: 'neutral' },
  discussed: { label: 'Discussed', tone: 'warning' },
  approved: { label: 'Approved', tone: 'success' },
  rejected: { label: 'Rejected', tone: 'destructive' },
}

/**
 * The key and the word differ for `active`, which is shown as 'Open'.
 */
export const dealOutcomes: Record<string, Look> = {
  active: { label: 'Open', tone: 'primary' },
  invested: { label: 'Invested', tone: 'success' },
  passed: { label: 'Passed', tone: 'neutral' },
}

export const holdingStatuses: Record<string, Look> = {
  on_track: { label: 'On track', tone: 'success' },
  watch: { label: 'Watch', tone: 'warning' },
  at_risk: { label: 'At risk', tone: 'destructive' },
  exited: { label: 'Exited', tone: 'primary' },
  written_off: { label: 'Written off', tone: 'neutral' },
}

/**
 * Plain words without a tone, so `labelled` gives these options no `tone`.
 */
export const partnerTypes: Record<string, string> = {
  family_office: 'Family office',
  endowment: 'Endowment',
  pension: 'Pension fund',
  fund_of_funds: 'Fund of funds',
  foundation: 'Foundation',
  corporate: 'Corporate',
  individual: 'Individual',
}

/** From the first name to the signature. */
export const partnerStages: Record<string, Look> = {
  identified: { label: 'Identified', tone: 'neutral' },
  due_diligence: { label: 'Due diligence', tone: 'primary' },
  soft_commit: { label: 'Soft commit', tone: 'warning' },
  hard_commit: { label: 'Hard commit', tone: 'success' },
  closed: { label: 'Closed', tone: 'success' },
}

/** Offered as chips when a deal ends. */
export const closeReasons = {
  invested: [
    'Exceptional team',
    'Strong traction',
    'Large market',
    'Fits our thesis',
    'Good terms',
  ],
  passed: [
    'Too early',
    'Valuation too high',
    'Team',
    'Market too small',
    'Not our thesis',
    'Lost to another fund',
  ],
}
/**
 * Comes to 'invested' or 'passed'. An `active` deal has no reasons to offer, so code that holds an
 * outcome must rule it out before looking reasons up.
 */
export type CloseKind = keyof typeof closeReasons

export const optionsOf = (values: readonly string[]) =>
  values.map((value) => ({ value, label: value }))
/** The words of a table as a form offers them. */
export const labelled = (
  looks: Record<string, string | Look>,
): { value: string; label: string; tone?: Tone }[] =>
  Object.entries(looks).map(([value, look]) =>
    typeof look === 'string' ? { value, label: look } : { value, ...look },
  )
