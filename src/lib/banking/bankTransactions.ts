import { readDay } from '../day.ts'
import { amountOf, type BankIssue, failing } from './issue.ts'

const bankTransactionStatuses = [
  'uncategorized',
  'ai_suggested',
  'categorized',
  'posted',
  'excluded',
  'reconciled',
] as const
export type BankTransactionStatus = (typeof bankTransactionStatuses)[number]

export interface BankTransactionInput {
  bank_account_id?: string | null
  date?: string | null
  description?: string | null
  amount?: number | string | null
  txn_type?: string | null
  reference?: string | null
  category?: string | null
}

export function validateBankTransaction(input: BankTransactionInput): BankIssue[] {
  const amount = amountOf(input.amount)
  const { date } = input
  return failing([
    [!input.bank_account_id, 'missing_account', 'Bank account is required', 'bank_account_id'],
    [!date, 'missing_date', 'Date is required', 'date'],
    [date && readDay(date) !== date, 'invalid_date', 'Date must be a valid ISO date', 'date'],
    [!input.description?.trim(), 'missing_description', 'Description is required', 'description'],
    [amount === undefined, 'invalid_amount', 'Amount must be a number', 'amount'],
    [
      amount !== undefined && amount <= 0,
      'non_positive_amount',
      'Amount must be greater than zero',
      'amount',
    ],
    [
      input.txn_type !== 'debit' && input.txn_type !== 'credit',
      'invalid_type',
      'Type must be debit or credit',
      'txn_type',
    ],
  ])
}

// ---------------------------------------------------------------- what people decide about a line

export interface ClassifyInput {
  contra_account_id?: string | null
  contact_id?: string | null
  tax_rate_id?: string | null
  notes?: string | null
  source?: 'manual' | 'rule'
}

interface PatchContext {
  current_status: string
  journal_entry_id?: string | null
  is_reconciled?: boolean
  actor_id?: string | null
}

export class TxnPatchError extends Error {
  readonly code: string
  constructor(code: string, message: string) {
    super(message)
    this.name = 'TxnPatchError'
    this.code = code
  }
}

const filled = (text: string | null | undefined) => text?.trim() || null
const stamp = (actorId: string | null | undefined, now: Date) => ({
  categorized_at: now.toISOString(),
  categorized_by: actorId ?? null,
})

export function buildClassifyTxnPatch(
  input: ClassifyInput,
  { current_status: status, journal_entry_id, is_reconciled, actor_id }: PatchContext,
  now = new Date(),
) {
  if (!filled(input.contra_account_id)) {
    throw new TxnPatchError('missing_contra_account', 'Pick an account to post against.')
  }
  if (status === 'reconciled') {
    throw new TxnPatchError(
      'reconciled_locked',
      'This transaction is reconciled. Un-reconcile it before re-classifying.',
    )
  }
  return {
    contra_account_id: input.contra_account_id!,
    contact_id: filled(input.contact_id),
    tax_rate_id: filled(input.tax_rate_id),
    classification_notes: filled(input.notes),
    classification_source: input.source ?? 'manual',
    ...stamp(actor_id, now),
    status: is_reconciled
      ? 'reconciled'
      : journal_entry_id
        ? 'posted'
        : ('categorized' as BankTransactionStatus),
  }
}

/** A posted line would leave its entry behind, so it is taken back first. */
export function buildExcludeTxnPatch(
  { notes, source = 'manual' }: { notes?: string | null; source?: string },
  { current_status: status, actor_id }: PatchContext,
  now = new Date(),
) {
  if (status === 'reconciled') {
    throw new TxnPatchError(
      'reconciled_locked',
      'Cannot exclude a reconciled transaction. Un-reconcile it first.',
    )
  }
  if (status === 'posted') {
    throw new TxnPatchError('posted_locked', 'Already posted — unpost first')
  }
  return {
    status: 'excluded' as const,
    ...stamp(actor_id, now),
    classification_notes: filled(notes),
    classification_source: source,
  }
}

export function buildResetTxnPatch(
  { current_status: status, actor_id }: PatchContext,
  now = new Date(),
) {
  if (status === 'posted' || status === 'reconciled') {
    throw new TxnPatchError(
      'posted_locked',
      'Cannot clear a posted or reconciled transaction. Un-post it first.',
    )
  }
  return {
    status: 'uncategorized' as const,
    contra_account_id: null,
    contact_id: null,
    tax_rate_id: null,
    classification_notes: null,
    classification_source: 'manual',
    ...stamp(actor_id, now),
  }
}

// ---------------------------------------------------------------- why something can't be done

type TxnAction = 'classify' | 'post' | 'exclude' | 'reset'

const reconciled = 'Reconciled — unreconcile first'
const blockers: Record<TxnAction, Partial<Record<BankTransactionStatus, string>>> = {
  classify: { reconciled, posted: 'Already posted — unpost first' },
  post: {
    reconciled: 'Reconciled — already in ledger',
    posted: 'Already posted',
    excluded: 'Excluded from books',
  },
  exclude: { reconciled, posted: 'Already posted — unpost first', excluded: 'Already excluded' },
  reset: {
    reconciled,
    posted: 'Posted — unpost first',
    uncategorized: 'Already uncategorized',
  },
}

/** Why an action isn't allowed for a line, or nothing where it is. */
export function txnActionBlocker(
  action: TxnAction,
  line: { status: string; contra_account_id?: string | null },
): string | undefined {
  const blocker = blockers[action][line.status as BankTransactionStatus]
  if (blocker || action !== 'post' || line.contra_account_id) return blocker
  return 'Needs a contra account'
}
