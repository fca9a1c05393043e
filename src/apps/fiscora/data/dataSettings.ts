import { readObject } from '#lib/read.ts'

/** Where backups go; any other stored value counts as S3. */
export const normalizeBackupDestination = (value: unknown): 's3' | 'gcs' =>
  value === 'gcs' ? 'gcs' : 's3'

export const dataDefaults = {
  backup: {
    enabled: false,
    frequency: 'weekly',
    hour: 2,
    destination: 's3',
    encrypt: true,
    retain_count: 8,
  },
  retention: {
    enabled: false,
    documents_years: 7,
    journals_years: 10,
    audit_log_days: 365,
    attachments_years: 7,
    auto_purge: false,
  },
  gdpr: {
    data_region: 'auto',
    allow_data_export_self_serve: true,
    allow_deletion_self_serve: false,
  },
}
export type DataSettings = typeof dataDefaults

/** A stored group without some of its keys is completed with the defaults. */
export const completeDataSettings = (values: DataSettings): DataSettings => ({
  backup: { ...dataDefaults.backup, ...readObject(values.backup) },
  retention: { ...dataDefaults.retention, ...readObject(values.retention) },
  gdpr: { ...dataDefaults.gdpr, ...readObject(values.gdpr) },
})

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
