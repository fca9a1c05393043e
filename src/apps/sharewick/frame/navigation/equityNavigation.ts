import type { FeatureKey, Features } from '../settings/equitySettings.ts'

export interface EquitySubTab {
  slug: string
  label: string
  /** The view id that older links use. */
  oldView: string
  /** Offered only while this feature is on, or only to people with full access. */
  gate?: FeatureKey | 'admin'
}

export interface EquitySection {
  key: string
  label: string
  /** The first one opens with the section. */
  subTabs: readonly EquitySubTab[]
}

export const equityNavigation = [
  {
    key: 'company',
    label: 'Company',
    subTabs: [
      { slug: 'profile', label: 'Profile', oldView: 'company' },
      { slug: 'portfolio', label: 'Portfolio', oldView: 'portfolio' },
    ],
  },
  {
    key: 'grants',
    label: 'Grants',
    subTabs: [
      { slug: 'options', label: 'Grants', oldView: 'options' },
      { slug: 'exercises', label: 'Exercises', oldView: 'exercises' },
      { slug: 'tax-estimates', label: 'Tax Estimates', oldView: 'tax_estimates' },
      { slug: 'expense', label: 'Expense (SBC)', oldView: 'stock_comp_expense' },
    ],
  },
  {
    key: 'instruments',
    label: 'Instruments',
    subTabs: [
      { slug: 'safes', label: 'SAFEs', oldView: 'safes', gate: 'safes' },
      { slug: 'warrants', label: 'Warrants', oldView: 'warrants' },
      { slug: 'activity', label: 'Activity', oldView: 'safe_activity', gate: 'safes' },
    ],
  },
  {
    key: 'history',
    label: 'History',
    subTabs: [
      { slug: 'ledger', label: 'Ledger', oldView: 'ledger' },
      { slug: 'snapshots', label: 'Snapshots', oldView: 'snapshots', gate: 'snapshots' },
      { slug: 'audit', label: 'Audit Trail', oldView: 'audit', gate: 'admin' },
      { slug: 'reversibility', label: 'Reversibility', oldView: 'reversibility', gate: 'admin' },
    ],
  },
  {
    key: 'documents',
    label: 'Documents',
    subTabs: [
      { slug: 'vault', label: 'Data Room', oldView: 'documents', gate: 'documents' },
      { slug: 'extraction-debug', label: 'AI Extractions', oldView: 'debug', gate: 'admin' },
    ],
  },
  {
    key: 'charts',
    label: 'Charts',
    subTabs: [
      { slug: 'ownership', label: 'Ownership Charts', oldView: 'charts' },
      { slug: 'insights', label: 'Insights', oldView: 'analytics', gate: 'analytics' },
    ],
  },
  {
    key: 'modeling',
    label: 'Modeling',
    subTabs: [
      { slug: 'scenarios', label: 'Scenarios', oldView: 'scenarios', gate: 'scenarios' },
      { slug: 'waterfall', label: 'Waterfall', oldView: 'waterfall', gate: 'waterfall' },
      {
        slug: 'calculator',
        label: 'Equity Calculator',
        oldView: 'equity_calc',
        gate: 'equityCalc',
      },
    ],
  },
  {
    key: 'board',
    label: 'Board',
    subTabs: [
      { slug: 'dashboard', label: 'Dashboard', oldView: 'board', gate: 'board' },
      { slug: 'consents', label: 'Consents', oldView: 'consents' },
    ],
  },
  {
    key: 'compliance',
    label: 'Compliance',
    subTabs: [
      { slug: 'overview', label: 'Overview', oldView: 'alerts', gate: 'alerts' },
      { slug: 'valuations', label: '409A', oldView: 'valuations', gate: 'valuations' },
      { slug: 'issuance', label: 'Issuance Limits', oldView: 'issuance_compliance' },
    ],
  },
  {
    key: 'investors',
    label: 'Investors',
    subTabs: [
      { slug: 'access', label: 'Investors', oldView: 'investors', gate: 'portal' },
      { slug: 'portal', label: 'Portal', oldView: 'portal', gate: 'portal' },
      { slug: 'updates', label: 'Updates', oldView: 'investor_update' },
      { slug: 'profile', label: 'Public Profile', oldView: 'public_profile', gate: 'portal' },
    ],
  },
  {
    key: 'integrations',
    label: 'Integrations',
    subTabs: [
      { slug: 'crewden', label: 'Crewden', oldView: 'crewden_sync' },
      { slug: 'fiscora', label: 'Fiscora', oldView: 'ledgra_sync' },
    ],
  },
  {
    key: 'data',
    label: 'Data',
    subTabs: [
      {
        slug: 'import-export',
        label: 'Files & Backup',
        oldView: 'import_export',
        gate: 'importExport',
      },
      {
        slug: 'carta-pulley',
        label: 'Carta / Pulley',
        oldView: 'external_import',
        gate: 'importExport',
      },
    ],
  },
] as const satisfies readonly EquitySection[]

/** The cap table's own views, which have no sub-tabs, and then the twelve sections. */
export const topLevelViews = [
  { key: 'cap_table', label: 'Cap table' },
  { key: 'stakeholders', label: 'Stakeholders' },
  { key: 'rounds', label: 'Rounds' },
  ...equityNavigation.map(({ key, label }) => ({ key, label })),
] as const
export type TopLevelView = (typeof topLevelViews)[number]['key']

export const findSection = (key: string): EquitySection | undefined =>
  equityNavigation.find((section) => section.key === key)

/** The sub-tabs that a person with these features and rights may open. */
export function offeredSubTabs(
  section: EquitySection,
  features: Features,
  hasFullAccess: boolean,
): EquitySubTab[] {
  return section.subTabs.filter(
    ({ gate }) => !gate || (gate === 'admin' ? hasFullAccess : features[gate]),
  )
}
