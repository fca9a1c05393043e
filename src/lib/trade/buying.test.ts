import { expect, it } from 'vitest'
import {
  applyApprovalDecision,
  approvalProgress,
  checkPostingApproval,
  pickApprovalRule,
  validateApprovalRule,
} from './approvals.ts'
import { checkPoReceivable, summariseGoodsReceipts, validateReceiptLines } from './goodsReceipts.ts'
import {
  buildPaymentRunCsv,
  checkBillPayable,
  selectPayableBills,
  summarisePaymentRunByVendor,
  validatePaymentRun,
} from './paymentRuns.ts'
import { buildBillLinesFromPo, canConvertPoToBill } from './purchaseOrders.ts'
import { threeWayMatch } from './threeWayMatch.ts'

const codes = (issues: readonly { code: string }[]) => issues.map(({ code }) => code)

it('picks the rule with the highest threshold, then the narrowest range, then the lower id', () => {
  const rule = (id: string, min_amount: number, max_amount: number | null, more: object = {}) => ({
    id,
    document_type: 'bill',
    min_amount,
    max_amount,
    approver_ids: ['a'],
    is_active: true,
    ...more,
  })
  const pick = (amount: number, ...rules: ReturnType<typeof rule>[]) =>
    pickApprovalRule(rules, 'bill', amount)?.id
  expect(pick(700, rule('low', 0, 1000), rule('high', 500, null))).toBe('high')
  expect(pick(700, rule('open', 500, null), rule('narrow', 500, 2000))).toBe('narrow')
  expect(pick(700, rule('b', 500, null), rule('a', 500, null))).toBe('a')
  expect(pick(Number.NaN, rule('a', 0, null))).toBeUndefined()
  const none = [{ is_active: false }, { approver_ids: [] }, { document_type: 'expense' }]
  expect(pick(700, ...none.map((more) => rule('a', 0, null, more)))).toBeUndefined()
  const wrong = { name: ' ', document_type: 'bill', approver_ids: [], min_amount: 200 }
  expect(codes(validateApprovalRule({ ...wrong, max_amount: 100, mode: 'any' }))).toEqual([
    'missing_name',
    'no_approvers',
    'max_less_than_min',
    'invalid_mode',
  ])
})

it('takes decisions in turn or side by side, and one rejection ends both', () => {
  const start = { status: 'pending', approver_ids: ['a', 'b'], current_level: 0, decisions: [] }
  const decide = (
    request: Parameters<typeof applyApprovalDecision>[0]['request'],
    userId: string,
    mode: 'sequential' | 'parallel',
    decision: 'approved' | 'rejected' = 'approved',
  ) => ({ ...request, ...applyApprovalDecision({ request, userId, decision, mode, now: 'now' }) })

  expect(() => decide(start, 'b', 'sequential')).toThrow('not authorized')
  expect(() => decide({ ...start, created_by: 'a' }, 'a', 'sequential')).toThrow('not authorized')
  const first = decide(start, 'a', 'sequential')
  expect(first).toMatchObject({ current_level: 1, status: 'pending', completed_at: null })
  expect(approvalProgress(first)).toMatchObject({
    approved: 1,
    currentApproverId: 'b',
    percent: 50,
  })
  expect(decide(first, 'b', 'sequential')).toMatchObject({
    status: 'approved',
    completed_at: 'now',
  })
  const beside = decide(start, 'b', 'parallel')
  expect(beside).toMatchObject({ current_level: 0, status: 'pending' })
  expect(() => decide(beside, 'b', 'parallel')).toThrow('not authorized')
  expect(decide(beside, 'a', 'parallel').status).toBe('approved')
  expect(decide(beside, 'a', 'parallel', 'rejected').status).toBe('rejected')
})

it('says why a document waits, and lets administrators pass knowingly', () => {
  const check = (status: string | null, isAdmin = false, needsApproval = true) => {
    const request = status === null ? null : { status }
    const answer = checkPostingApproval({ requirement: { needsApproval }, request, isAdmin })
    return [answer.canPost, answer.reason, answer.overriding]
  }
  expect(check(null, false, false)).toEqual([true, 'ok', false])
  expect(check(null)).toEqual([false, 'needs_submission', false])
  expect(check('pending')).toEqual([false, 'pending_approval', false])
  expect(check('rejected')).toEqual([false, 'rejected', false])
  expect(check('approved', true)).toEqual([true, 'ok', false])
  expect(check('pending', true)).toEqual([true, 'pending', true])
})

it('bills what is left of an order, no more than came, with its share of the tax', () => {
  const line = { id: 'l', quantity: 10, unit_price: 3, quantity_received: 6, tax_amount: 5 }
  const bill = (billed: number, more: object = {}, capAtReceived = true) =>
    buildBillLinesFromPo({
      poLines: [{ ...line, ...more }],
      priorBillLines: [{ po_line_id: 'l', quantity: billed }],
      capAtReceived,
    }).map(({ quantity, amount, tax_amount }) => [quantity, amount, tax_amount])
  expect(bill(4)).toEqual([[2, 6, 1]])
  expect(bill(4, {}, false)).toEqual([[6, 18, 3]])
  expect(bill(5, { quantity_received: 3 })).toEqual([])
  const reason = (order: object, lines: number) => {
    const answer = canConvertPoToBill(order, lines)
    return answer.ok || answer.reason
  }
  expect(reason({ linked_bill_id: 'b', status: 'sent' }, 0)).toBe('PO already has a linked bill')
  expect(reason({ status: 'draft' }, 1)).toBe('Send the PO before converting to a bill')
  expect(reason({}, 1)).toBe(true)
})

it('finds where order, receipts and bill differ', () => {
  const order = { id: 'a', description: 'Lamp', ordered_quantity: 10, unit_price: 5 }
  const match = (received: number, bills: object[], more: object[] = []) =>
    threeWayMatch(
      [order, ...(more as (typeof order)[])],
      [{ po_line_id: 'a', quantity: received }],
      bills as { po_line_id: string; quantity: number; unit_price: number }[],
    )
  const billed = (quantity: number, unit_price = 5, po_line_id = 'a') => ({
    po_line_id,
    quantity,
    unit_price,
  })
  expect(match(10, [billed(10)])).toMatchObject({
    matched: true,
    totals: { po: 50, received: 50, billed: 50 },
  })
  expect(match(6, [billed(8)]).discrepancies).toEqual([
    {
      po_line_id: 'a',
      code: 'quantity_over_received',
      message: 'Bill quantity 8 exceeds received 6 for Lamp',
      delta: 2,
    },
  ])
  expect(match(4, []).discrepancies[0]).toMatchObject({ code: 'uninvoiced_receipt', delta: 4 })
  expect(match(0, []).discrepancies[0]!.code).toBe('missing_on_bill')
  expect(codes(match(10, [billed(12, 6), billed(1, 1, 'x')]).discrepancies)).toEqual([
    'quantity_over_received',
    'quantity_over_ordered',
    'price_variance',
    'missing_on_po',
  ])
  expect(match(10, [billed(10, 5.25)]).lines[0]!.variance_amount).toBe(2.5)
})

it('checks what comes in, and sums it by currency', () => {
  const lines = [{ quantity: 2, quantity_received: 0 }]
  expect(checkPoReceivable({ status: 'draft' }, lines).reason).toBe('ok')
  expect(checkPoReceivable({ status: 'lost' }, lines).message).toBe("PO is in 'lost' state.")
  expect(
    checkPoReceivable({ status: 'sent' }, [{ quantity: 2, quantity_received: 2 }]).reason,
  ).toBe('fully_received')
  const line = (received_quantity: number) => ({
    po_line_id: 'l',
    description: 'Lamp',
    received_quantity,
    outstanding: 4,
  })
  expect(codes(validateReceiptLines([line(0), line(0), line(-1)]))).toEqual([
    'empty_receipt',
    'negative',
  ])
  expect(validateReceiptLines([line(5)])[0]!.message).toBe(
    'Lamp: receiving 5 exceeds outstanding 4.',
  )
  const receipt = (status: string, receipt_date: string, po_currency?: string) => ({
    status,
    receipt_date,
    po_currency,
    total_value: 10.1,
  })
  expect(
    summariseGoodsReceipts(
      [
        receipt('posted', '2025-03-01', 'eur'),
        receipt('posted', '2025-01-01'),
        receipt('cancelled', '2025-03-01'),
      ],
      'USD',
      '2025-03-31',
    ),
  ).toEqual({
    totalByCurrency: { EUR: 10.1, USD: 10.1 },
    postedByCurrency: { EUR: 10.1, USD: 10.1 },
    last30ByCurrency: { EUR: 10.1 },
    countByStatus: { posted: 2, draft: 0, cancelled: 1 },
    countByCurrency: { EUR: 1, USD: 2 },
  })
})

it('proposes the bills that are due, checks a run, and writes the file for the bank', () => {
  const bill = (id: string, due_date: string, more: object = {}) => ({
    id,
    contact_id: 'v',
    bill_number: id.toUpperCase(),
    status: 'awaiting_payment',
    currency: 'USD',
    due_date,
    amount_due: 100,
    ...more,
  })
  const bills = [
    bill('late', '2025-04-05'),
    bill('later', '2025-04-20'),
    bill('soon', '2025-03-30', { currency: 'usd' }),
  ]
  const propose = (includeOverdue: boolean) =>
    selectPayableBills(
      bills,
      { runCurrency: 'USD', dueBy: '2025-03-31', includeOverdue },
      '2025-04-10',
    ).map(({ id }) => id)
  expect(propose(true)).toEqual(['soon', 'late'])
  expect(propose(false)).toEqual(['soon'])
  expect(checkBillPayable(bill('a', '', { amount_due: 0.004 }), 'USD').message).toBe(
    'Nothing left to pay',
  )

  const run = (payment_method: string, ...lines: [string, number][]) =>
    validatePaymentRun({
      header: { payment_date: '2025-04-10', currency: 'USD', payment_method },
      lines: lines.map(([bill_id, amount]) => ({ bill_id, amount })),
      bills,
    })
  expect(run('cheque', ['late', 100.005])).toEqual([])
  expect(codes(run('bank_transfer'))).toEqual(['missing_bank_account', 'no_lines'])
  expect(codes(run('cheque', ['late', 1], ['late', 1], ['gone', 1], ['soon', 0]))).toEqual([
    'duplicate_bill',
    'bill_not_found',
    'negative_amount',
  ])
  expect(run('cheque', ['late', 100.5])[0]!.message).toBe(
    'LATE: amount exceeds balance due (100.00)',
  )

  const line = { vendor_name: 'Lumen, Inc', bill_number: 'B1', amount: 9.5, reference: 'R1/B1' }
  expect(
    buildPaymentRunCsv({
      runNumber: 'R1',
      paymentDate: '2025-04-10',
      currency: 'USD',
      lines: [line],
    }),
  ).toBe(
    'run_number,payment_date,currency,vendor_name,vendor_account,vendor_routing,bill_number,amount,reference\n' +
      'R1,2025-04-10,USD,"Lumen, Inc",,,B1,9.50,R1/B1\n',
  )
  const paid = (vendor_id: string | null, amount: number) => ({ vendor_id, amount })
  expect(
    summarisePaymentRunByVendor(
      [paid('x', 1), paid('v', 10.1), paid('v', 20.2), paid(null, 2)],
      [{ id: 'v', name: 'Lumen' }],
    ).map(({ vendor_name, total, bill_count }) => [vendor_name, total, bill_count]),
  ).toEqual([
    ['Lumen', 30.3, 2],
    ['Unassigned', 2, 1],
    ['Unknown vendor', 1, 1],
  ])
})
