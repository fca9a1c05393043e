import { type Dimension, readFinanceSettings } from '#lib/ledger/financeSettings.ts'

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
export type DimensionKey = Dimension['key']

/** On what a dimension can be asked for. */
export const taggedKinds = { journal: 'Journal entries', invoice: 'Invoices', bill: 'Bills' }
export type TaggedKind = keyof typeof taggedKinds

/** The dimensions of a company's policy, without those that nothing can be tagged with. */
export const dimensionsOf = (settings: unknown): Dimension[] =>
  readFinanceSettings(settings, 'accounting_policy').dimensions.filter(
    ({ key }) => key in dimensionColumns,
  )
