import { read } from '@e965/xlsx'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { buildWorkbook } from './buildWorkbook.ts'
import { buildCashFlow } from './cashFlow.ts'
import { fiscalRange } from './fiscalRange.ts'
import { freezeHeaderPanes } from './freezeHeaderPanes.ts'
import { comparedPeriod, resolveReportPeriod } from './period.ts'
import { buildProfitAndLoss, comparativePeriods, statementPeriod } from './profitAndLoss.ts'
import { sheetFromRows } from './workbook.ts'

it('names the days of a period', () => {
  const on = (day: string, preset: Parameters<typeof resolveReportPeriod>[0]['preset']) =>
    resolveReportPeriod({ preset, from: '', to: '2025-01-31' }, new Date(`${day}T12:00`))
  expect(on('2025-03-15', 'last_12_months')).toEqual({ from: '2024-04-01', to: '2025-03-15' })
  expect(on('2025-11-20', 'this_quarter')).toEqual({ from: '2025-10-01', to: '2025-12-31' })
  expect(on('2024-02-10', 'this_month')).toEqual({ from: '2024-02-01', to: '2024-02-29' })
  expect(on('2025-03-31', 'last_month')).toEqual({ from: '2025-02-01', to: '2025-02-28' })
  expect(on('2025-02-28', 'last_quarter')).toEqual({ from: '2024-10-01', to: '2024-12-31' })
  expect(on('2024-02-10', 'custom')).toEqual({ to: '2025-01-31' })
  const march = { from: '2025-03-01', to: '2025-03-31' }
  expect(comparedPeriod(march, 'prior_period')).toEqual({ from: '2025-02-01', to: '2025-02-28' })
  expect(comparedPeriod({ from: '2025-01-10', to: '2025-02-05' }, 'prior_year')).toEqual({
    from: '2024-01-10',
    to: '2024-02-05',
  })
})

it('begins the fiscal year with its month', () => {
  const april = (period: Parameters<typeof fiscalRange>[1]) => fiscalRange(4, period, '2026-02-10')
  expect(april('this_fiscal_year')).toEqual({ from: '2025-04-01', to: '2026-03-31' })
  expect(april('last_fiscal_year')).toEqual({ from: '2024-04-01', to: '2025-03-31' })
  expect(april('last_12_months')).toEqual({ from: '2025-03-01', to: '2026-02-28' })
  const toDate = statementPeriod(2026, 2, 'year_to_date', 4)
  expect(toDate).toEqual({ label: 'Apr–Feb 2026', from: '2025-04-01', to: '2026-02-28' })
})

it('states what a month earned, beside others and by group', () => {
  const march = statementPeriod(2025, 3)
  const others = comparativePeriods(march, 2025, 3, 'both')
  expect(others.map(({ label }) => label)).toEqual(['February 2025', 'March 2024'])
  const line = (account_type: string, sub_type: string, amount: number, more: object = {}) => ({
    account_id: sub_type,
    account_type,
    sub_type,
    entry_date: '2025-03-01',
    [amount > 0 ? 'credit' : 'debit']: Math.abs(amount),
    ...more,
  })
  const statement = buildProfitAndLoss(
    [
      line('revenue', 'operating_income', 1100, { group_key: 'p', group_label: 'Unknown' }),
      // A refund.
      line('revenue', 'operating_income', -100),
      line('expense', 'cost_of_goods_sold', -400),
      line('expense', 'operating_expense', -300),
      line('expense', 'operating_expense', -200, { entry_date: '2024-03-01' }),
      line('revenue', 'other_income', 50),
      line('expense', 'other_expense', -20),
      line('expense', 'rent', -7, { entry_date: '2024-03-31' }),
      line('asset', 'bank', 999),
    ],
    march,
    others,
    'project',
  )
  expect(statement.rollups.map(({ amount }) => amount)).toEqual([600, 300, 330])
  expect(statement.netIncomeComparatives).toEqual({ 'February 2025': 0, 'March 2024': -207 })
  expect(statement.bands[2]?.rows).toMatchObject([
    { account_id: 'operating_expense', amount: 300, comparatives: { 'March 2024': 200 } },
    { account_id: 'rent', amount: 0, comparatives: { 'March 2024': 7 } },
  ])
  expect(statement.groups?.map(({ label, netIncome }) => [label, netIncome])).toEqual([
    ['Unknown', 1100],
    ['Unassigned', -770],
  ])
})

it('writes a workbook that spreadsheets read: names, figures, days, sums, properties', async () => {
  const sheet = sheetFromRows(
    'Expenses',
    [{ header: 'Day', kind: 'date' }, { header: 'Status' }, { header: 'Amount', kind: 'money' }],
    [
      ['2025-03-01', 7, 12.34567],
      ['soon', '=1+1', 0.1],
    ],
    { totalRow: true, autoFilter: true },
  )
  const long = 'A name that is exactly this long'.slice(0, 31)
  const { buffer, filename } = await buildWorkbook({
    filename: 'expenses-2025-03-31',
    title: 'Expenses & more',
    company: 'Northwind',
    currency: 'USD',
    sheets: [sheet, sheet, { ...sheet, name: long }, { ...sheet, name: long }],
  })
  const book = read(buffer, { cellDates: true, cellStyles: true })
  expect(filename).toBe('expenses-2025-03-31.xlsx')
  expect(book.SheetNames).toEqual(['Expenses', 'Expenses_2', long, `${long.slice(0, 28)}_2`])
  const cells = book.Sheets.Expenses!
  // Title, company, currency, an empty row, the header.
  expect([cells.A5?.v, cells.B6?.v, cells.B6?.t, cells.C6?.v, cells.A7?.v, cells.B7?.f]).toEqual([
    'Day',
    '7',
    's',
    12.3457,
    'soon',
    undefined,
  ])
  expect((cells.A6!.v as Date).toISOString().slice(0, 10)).toBe('2025-03-01')
  expect([cells.A8?.v, cells.C8?.v]).toEqual(['Total', 12.4457])
  expect(book.Props).toMatchObject({
    Title: 'Expenses & more',
    Author: 'Fiscora',
    Company: 'Northwind',
  })
  expect(book.Props?.CreatedDate).toEqual(new Date('2000-01-01T00:00:00Z'))
  const xml = strFromU8(unzipSync(buffer)['xl/worksheets/sheet1.xml']!)
  expect(xml).toContain(
    '<pane ySplit="5" topLeftCell="A6" activePane="bottomLeft" state="frozen"/>',
  )
  expect(xml).toContain('<autoFilter ref="A5:C7"/>')
})

it.each([
  [
    '<sheetViews><sheetView id="0"/></sheetViews>',
    '<sheetViews><sheetView id="0">PANE</sheetView></sheetViews>',
  ],
  [
    '<sheetViews><sheetView><x/></sheetView></sheetViews>',
    '<sheetViews><sheetView>PANE<x/></sheetView></sheetViews>',
  ],
  ['<sheetData/>', '<sheetData/>'],
])('freezes the rows of %s', (given, expected) => {
  const path = 'xl/worksheets/sheet2.xml'
  const file = zipSync({ [path]: strToU8(given) })
  expect(freezeHeaderPanes(file, [undefined])).toBe(file)
  const pane = '<pane ySplit="5" topLeftCell="A6" activePane="bottomLeft" state="frozen"/>'
  expect(strFromU8(unzipSync(freezeHeaderPanes(file, [9, 6]))[path]!)).toBe(
    expected.replace('PANE', pane),
  )
})

it('shows depreciation as no money, and EBITDA before it', () => {
  const accounts = [
    { id: 'bank', name: 'Checking', account_type: 'asset', sub_type: 'bank' },
    { id: 'tools', name: 'Equipment', account_type: 'asset', sub_type: 'fixed_asset' },
    {
      id: 'lost',
      name: 'Accumulated Depreciation',
      account_type: 'asset',
      sub_type: 'fixed_asset',
    },
    { id: 'sales', name: 'Sales', account_type: 'revenue', sub_type: 'operating_income' },
    { id: 'wear', name: 'Depreciation', account_type: 'expense', sub_type: 'operating_expense' },
  ].map((account) => ({ code: account.id, ...account }))
  const moved = { bank: 600, tools: 400, lost: -100, sales: -1000, wear: 100 }
  const sums = Object.entries(moved).map(([account_id, net]) => ({
    ...{ account_id, debit: Math.max(net, 0), credit: Math.max(-net, 0) },
  }))
  const { operating, investing, netChange, investingRows } = buildCashFlow(accounts, sums)
  expect([operating, investing, netChange]).toEqual([1000, -400, 600])
  expect(investingRows.map(({ name }) => name)).toEqual(['Equipment'])

  const march = statementPeriod(2026, 3)
  const lines = sums.map((sum) => ({
    ...accounts.find(({ id }) => id === sum.account_id)!,
    ...sum,
    entry_date: march.to,
  }))
  const { rollups } = buildProfitAndLoss(lines, march)
  expect(rollups.map(({ amount }) => amount)).toEqual([1000, 1000, 900])
})
