import { defineRecords } from '#core/data/records.ts'

const messages = { added: 'Saved', updated: 'Saved', removed: 'Deleted' }

/** The tax schemes that a company is registered for. */
export const jurisdictions = defineRecords({
  table: 'ledgra_tax_jurisdictions',
  key: 'fiscora-tax-jurisdictions',
  scope: 'company_id',
  order: [['name', 'asc']],
  messages,
  alsoChanges: ['ledgra_tax_rules', 'ledgra_audit_log'],
})

const rules = defineRecords({
  table: 'ledgra_tax_rules',
  key: 'fiscora-tax-rules',
  scope: 'company_id',
  order: [['name', 'asc']],
  messages,
  alsoChanges: ['ledgra_audit_log'],
})

/** Their rates, by class of product. */
export const taxRules = {
  ...rules,
  /** A rate that was emptied is none. */
  update: ({ rate, ...change }: Parameters<typeof rules.update>[0]) =>
    rules.update({ ...change, ...(rate !== undefined && { rate: rate ?? 0 }) }),
}
