import { afterAll, beforeAll, expect, it } from 'vitest'
import { type BudgetedAccount, budgetVariance } from '#lib/reports/budget.ts'
import type { ExecutiveSummary } from '#lib/reports/executiveSummary.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { type BankAccountMovement, bankSummary } from './management/bankSummary.ts'
import { type EquitySum, equityMovements } from './management/equityMovements.ts'
import type { AgedContact, ContactRevenue } from './management/managementQueries.ts'
import type { ShippingCostRow, SubCustomerRollup } from './operations/operationsQueries.ts'

let c: TestCompany

beforeAll(async () => {
  c = await openTestCompany()
})
afterAll(() => c.backend.close())

const ask = async <Answer>(name: string, args: object = {}) =>
  (await c.call(name, { p_company_id: c.companyId, ...args })) as unknown as Answer
const line = (unit_price: number, more: object = {}) => [
  { description: 'Work', quantity: 1, unit_price, ...more },
]
/** A row of a table that only functions write. */
async function put(table: string, row: Record<string, unknown>): Promise<string> {
  const all = { company_id: c.companyId, ...row }
  const names = Object.keys(all)
  const [added] = await c.sql<{ id: string }>(
    `insert into ${table} (${names.join()}) values (${names.map((_, i) => `$${i + 1}`).join()}) returning id`,
    Object.values(all),
  )
  return added!.id
}
const post = (date: string, amounts: Record<string, number>) =>
  ask('ledgra_post_entry', {
    p_entry: { date, description: 'Test' },
    p_lines: Object.entries(amounts).map(([code, amount]) => ({
      account_id: c.accounts[code],
      [amount > 0 ? 'debit' : 'credit']: Math.abs(amount),
    })),
  })
const euros = { currency: 'EUR', exchange_rate: 0.8 }

// January 2021 beside December 2020, in a company that keeps dollars.
it('adds up a month and the one before, in the company’s currency', async () => {
  const bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Checking',
    account_id: c.accounts['1010'],
  })
  const moves = [
    ['2020-12-31', 300, 'credit'],
    ['2021-01-01', 700, 'credit'],
    ['2021-01-31', 200, 'debit'],
    ['2021-02-01', 1500, 'credit'],
  ] as const
  for (const [date, amount, txn_type] of moves) {
    await put('ledgra_bank_transactions', { bank_account_id: bank, date, amount, txn_type })
  }
  await put('ledgra_bank_transactions', {
    ...{ bank_account_id: bank, date: '2021-01-05', amount: 9999 },
    ...{ txn_type: 'credit', status: 'excluded' },
  })
  // What the bank holds after all of them.
  await c.sql('update ledgra_bank_accounts set balance = 10000 where id = $1', [bank])
  await post('2020-12-15', { 1000: 60, 4100: -60 })
  await post('2021-01-15', { 6100: 40, 1000: -40 })

  const customer = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  const vendor = await c.add('ledgra_contacts', { name: 'Lumen', contact_type: 'vendor' })
  const invoice = (issue_date: string, price: number, more: object = {}, status = 'sent') =>
    c.save(
      'invoice',
      { contact_id: customer, issue_date, due_date: issue_date, ...more },
      line(price),
      status,
    )
  await invoice('2020-12-31', 100)
  const paid = await invoice('2021-01-02', 80, euros)
  await c.pay('invoice', paid.id, { amount: 40, exchange_rate: 0.8, payment_date: '2021-02-10' })
  await invoice('2021-01-31', 50)
  const voided = await invoice('2021-01-31', 5000)
  await c.move('invoice', voided.id, 'void', { date: '2021-01-31' })
  await c.save(
    'bill',
    { contact_id: vendor, issue_date: '2021-01-10', due_date: '2021-02-10', bill_number: 'B-1' },
    line(30),
    'awaiting_payment',
  )

  const summary = await ask<ExecutiveSummary>('ledgra_executive_summary', {
    p_year: 2021,
    p_month: 1,
  })
  expect(summary).toEqual({
    isEmpty: false,
    current: {
      ...{ cashIn: 700, cashOut: 200, cashMovement: 500, closingBalance: 8500 },
      ...{ income: 150, expenses: 70, profit: 80 },
      // What was paid in February was still open.
      ...{ arOutstanding: 150, apOutstanding: 30, invoiceCount: 2, invoiceTotal: 150 },
    },
    prior: {
      ...{ cashIn: 300, cashOut: 0, cashMovement: 300, closingBalance: 8000 },
      ...{ income: 160, expenses: 0, profit: 160 },
      ...{ arOutstanding: 100, apOutstanding: 0, invoiceCount: 1, invoiceTotal: 100 },
    },
  })

  // Who owes what on 1 March: 50 dollars for 29 days, 50 for 58 and 100 for 60.
  const aged = await ask<AgedContact[]>('ledgra_aged_detail', {
    p_kind: 'ar',
    p_as_of: '2021-03-01',
  })
  expect(aged).toMatchObject([
    {
      contactName: 'Aster Studio',
      documents: [
        { issueDate: '2020-12-31', daysOverdue: 60, outstanding: 100, bucket: 'days60' },
        { total: 100, paid: 50, outstanding: 50, daysOverdue: 58, bucket: 'days60' },
        { outstanding: 50, daysOverdue: 29, bucket: 'days30' },
      ],
      subtotal: { current: 0, days30: 50, days60: 150, outstanding: 200, total: 250, paid: 50 },
    },
  ])

  const revenue = (p_kind: string) =>
    ask<ContactRevenue>('ledgra_contact_revenue', {
      p_kind,
      p_from: '2021-01-01',
      p_to: '2021-01-31',
    })
  await put('ledgra_expenses', {
    ...{ date: '2021-01-31', amount: 8, description: 'Lunch', status: 'approved' },
    ...euros,
  })
  expect(await revenue('income')).toMatchObject({
    grandTotal: 150,
    rows: [{ name: 'Aster Studio', count: 2, total: 150, paid: 50, due: 100 }],
  })
  expect(await revenue('spending')).toMatchObject({
    grandTotal: 40,
    rows: [
      { name: 'Lumen', billTotal: 30, expenseTotal: 0 },
      { contactId: '__none__', name: 'Unassigned', billTotal: 0, expenseTotal: 10 },
    ],
  })

  const euroBank = { account_name: 'Euros', account_id: c.accounts['1020'], currency: 'EUR' }
  await c.add('ledgra_bank_accounts', euroBank)
  const banks = bankSummary(
    await ask<BankAccountMovement[]>('ledgra_bank_summary', {
      p_from: '2021-01-01',
      p_to: '2021-01-31',
    }),
  )
  expect(banks.totalsByCurrency).toEqual([
    { currency: 'EUR', opening: 0, moneyIn: 0, moneyOut: 0, net: 0, closing: 0 },
    { currency: 'USD', opening: 8000, moneyIn: 700, moneyOut: 200, net: 500, closing: 8500 },
  ])
  // Euros that nobody can convert are no reason to guess.
  await expect(ask('ledgra_executive_summary', { p_year: 2021, p_month: 1 })).rejects.toThrow(
    'There is no exchange rate for EUR',
  )

  const equity = equityMovements(
    await ask<EquitySum[]>('ledgra_equity_movements', { p_from: '2021-01-01', p_to: '2021-01-31' }),
  )
  expect(equity.rows.at(-1)).toMatchObject({ opening: 160, net: 80, closing: 240 })
  expect(equity).toMatchObject({ total: { closing: 240 }, hasActivity: true })
})

it('sets a plan beside what was posted, and takes it from those who may write it', async () => {
  const id = await c.add('ledgra_budgets', { name: 'Plan', fiscal_year: 2022 })
  const save = (cells: [code: string, period: number, amount: number | null][]) =>
    c.call('ledgra_save_budget_cells', {
      p_budget_id: id,
      p_cells: cells.map(([code, period, amount]) => ({
        account_id: c.accounts[code],
        period,
        amount,
      })),
    })
  await save([
    ['6100', 1, 400],
    ['6100', 12, 600],
    ['6210', 1, 99],
    ['1010', 1, 5],
  ])
  await save([['6210', 1, null]])
  await post('2022-12-31', { 6100: 1200, 4100: -1200 })
  await post('2023-01-01', { 6100: 7, 4100: -7 })
  const rows = await c.call('ledgra_budget_variance', { p_budget_id: id })
  const { sections, net } = budgetVariance(rows as unknown as BudgetedAccount[], 2022)
  expect(sections.map((section) => section.rows)).toMatchObject([
    [{ code: '4100', actual: 1200, budget: 0, variance: 1200, variancePct: null }],
    [{ code: '6100', actual: 1200, budget: 1000, variance: -200, variancePct: -20 }],
  ])
  expect(net).toEqual({ actual: 0, budget: -1000, variance: 1000, variancePct: 100 })

  const stranger = await c.backend.user('stranger')
  for (const [name, args] of [
    ['ledgra_budget_variance', { p_budget_id: id }],
    ['ledgra_save_budget_cells', { p_budget_id: id, p_cells: [] }],
    ['ledgra_report_records', { p_company_id: c.companyId, p_source: 'invoices' }],
  ] as const) {
    const { error } = await stranger.client.rpc(name, args as never)
    expect(error?.code, name).toBe('42501')
  }
})

it('follows commissions, returns, shipments, back-orders and parent customers', async () => {
  const parent = await c.add('ledgra_contacts', { name: 'Holding', display_name: 'The Holding' })
  const below = await c.add('ledgra_contacts', { name: 'Branch', parent_contact_id: parent })
  const quiet = await c.add('ledgra_contacts', { name: 'Quiet' })
  await c.add('ledgra_contacts', { name: 'Quiet branch', parent_contact_id: quiet })
  const dated = { issue_date: '2024-05-01', due_date: '2024-05-31' }
  const invoice = await c.save(
    'invoice',
    { contact_id: below, ...dated, ...euros },
    line(80),
    'sent',
  )
  await c.save('invoice', { contact_id: parent, ...dated }, line(20))
  const period = { p_from: '2024-05-01', p_to: '2024-05-31' }
  expect(await ask<SubCustomerRollup>('ledgra_sub_customers', period)).toEqual({
    parentCount: 2,
    rows: [
      {
        ...{ parent_id: parent, parent_name: 'The Holding', sub_count: 1 },
        ...{ combined_invoiced: 120, combined_paid: 0, combined_outstanding: 120 },
      },
    ],
  })

  const salesperson_id = await c.add('ledgra_salespersons', { name: 'Mira' })
  const entries = [
    [100, 'pending', null],
    [40, 'approved', invoice.id],
  ] as const
  for (const [commission_amount, status, invoice_id] of entries) {
    const row = {
      salesperson_id,
      commission_amount,
      status,
      invoice_id,
      period_start: '2024-05-31',
    }
    await put('ledgra_commission_entries', row)
  }
  expect(await ask('ledgra_commission_summary', period)).toMatchObject([
    { name: 'Mira', entries: 2, commission_amount: 140, pending: 100, approved: 40, paid: 0 },
  ])

  const returned = { return_date: '2024-05-31', refund_amount: 8, ...euros }
  const first = await put('ledgra_sales_returns', {
    ...returned,
    rma_number: 'R1',
    reason: ' Late ',
  })
  await put('ledgra_sales_returns', { ...returned, rma_number: 'R2', reason: 'Late' })
  await put('ledgra_sales_returns', { ...returned, rma_number: 'R3', reason: '  ' })
  await put('ledgra_sales_return_lines', { return_id: first, quantity: 3, restock: true })
  await put('ledgra_sales_return_lines', { return_id: first, quantity: 1, restock: false })
  expect(await ask('ledgra_return_reasons', period)).toEqual([
    { reason: 'Late', count: 2, refund_amount: 20, units_returned: 4, restocked_units: 3 },
    { reason: 'Unspecified', count: 1, refund_amount: 10, units_returned: 0, restocked_units: 0 },
  ])

  const order = await c.save(
    'sales_order',
    { contact_id: parent, issue_date: '2024-05-02' },
    [61, 30, 1, 0, -3, -4].map((_, i) => ({
      description: `Line ${i}`,
      quantity: 9,
      unit_price: 1,
    })),
  )
  const pack = { package_date: '2024-05-03', sales_order_id: order.id }
  const packages = [
    await put('ledgra_packages', { ...pack, package_number: 'P1' }),
    await put('ledgra_packages', { ...pack, package_number: 'P2' }),
  ]
  const shipped = { cost: 5, currency: 'USD', carrier: 'Post' }
  await put('ledgra_shipments', { ...shipped, package_id: packages[0], created_at: '2024-05-30Z' })
  // The last moment of the last day.
  const late = { ...shipped, package_id: packages[1], created_at: '2024-05-31T23:59:59Z' }
  await put('ledgra_shipments', { ...late, carrier: 'Air' })
  await put('ledgra_shipments', late)
  await put('ledgra_shipments', { cost: 1, created_at: '2024-05-31T00:00:00Z' })
  expect(await ask<ShippingCostRow[]>('ledgra_shipping_costs', period)).toMatchObject([
    {
      ...{ order_number: order.order_number, customer_name: 'The Holding', packages: 2 },
      ...{ shipments: 3, total_cost: 15, carriers: ['Post', 'Air'] },
    },
    { order_number: '—', customer_name: '—', packages: 0, shipments: 1, total_cost: 1 },
  ])

  // Promised so many days ago, each with its own number of units.
  await c.sql(
    `update ledgra_sales_order_lines l set backorder_quantity = n, promise_date = date '2024-06-30' - late
     from (values (0, 61, 1), (1, 30, 2), (2, 1, 4), (3, 0, 8), (4, -3, 16), (5, -4, 32)) v (i, late, n)
     where l.order_id = $1 and l.description = 'Line ' || i`,
    [order.id],
  )
  expect(await ask('ledgra_backorder_aging', { p_today: '2024-06-30' })).toEqual([
    {
      ...{ item_id: null, item_name: '— No item —', open_lines: 6, units_pending: 63 },
      ...{ upcoming: 32, due_soon: 24, late_0_30: 6, late_31_60: 0, late_60_plus: 1 },
      no_promise: 0,
    },
  ])
})
