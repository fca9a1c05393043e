import { bookedDigits } from '../currency.ts'
import { amountText } from '../money.ts'
import { roundTo, shiftPoint } from '../number.ts'
import { isResult } from '../reports/balances.ts'
import type { LedgerAccount } from './accounts.ts'
import type { ValidationIssue } from './issue.ts'

export interface JournalAmounts {
  debit?: number | null
  credit?: number | null
}

/** Whole thousandths, the smallest part of any currency. */
const inParts = (amount: number | null | undefined) => shiftPoint(roundTo(amount ?? 0, 3), 3)

/** Exact to the last digit, however many lines there are. */
export function journalTotals(lines: readonly JournalAmounts[]) {
  const total = (side: keyof JournalAmounts) =>
    lines.reduce((parts, line) => parts + inParts(line[side]), 0)
  const [debits, credits] = [total('debit'), total('credit')]
  return {
    totalDebits: debits / 1000,
    totalCredits: credits / 1000,
    /** Above 0 while credits are missing. */
    difference: (debits - credits) / 1000,
    balanced: debits === credits,
  }
}

/**
 * What keeps lines from being saved, for the form that they are typed in. With their currency, amounts that
 * the books could only keep rounded are found too.
 */
export function validateJournalEntry(
  lines: readonly ({ account_id?: string | null } & JournalAmounts)[],
  currency?: string,
): ValidationIssue[] {
  if (lines.length === 0) {
    return [{ code: 'empty', message: 'Add at least two lines to the entry.' }]
  }
  const digits = currency ? bookedDigits(currency) : 3
  const issues: ValidationIssue[] = []
  if (lines.length < 2) {
    issues.push({
      code: 'too_few_lines',
      message: 'A journal entry needs at least two lines (one debit, one credit).',
    })
  }
  lines.forEach(({ account_id, debit, credit }, lineIndex) => {
    const [dr, cr] = [debit ?? 0, credit ?? 0]
    const add = (code: string, message: string) =>
      issues.push({ code, message: `Line ${lineIndex + 1}: ${message}`, lineIndex })
    if (!account_id) add('missing_account', 'pick an account.')
    if (dr < 0 || cr < 0) {
      add('negative_amount', 'amounts cannot be negative — use the opposite column instead.')
    }
    if (dr > 0 && cr > 0) add('two_sided_line', 'a line is either a debit or a credit, not both.')
    if (dr === 0 && cr === 0) add('zero_line', 'enter a debit or credit amount.')
    if (currency && [dr, cr].some((amount) => roundTo(amount, digits) !== amount)) {
      add(
        'too_fine',
        digits === 0
          ? `amounts in ${currency} are whole numbers.`
          : `amounts in ${currency} have at most ${digits} decimals.`,
      )
    }
  })
  const { totalDebits, totalCredits, balanced } = journalTotals(lines)
  if (!balanced) {
    issues.push({
      code: 'unbalanced',
      message: `Debits ($${totalDebits.toFixed(2)}) must equal credits ($${totalCredits.toFixed(2)}).`,
    })
  }
  return issues
}

/** What a line can be tagged with. */
export type TagColumn = 'class_id' | 'cost_center_id' | 'location_id' | 'project_id'

export interface Preflight {
  entry: {
    workflow_status?: string | null
    currency?: string | null
    exchange_rate?: number | null
  }
  lines: readonly ({
    account_id?: string | null
    contact_id?: string | null
    currency?: string | null
    tax_rate_id?: string | null
  } & Partial<Record<TagColumn, string | null>> &
    JournalAmounts)[]
  accountsById: ReadonlyMap<
    string,
    Pick<LedgerAccount, 'name' | 'is_active' | 'control_type' | 'account_type'>
  >
  /** What lines of income and expense accounts have to be tagged with. */
  requiredTags?: readonly { column: TagColumn; label: string }[]
  taxRatesById?: ReadonlyMap<
    string,
    { tax_class: string; output_account_id: string | null; input_account_id: string | null }
  >
  periodLock?: { isLocked: boolean; reason?: string | null }
  companyBaseCurrency: string
  /** A posted entry of the same document. */
  duplicatePostedEntryId?: string
}

/**
 * What would keep an entry from being posted, said before the database refuses it. An entry is ready when
 * nothing is found.
 */
export function preflightJournalPosting({
  entry,
  lines,
  accountsById,
  taxRatesById,
  periodLock,
  requiredTags = [],
  companyBaseCurrency,
  duplicatePostedEntryId,
}: Preflight): ValidationIssue[] {
  const issues: ValidationIssue[] = []
  const add = (code: string, message: string, lineIndex?: number) =>
    issues.push({
      code,
      severity: 'error',
      message: lineIndex === undefined ? message : `Line ${lineIndex + 1}: ${message}`,
      ...(lineIndex !== undefined && { lineIndex }),
    })

  const { workflow_status: status } = entry
  if (status && status !== 'draft' && status !== 'review') {
    add('wrong_status', `Cannot post a journal entry that is already "${status}".`)
  }
  if (lines.length === 0) {
    add('no_lines', 'Add at least one line before posting.')
    return issues
  }

  for (const [index, line] of lines.entries()) {
    const { account_id, contact_id } = line
    const account = accountsById.get(account_id ?? '')
    if (!account) {
      const reason = account_id ? 'account no longer exists.' : 'pick an account.'
      add('missing_account', reason, index)
      continue
    }
    const { name, is_active, control_type } = account
    if (!is_active) add('inactive_account', `"${name}" is archived.`, index)
    if (control_type && !contact_id) {
      const kind = control_type.toUpperCase()
      add('contact_required', `"${name}" is a ${kind} control account — pick a contact.`, index)
    }
    for (const { column, label } of isResult(account) ? requiredTags : []) {
      if (!line[column]) add('missing_dimension', `choose a ${label}.`, index)
    }
  }

  const base = companyBaseCurrency.toUpperCase()
  const currency = (entry.currency || base).toUpperCase()
  lines.forEach((line, index) => {
    const own = (line.currency || currency).toUpperCase()
    if (own !== currency) {
      add('currency_mismatch', `currency ${own} differs from entry currency ${currency}.`, index)
    }
  })
  if (currency !== base && !((entry.exchange_rate ?? 0) > 0)) {
    add(
      'missing_fx_rate',
      `Foreign-currency entry (${currency}) needs a valid exchange rate to ${base}.`,
    )
  }

  const { totalDebits, totalCredits, balanced } = journalTotals(lines)
  if (!balanced) {
    add(
      'unbalanced',
      `Debits (${amountText(totalDebits)}) must equal credits (${amountText(totalCredits)}).`,
    )
  }

  lines.forEach(({ tax_rate_id }, index) => {
    const rate = taxRatesById?.get(tax_rate_id ?? '')
    if (!rate || rate.tax_class === 'exempt' || rate.tax_class === 'zero') return
    if (!rate.output_account_id && !rate.input_account_id) {
      add('missing_tax_account', 'tax rate has no output/input GL account configured.', index)
    }
  })

  if (periodLock?.isLocked) {
    add(
      'period_locked',
      periodLock.reason
        ? `Period is locked (${periodLock.reason}). Unlock the period or change the entry date.`
        : 'The accounting period for this date is locked.',
    )
  }
  if (duplicatePostedEntryId) {
    add(
      'duplicate_source',
      `This source document is already posted (journal ${duplicatePostedEntryId.slice(0, 8)}…). Reverse the existing entry instead of posting again.`,
    )
  }
  return issues
}

export interface FormLine extends JournalAmounts {
  /** Known to the form alone. */
  _key: string
  account_id: string | null
  debit: number
  credit: number
  description: string | null
  contact_id?: string | null
  project_id?: string | null
  class_id?: string | null
  cost_center_id?: string | null
  location_id?: string | null
}

/**
 * Sets a value of a line. An amount empties the other side, and goes over to the only line that has none
 * yet, so that a plain entry is balanced after its first amount.
 */
export function setLineAmount<Field extends keyof FormLine>(
  lines: readonly FormLine[],
  key: string,
  field: Field,
  value: FormLine[Field],
): FormLine[] {
  const isAmount = (field === 'debit' || field === 'credit') && Number(value) > 0
  const next = lines.map((line) =>
    line._key === key
      ? { ...line, ...(isAmount && { debit: 0, credit: 0 }), [field]: value }
      : line,
  )
  if (!isAmount) return next
  const { difference } = journalTotals(next)
  const open = next.filter(({ _key, debit, credit }) => _key !== key && !debit && !credit)
  if (open.length !== 1 || difference === 0) return next
  return next.map((line) =>
    line === open[0]
      ? { ...line, debit: Math.max(-difference, 0), credit: Math.max(difference, 0) }
      : line,
  )
}
