import { readDay } from '../day.ts'
import type { ValidationIssue } from '../ledger/issue.ts'
import { amountText } from '../money.ts'

type Given = number | string | null | undefined

export interface CheckedLine {
  description?: string | null
  quantity?: Given
  unit_price?: Given
  discount_percent?: Given
  discount_amount?: Given
  tax_amount?: Given
  tax_rate?: Given
}

interface Checked {
  contact_id?: string | null
  currency?: string | null
  lines?: readonly CheckedLine[]
}

const isGiven = (value: Given) => value !== null && value !== undefined && value !== ''
const isBelow = (value: Given, least: number) => isGiven(value) && !(Number(value) >= least)

/** What can be wrong with a line, in the order in which it is said. */
function lineIssues(lines: readonly CheckedLine[], says: Record<string, string> = {}) {
  return lines.flatMap((line, lineIndex) => {
    const percent = line.discount_percent
    const checks: [wrong: boolean, code: string, message: string][] = [
      [!line.description?.trim(), 'line_missing_description', 'description required'],
      [!(Number(line.quantity) > 0), 'line_invalid_quantity', 'quantity must be > 0'],
      [!(Number(line.unit_price ?? 0) >= 0), 'line_invalid_price', 'price must be ≥ 0'],
      [
        isBelow(percent, 0) || (isGiven(percent) && Number(percent) > 100),
        'line_invalid_discount_percent',
        'discount % must be 0–100',
      ],
      [
        isBelow(line.discount_amount, 0),
        'line_invalid_discount_amount',
        'discount amount must be ≥ 0',
      ],
      [isBelow(line.tax_amount, 0), 'line_invalid_tax', 'tax must be ≥ 0'],
      [isBelow(line.tax_rate, 0), 'line_invalid_tax', 'tax rate must be ≥ 0'],
    ]
    return checks
      .filter(([wrong]) => wrong)
      .map(
        ([, code, message]): ValidationIssue => ({
          code,
          message: `Line ${lineIndex + 1}: ${says[message] ?? message}`,
          lineIndex,
        }),
      )
  })
}

/** A day that is missing, or that is none. */
function dayIssue(
  key: string,
  day: string | null | undefined,
  name: string,
  invalid = `Invalid ${name.toLowerCase()}`,
): ValidationIssue[] {
  if (!day) return [{ code: `missing_${key}`, message: `${name} is required` }]
  return readDay(day) === day ? [] : [{ code: `invalid_${key}`, message: invalid }]
}

const issueIf = (wrong: unknown, code: string, message: string): ValidationIssue[] =>
  wrong ? [{ code, message }] : []

const isDay = (day: string | null | undefined) => Boolean(day) && readDay(day) === day
const isBefore = (day: string | null | undefined, first: string | null | undefined) =>
  isDay(day) && isDay(first) && day! < first!

const currencyIssue = (currency: string | null | undefined) =>
  issueIf(
    currency && !/^[A-Z]{3}$/.test(currency),
    'invalid_currency',
    'Currency must be a 3-letter ISO code',
  )
const noLines = ({ lines = [] }: Checked) =>
  issueIf(lines.length === 0, 'no_lines', 'At least one line is required')

interface Dated extends Checked {
  issue_date?: string | null
  due_date?: string | null
}

const dueIssues = ({ issue_date, due_date }: Dated) => [
  ...dayIssue('issue_date', issue_date, 'Issue date'),
  ...dayIssue('due_date', due_date, 'Due date'),
  ...issueIf(
    isBefore(due_date, issue_date),
    'due_before_issue',
    'Due date must be on or after the issue date',
  ),
]

/** Everything that is wrong with a document, in the order of its fields. Nothing, when it can be saved. */
export const validateInvoice = (invoice: Dated): ValidationIssue[] => [
  ...issueIf(!invoice.contact_id, 'missing_contact', 'Contact is required'),
  ...dueIssues(invoice),
  ...currencyIssue(invoice.currency),
  ...noLines(invoice),
  ...lineIssues(invoice.lines ?? []),
]

const billTexts = { 'discount amount must be ≥ 0': 'discount must be ≥ 0' }

export const validateBill = (bill: Dated & { bill_number?: string | null }): ValidationIssue[] => [
  ...issueIf(!bill.contact_id, 'missing_vendor', 'Vendor is required'),
  ...dueIssues(bill),
  ...currencyIssue(bill.currency),
  ...issueIf(
    (bill.bill_number ?? '').length > 64,
    'bill_number_too_long',
    'Bill number must be ≤ 64 characters',
  ),
  ...noLines(bill),
  ...lineIssues(bill.lines ?? [], billTexts),
]

interface Ordered extends Checked {
  order_date?: string | null
  expected_date?: string | null
  po_number?: string | null
}

export const validatePurchaseOrder = (order: Ordered): ValidationIssue[] => [
  ...issueIf(!order.contact_id, 'missing_vendor', 'Vendor is required'),
  ...dayIssue('order_date', order.order_date, 'Order date'),
  ...(order.expected_date ? dayIssue('expected_date', order.expected_date, 'Expected date') : []),
  ...issueIf(
    isBefore(order.expected_date, order.order_date),
    'expected_before_order',
    'Expected date must be on or after the order date',
  ),
  ...currencyIssue(order.currency),
  ...issueIf(
    (order.po_number ?? '').length > 64,
    'po_number_too_long',
    'PO number must be ≤ 64 characters',
  ),
  ...noLines(order),
  ...lineIssues(order.lines ?? [], billTexts),
]

const estimateTexts = {
  'description required': 'description is required',
  'price must be ≥ 0': 'unit price must be >= 0',
  'tax must be ≥ 0': 'tax must be >= 0',
}

interface Estimated extends Checked {
  issue_date?: string | null
  expiry_date?: string | null
}

export const validateEstimate = (estimate: Estimated): ValidationIssue[] => [
  ...issueIf(!estimate.contact_id, 'missing_contact', 'Customer is required'),
  ...dayIssue('issue_date', estimate.issue_date, 'Issue date', 'Issue date must be YYYY-MM-DD'),
  ...dayIssue('expiry_date', estimate.expiry_date, 'Expiry date', 'Expiry date must be YYYY-MM-DD'),
  ...issueIf(
    isBefore(estimate.expiry_date, estimate.issue_date),
    'expiry_before_issue',
    'Expiry must be on or after issue date',
  ),
  ...noLines(estimate),
  ...lineIssues(estimate.lines ?? [], estimateTexts),
]

/** An order says what is wrong with any of its lines in one sentence. */
export const validateSalesOrder = (order: Checked): ValidationIssue[] => [
  ...issueIf(!order.contact_id, 'missing_contact', 'Choose a customer'),
  ...issueIf(!order.lines?.length, 'no_lines', 'Add at least one line'),
  ...issueIf(
    lineIssues(order.lines ?? []).length > 0,
    'invalid_lines',
    'Each sales order line needs a description, quantity above 0, and a non-negative price',
  ),
]

/** A cent too much is taken; the rounding account gets it. */
export function validatePayment(
  { status, total, amount_paid }: { status: string; total: number; amount_paid: number },
  amount: number,
  tolerance = 0.01,
): { ok: true } | { ok: false; reason: string } {
  const refuse = (reason: string) => ({ ok: false as const, reason })
  if (!(amount > 0)) return refuse('Payment amount must be greater than zero')
  const state = status === 'void' ? 'voided' : status
  if (state === 'voided' || state === 'cancelled') {
    return refuse(`Cannot apply payment to a ${state} invoice`)
  }
  const balance = total - amount_paid
  // Fractions of a cent are what floating point leaves over.
  if (amount - balance > tolerance + 1e-6) {
    return refuse(`Payment (${amountText(amount)}) exceeds balance due (${amountText(balance)})`)
  }
  return { ok: true }
}
