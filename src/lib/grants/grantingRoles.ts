import { defaultCreditSchemeId } from './creditMatrices.ts'

export type GrantingSchemeId = 'time' | 'hybrid' | 'contribution'

export interface GrantingScheme {
  id: GrantingSchemeId
  label: string
  description: string
}

export const grantingSchemes: GrantingScheme[] = [
  {
    id: 'time',
    label: 'Time-based vesting',
    description:
      'Classic service vesting — shares vest on a schedule (e.g. 4 years, 1-year cliff). Best for core employees.',
  },
  {
    id: 'hybrid',
    label: 'Hybrid: time + performance',
    description:
      'Half vests on service, half on forward-looking, objectively certifiable milestones. Best for senior and mission-critical roles.',
  },
  {
    id: 'contribution',
    label: 'Contribution credits',
    description:
      'Equity earned from evidence-backed contributions via a credit matrix — productivity, not tenure. Best for advisors and outcome-based arrangements.',
  },
]

export interface VestingPreset {
  months: number
  cliffMonths: number
  schedule: string
}

export const standardVesting: VestingPreset = { months: 48, cliffMonths: 12, schedule: 'monthly' }
export const advisorVesting: VestingPreset = { months: 24, cliffMonths: 0, schedule: 'monthly' }

export interface GrantingRole {
  id: string
  label: string
  blurb: string
  icon: string
  scheme: GrantingSchemeId
  vesting: VestingPreset
  performancePct: number
  creditSchemeId: string
  grantType: string
  /** How much a full contribution score weighs in a cohort, beside 1 for a core employee. */
  weight: number
  documentTemplate: string
}

const usual = {
  scheme: 'time',
  vesting: standardVesting,
  performancePct: 0,
  creditSchemeId: defaultCreditSchemeId,
  grantType: 'iso',
  weight: 1,
  documentTemplate: 'option_grant_agreement',
} as const

export const grantingRoles: GrantingRole[] = [
  {
    ...usual,
    id: 'engineering',
    label: 'Engineering / Tech',
    blurb: 'Builders and technical staff. Core equity with a standard schedule.',
    icon: 'Code2',
    creditSchemeId: 'technical_advisor',
  },
  {
    ...usual,
    id: 'product',
    label: 'Product / Design',
    blurb: 'Product, design and research leaders. Standard core-employee equity.',
    icon: 'Compass',
    creditSchemeId: 'technical_advisor',
  },
  {
    ...usual,
    id: 'sales',
    label: 'Sales / GTM',
    blurb: 'Revenue roles. A hybrid schedule rewards booked, retained revenue.',
    icon: 'TrendingUp',
    scheme: 'hybrid',
    performancePct: 40,
    creditSchemeId: 'sales_gtm',
    grantType: 'nso',
  },
  {
    ...usual,
    id: 'marketing',
    label: 'Marketing / Brand',
    blurb: 'Growth, brand and content roles. A hybrid split rewards reach and pipeline.',
    icon: 'Megaphone',
    scheme: 'hybrid',
    performancePct: 30,
    creditSchemeId: 'marketing_brand',
    grantType: 'nso',
  },
  {
    ...usual,
    id: 'operations',
    label: 'Operations / G&A',
    blurb: 'Finance, people, legal and operations. Standard core-employee equity.',
    icon: 'Settings2',
  },
  {
    ...usual,
    id: 'executive',
    label: 'Executive / Leadership',
    blurb: 'C-level and functional leads. Hybrid ties a slice to company milestones.',
    icon: 'Crown',
    scheme: 'hybrid',
    performancePct: 50,
    weight: 2,
  },
  {
    ...usual,
    id: 'advisor',
    label: 'Advisor',
    blurb: 'External advisors. Pure contribution credits — earn equity by outcomes.',
    icon: 'Sparkles',
    scheme: 'contribution',
    vesting: advisorVesting,
    performancePct: 100,
    creditSchemeId: 'advisor_milestone',
    grantType: 'nso',
    weight: 0.5,
  },
  {
    ...usual,
    id: 'founder',
    label: 'Founder',
    blurb: 'Founder equity. Long schedule; performance optional.',
    icon: 'Rocket',
    grantType: 'rsa',
    weight: 2,
  },
]
