import { defineRecords } from '#core/data/records.ts'

/** The rates that documents, bank postings and returns use. */
export const taxRates = defineRecords({
  table: 'ledgra_tax_rates',
  key: 'fiscora-tax-rates',
  scope: 'company_id',
  order: [
    ['position', 'asc'],
    ['name', 'asc'],
  ],
  messages: { added: 'Tax rate saved', updated: 'Tax rate saved', removed: 'Deleted' },
  alsoChanges: ['ledgra_audit_log'],
})

/** What a company without any rate can begin with. */
export const usualRates = [
  { name: 'Standard rate', rate: 20, tax_class: 'standard', is_default: true },
  { name: 'Reduced rate', rate: 5, tax_class: 'reduced' },
  { name: 'Zero-rated', rate: 0, tax_class: 'zero' },
]
