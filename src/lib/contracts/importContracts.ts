import { normalizeCurrencyCode } from '#lib/currency.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { readTags } from '#lib/tagText.ts'
import { contractPriorities, contractStatuses, contractTypes } from './contracts.ts'

/** The key that a cell means: it may say a key or what people read, in any letter case. */
function keyFinder(kinds: Record<string, { label: string }>, also: Record<string, string> = {}) {
  const plain = (text: string) =>
    text
      .trim()
      .toLowerCase()
      .replace(/[\s_-]+/g, ' ')
  const keys = new Map([
    ...Object.entries(kinds).map(([key, { label }]) => [plain(label), key] as const),
    ...Object.keys(kinds).map((key) => [plain(key), key] as const),
    ...Object.entries(also),
  ])
  return (text: string) => keys.get(plain(text))
}

const typeOf = keyFinder(contractTypes, {
  'non disclosure agreement': 'nda',
  'confidentiality agreement': 'nda',
  'service level agreement': 'sla',
  'master services agreement': 'msa',
  'master service agreement': 'msa',
  'letter of intent': 'loi',
  license: 'licensing',
  supplier: 'vendor',
  custom: 'custom',
})
const statusIn = keyFinder(contractStatuses, { executed: 'active', 'in force': 'active' })
/** What was signed elsewhere is in force here. No file brings an approval along: people here ask for their own. */
const statusHere: Record<string, string | undefined> = {
  signed: 'active',
  pending_approval: 'draft',
  approved: 'draft',
  pending_signature: 'draft',
}
function statusOf(text: string) {
  const status = statusIn(text)
  return status && (statusHere[status] ?? status)
}
const priorityOf = keyFinder(contractPriorities, { urgent: 'critical', normal: 'medium' })

export const contractImportFields = [
  { key: 'title', label: 'Title', required: true, headers: ['name', 'contract', 'subject'] },
  { key: 'contract_number', label: 'Number', headers: ['contract number', 'reference', 'no'] },
  {
    key: 'counterparty',
    label: 'Counterparty',
    headers: ['company', 'party', 'supplier', 'vendor', 'customer', 'client', 'partner'],
  },
  { key: 'email', label: 'Counterparty’s e-mail', headers: ['email', 'contact'] },
  {
    key: 'contract_type',
    label: 'Type',
    headers: ['type', 'category', 'kind'],
    check: (text: string) => (typeOf(text) ? undefined : `Invalid type: ${text}`),
  },
  {
    key: 'status',
    label: 'Status',
    headers: ['state'],
    help: 'What waits for approval or signatures comes as a draft.',
    check: (text: string) => (statusOf(text) ? undefined : `Invalid status: ${text}`),
  },
  {
    key: 'priority',
    label: 'Priority',
    check: (text: string) => (priorityOf(text) ? undefined : `Invalid priority: ${text}`),
  },
  {
    key: 'value',
    label: 'Value',
    kind: 'number',
    headers: ['amount', 'contract value', 'total', 'price'],
    check: (value: number) => (value < 0 ? 'Invalid value' : undefined),
  },
  {
    key: 'currency',
    label: 'Currency',
    check: (text: string) =>
      normalizeCurrencyCode(text) ? undefined : `Unknown currency: ${text}`,
  },
  {
    key: 'effective_date',
    label: 'Effective date',
    kind: 'day',
    headers: ['start date', 'start', 'begins', 'from'],
  },
  {
    key: 'expiration_date',
    label: 'Expiration date',
    kind: 'day',
    headers: ['end date', 'end', 'expiry', 'expires', 'until'],
  },
  {
    key: 'notice_period_days',
    label: 'Notice period in days',
    kind: 'number',
    headers: ['notice period (days)', 'notice period', 'notice'],
    check: (days: number) =>
      Number.isInteger(days) && days >= 0 && days <= 3650 ? undefined : 'Not a number of days',
  },
  {
    key: 'renewal_notice_date',
    label: 'Last day for notice',
    kind: 'day',
    headers: ['renewal notice date'],
  },
  { key: 'auto_renew', label: 'Renews by itself', headers: ['auto renew', 'auto-renewal'] },
  { key: 'renewal_terms', label: 'Renewal terms' },
  { key: 'department', label: 'Department' },
  { key: 'jurisdiction', label: 'Jurisdiction' },
  { key: 'governing_law', label: 'Governing law', headers: ['law'] },
  { key: 'tags', label: 'Tags', headers: ['labels'] },
  { key: 'description', label: 'Description', headers: ['notes', 'summary'] },
] as const satisfies readonly TableField[]

export type ContractImportRecord = TableRecord<(typeof contractImportFields)[number]>

/** A row of the file as it is stored. What it doesn't say is as with a new contract. */
export function importedContract({ values }: ContractImportRecord, currency: string) {
  const text = (value: string) => value.trim() || null
  return {
    title: values.title.trim().slice(0, 500),
    contract_number: text(values.contract_number),
    counterparty: text(values.counterparty),
    email: text(values.email),
    contract_type: typeOf(values.contract_type) ?? 'custom',
    status: statusOf(values.status) ?? 'draft',
    priority: priorityOf(values.priority) ?? 'medium',
    value: values.value,
    currency: normalizeCurrencyCode(values.currency) ?? currency,
    effective_date: values.effective_date,
    expiration_date: values.expiration_date,
    notice_period_days: values.notice_period_days,
    renewal_notice_date: values.renewal_notice_date,
    auto_renew: /^(yes|true|y|1|x)$/i.test(values.auto_renew.trim()),
    renewal_terms: text(values.renewal_terms),
    department: text(values.department),
    jurisdiction: text(values.jurisdiction),
    governing_law: text(values.governing_law),
    tags: readTags(values.tags),
    description: text(values.description),
  }
}
