import type { FinanceSettings } from '#lib/ledger/financeSettings.ts'

/** Where backups go; any other stored value counts as S3. */
export const normalizeBackupDestination = (value: unknown): 's3' | 'gcs' =>
  value === 'gcs' ? 'gcs' : 's3'

export type DataSettings = FinanceSettings['data']

export const dataMistake = ({ backup }: DataSettings): string | undefined =>
  backup.retain_count < 1 || backup.retain_count > 365 ? 'Retain count must be 1-365' : undefined

/** What can be brought in from files, and the section that takes it. */
export const importKinds = [
  {
    key: 'coa',
    label: 'Chart of accounts',
    description: 'Bulk-create accounts from CSV (code / name / type / parent).',
    section: 'chart-of-accounts',
  },
  {
    key: 'customers',
    label: 'Customers',
    description: 'Name, email, tax id, default terms, opening balance.',
    section: 'customers',
  },
  {
    key: 'vendors',
    label: 'Vendors',
    description: 'Name, email, tax id, default terms, opening balance.',
    section: 'vendors',
  },
  {
    key: 'items',
    label: 'Items / products',
    description: 'SKU, description, sell/buy price, tax code, stock qty.',
    section: 'items',
  },
  {
    key: 'openings',
    label: 'Opening balances',
    description: 'Per-account opening balances as of the start date.',
    section: 'journal-entries',
  },
  {
    key: 'invoices',
    label: 'Historical invoices',
    description: 'Closed invoices from a prior system (date / customer / total).',
    section: 'invoices',
  },
] as const
