import { RE2JS } from 're2js'
import { type Day, readDay } from '../day.ts'
import { isObject, readList, readObject, readText } from '../read.ts'
import { amountOf } from './issue.ts'

export interface RuleCondition {
  field: string
  op: string
  value?: string | number | null
  /** The other bound of "between". */
  value2?: string | number | null
  case_sensitive?: boolean
}

export interface RuleActions {
  contra_account_id?: string | null
  contact_id?: string | null
  tax_rate_id?: string | null
  notes?: string | null
}

export interface BankRule {
  id: string
  company_id: string
  name: string
  /** The lowest number wins. */
  priority: number
  is_active: boolean
  bank_account_id: string | null
  conditions: RuleCondition[]
  actions: RuleActions
  /** Posts each line it classifies. */
  auto_create_journal: boolean
  description: string | null
}

export interface RuledTxn {
  id: string
  bank_account_id?: string | null
  date?: string | null
  description?: string | null
  reference?: string | null
  category?: string | null
  amount?: number | string | null
  txn_type?: string | null
  status?: string | null
}

/** A stored condition. One that can't be read stays, and never holds: without it the rule would take more lines. */
const readCondition = (stored: unknown): RuleCondition => {
  const condition = readObject(stored)
  return { ...condition, field: readText(condition.field, ''), op: readText(condition.op, '') }
}

/** A stored rule, complete whatever is missing from it. */
export const readBankRule = (row: {
  id: string
  company_id: string
  name: string
  priority?: number | null
  is_active?: boolean | null
  bank_account_id?: string | null
  conditions?: unknown
  actions?: unknown
  auto_create_journal?: boolean | null
  description?: string | null
}): BankRule => ({
  id: row.id,
  company_id: row.company_id,
  name: row.name,
  priority: row.priority ?? 100,
  is_active: Boolean(row.is_active),
  bank_account_id: row.bank_account_id ?? null,
  conditions: readList(row.conditions).map(readCondition),
  actions: readObject(row.actions) as RuleActions,
  auto_create_journal: Boolean(row.auto_create_journal),
  description: row.description ?? null,
})

export const ruleFields = [
  { key: 'description', label: 'Description', kind: 'text' },
  { key: 'reference', label: 'Reference', kind: 'text' },
  { key: 'category', label: 'Category', kind: 'text' },
  { key: 'txn_type', label: 'Direction', kind: 'text' },
  { key: 'bank_account_id', label: 'Bank account', kind: 'text' },
  { key: 'amount', label: 'Amount', kind: 'number' },
  { key: 'txn_date', label: 'Date', kind: 'date' },
] as const
export type RuleFieldKind = (typeof ruleFields)[number]['kind']

const numeric = ['gt', 'gte', 'lt', 'lte', 'between']

/** What each kind of field can be compared with, in the words of a sentence. */
export const ruleOperators: Record<RuleFieldKind, Record<string, string>> = {
  text: {
    contains: 'contains',
    not_contains: "doesn't contain",
    equals: 'is',
    not_equals: "isn't",
    starts_with: 'starts with',
    ends_with: 'ends with',
    regex: 'matches pattern',
  },
  number: {
    equals: 'is',
    not_equals: "isn't",
    gt: 'is above',
    gte: 'is at least',
    lt: 'is below',
    lte: 'is at most',
    between: 'is between',
  },
  date: {
    equals: 'is',
    not_equals: "isn't",
    on_or_after: 'is on or after',
    on_or_before: 'is on or before',
    between: 'is between',
  },
}

export function bankTxnFieldValue(txn: RuledTxn, field: string): string | number | undefined {
  if (field === 'amount') return amountOf(txn.amount) ?? 0
  if (field === 'txn_date') return txn.date ?? ''
  const isText = ruleFields.some(({ key, kind }) => key === field && kind === 'text')
  return isText ? String(txn[field as keyof RuledTxn] ?? '') : undefined
}

function compare<T extends number | Day>(op: string, read: T, value?: T, value2?: T): boolean {
  if (value === undefined) return false
  if (op === 'equals') return read === value
  if (op === 'not_equals') return read !== value
  if (op === 'gt') return read > value
  if (op === 'gte' || op === 'on_or_after') return read >= value
  if (op === 'lt') return read < value
  if (op === 'lte' || op === 'on_or_before') return read <= value
  if (op !== 'between' || value2 === undefined) return false
  const [from, to] = value < value2 ? [value, value2] : [value2, value]
  return from <= read && read <= to
}

// A run tries the same few patterns on thousands of lines.
const patterns = new Map<string, RE2JS | null>()

/** Matches in a time that grows with the text alone, whatever the pattern: rules run unattended. */
function matchesPattern(text: string, source: string, isCaseSensitive: boolean): boolean {
  const key = `${isCaseSensitive} ${source}`
  let pattern = patterns.get(key)
  if (pattern === undefined) {
    try {
      pattern = RE2JS.compile(source, isCaseSensitive ? 0 : RE2JS.CASE_INSENSITIVE)
    } catch {
      pattern = null
    }
    if (patterns.size > 500) patterns.clear()
    patterns.set(key, pattern)
  }
  return pattern?.test(text) ?? false
}

export function isPattern(source: string): boolean {
  try {
    return Boolean(RE2JS.compile(source))
  } catch {
    return false
  }
}

const dateOperators = Object.keys(ruleOperators.date)

export function matchesRuleCondition(condition: unknown, txn: RuledTxn): boolean {
  if (!isObject(condition) || !condition.field || !condition.op) return false
  const { field, op, value, value2, case_sensitive } = condition as unknown as RuleCondition
  const read = bankTxnFieldValue(txn, field)
  if (read === undefined) return false
  if (field === 'txn_date') {
    const date = readDay(read)
    return Boolean(
      date && dateOperators.includes(op) && compare(op, date, readDay(value), readDay(value2)),
    )
  }
  if (field === 'amount' || numeric.includes(op)) {
    const number = amountOf(read)
    return (
      number !== undefined &&
      Boolean(ruleOperators.number[op]) &&
      compare(op, number, amountOf(value), amountOf(value2))
    )
  }
  const isCaseSensitive = case_sensitive === true
  const fold = (text: unknown) =>
    isCaseSensitive ? String(text ?? '') : String(text ?? '').toLowerCase()
  const [text, sought] = [fold(read), fold(value)]
  switch (op) {
    case 'equals':
      return text === sought
    case 'not_equals':
      return text !== sought
    case 'contains':
      return sought !== '' && text.includes(sought)
    case 'not_contains':
      return sought === '' || !text.includes(sought)
    case 'starts_with':
      return sought !== '' && text.startsWith(sought)
    case 'ends_with':
      return sought !== '' && text.endsWith(sought)
    case 'regex':
      return sought !== '' && matchesPattern(String(read), String(value), isCaseSensitive)
    default:
      return false
  }
}

/** Every condition has to hold, and the line has to be of the rule's account where it names one. */
export const matchesBankRule = (
  rule: Pick<BankRule, 'bank_account_id' | 'conditions'>,
  txn: RuledTxn,
): boolean =>
  rule.conditions.length > 0 &&
  (!rule.bank_account_id || rule.bank_account_id === txn.bank_account_id) &&
  rule.conditions.every((condition) => matchesRuleCondition(condition, txn))

export type BankRuleInput = Omit<BankRule, 'id' | 'company_id'>

/** The first thing that is wrong with a rule, or nothing. */
export function validateBankRule(rule: Partial<BankRuleInput>): string | null {
  const { conditions } = rule
  if (!rule.name?.trim()) return 'Rule name is required'
  if (!Array.isArray(conditions) || conditions.length === 0) {
    return 'At least one condition is required'
  }
  if (!rule.actions?.contra_account_id) return 'An account to post to is required'
  if (conditions.some(({ field, op }) => !field || !op)) {
    return 'Each condition needs a field and operator'
  }
  const isMissing = (value: RuleCondition['value']) => (value ?? '') === ''
  if (
    conditions.some(
      ({ op, value, value2 }) => isMissing(value) || (op === 'between' && isMissing(value2)),
    )
  ) {
    return 'Each condition needs a value'
  }
  return null
}

/** A condition as people say it: "description contains “hosting”". */
export function describeCondition(
  { field, op, value, value2 }: RuleCondition,
  accountName: (id: string) => string | undefined = () => undefined,
): string {
  if (!field || !op) return 'a condition that can’t be read'
  const known = ruleFields.find(({ key }) => key === field)
  const words = known ? ruleOperators[known.kind][op] : undefined
  const shown =
    field === 'txn_type'
      ? value === 'credit'
        ? 'money in'
        : 'money out'
      : field === 'bank_account_id'
        ? (accountName(String(value)) ?? 'another account')
        : known?.kind === 'text'
          ? `“${value}”`
          : String(value)
  const bound = op === 'between' ? ` and ${value2}` : ''
  return `${(known?.label ?? field).toLowerCase()} ${words ?? op} ${shown}${bound}`
}
