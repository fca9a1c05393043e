import { defineRecords } from '#core/data/records.ts'

/** Customers and suppliers. */
export const contacts = defineRecords({
  table: 'ledgra_contacts',
  key: 'fiscora-contacts',
  scope: 'company_id',
  order: [['name', 'asc']],
})

export const items = defineRecords({
  table: 'ledgra_items',
  key: 'fiscora-items',
  scope: 'company_id',
  order: [['name', 'asc']],
})

export const taxRates = defineRecords({
  table: 'ledgra_tax_rates',
  key: 'fiscora-tax-rates',
  scope: 'company_id',
  order: [['position', 'asc']],
})

export const bankAccounts = defineRecords({
  table: 'ledgra_bank_accounts',
  key: 'fiscora-bank-accounts',
  scope: 'company_id',
  order: [['account_name', 'asc']],
})

export const warehouses = defineRecords({
  table: 'ledgra_warehouses',
  key: 'fiscora-warehouses',
  scope: 'company_id',
  order: [['name', 'asc']],
})
