/** What an export of another accounting program can hold, in the order in which it is written. */
export const migrationKinds = {
  accounts: 'Chart of accounts',
  contacts: 'Customers & vendors',
  items: 'Items / products',
  invoices: 'Invoices',
  bills: 'Bills',
  journals: 'Journal entries',
  trial_balance: 'Trial balance (opening balances)',
} as const

export type MigrationKind = keyof typeof migrationKinds
export const migrationKindKeys = Object.keys(migrationKinds) as MigrationKind[]
