import { describe, expect, it } from 'vitest'
import { checkExpensePolicy } from './expensePolicy.ts'
import { buildExpensePosting } from './expensePosting.ts'
import { summarizeExpenses } from './expenses.ts'
import {
  mileageAmount,
  mileageTripToExpense,
  pickMileageRate,
  validateMileageTrip,
} from './mileage.ts'
import {
  checkReceiptFields,
  normaliseReceiptDate,
  normaliseReceiptFields,
  receiptToExpense,
  suggestExpenseCategory,
} from './receipts.ts'
import {
  buildReimbursementPosting,
  buildRemittanceCsv,
  checkReimbursementEligibility,
  groupReimbursementsByEmployee,
  linesForBank,
  validateReimbursementRun,
} from './reimbursements.ts'

describe('receipts', () => {
  it.each([
    ['03/04/2025', '2025-03-04'],
    ['13/04/2025', '2025-04-13'],
    ['13.04.25', '2025-04-13'],
    ['31/31/2025', ''],
    ['2025-13-01', ''],
    ['2025-02-30', ''],
    ['5 March 2025', '2025-03-05'],
    ['no day', ''],
  ])('reads the day "%s" as "%s"', (text, day) => expect(normaliseReceiptDate(text)).toBe(day))

  it.each([
    [{ total: 12.5 }, 12.5],
    [{ amount: '1,234.50' }, 1234.5],
    [{ amount: '1.234,50 €' }, 1234.5],
    [{ grand_total: '€ 7' }, 7],
    [{ amount: '1,250.500', currency: 'KWD' }, 1250.5],
    [{ amount: '25,000', currency: 'IQD' }, 25_000],
    [{ amount: '25.000', currency: 'EUR' }, 25_000],
    [{ amount: '0.750' }, 0.75],
    [{ amount: null, total: 'none' }, 0],
  ])('takes the total from %o', (record, amount) =>
    expect(normaliseReceiptFields(record).amount).toBe(amount),
  )

  it('warns of what is missing or doubtful, and keeps the expense sound', () => {
    const codes = (record: object) =>
      checkReceiptFields(normaliseReceiptFields(record)).map(({ code }) => code)
    const good = { vendor: 'Luna', date: '2025-03-04', amount: 10, currency: '€' }
    expect(codes(good)).toEqual([])
    expect(codes('nothing read' as never)).toEqual(['no_vendor', 'no_date', 'no_amount'])
    const odd = { ...good, vat: 15, currency: 'XQZ', confidence: 0.59 }
    expect(codes(odd)).toEqual(['tax_exceeds_total', 'unknown_currency', 'low_confidence'])

    const parsed = normaliseReceiptFields({
      ...odd,
      items: Array.from({ length: 35 }, (_, i) => ({ name: `Item ${i}`, amount: i })),
    })
    const expense = receiptToExpense({ parsed, is_billable: true })
    expect(parsed.line_items).toHaveLength(30)
    expect(expense.notes?.split('\n').slice(0, 2)).toEqual(['• Item 0', '• Item 1 — 1.00'])
    // Whose money it was is asked, and nothing is billed to nobody.
    expect([expense.tax_amount, expense.currency, expense.is_billable]).toEqual([
      10,
      undefined,
      undefined,
    ])
  })

  it('suggests an account by its name, else by what such things are called', () => {
    const accounts = ['Fuel', 'Travel', 'Meals and Entertainment', 'Coffee income'].map(
      (name, index) => ({ name, account_type: index === 3 ? 'revenue' : 'expense' }),
    )
    const suggest = (text: string, from = accounts) => suggestExpenseCategory(text, from)?.name
    expect([suggest('fuel'), suggest('Taxi ride'), suggest('coffee'), suggest('')]).toEqual([
      'Fuel',
      'Travel',
      'Meals and Entertainment',
      undefined,
    ])
    expect(suggest('fuel', accounts.slice(1))).toBe('Travel')
  })
})

describe('mileage', () => {
  const rate = (effective_from: string | null, more: object = {}) => ({
    id: effective_from ?? 'ever',
    rate_per_unit: 0.5,
    unit: 'km',
    currency: 'USD',
    effective_from,
    effective_to: null,
    is_active: true,
    ...more,
  })
  const rates = [rate('2024-01-01'), rate('2025-01-01'), rate(null, { currency: 'EUR' })]

  it.each([
    ['2025-03-10', {}, '2025-01-01'],
    ['2024-06-10', {}, '2024-01-01'],
    ['2023-06-10', {}, 'ever'],
    ['2025-03-10', { currency: 'eur' }, 'ever'],
    ['2025-03-10', { unit: 'mile' }, undefined],
    ['2025-03-10', { currency: 'GBP' }, undefined],
  ])('on %s takes for %o the rate of %s', (trip_date, more, id) =>
    expect(pickMileageRate(rates, { trip_date, unit: 'km', ...more })?.id).toBe(id),
  )

  it('keeps to the days of a rate, both included, unless any will do', () => {
    const [ended] = [rate('2025-01-01', { effective_to: '2025-01-31' })]
    const on = (trip_date: string, allowCurrencyFallback = false) =>
      pickMileageRate([ended!], { trip_date, unit: 'km' }, { allowCurrencyFallback }) !== undefined
    expect([on('2025-01-31'), on('2025-02-01'), on('2025-02-01', true)]).toEqual([
      true,
      false,
      true,
    ])
  })

  it('is exact to the cent, where binary fractions are not', () => {
    expect([mileageAmount(12.3, 0.35), mileageAmount(1.005, 1), mileageAmount(24, 0.5)]).toEqual([
      4.31, 1.01, 12,
    ])
    const trip = { trip_date: '2025-03-10', distance: 12, unit: 'km', round_trip: true }
    expect(mileageTripToExpense(trip, rate(null))).toMatchObject({
      amount: 12,
      description: 'Mileage — Mileage (24.00 km)',
    })
    const codes = (distance: number) =>
      validateMileageTrip({ ...trip, distance }, rate(null)).map(({ code }) => code)
    expect([codes(10_000), codes(10_000.5), codes(Number.NaN)]).toEqual([
      [],
      ['implausible_distance'],
      ['bad_distance'],
    ])
  })
})

describe('expenses', () => {
  const account = (code: string) => ({ id: code, code, name: code })
  const posting = {
    amount: 100,
    taxAmount: 0,
    paymentSource: 'personal_card' as const,
    categoryAccount: account('6400'),
    paymentAccount: account('1010'),
    inputVatAccount: account('1410'),
    reimbursementsAccount: account('2300'),
    description: 'Taxi',
  }
  const sides = (more: Partial<Parameters<typeof buildExpensePosting>[0]>) => {
    const { lines, errors } = buildExpensePosting({ ...posting, ...more })
    return [...lines.map((line) => [line.account_id, line.debit, line.credit]), ...errors]
  }
  it.each([
    [
      {},
      [
        ['6400', 100, 0],
        ['2300', 0, 100],
      ],
    ],
    [
      { taxAmount: 100 },
      [
        ['6400', 0, 0],
        ['1410', 100, 0],
        ['2300', 0, 100],
      ],
    ],
    [
      { paymentSource: 'cash' as const },
      [
        ['6400', 100, 0],
        ['1010', 0, 100],
      ],
    ],
    [
      {
        amount: 0,
        taxAmount: 1,
        categoryAccount: null,
        inputVatAccount: null,
        reimbursementsAccount: null,
      },
      [
        'Amount must be greater than zero',
        'Tax amount cannot exceed total amount',
        'Category account is required',
        'Input VAT account (code 1410) is required when tax > 0',
        'Employee Reimbursements Payable account (code 2300) is required',
      ],
    ],
  ])('posts %o', (more, expected) => expect(sides(more)).toEqual(expected))

  it('tells what is outside the policy, and never adds up currencies', () => {
    const facts = { amount: 40, currency: 'EUR', date: '2025-03-04', category_name: 'Travel' }
    const found = checkExpensePolicy({ ...facts, has_receipt: false })
    expect(found.map(({ message }) => message)).toEqual([
      'Expenses above 25 need a receipt (this one is EUR 40.00)',
    ])
    expect(checkExpensePolicy({ ...facts, has_receipt: true })).toEqual([])
    const group = { status: 'pending', is_flagged: true, is_this_month: true, count: 2 }
    expect(
      summarizeExpenses([
        { ...group, currency: 'USD', amount: 0.1 },
        { ...group, currency: 'USD', amount: 0.2, is_flagged: false },
        { ...group, currency: 'EUR', amount: 5, is_this_month: false },
      ]),
    ).toMatchObject({
      total: 6,
      flagged: 4,
      pendingByCurrency: { USD: 0.3, EUR: 5 },
      thisMonthByCurrency: { USD: 0.3 },
    })
  })
})

describe('reimbursements', () => {
  const expense = {
    id: 'a',
    status: 'approved',
    payment_source: 'personal_card',
    submitted_by: 'ann',
    amount: 100,
    currency: 'USD' as string | null,
    date: '2025-03-04',
    description: 'Taxi',
  }
  it.each([
    [{ status: 'reimbursed' }, 'already_reimbursed'],
    [{ status: 'pending' }, 'not_approved'],
    [{ payment_source: 'cash' }, 'wrong_source'],
    [{ submitted_by: null }, 'missing_employee'],
    [{ amount: 0 }, 'non_positive_amount'],
    [{ currency: 'EUR' }, 'wrong_currency'],
    [{ currency: null }, 'ok'],
  ])('judges %o as %s', (more, reason) =>
    expect(checkReimbursementEligibility({ ...expense, ...more }, 'usd').reason).toBe(reason),
  )

  it('finds what is wrong with a run', () => {
    const codes = (lines: [string, number][], header: object = {}) =>
      validateReimbursementRun({
        header: {
          payment_date: '2025-03-31',
          currency: 'USD',
          payment_method: 'bank_transfer',
          bank_account_id: 'b',
          ...header,
        },
        lines: lines.map(([expense_id, amount]) => ({ expense_id, amount })),
        expenses: [expense],
      }).map(({ code }) => code)
    expect([
      codes([['a', 100.005]]),
      codes([['a', 100.02]]),
      codes([
        ['a', 100],
        ['a', 100],
        ['b', 1],
      ]),
      codes([], { bank_account_id: null }),
      codes([['a', 100]], { bank_account_id: null, payment_method: 'cash' }),
    ]).toEqual([
      [],
      ['over_amount'],
      ['duplicate_expense', 'expense_not_found'],
      ['missing_bank_account', 'no_lines'],
      [],
    ])
  })

  it('pays each person one sum, the largest first, and names them in the file as text', () => {
    const line = (employee_user_id: string, amount: number) => ({
      expense_id: `${employee_user_id} ${amount}`,
      employee_user_id,
      amount,
    })
    const groups = groupReimbursementsByEmployee(
      [line('ann', 50), line('ben', 49.9), line('ben', 30.1), line('cat', 0)],
      [
        { user_id: 'ann', display_name: ' Ann ', email: null },
        { user_id: 'ben', display_name: '', email: 'ben@example.com' },
      ],
    )
    const { lines, total } = buildReimbursementPosting({
      payableAccountId: '2300',
      bankAccountId: '1010',
      groups,
      runNumber: 'REIMB-1',
    })
    expect(total).toBe(130)
    expect(lines.map(({ description, debit, credit }) => [description, debit, credit])).toEqual([
      ['REIMB-1 — ben@example.com (2 expenses)', 80, 0],
      ['REIMB-1 — Ann (1 expense)', 50, 0],
      ['REIMB-1 — bank disbursement', 0, 130],
    ])
    const file = buildRemittanceCsv({
      runNumber: 'REIMB-1',
      paymentDate: '2025-03-31',
      currency: 'USD',
      paymentMethod: 'cheque',
      payments: [{ name: '=HYPERLINK("x")', email: null, amount: 5, account: undefined }],
    })
    expect(file.split('\n')[1]).toContain(`"'=HYPERLINK(""x"")"`)

    // A dinar has a thousand fils, and the books hold them.
    const [dinars] = groupReimbursementsByEmployee([line('ann', 12.345)], [], 'KWD')
    expect(dinars?.total).toBe(12.345)
  })

  it('tells the bank of each payment once', () => {
    const line = (id: string, reimbursed_at: string | null, exported_at: string | null) => ({
      id,
      reimbursed_at,
      exported_at,
    })
    const told = (isPaid: boolean, ...lines: ReturnType<typeof line>[]) =>
      linesForBank(lines, isPaid).map(({ id }) => id)
    const [first, failed, retried] = [
      line('a', 'T1', 'T2'),
      line('b', null, null),
      line('c', 'T3', null),
    ]
    expect([
      told(false, line('a', null, null), failed),
      told(true, line('a', 'T1', null), failed),
      told(true, first, retried),
      told(true, first, failed),
    ]).toEqual([['a', 'b'], ['a'], ['c'], ['a']])
  })
})
