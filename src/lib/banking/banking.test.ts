import { expect, it } from 'vitest'
import { workTime } from '../../../tests/ground/workTime.ts'
import { validateBankAccount } from './bankAccounts.ts'
import {
  type BankRule,
  describeCondition,
  matchesBankRule,
  matchesRuleCondition,
  type RuledTxn,
  readBankRule,
} from './bankRules.ts'
import { suggestClassificationTemplate } from './classificationTemplates.ts'
import { guessColumns } from './guessColumns.ts'
import { buildBankTxnJournalDraft } from './journalDraft.ts'
import { pairWithBooks } from './pairWithBooks.ts'
import { parseBankStatementFile } from './parseBankStatement.ts'
import { planRuleRun } from './planRuleRun.ts'
import { pickRuleForTxn } from './rulePlanner.ts'
import { formatRelativeDue, nextScheduleRun } from './ruleSchedules.ts'
import { readSimpleRules, suggestAccounts } from './simpleRules.ts'
import { parseImportAmount } from './statementCells.ts'
import { suggestRuleFromClassification } from './suggestRule.ts'
import { validateBankTransfer } from './transfers.ts'

it.each([
  ['(1.234,56)', -1234.56],
  ['+1,000.00', 1000],
  ['12,5', 12.5],
  ['1,234', 1234],
  ['12.50-', -12.5],
  ['-', undefined],
  ['', undefined],
  ['1.5E+03', 1500],
  ['Dhs. 12,500.00', 12500],
  ['$(1,250.00)', -1250],
  ['1.234,56-', -1234.56],
  ['12,50 S', 12.5],
  ['12.50 see note', undefined],
])('reads the amount %s', (text, amount) => expect(parseImportAmount(text)).toBe(amount))

const lines = (cells: string[][], how = {}) =>
  parseBankStatementFile(cells, how).lines.map(({ date, amount, txn_type }) => [
    date,
    txn_type === 'credit' ? amount : -amount,
  ])

it('takes a statement as its bank writes it', () => {
  const header = ['Account Holder: Example Ltd: Branch', '']
  const cells = [
    header,
    ['Currency: eur'],
    ['Date', 'Details', 'Credit', 'Debit', 'Balance'],
    ['03/02/2024', 'Rent', '', '50', '150'],
    ['', 'Carried over', '', '', '200'],
    ['01/02/2024', 'Order', '100', '', '200'],
  ]
  const statement = parseBankStatementFile(cells)
  expect(statement.metadata).toMatchObject({
    account_holder: 'Example Ltd:Branch',
    currency: 'EUR',
  })
  // The newest line stood on top.
  expect(statement.closingBalance).toBe(150)
  expect(lines(cells)).toEqual([
    ['2024-02-01', 100],
    ['2024-02-03', -50],
  ])
  expect(lines(cells, { dayOrder: 'month-first' })[1]).toEqual(['2024-03-02', -50])
})

it.each([
  ['Standing order', '-20', -20],
  ['Standing order', '20', -20],
  ['Online payment', '-5', -5],
  ['DR', '7', -7],
  ['Deposit', '8', 8],
  ['Transfer out', '9', -9],
  ['Interest', '3', 3],
  ['Credit card payment', '-50', -50],
  ['', '500.00 Dr', -500],
])('knows which way "%s" of %s goes', (type, amount, signed) => {
  const cells = [
    ['Date', 'Type', 'Amount'],
    ['2024-01-05', type, amount],
  ]
  expect(lines(cells)).toEqual([['2024-01-05', signed]])
})

it.each<[string[][], ',' | '.', unknown[]]>([
  [
    // A German bank: titles above, and who it was beside what for.
    [
      ['Kontonummer', '12345'],
      [],
      ['Buchungstag', 'Wertstellung', 'Auftraggeber/Empfänger', 'Verwendungszweck', 'Betrag'],
      ['13.11.2026', '13.11.2026', 'Hausbank', 'Kontoführung', '-3,65'],
    ],
    ',',
    ['2026-11-13', 'Hausbank · Kontoführung', 'debit', 3.65],
  ],
  [
    // The direction has a column of its own beside unsigned amounts.
    [
      ['Date', 'Name / Description', 'Debit/credit', 'Amount (EUR)', 'Transaction type'],
      ['20261113', 'Cafe', 'Debit', '12,50', 'Payment terminal'],
    ],
    ',',
    ['2026-11-13', 'Cafe', 'debit', 12.5],
  ],
  [
    // No headers at all: the first row is a movement.
    [
      ['11/13/2026', '-3.65', '*', '', 'MONTHLY FEE'],
      ['11/14/2026', '20.00', '*', '', 'DEPOSIT'],
    ],
    '.',
    ['2026-11-13', 'MONTHLY FEE', 'debit', 3.65],
  ],
  [
    // Headers that nobody here can read: the balance follows from what went in and out.
    [
      ['Tanggal', 'Uraian', 'Keluar', 'Masuk', 'Sisa'],
      ['11/13/2026', 'Biaya', '25.00', '', '975.00'],
      ['11/14/2026', 'Transfer', '', '500.00', '1,475.00'],
    ],
    '.',
    ['2026-11-13', 'Biaya', 'debit', 25],
  ],
  [
    // An Arabic bank, with digits of its own.
    [
      ['التاريخ', 'البيان', 'مدين', 'دائن', 'الرصيد'],
      ['٢٠٢٦/١١/١٣', 'رسوم', '٢٥٫٠٠', '', '٩٧٥٫٠٠'],
    ],
    '.',
    ['2026-11-13', 'رسوم', 'debit', 25],
  ],
  [
    // A savings bank, which lists what is still to be booked.
    [
      ['Buchungstag', 'Verwendungszweck', 'Betrag', 'Info'],
      ['14.11.2026', 'Miete', '2.500,00', 'Umsatz vorgemerkt'],
      ['13.11.2026', 'Strom', '-80,00', 'Umsatz gebucht'],
    ],
    ',',
    ['2026-11-13', 'Strom', 'debit', 80],
  ],
])('knows the columns of %j', (cells, decimal, expected) => {
  const how = { dayOrder: 'month-first', decimal } as const
  const found = parseBankStatementFile(cells, how)
  const match = found.lines.length > 0 ? undefined : guessColumns(cells, how)
  const [line] = parseBankStatementFile(cells, { ...how, match }).lines
  expect([line?.date, line?.description, line?.txn_type, line?.amount]).toEqual(expected)
})

it('takes from a multi-currency card only what moved money of this account', () => {
  const cells = [
    ['Type', 'Date', 'Description', 'Amount', 'Fee', 'Currency', 'State', 'Balance'],
    ['CARD_PAYMENT', '2024-03-05 09:00', 'Cafe', '-10.00', '0.50', 'USD', 'COMPLETED', '89.50'],
    ['CARD_PAYMENT', '2024-03-05 10:00', 'Hotel', '-80.00', '0.00', 'USD', 'PENDING', ''],
    ['EXCHANGE', '2024-03-06 10:00', 'To pounds', '-20.00', '0.00', 'USD', 'COMPLETED', '69.50'],
    ['EXCHANGE', '2024-03-06 10:00', 'From dollars', '15.80', '0.00', 'GBP', 'COMPLETED', '15.80'],
    ['TRANSFER', '2024-03-07 10:00', 'Studio', '12 apples', '0.00', 'USD', 'COMPLETED', ''],
  ]
  const statement = parseBankStatementFile(cells, { currency: 'USD' })
  expect(lines(cells, { currency: 'USD' })).toEqual([
    ['2024-03-05', -10],
    ['2024-03-05', -0.5],
    ['2024-03-06', -20],
  ])
  expect(statement.leftOut.map(({ row }) => row)).toEqual([3, 5])
  expect(statement.unread).toMatchObject([{ row: 6, field: 'Amount', text: '12 apples' }])
  expect([statement.closingBalance, statement.disagreement]).toEqual([69.5, undefined])
})

it('says so when a file’s own balances speak against how it is read', () => {
  const cells = [
    ['Date', 'Description', 'Amount', 'Balance'],
    ['2024-03-05', 'Opening', '1.000', '1.000'],
    // Some banks tell the balance once a day.
    ['2024-03-06', 'Rent', '2.500', ''],
    ['2024-03-06', 'Rent', '-0.500', '3.000'],
  ]
  expect(parseBankStatementFile(cells, { decimal: '.' }).closingBalance).toBe(3)
  cells[3]![2] = '0.500'
  const { disagreement, closingBalance } = parseBankStatementFile(cells, { decimal: '.' })
  expect(disagreement).toMatchObject({ date: '2024-03-06', told: 3, counted: 4, reversed: false })
  expect(closingBalance).toBeUndefined()
})

it('turns a card’s charges around, with the balance that is owed', () => {
  const cells = [
    ['Date', 'Description', 'Amount', 'Balance'],
    ['2024-03-05', 'Hotel', '80.00', '80.00'],
    ['2024-03-06', 'Payment, thank you', '-30.00', '50.00'],
  ]
  const statement = parseBankStatementFile(cells, { invert: true })
  expect(lines(cells, { invert: true }).map(([, amount]) => amount)).toEqual([-80, 30])
  expect(statement.closingBalance).toBe(-50)
})

const txn: RuledTxn = {
  id: 't',
  bank_account_id: 'b',
  date: '2024-03-05',
  description: 'ACME Ltd hosting',
  amount: 75,
  txn_type: 'debit',
  status: 'uncategorized',
}

it.each([
  [{ field: 'amount', op: 'between', value: 100, value2: 50 }, true],
  [{ field: 'amount', op: 'gt', value: '75' }, false],
  [{ field: 'description', op: 'contains', value: '' }, false],
  [{ field: 'description', op: 'not_contains', value: '' }, true],
  [{ field: 'description', op: 'regex', value: '^acme' }, true],
  [{ field: 'description', op: 'regex', value: '^acme', case_sensitive: true }, false],
  [{ field: 'description', op: 'regex', value: '(' }, false],
  [{ field: 'description', op: 'regex', value: null }, false],
  [{ field: 'txn_date', op: 'on_or_after', value: 'soon' }, false],
  [{ field: 'txn_date', op: 'between', value: '2024-04-01', value2: '2024-03-05' }, true],
  [{ field: 'txn_date', op: 'gt', value: '2024-01-01' }, false],
  [{ field: 'balance', op: 'equals', value: '' }, false],
])('tests %o', (condition, holds) => expect(matchesRuleCondition(condition, txn)).toBe(holds))

it('keeps a stored condition that it can’t read, and never finds it true', () => {
  const conditions = [null, { field: 'description', op: 'contains', value: 'acme' }]
  const rule = readBankRule({ id: 'r', company_id: 'c', name: 'Odd', conditions })
  expect(matchesBankRule(rule, txn)).toBe(false)
  expect(matchesBankRule({ ...rule, conditions: rule.conditions.slice(1) }, txn)).toBe(true)
  expect(describeCondition(rule.conditions[0]!)).toContain('can’t be read')
})

it('is held up by no pattern', () => {
  const description = `${'a'.repeat(5000)}!`
  const started = workTime()
  const condition = { field: 'description', op: 'regex', value: '^(a+)+$' }
  expect(matchesRuleCondition(condition, { ...txn, description })).toBe(false)
  expect(workTime() - started).toBeLessThan(1000)
})

const rule = (name: string, priority: number, more: Partial<BankRule> = {}): BankRule => ({
  ...{ id: name, company_id: 'c', name, priority, is_active: true, bank_account_id: null },
  conditions: [{ field: 'description', op: 'contains', value: 'acme' }],
  actions: { contra_account_id: 'hosting' },
  ...{ auto_create_journal: false, description: null },
  ...more,
})

it('lets the lowest priority decide, then the name', () => {
  const rules = [rule('Rent', 5), rule('Any', 10), rule('Office', 5)]
  expect(pickRuleForTxn(rules, txn)?.name).toBe('Office')
  const off = rule('Off', 1, { is_active: false })
  const elsewhere = rule('Elsewhere', 1, { bank_account_id: 'other' })
  expect(pickRuleForTxn([off, elsewhere, rules[1]!], txn)?.name).toBe('Any')
})

it('suggests the account of the first simple rule that holds', () => {
  const rule = (field: string, operator: string, value: string, account_id: string) => ({
    ...{ field, operator, value, account_id },
  })
  const rules = readSimpleRules([
    rule('description', 'contains', ' ', 'all'),
    rule('counterparty', 'starts_with', 'ACME', 'rent'),
    rule('amount', 'equals', '12.50', 'fees'),
  ])
  const lines = [
    { id: 'a', description: 'Acme March', amount: 12.5 },
    { id: 'b', description: 'Other', amount: 12.5 },
    { id: 'c', description: 'Other', amount: 13 },
  ]
  expect(Object.fromEntries(suggestAccounts(rules, lines))).toEqual({ rent: ['a'], fees: ['b'] })
})

it('splits the tax out of what was paid, to the cent', () => {
  const taxRate = {
    ...{ id: 'vat', name: 'VAT', rate: 15, tax_class: 'standard' },
    ...{ output_account_id: 'out', input_account_id: null },
  }
  const draft = (txn_type: string, tax_class: string) =>
    buildBankTxnJournalDraft({
      txn: { id: 't', date: '2024-01-05', amount: 100, txn_type, contra_account_id: 'sales' },
      bank_ledger_account_id: 'bank',
      tax_rate: { ...taxRate, tax_class },
    }).lines.map(({ account_id, debit, credit }) => [account_id, debit - credit])
  expect(draft('credit', 'standard')).toEqual([
    ['bank', 100],
    ['sales', -86.96],
    ['out', -13.04],
  ])
  expect(draft('debit', 'exempt')).toEqual([
    ['sales', 100],
    ['bank', -100],
  ])
  expect(() => draft('debit', 'standard')).toThrow(
    'Tax rate "VAT" has no input account configured.',
  )
  // A rule whose line can't be posted is told as such, not passed over.
  const banks = new Map([['b', { account_id: 'bank', currency: 'USD' }]])
  const taxed = { contra_account_id: 'hosting', tax_rate_id: 'vat' }
  const posting = rule('Hosting', 1, { auto_create_journal: true, actions: taxed })
  const [item] = planRuleRun([posting], [txn], { banks, taxRates: new Map([['vat', taxRate]]) })
  expect(item).toEqual({ txn_id: 't', rule_id: 'Hosting', reason: 'description contains “acme”' })
})

it('pairs a statement with the books where only one line can be meant', () => {
  const line = (id: string, date: string, amount: number, reference?: string) => ({
    ...{ id, date, amount, reference, txn_type: 'debit' },
  })
  const told = [
    line('rent', '2024-03-02', 900),
    line('fare 1', '2024-03-05', 3),
    line('fare 2', '2024-03-05', 3),
    line('bill', '2024-03-09', 50, 'B-7'),
    line('late', '2024-03-20', 70),
  ]
  const booked = [
    line('r', '2024-03-01', 900),
    line('f', '2024-03-05', 3),
    line('b', '2024-03-09', 50, 'b-7'),
    line('other', '2024-03-10', 50),
    line('l', '2024-03-10', 70),
  ]
  expect(pairWithBooks(told, booked, { threshold: 0.9, mostDays: 2 })).toEqual([
    { line_id: 'bill', candidate_id: 'b' },
    { line_id: 'rent', candidate_id: 'r' },
  ])
})

it('proposes what was decided once for all lines like it', () => {
  const paid = { ...txn, description: 'CARD PAYMENT 4411 ACME Ltd' }
  expect(suggestRuleFromClassification(paid, { contra_account_id: 'hosting' })).toMatchObject({
    name: 'Auto: ACME',
    conditions: [{ value: 'ACME' }, { field: 'txn_type', value: 'debit' }],
  })
  const accounts = [{ id: 'o', name: 'Office supplies', is_active: true }]
  const hosting = { description: 'Monthly hosting invoice', txn_type: 'debit' }
  expect(suggestClassificationTemplate(hosting, accounts)?.accountId).toBe('o')
})

it.each([
  ['2024-03-01T10:15:00Z', { preset: 'every_15_min' }, '2024-03-01T10:30'],
  ['2024-03-01T10:07:40Z', { preset: 'every_15_min' }, '2024-03-01T10:15'],
  ['2024-03-01T10:00:00Z', { preset: 'hourly' }, '2024-03-01T11:00'],
  ['2024-03-01T09:00:00Z', { preset: 'daily', time_of_day: '09:00' }, '2024-03-02T09:00'],
  ['2024-03-01T19:00:00Z', { preset: 'weekdays', time_of_day: '09:00' }, '2024-03-04T09:00'],
  ['2024-03-04T19:00:00Z', { preset: 'weekly', time_of_day: '09:00' }, '2024-03-11T09:00'],
])('runs after %s with %o', (now, schedule, next) =>
  expect(nextScheduleRun(schedule, new Date(now)).toISOString()).toContain(next),
)

it('tells how far a time is', () => {
  const now = new Date('2024-03-01T10:00:00Z')
  const at = (minutes: number) => formatRelativeDue(new Date(now.getTime() + minutes * 60_000), now)
  expect([59.6, 0.4, -0.4, -1, 5].map(at)).toEqual([
    ...['in 1 hour', 'in <1 min', 'just now', '1 min ago', 'in 5 mins'],
  ])
})

it('says all that is wrong with an account or a transfer', () => {
  const others = [{ id: '1', account_name: 'savings' }]
  const input = { account_name: ' Savings ', account_id: 'a', currency: 'usd', balance: '' }
  const codes = (more: object, edited?: string) =>
    validateBankAccount({ ...input, ...more }, others, edited).map(({ code }) => code)
  expect(codes({})).toEqual(['duplicate_name'])
  expect(codes({}, '1')).toEqual([])
  expect(
    codes({ account_name: ' ', currency: 'US', account_number_masked: '••1', balance: 'abc' }),
  ).toEqual(['missing_name', 'invalid_currency', 'invalid_mask', 'invalid_balance'])
  const accounts = [
    { id: 'a', currency: 'usd' },
    { id: 'b', currency: 'EUR' },
  ]
  const transfer = { from_bank_account_id: 'a', to_bank_account_id: 'b', transfer_date: '2024-2-1' }
  expect(validateBankTransfer({ ...transfer, amount: 0 }, accounts)).toMatchObject([
    { code: 'invalid_date' },
    { code: 'non_positive_amount' },
    { message: 'Cannot transfer between usd and EUR accounts without FX' },
  ])
})
