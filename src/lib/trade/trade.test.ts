import { expect, it } from 'vitest'
import { documentTotals, priceLine } from './priceLines.ts'
import {
  validateBill,
  validateEstimate,
  validateInvoice,
  validatePayment,
  validatePurchaseOrder,
} from './validateDocument.ts'

it('finds every mistake of a document, in the order of its fields', () => {
  const codes = (issues: { code: string }[]) => issues.map(({ code }) => code)
  const line = { description: 'Desk', quantity: 1, unit_price: 5, discount_percent: 100 }
  const dates = { issue_date: '2024-03-02', due_date: '2024-03-02' }
  expect(validateInvoice({ contact_id: 'a', ...dates, currency: '', lines: [line] })).toEqual([])
  expect(codes(validateInvoice({ issue_date: '2024-13-45', currency: 'usd' }))).toEqual([
    'missing_contact',
    'invalid_issue_date',
    'missing_due_date',
    'invalid_currency',
    'no_lines',
  ])
  const wrong = { description: ' ', quantity: '0', unit_price: -1, discount_percent: 100.5 }
  expect(validateInvoice({ contact_id: 'a', ...dates, lines: [line, wrong] })).toEqual([
    expect.objectContaining({ message: 'Line 2: description required', lineIndex: 1 }),
    expect.objectContaining({ code: 'line_invalid_quantity' }),
    expect.objectContaining({ message: 'Line 2: price must be ≥ 0' }),
    expect.objectContaining({ message: 'Line 2: discount % must be 0–100' }),
  ])
  expect(codes(validateBill({ ...dates, bill_number: 'x'.repeat(65), lines: [line] }))).toEqual([
    'missing_vendor',
    'bill_number_too_long',
  ])
  const order = { contact_id: 'a', order_date: '2024-03-02', lines: [line] }
  expect(validatePurchaseOrder(order)).toEqual([])
  expect(codes(validatePurchaseOrder({ ...order, expected_date: '2024-03-01' }))).toEqual([
    'expected_before_order',
  ])
  const estimate = { contact_id: 'a', issue_date: '2024-03-02', expiry_date: '2024-03-01' }
  const odd = { description: 'Desk', quantity: '0', unit_price: -1, tax_amount: '' }
  expect(validateEstimate({ ...estimate, lines: [odd] }).map(({ message }) => message)).toEqual([
    'Expiry must be on or after issue date',
    'Line 1: quantity must be > 0',
    'Line 1: unit price must be >= 0',
  ])
})

it('takes a payment up to a cent above what is due', () => {
  const invoice = { status: 'sent', total: 100, amount_paid: 40 }
  expect(validatePayment(invoice, 60.01)).toEqual({ ok: true })
  expect(validatePayment(invoice, 61)).toEqual({
    ok: false,
    reason: 'Payment (61.00) exceeds balance due (60.00)',
  })
  expect(validatePayment({ ...invoice, status: 'void' }, 0)).toMatchObject({
    reason: 'Payment amount must be greater than zero',
  })
  expect(validatePayment({ ...invoice, status: 'void' }, 1)).toMatchObject({
    reason: 'Cannot apply payment to a voided invoice',
  })
})

it('adds up what stands in the amounts of the lines', () => {
  const lines = [
    priceLine({ quantity: 3, unit_price: 0.335, discount_percent: 10 }, 15),
    priceLine({ quantity: 1, unit_price: 9, discount_amount: 2, tax_amount: 0.5 }),
  ]
  const dinars = priceLine({ quantity: 1, unit_price: 1.005 }, null, 3)
  expect(documentTotals([dinars]).total).toBe(1.005)
  expect(documentTotals(lines)).toEqual({
    subtotal: 7.91,
    discount_total: 2.1,
    tax_total: 0.64,
    total: 8.55,
  })
})
