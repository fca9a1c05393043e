import { roundTo, toNumber } from '../number.ts'

export class PostingDraftError extends Error {
  readonly code: string
  constructor(code: string, message: string) {
    super(message)
    this.name = 'PostingDraftError'
    this.code = code
  }
}

/** What the draft needs to know of a line of the bank. */
export interface PostedTxn {
  id: string
  date: string
  description?: string | null
  reference?: string | null
  amount: number | string
  txn_type: string
  contra_account_id?: string | null
  contact_id?: string | null
  tax_rate_id?: string | null
  classification_notes?: string | null
}

export interface DraftTaxRate {
  id: string
  name?: string | null
  rate: number
  tax_class?: string | null
  output_account_id?: string | null
  input_account_id?: string | null
}

interface DraftInput {
  txn: PostedTxn
  bank_ledger_account_id: string
  currency?: string | null
  /** Cents that the currency has; dinars have thousandths. */
  digits?: number
  exchange_rate?: number | null
  tax_rate?: DraftTaxRate | null
  actor_id?: string | null
}

/** The part of a gross amount that is tax, to the last digit of the currency. */
const taxWithin = (gross: number, rate: number, digits: number) =>
  roundTo((gross * rate) / (100 + rate), digits)

/** The journal entry of a classified line: the bank on one side, its account and the tax on the other. */
export function buildBankTxnJournalDraft(
  {
    txn,
    bank_ledger_account_id: bank,
    currency,
    digits = 2,
    exchange_rate,
    tax_rate,
    actor_id,
  }: DraftInput,
  now = new Date(),
) {
  const refuse = (code: string, message: string): never => {
    throw new PostingDraftError(code, message)
  }
  const contra = txn.contra_account_id
  if (!contra) return refuse('missing_contra', 'Classify the transaction before posting it.')
  if (contra === bank) {
    refuse('contra_equals_bank', "Contra account cannot be the same as the bank's ledger account.")
  }
  const gross = roundTo(Number(txn.amount), digits)
  if (!(gross > 0 && Number.isFinite(gross))) {
    refuse('invalid_amount', 'Transaction amount must be a positive number.')
  }
  if (!/^\d{4}-\d{2}-\d{2}$/.test(txn.date ?? ''))
    refuse('invalid_date', 'Transaction date is invalid.')
  const isIn = txn.txn_type === 'credit'
  if (!isIn && txn.txn_type !== 'debit') {
    refuse('invalid_type', 'Transaction type must be debit or credit.')
  }

  // Reduced rates are taxed as standard ones are; only "exempt" and "zero" carry none.
  const isTaxed = tax_rate && !['exempt', 'zero'].includes(tax_rate.tax_class ?? 'standard')
  const tax = isTaxed ? taxWithin(gross, toNumber(tax_rate.rate), digits) : 0
  const taxAccount = isIn ? tax_rate?.output_account_id : tax_rate?.input_account_id
  if (tax > 0 && !taxAccount) {
    refuse(
      'missing_tax_account',
      `Tax rate "${tax_rate?.name || tax_rate?.id}" has no ${isIn ? 'output' : 'input'} account configured.`,
    )
  }
  const net = roundTo(gross - tax, digits)
  const description =
    txn.description?.trim() || `Bank ${txn.txn_type} ${txn.reference ?? ''}`.trim()
  const line = (account_id: string, isDebit: boolean, amount: number, taxed = false) => ({
    account_id,
    debit: isDebit ? amount : 0,
    credit: isDebit ? 0 : amount,
    description,
    contact_id: txn.contact_id ?? null,
    currency: currency?.toUpperCase() || 'USD',
    exchange_rate: exchange_rate && exchange_rate > 0 ? exchange_rate : 1,
    tax_rate_id: taxed ? (tax_rate?.id ?? null) : null,
    tax_amount: 0,
  })
  const other = [
    { ...line(contra, !isIn, net, true), tax_amount: tax },
    ...(tax > 0 ? [line(taxAccount!, !isIn, tax, true)] : []),
  ]
  const own = line(bank, isIn, gross)
  return {
    date: txn.date,
    description: description.slice(0, 240),
    reference: txn.reference?.trim() || null,
    source_type: 'bank_txn' as const,
    source_id: txn.id,
    created_by: actor_id ?? null,
    is_posted: true,
    posted_at: now.toISOString(),
    notes: txn.classification_notes?.trim() || null,
    lines: isIn ? [own, ...other] : [...other, own],
  }
}
