import { readList, readObject } from '#lib/read.ts'

export const accountingBases: Record<string, string> = {
  accrual: 'Accrual — record when earned/billed (recommended)',
  cash: 'Cash — record when paid/received',
}

/** What lines and documents can be tagged with: the column that holds it, by the dimension's key. */
export const dimensionColumns = {
  class: 'class_id',
  cost_center: 'cost_center_id',
  location: 'location_id',
  project: 'project_id',
} as const
export type DimensionKey = keyof typeof dimensionColumns

/** On what a dimension can be asked for. */
export const taggedKinds = { journal: 'Journal entries', invoice: 'Invoices', bill: 'Bills' }
export type TaggedKind = keyof typeof taggedKinds

export interface Dimension {
  id: string
  key: DimensionKey
  label: string
  /** The kinds of documents on which it has to be given. */
  required_on: string[]
  enabled: boolean
}

const dimension = (key: DimensionKey, label: string): Dimension => ({
  id: key,
  key,
  label,
  required_on: [],
  enabled: false,
})

export const accountingPolicyDefaults = {
  basis: 'accrual',
  period_lock_strength: 'soft',
  period_lock_override_roles: ['owner', 'admin'],
  retained_earnings_account: '3900',
  rounding_account: '8900',
  suspense_account: '1090',
  auto_post_threshold: 0,
  approval_required_over: 5000,
  approval_enabled: false,
  opening_balances_locked: false,
  dimensions: [
    dimension('class', 'Class'),
    dimension('location', 'Location'),
    dimension('project', 'Project'),
  ],
}

/** The dimensions of a company's policy, without those that nothing can be tagged with. */
export function dimensionsOf(settings: unknown): Dimension[] {
  const { dimensions } = readObject(readObject(settings).accounting_policy)
  const own = dimensions
    ? readList(dimensions).map(readObject)
    : accountingPolicyDefaults.dimensions
  return (own as Dimension[]).filter(({ key }) => key in dimensionColumns)
}
