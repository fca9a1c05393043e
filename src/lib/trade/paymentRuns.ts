import { writeCsv } from '../csv.ts'
import { type Day, utcToday } from '../day.ts'
import { amountText } from '../money.ts'
import { exactSum } from '../number.ts'

export interface PayableBill {
  id: string
  contact_id: string | null
  bill_number: string | null
  status: string
  currency: string | null
  due_date: Day
  amount_due: number | null
}

const upper = (currency: string | null | undefined) => (currency || 'USD').toUpperCase()

/** Whether a bill can be paid in a run of this currency, and if not, why. */
export function checkBillPayable(
  { status, amount_due, currency }: Pick<PayableBill, 'status' | 'amount_due' | 'currency'>,
  runCurrency: string | null | undefined,
) {
  const refuse = (reason: string, message: string) => ({ eligible: false, reason, message })
  if (status === 'draft') return refuse('draft', 'Draft bills cannot be paid')
  if (status === 'void') return refuse('void', 'Voided bills are excluded')
  if (status === 'paid') return refuse('already_paid', 'Already paid in full')
  if (!(Number(amount_due) > 0.005)) return refuse('nothing_due', 'Nothing left to pay')
  if (upper(currency) !== upper(runCurrency)) {
    return refuse(
      'wrong_currency',
      `Bill currency ${currency} doesn't match run currency ${runCurrency}`,
    )
  }
  return { eligible: true, reason: 'ok', message: 'Eligible' }
}

interface Selection {
  runCurrency: string
  minAmount?: number
  dueBy?: Day | null
  includeOverdue?: boolean
  vendorIds?: readonly string[]
}

/** The bills that a run proposes, the earliest due first. */
export function selectPayableBills<Bill extends PayableBill>(
  bills: readonly Bill[],
  { runCurrency, minAmount = 0, dueBy, includeOverdue = true, vendorIds = [] }: Selection,
  today: Day = utcToday(),
): Bill[] {
  return bills
    .filter(
      (bill) =>
        checkBillPayable(bill, runCurrency).eligible &&
        (vendorIds.length === 0 || vendorIds.includes(bill.contact_id ?? '')) &&
        Number(bill.amount_due) >= minAmount &&
        (!dueBy || bill.due_date <= dueBy || (includeOverdue && bill.due_date < today)),
    )
    .sort((a, b) => (a.due_date < b.due_date ? -1 : a.due_date > b.due_date ? 1 : 0))
}

export interface PaymentRunInput {
  header: {
    payment_date?: Day | null
    currency?: string | null
    payment_method: string
    bank_account_id?: string | null
  }
  lines: readonly { bill_id: string; amount: number }[]
  bills: readonly PayableBill[]
}

export interface PaymentRunIssue {
  code: string
  message: string
  bill_id?: string
}

export function validatePaymentRun({ header, lines, bills }: PaymentRunInput): PaymentRunIssue[] {
  const issues: PaymentRunIssue[] = []
  if (!header.payment_date) {
    issues.push({ code: 'missing_payment_date', message: 'Pick a payment date' })
  }
  if (!header.currency) issues.push({ code: 'missing_currency', message: 'Currency is required' })
  if (header.payment_method !== 'cheque' && !header.bank_account_id) {
    issues.push({ code: 'missing_bank_account', message: 'Select the bank account to pay from' })
  }
  if (lines.length === 0) {
    return [...issues, { code: 'no_lines', message: 'Add at least one bill' }]
  }
  const seen = new Set<string>()
  for (const { bill_id, amount } of lines) {
    const report = (code: string, message: string) => issues.push({ code, message, bill_id })
    const bill = bills.find(({ id }) => id === bill_id)
    if (seen.has(bill_id)) {
      report('duplicate_bill', 'Bill listed twice')
      continue
    }
    seen.add(bill_id)
    if (!bill) {
      report('bill_not_found', 'Bill missing from current data')
      continue
    }
    const name = bill.bill_number || 'Bill'
    const { eligible, reason, message } = checkBillPayable(bill, header.currency)
    const due = Number(bill.amount_due)
    if (!eligible) {
      report(
        reason === 'wrong_currency' ? 'wrong_currency' : 'ineligible_bill',
        `${name}: ${message}`,
      )
    } else if (!(Number.isFinite(amount) && amount > 0)) {
      report('negative_amount', `${name}: amount must be > 0`)
      // Fractions of a cent are what floating point leaves over.
    } else if (amount - due > 0.01 + 1e-6) {
      report('over_amount', `${name}: amount exceeds balance due (${amountText(due)})`)
    }
  }
  return issues
}

interface BankFile {
  runNumber: string
  paymentDate: Day
  currency: string
  lines: readonly {
    vendor_name: string
    vendor_account?: string | null
    vendor_routing?: string | null
    bill_number?: string | null
    amount: number
    reference: string
  }[]
}

const bankColumns = [
  'run_number',
  'payment_date',
  'currency',
  'vendor_name',
  'vendor_account',
  'vendor_routing',
  'bill_number',
  'amount',
  'reference',
]

/** The file with which the bank is told whom to pay. */
export function buildPaymentRunCsv({ runNumber, paymentDate, currency, lines }: BankFile): string {
  const rows = lines.map((line) => [
    runNumber,
    paymentDate,
    currency,
    line.vendor_name,
    line.vendor_account ?? '',
    line.vendor_routing ?? '',
    line.bill_number ?? '',
    amountText(line.amount),
    line.reference,
  ])
  return `${writeCsv([bankColumns, ...rows])}\n`
}

/** What each supplier gets from a run, the largest sum first. */
export function summarisePaymentRunByVendor(
  lines: readonly { vendor_id: string | null; amount: number }[],
  vendors: readonly { id: string; name: string }[],
) {
  const groups = new Map<string | null, { total: number; bill_count: number }>()
  for (const { vendor_id, amount } of lines) {
    const group = groups.get(vendor_id) ?? { total: 0, bill_count: 0 }
    groups.set(vendor_id, {
      total: exactSum([group.total, amount]),
      bill_count: group.bill_count + 1,
    })
  }
  return [...groups]
    .map(([vendor_id, group]) => ({
      vendor_id,
      vendor_name: vendor_id
        ? (vendors.find(({ id }) => id === vendor_id)?.name ?? 'Unknown vendor')
        : 'Unassigned',
      ...group,
    }))
    .sort((a, b) => b.total - a.total)
}
