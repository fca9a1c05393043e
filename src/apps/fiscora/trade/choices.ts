import { defineRecords } from '#core/data/records.ts'
import { namedRecords } from './namedRecords.ts'

/** Customers and suppliers. */
export const contacts = namedRecords(
  {
    table: 'ledgra_contacts',
    key: 'fiscora-contacts',
    scope: 'company_id',
    order: [['name', 'asc']],
  },
  ['sales.view', 'purchases.view', 'banking.view', 'accounting.view', 'reports.view'],
)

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

export const bankAccounts = namedRecords(
  {
    table: 'ledgra_bank_accounts',
    key: 'fiscora-bank-accounts',
    scope: 'company_id',
    order: [['account_name', 'asc']],
  },
  ['banking.view', 'accounting.view', 'payroll.view'],
)

export const warehouses = defineRecords({
  table: 'ledgra_warehouses',
  key: 'fiscora-warehouses',
  scope: 'company_id',
  order: [['name', 'asc']],
})
