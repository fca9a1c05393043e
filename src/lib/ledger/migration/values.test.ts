import { expect, it } from 'vitest'
import { parseMigrationFile } from './parseFile.ts'
import { billKey, buildOpeningEntry, planAccounts, planDocuments } from './plan.ts'
import { emptyBundle } from './records.ts'
import { parseMigrationDate, parseMigrationNumber, roundCents } from './values.ts'

it.each([
  ['03/04/2024', 'dmy', '2024-04-03'],
  ['03/04/2024', 'mdy', '2024-03-04'],
  ['13/04/2024', 'mdy', '2024-04-13'],
  ['31/02/2024', 'dmy', null],
  ['45355', 'dmy', '2024-03-04'],
  [45355.75, 'dmy', '2024-03-04'],
  ['2024', 'dmy', null],
  ['20240305', 'dmy', null],
  ['31122026', 'dmy', '2026-12-31'],
  ['2024-3-5T10:00', 'dmy', '2024-03-05'],
  ['5-Mar-24', 'dmy', '2024-03-05'],
  ['5 Mar, 2024', 'dmy', '2024-03-05'],
  ['Mar 5th, 69', 'dmy', '2069-03-05'],
  ['Mar 5th, 70', 'dmy', '1970-03-05'],
  ['Sept 30 2024', 'dmy', '2024-09-30'],
] as const)('reads the day %s (%s) as %s', (text, order, day) => {
  expect(parseMigrationDate(text, order)).toBe(day)
})

it.each([
  ['(1,234.56)', undefined, -1234.56],
  ['€1.234,56', undefined, 1234.56],
  ['1 234,5', undefined, 1234.5],
  ['1,500', undefined, 1500],
  ['12,50', undefined, 12.5],
  ['-$50', undefined, -50],
  ['−50.00', undefined, -50],
  ['1.234.567', undefined, null],
  ['1,234,567', undefined, 1234567],
  ['5 CR', undefined, 5],
  ['100-', undefined, null],
  ['1.234,56-', undefined, -1234.56],
  ['Dhs. 12,500.00', undefined, 12500],
  // What the whole file does decides about a text that could be either.
  ['1.500', undefined, 1.5],
  ['1.500', ',', 1500],
  ['1.234.567', ',', 1234567],
  ['1,500', ',', 1.5],
  ['1.50', ',', 1.5],
] as const)('reads the amount %s in a file with "%s" as %s', (text, mark, amount) => {
  expect(parseMigrationNumber(text, mark)).toBe(amount)
})

it('rounds cents halves up', () => {
  expect([1.005, -1.005, 2.675].map((amount) => roundCents(amount))).toEqual([1.01, -1, 2.68])
})

const document = (number: string, contact_name: string, amount = 100) => ({
  number,
  contact_name,
  issue_date: '2026-11-03',
  due_date: '2026-12-03',
  currency: 'USD',
  status: 'awaiting_payment',
  amount_paid: 0,
  notes: null,
  lines: [
    {
      description: 'Work',
      quantity: 1,
      unit_price: amount,
      amount,
      tax_amount: 0,
      account_code: null,
    },
  ],
})

it('tells bills apart by vendor and number, and knows those without a number again', () => {
  const bills = [
    document('17', 'Lumen Works'),
    document('17', 'Harbor Paper'),
    document(' 17', 'lumen works'),
    document('', 'Harbor Paper'),
    document('', 'Harbor Paper'),
    document('18', 'Harbor Paper', -40),
  ]
  const plan = (existing: string[]) =>
    planDocuments(
      bills,
      ({ number }) => number,
      new Set(existing),
      'bill',
      ({ number, contact_name }) => billKey(number, contact_name),
    )
  const first = plan([])
  expect(first.creates.map(({ number, contact_name }) => `${number} ${contact_name}`)).toEqual([
    '17 Lumen Works',
    '17 Harbor Paper',
    ' Harbor Paper',
    ' Harbor Paper',
  ])
  expect(first.skips).toEqual([{ label: '17', reason: 'duplicate number in upload' }])
  expect(first.errors[0]).toContain('below zero')
  expect(plan(first.creates.map(({ import_key }) => import_key)).creates).toEqual([])
})

it('plans accounts by code, else by name', () => {
  const account = (code: string, name: string, type: 'asset' | null = 'asset') => ({
    code,
    name,
    account_type: type,
    sub_type: null,
    description: null,
    source_type: type ?? 'Odd',
  })
  const plan = planAccounts(
    [
      account('1200', 'Debtors'),
      account('1300', 'Cash'),
      account('1300', 'Till'),
      account('', 'cash'),
      account('1310', 'Cash'),
      account('9999', 'Mystery', null),
    ],
    { accounts: [{ id: 'a', code: '1200', name: 'Receivables', sub_type: null }] },
  )
  expect(plan.creates.map(({ code }) => code)).toEqual(['1300', '1310'])
  expect(plan.skips).toEqual([
    { label: '1200 Debtors', reason: 'account code already exists' },
    { label: '1300 Till', reason: 'duplicate code in upload' },
    { label: 'cash', reason: 'account name already exists' },
  ])
  expect(plan.errors[0]).toContain('source type "Odd" could not be mapped')
})

it.each([
  [1000, 990, { debit: 0, credit: 10 }, 1],
  [990, 1000, { debit: 10, credit: 0 }, 1],
  // No entry is posted that is off by a cent either.
  [1000.01, 1000, { debit: 0, credit: 0.01 }, 0],
])('balances an opening entry of %d against %d', (debit, credit, rest, notes) => {
  const balance = (name: string, debit: number, credit: number) => ({
    account_code: null,
    account_name: name,
    debit,
    credit,
  })
  const entry = buildOpeningEntry(
    { ...emptyBundle(), trial_balance: [balance('Bank', debit, 0), balance('Sales', 0, credit)] },
    '2026-12-31',
  )!
  expect(entry.lines.at(-1)).toMatchObject({ account_name: 'Retained Earnings', ...rest })
  expect(entry.totalDebit).toBe(entry.totalCredit)
  expect(entry.errors).toHaveLength(notes)
})

it('reads a German ledger, whose days leave the year to the heading', () => {
  const rows = [
    ['Journal 2026'],
    ['Datum', 'Belegnr.', 'Konto', 'Kontobezeichnung', 'Soll', 'Haben'],
    ['1.3.', '17', '1200', 'Bank', '1.234,56', ''],
    ['1.3.', '17', '8400', 'Erlöse', '1.234,56-', ''],
  ]
  const file = { name: 'journal.csv', sheets: [{ name: 'journal', rows }] }
  const { bundle, units } = parseMigrationFile(file, { sourceId: 'other', decimal: ',' })
  expect(units[0]).toMatchObject({ entity: 'journals', errors: [] })
  expect(bundle.journals[0]).toMatchObject({
    date: '2026-03-01',
    lines: [
      { account_code: '1200', account_name: 'Bank', debit: 1234.56 },
      { account_code: '8400', account_name: 'Erlöse', credit: 1234.56 },
    ],
  })
})

it.each([
  [['Artikelnummer', 'Bezeichnung', 'VK-Preis'], ['7', 'Schraube', '0,0125'], 'items'],
  [['Konto', 'Bezeichnung', 'Kontoart'], ['1200', 'Bank', 'Bank'], 'accounts'],
] as const)('knows what a German list with %j holds', (headers, row, kind) => {
  const file = { name: 'liste.csv', sheets: [{ name: 'liste', rows: [[...headers], [...row]] }] }
  const { bundle } = parseMigrationFile(file, { sourceId: 'other', decimal: ',' })
  expect(bundle[kind]).toMatchObject([{ name: row[1] }])
})

it('keeps a cheap part’s cost, and counts what the other program counted', () => {
  const rows = [
    ['Item name', 'Type', 'Cost', 'Stock on hand'],
    ['Screw M4', 'Inventory', '0.0125', '4000'],
    ['Advice', 'Service', '', ''],
  ]
  const file = { name: 'items.csv', sheets: [{ name: 'items', rows }] }
  expect(parseMigrationFile(file, { sourceId: 'other' }).bundle.items).toMatchObject([
    { item_type: 'product', track_inventory: true, cost_price: 0.0125 },
    { item_type: 'service', track_inventory: false },
  ])
})
