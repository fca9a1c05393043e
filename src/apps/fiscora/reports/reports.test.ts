import { afterAll, beforeAll, expect, it } from 'vitest'
import type { LedgerAccount } from '#lib/ledger/accounts.ts'
import { balancePeriods, balancesOf, buildBalanceSheet, total } from '#lib/reports/balances.ts'
import { buildCashFlow } from '#lib/reports/cashFlow.ts'
import { buildProfitAndLoss, statementPeriod } from '#lib/reports/profitAndLoss.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import type { LedgerSum } from '../ledger/sums.ts'

let c: TestCompany
let accounts: LedgerAccount[]

beforeAll(async () => {
  c = await openTestCompany()
})
afterAll(() => c.backend.close())

const ask = async <Answer>(name: string, args: object = {}) =>
  (await c.call(name, { p_company_id: c.companyId, ...args })) as unknown as Answer
const sums = ({ from, to }: { from?: string; to?: string }, by: string[] = []) =>
  ask<LedgerSum[]>('ledgra_sums', {
    ...(from && { p_from: from }),
    ...(to && { p_to: to }),
    p_by: by,
  })

let someone: string
/** Posts amounts by account: debits above 0, credits below. */
const post = (date: string, amounts: Record<string, number>) =>
  ask('ledgra_post_entry', {
    p_entry: { date, description: 'Test' },
    p_lines: Object.entries(amounts).map(([code, amount]) => ({
      account_id: c.accounts[code],
      [amount > 0 ? 'debit' : 'credit']: Math.abs(amount),
      // Receivables and payables are someone's.
      ...((code === '1200' || code === '2000') && { contact_id: someone }),
    })),
  })

async function booksOn(day: string) {
  const { earlier, year } = balancePeriods(day, 1)
  return [accounts, await sums(earlier), await sums(year)] as const
}
const amounts = (rows: readonly { name: string; balance: number }[]) =>
  Object.fromEntries(rows.map(({ name, balance }) => [name, balance]))

// The first month of the print shop in "Principles of Accounting, Volume 1" (OpenStax, chapters 3 to 5).
it('comes to the trial balances and statements that a textbook prints for its example', async () => {
  const own = {
    1210: ['Interest Receivable', 'asset', 'other_current_asset'],
    1350: ['Supplies', 'asset', 'other_current_asset'],
    2450: ['Unearned Revenue', 'liability', 'other_current_liability'],
    2320: ['Salaries Payable', 'liability', 'other_current_liability'],
  }
  someone = await c.add('ledgra_contacts', { name: 'Someone', contact_type: 'both' })
  for (const [code, [name, account_type, sub_type]] of Object.entries(own)) {
    c.accounts[code] = await c.add('ledgra_accounts', { code, name, account_type, sub_type })
  }
  accounts = await c.sql<LedgerAccount>('select * from ledgra_accounts where company_id = $1', [
    c.companyId,
  ])

  await post('2019-01-03', { 1010: 20_000, 3000: -20_000 })
  await post('2019-01-05', { 1500: 3500, 2000: -3500 })
  await post('2019-01-09', { 1010: 4000, 2450: -4000 })
  await post('2019-01-10', { 1200: 5500, 4100: -5500 })
  await post('2019-01-12', { 6210: 300, 1010: -300 })
  await post('2019-01-14', { 3100: 100, 1010: -100 })
  await post('2019-01-17', { 1010: 2800, 4100: -2800 })
  await post('2019-01-18', { 2000: 3500, 1010: -3500 })
  await post('2019-01-20', { 6100: 3600, 1010: -3600 })
  await post('2019-01-23', { 1010: 5500, 1200: -5500 })
  await post('2019-01-27', { 1200: 1200, 4100: -1200 })
  await post('2019-01-30', { 1350: 500, 2000: -500 })

  const debitsOn = async (day: string) => {
    const { rows } = balancesOf(...(await booksOn(day)))
    expect(total(rows.map(({ net }) => net))).toBe(0)
    return total(rows.map(({ net }) => Math.max(net, 0)))
  }
  expect(await debitsOn('2019-01-30')).toBe(34_000)

  await post('2019-01-31', { 6300: 100, 1350: -100 })
  await post('2019-01-31', { 6700: 75, 1590: -75 })
  await post('2019-01-31', { 2450: 600, 4100: -600 })
  await post('2019-01-31', { 1210: 140, 7100: -140 })
  await post('2019-01-31', { 6100: 1500, 2320: -1500 })
  expect(await debitsOn('2019-01-31')).toBe(35_715)

  const month = statementPeriod(2019, 1)
  const byId = new Map(accounts.map((account) => [account.id, account]))
  const { bands, netIncome } = buildProfitAndLoss(
    (await sums(month, ['month'])).map((sum) => ({
      ...byId.get(sum.account_id),
      ...sum,
      entry_date: sum.month!,
    })),
    month,
  )
  expect(Object.fromEntries(bands.map((band) => [band.key, band.total]))).toEqual({
    revenue: 10_100,
    cogs: 0,
    operating_expense: 5500,
    other_income: 140,
    // Depreciation, which EBITDA leaves out.
    other_expense: 75,
  })
  expect(netIncome).toBe(4665)

  const sheet = buildBalanceSheet(...(await booksOn('2019-01-31')))
  expect(amounts(sheet.assets)).toEqual({
    'Business Checking': 24_800,
    'Accounts Receivable': 1200,
    'Interest Receivable': 140,
    Supplies: 400,
    Equipment: 3500,
    'Accumulated Depreciation': -75,
  })
  expect(amounts(sheet.liabilities)).toEqual({
    'Accounts Payable': 500,
    'Salaries Payable': 1500,
    'Unearned Revenue': 3400,
  })
  expect([sheet.totalAssets, sheet.totalLiabilities, sheet.totalEquity]).toEqual([
    29_965, 5400, 24_565,
  ])

  const flow = buildCashFlow(accounts, await sums(month))
  expect([flow.operating, flow.investing, flow.financing]).toEqual([8400, -3500, 19_900])
  expect([flow.netChange, flow.cashAccounts.map(({ delta }) => delta)]).toEqual([24_800, [24_800]])

  // A year later nobody has closed the books: what was earned is kept, and the new year begins at nothing.
  await post('2020-02-01', { 1010: 1000, 4100: -1000 })
  const next = buildBalanceSheet(...(await booksOn('2020-02-29')))
  expect(amounts(next.equity)).toMatchObject({
    'Retained Earnings of Earlier Years': 4665,
    'Current Year Earnings': 1000,
  })
  expect(next.totalAssets).toBe(total([next.totalLiabilities, next.totalEquity]))
  expect(
    await ask('ledgra_account_lines', { p_account_ids: [c.accounts['1200']], p_to: '2019-01-20' }),
  ).toMatchObject({
    count: 1,
    lines: [{ date: '2019-01-10', debit: 5500, balance: 5500, entry_number: expect.any(String) }],
  })
})

it('adds documents up in the company’s currency, as the control accounts have them', async () => {
  const today = new Date()
  const day = (days: number) =>
    new Date(today.getTime() + days * 86_400_000).toISOString().slice(0, 10)
  type Pair = { key: string; booked: number; expected: number }
  const before = await ask<Pair[]>('ledgra_check_books')

  const customer = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  const both = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'both' })
  const project = await c.add('ledgra_projects', { name: 'Atrium' })
  const tax = await c.add('ledgra_tax_rates', { name: 'VAT 19%', rate: 19 })
  const line = (unit_price: number, more: object = {}) => [
    { description: 'Work', quantity: 1, unit_price, ...more },
  ]
  const euros = { currency: 'EUR', exchange_rate: 0.9 }
  const late = { contact_id: customer, issue_date: day(-40), due_date: day(-31) }
  const invoice = await c.save(
    'invoice',
    { ...late, ...euros },
    line(100.01, { project_id: project, tax_rate_id: tax }),
    'sent',
  )
  await c.pay('invoice', invoice.id, { amount: 33.33, exchange_rate: 0.8 })
  const dueToday = { contact_id: customer, issue_date: day(-1), due_date: day(0) }
  await c.save('invoice', dueToday, line(50), 'sent')
  const voided = await c.save('invoice', dueToday, line(70, { project_id: project }), 'sent')
  await c.move('invoice', voided.id, 'void')
  await c.save('invoice', dueToday, line(999))
  await c.save(
    'bill',
    { contact_id: both, issue_date: day(-1), due_date: day(5), bill_number: 'B-1' },
    line(600, { project_id: project }),
    'awaiting_payment',
  )

  // 119.01 EUR are 132.23 dollars, and 33.33 of them 37.03.
  const [row] = await ask<Record<string, number>[]>('ledgra_aging', { p_kind: 'invoice' })
  expect(row).toMatchObject({
    contactName: 'Aster Studio',
    current: 50,
    days30: 0,
    days60: 95.2,
    total: 145.2,
  })
  const after = await ask<Pair[]>('ledgra_check_books')
  const grown = (key: string) => {
    const [was, is] = [before, after].map((pairs) => pairs.find((pair) => pair.key === key)!)
    return [total([is!.booked, -was!.booked]), total([is!.expected, -was!.expected])]
  }
  expect(grown('receivables')).toEqual([145.2, 145.2])
  expect(grown('payables')).toEqual([600, 600])
  const balance = after.find(({ key }) => key === 'balance')!
  expect(balance.booked).toBe(balance.expected)

  // Void invoices are sales that were made, but no tax is owed on them.
  expect(await ask('ledgra_document_breakdown', { p_kind: 'invoice' })).toMatchObject({
    contacts: [{ name: 'Aster Studio', total: 252.23, documents: 3, due: 145.2 }],
    items: [{ name: 'Uncategorized', count: 3 }],
    people: [{ documents: 3 }],
  })
  expect(await ask('ledgra_tax_by_rate')).toEqual([
    {
      id: tax,
      name: 'VAT 19%',
      rate: 19,
      region: null,
      outputBase: 111.12,
      outputTax: 21.11,
      inputBase: 0,
      inputTax: 0,
    },
    {
      id: null,
      name: 'No Tax',
      rate: 0,
      region: null,
      outputBase: 50,
      outputTax: 0,
      inputBase: 600,
      inputTax: 0,
    },
  ])
  expect(await ask('ledgra_billed_vendors')).toEqual([
    { contactId: both, name: 'Lumen Works', taxId: null, total: 600, bills: 1 },
  ])

  const time = { project_id: project, date: day(0), hours: 2, rate: 50 }
  await c.add('ledgra_time_entries', time)
  await c.add('ledgra_time_entries', { ...time, is_billable: false })
  expect(await ask('ledgra_project_profits')).toMatchObject([
    { name: 'Atrium', revenue: 111.12, cost: 700, hours: 4, profit: -588.88 },
  ])
  // Every figure is the sum of what it leads to.
  const behind = (p_kind: string, p_where: object) =>
    ask<{ total: number }>('ledgra_report_documents', { p_kind, p_where })
  expect(await behind('cost', { project_id: project })).toMatchObject({ total: 700 })
  expect(await behind('invoice', { project_id: project, valid: true })).toMatchObject({
    total: 111.12,
  })
  expect(
    await behind('invoice', { contact_id: customer, open: true, late: [31, 60] }),
  ).toMatchObject({ total: 95.2 })
  expect(await behind('invoice', { tax_rate_id: '', valid: true })).toMatchObject({ total: 50 })

  expect(await ask('ledgra_dashboard_summaries')).toMatchObject({
    invoices: {
      outstandingBase: 145.2,
      overdueBase: 95.2,
      draftCount: 1,
      outstandingByCurrency: { USD: 50 },
    },
    bills: { outstandingBase: 600, overdueBase: 0 },
  })
})

it('tells strangers nothing', async () => {
  const stranger = await c.backend.user('stranger')
  for (const name of [
    'ledgra_check_books',
    'ledgra_dashboard_summaries',
    'ledgra_inventory_valuation',
  ] as const) {
    const { error } = await stranger.client.rpc(name, { p_company_id: c.companyId })
    expect(error?.code).toBe('42501')
  }
  const { error } = await stranger.client.rpc('ledgra_account_lines', {
    p_company_id: c.companyId,
    p_account_ids: [c.accounts['1010']!],
  })
  expect(error?.code).toBe('42501')
})
