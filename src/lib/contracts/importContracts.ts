import { normalizeCurrencyCode } from '#lib/currency.ts'
import { currencyOfSign } from '#lib/tables/amountCurrency.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { readTags } from '#lib/tagText.ts'
import { contractPriorities, contractStatuses, contractTypes } from './contracts.ts'
import { noticeTerms, readNoticePeriod } from './noticePeriod.ts'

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
/** Amounts bring theirs as a sign: "12,50 €". */
const currencyOf = (text: string, expected?: string) =>
  currencyOfSign(text, expected) ?? normalizeCurrencyCode(text)

const yes = /^(yes|true|y|1|x|✓|ja|wahr)$/i
const no = /^(no|false|n|0|-|nein|falsch)$/i
const priorityOf = keyFinder(contractPriorities, { urgent: 'critical', normal: 'medium' })

export const contractImportFields = [
  {
    key: 'title',
    label: 'Title',
    required: true,
    headers: ['name', 'contract', 'subject', 'titel', 'bezeichnung', 'vertrag'],
  },
  {
    key: 'contract_number',
    label: 'Number',
    headers: ['contract number', 'reference', 'no', 'vertragsnummer', 'nummer'],
  },
  {
    key: 'counterparty',
    label: 'Counterparty',
    headers: [
      'company',
      'party',
      'supplier',
      'vendor',
      'customer',
      'client',
      'partner',
      'vertragspartner',
      'firma',
    ],
  },
  { key: 'email', label: 'Counterparty’s e-mail', headers: ['email', 'contact'] },
  {
    key: 'contract_type',
    label: 'Type',
    headers: ['type', 'category', 'kind', 'vertragsart', 'art'],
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
    headers: ['amount', 'contract value', 'total', 'price', 'betrag', 'vertragswert', 'wert'],
    check: (value: number) => (value < 0 ? 'Invalid value' : undefined),
  },
  {
    key: 'currency',
    label: 'Currency',
    headers: ['währung'],
    check: (text: string) => (currencyOf(text) ? undefined : `Unknown currency: ${text}`),
  },
  {
    key: 'effective_date',
    label: 'Effective date',
    kind: 'day',
    headers: ['start date', 'start', 'begins', 'from', 'beginn', 'vertragsbeginn'],
  },
  {
    key: 'expiration_date',
    label: 'Expiration date',
    kind: 'day',
    headers: [
      'end date',
      'end',
      'expiry',
      'expires',
      'until',
      'ende',
      'vertragsende',
      'laufzeitende',
    ],
  },
  {
    key: 'notice_period_days',
    label: 'Notice period',
    help: 'Days, or as in “3 months”.',
    headers: [
      'notice period in days',
      'notice period (days)',
      'notice period',
      'notice',
      'kündigungsfrist',
    ],
    check: (text: string) =>
      readNoticePeriod(text) ? undefined : 'Neither days, weeks, months nor years',
  },
  {
    key: 'renewal_notice_date',
    label: 'Last day for notice',
    kind: 'day',
    headers: ['renewal notice date'],
  },
  {
    key: 'auto_renew',
    label: 'Renews by itself',
    headers: ['auto renew', 'auto-renewal', 'verlängert sich', 'automatische verlängerung'],
    // Taken for "no", a notice period would pass unheard.
    check: (text: string) =>
      yes.test(text.trim()) || no.test(text.trim()) ? undefined : `Neither yes nor no: ${text}`,
  },
  { key: 'renewal_terms', label: 'Renewal terms' },
  { key: 'department', label: 'Department' },
  { key: 'jurisdiction', label: 'Jurisdiction' },
  { key: 'governing_law', label: 'Governing law', headers: ['law'] },
  { key: 'tags', label: 'Tags', headers: ['labels'] },
  { key: 'description', label: 'Description', headers: ['notes', 'summary'] },
] as const satisfies readonly TableField[]

export type ContractImportRecord = TableRecord<(typeof contractImportFields)[number]>

/** A row of the file as it is stored. What it doesn't say is as with a new contract. */
export function importedContract({ row, values }: ContractImportRecord, expected: string) {
  const text = (value: string) => value.trim() || null
  const currency = values.currency ? currencyOf(values.currency, expected) : expected
  if (!currency) {
    throw new Error(
      `Row ${row}: “${values.currency}” stands for several currencies. Name the right one in a column.`,
    )
  }
  const period = readNoticePeriod(values.notice_period_days)
  const { notice_period_days = null, renewal_notice_date = null } = period
    ? noticeTerms(period, values.expiration_date)
    : {}
  return {
    title: values.title.trim().slice(0, 500),
    contract_number: text(values.contract_number),
    counterparty: text(values.counterparty),
    email: text(values.email),
    contract_type: typeOf(values.contract_type) ?? 'custom',
    status: statusOf(values.status) ?? 'draft',
    priority: priorityOf(values.priority) ?? 'medium',
    value: values.value,
    currency,
    effective_date: values.effective_date,
    expiration_date: values.expiration_date,
    notice_period_days,
    renewal_notice_date: values.renewal_notice_date ?? renewal_notice_date,
    auto_renew: yes.test(values.auto_renew.trim()),
    renewal_terms: text(values.renewal_terms),
    department: text(values.department),
    jurisdiction: text(values.jurisdiction),
    governing_law: text(values.governing_law),
    tags: readTags(values.tags),
    description: text(values.description),
  }
}
