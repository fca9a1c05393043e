import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

/** As the service for bank feeds answers, by path. */
const feed: Record<string, object> = {
  '/api/v2/token/new/': { access: 'token', access_expires: 86400 },
  '/api/v2/institutions/': [{ id: 'BANK_1', name: 'First Bank', bic: 'FIRST1' }],
  '/api/v2/requisitions/': { id: 'consent-1', status: 'CR', link: 'https://bank.example/allow' },
  '/api/v2/requisitions/consent-1/': { id: 'consent-1', status: 'CR', accounts: [] },
  '/api/v2/accounts/acc-1/details/': { account: { currency: 'USD', iban: 'DE00 1234' } },
  '/api/v2/accounts/acc-1/transactions/': {
    transactions: {
      booked: [
        {
          bookingDate: '2024-06-02',
          transactionAmount: { amount: '-12.30', currency: 'USD' },
          creditorName: 'Lumen Power',
          remittanceInformationUnstructured: 'June',
        },
        {
          bookingDate: '2024-06-01',
          transactionAmount: { amount: '80.00', currency: 'USD' },
          debtorName: 'Aster Studio',
        },
      ],
      pending: [],
    },
  },
}
const service = createServer((request, response) => {
  const answer = feed[new URL(request.url ?? '/', 'http://x').pathname]
  response.writeHead(answer ? 200 : 404, { 'content-type': 'application/json' })
  response.end(JSON.stringify(answer ?? { summary: 'Not found.' }))
})

let c: TestCompany
let bank: string
beforeAll(async () => {
  await new Promise<void>((done) => service.listen(0, '127.0.0.1', done))
  c = await openTestCompany('USD', {
    ALLOW_LOCAL_CALLS: 'true',
    BANK_FEED_SERVER: `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
    BANK_FEED_SECRET_ID: 'id',
    BANK_FEED_SECRET_KEY: 'key',
  })
  bank = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Operating', account_id: c.accounts['1010'], balance: 100 },
  })
})
afterAll(async () => {
  service.close()
  await c.backend.close()
})

const line = (date: string, amount: number, description: string, txn_type = 'debit') => ({
  ...{ date, amount, description, txn_type },
})
const bring = (lines: object[], statement: object = {}) =>
  c.call('ledgra_import_bank_lines', {
    p_bank_account_id: bank,
    p_lines: lines,
    p_statement: { file_name: 'march.csv', ...statement },
  }) as unknown as Promise<{ added: string[]; known: number; sealed: object[] }>
const balance = async () =>
  (await c.sql('select balance::float from ledgra_bank_accounts where id = $1', [bank]))[0]

it('adds what is new, and of equal lines as many as the file has', async () => {
  const fare = line('2024-03-05', 2.5, 'City Transport')
  const march = [fare, fare, line('2024-03-06', 40, 'Order 7', 'credit')]
  expect((await bring(march)).added).toHaveLength(3)
  expect(await balance()).toEqual({ balance: 135 })
  expect(await bring(march)).toMatchObject({ added: [], known: 3 })
  // The next file begins in the middle of the day, and has a third fare.
  const next = [...march.slice(0, 2), { ...fare, description: 'city  transport ' }]
  expect((await bring(next)).added).toHaveLength(1)

  // Whole or not at all.
  await expect(bring([line('2024-03-09', 1, 'Fine'), { ...fare, date: null }])).rejects.toThrow(
    'Line 2 has no date',
  )
  const [lines] = await c.sql<{ count: number }>(
    'select count(*)::int from ledgra_bank_transactions where bank_account_id = $1',
    [bank],
  )
  expect(lines?.count).toBe(4)
  // What the bank says it holds is what the account holds.
  await bring([line('2024-03-10', 5, 'Coffee')], { closing_balance: 900 })
  expect(await balance()).toEqual({ balance: 900 })
})

it('knows a line by the balance behind it, whatever the bank calls it', async () => {
  const at = (balance: number, described = 'Parking') => ({
    ...line('2024-03-20', 2.5, described),
    balance,
  })
  expect((await bring([at(97.5)])).added).toHaveLength(1)
  // The next file goes on where the first one ended, with an equal payment.
  expect((await bring([at(95)])).added).toHaveLength(1)
  // The file before them comes last, and has one more.
  expect((await bring([at(100)])).added).toHaveLength(1)
  const both = [at(97.5, 'PARKING GARAGE 12'), at(95, 'City parking')]
  expect(await bring(both)).toMatchObject({ added: [], known: 2 })
  // Another order within the day changes the balances, and no line.
  const coffee = { ...line('2024-03-21', 4, 'Coffee'), balance: 91 }
  const tea = { ...line('2024-03-21', 3, 'Tea'), balance: 88 }
  await bring([coffee, tea])
  const swapped = [
    { ...tea, balance: 92 },
    { ...coffee, balance: 88 },
  ]
  expect(await bring(swapped)).toMatchObject({ added: [], known: 2 })
})

it('takes the balances that a bank leaves blank for unknown, not for 0', async () => {
  const account = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Savings', account_id: c.accounts['1020'] ?? c.accounts['1000'] },
  })
  await c.call('ledgra_import_bank_lines', {
    p_bank_account_id: account,
    p_lines: [
      line('2024-03-01', 10, 'Rent'),
      { ...line('2024-03-01', 5, 'Coffee'), balance: 85 },
      line('2024-03-02', 20, 'Order', 'credit'),
    ],
    p_statement: { file_name: 'march.csv', inverted: true },
  })
  const desk = await c.call('ledgra_reconciliation_desk', { p_bank_account_id: account })
  expect(desk).toMatchObject({ opening: 100, closing: 105 })
  // Once a later month is sealed, these lines are still to be reconciled.
  await c.sql(
    `insert into ledgra_reconciliation_reports (company_id, bank_account_id, period_start, period_end, opening_balance, closing_balance, status)
     values ($1, $2, '2024-05-01', '2024-05-31', 105, 105, 'signed_off')`,
    [c.companyId, account],
  )
  const later = await c.call('ledgra_reconciliation_desk', { p_bank_account_id: account })
  expect(later).toMatchObject({ lines: [], earlier: { count: 3, from: '2024-03-01' } })
  const first = await c.call('ledgra_reconciliation_desk', {
    ...{ p_bank_account_id: account, p_from: '2024-03-01' },
  })
  expect(first).toMatchObject({ start: '2024-03-01', until: '2024-03-31', latest: '2024-04-30' })
  expect(first.lines).toHaveLength(3)
  const [kept] = await c.sql('select statement_inverted from ledgra_bank_accounts where id = $1', [
    account,
  ])
  expect(kept).toEqual({ statement_inverted: true })
})

it('lets rules classify and post a line once, whoever runs them', async () => {
  const rule = await c.add('ledgra_bank_rules', {
    name: 'Fares',
    auto_create_journal: true,
    conditions: [{ field: 'description', op: 'contains', value: 'transport' }],
    actions: { contra_account_id: c.accounts['6400'] },
  })
  const fares = await c.sql<{ id: string }>(
    `select id from ledgra_bank_transactions where description ilike 'city%'`,
  )
  const items = fares.map(({ id }) => ({
    txn_id: id,
    rule_id: rule,
    reason: 'description contains “transport”',
    lines: [
      { account_id: c.accounts['6400'], debit: 2.5 },
      { account_id: c.accounts['1010'], credit: 2.5 },
    ],
  }))
  const before = await c.trialBalance()
  const run = () =>
    c.call('ledgra_apply_bank_rules', { p_company_id: c.companyId, p_items: items }) as unknown as {
      posted: number
      skipped: number
    }
  const [first, second] = await Promise.all([run(), run()])
  expect([first.posted + second.posted, first.skipped + second.skipped]).toEqual([3, 3])
  expect(await c.trialBalance(before)).toEqual({ 1010: -7.5, 6400: 7.5 })
})

it('runs the rules by the clock, in the name of who set it up', async () => {
  await bring([line('2024-04-05', 9, 'Metro transport')])
  const schedule = await c.add('ledgra_rules_schedule', {
    name: 'Nightly',
    preset: 'daily',
    time_of_day: '03:00',
    next_due_at: new Date(Date.now() - 1000).toISOString(),
  })
  const before = await c.trialBalance()
  await c.backend.service.functions.invoke('run-due-work')
  const [ran] = await c.sql(
    'select last_result, next_due_at > now() as is_later, last_error from ledgra_rules_schedule where id = $1',
    [schedule],
  )
  expect(ran).toMatchObject({ last_result: { posted: 1 }, is_later: true, last_error: null })
  expect(await c.trialBalance(before)).toEqual({ 1010: -9, 6400: 9 })
  const [told] = await c.sql(
    `select source, reason from ledgra_bank_rule_applications order by applied_at desc limit 1`,
  )
  expect(told).toEqual({ source: 'scheduled', reason: 'description contains “transport”' })
})

it('reads a bank’s feed once its customer has allowed it', async () => {
  const ask = async (name: string, body: object) =>
    (await c.owner.client.functions.invoke(name, { body })).data
  const connect = (body: object) => ask('ledgra-bank-feed-connect', body)
  expect(await connect({ country: 'de' })).toMatchObject({
    isReady: true,
    institutions: [{ id: 'BANK_1' }],
  })
  const made = await connect({
    ...{ bank_account_id: bank, institution_id: 'BANK_1', institution_name: 'First Bank' },
    redirect: 'https://app.example/fiscora',
  })
  expect(made.link).toBe('https://bank.example/allow')
  const state = async () =>
    (await c.sql('select status from ledgra_bank_feed_connections where id = $1', [made.id]))[0]
  expect(await state()).toEqual({ status: 'pending' })
  const sync = () => ask('ledgra-bank-feed-sync', { connection_id: made.id })
  expect(await sync()).toMatchObject({ added: 0, errors: [expect.stringContaining('permission')] })

  // Neither a late permission nor a bad day of the service ends the daily fetching.
  await c.sql("delete from due_work where kind = 'fiscora-bank-feed'")
  const path = '/api/v2/requisitions/consent-1/'
  delete feed[path]
  expect(await sync()).toEqual({ added: 0, errors: ['Not found.'] })
  const planned = await c.sql("select status from due_work where kind = 'fiscora-bank-feed'")
  expect(planned).toEqual([{ status: 'waiting' }])

  feed[path] = { id: 'consent-1', status: 'LN', accounts: ['acc-1'] }
  expect(await sync()).toEqual({ added: 2, errors: [] })
  expect(await sync()).toEqual({ added: 0, errors: [] })
  expect(await state()).toEqual({ status: 'connected' })
  const lines = await c.sql(
    `select amount::float, txn_type, description from ledgra_bank_transactions
     where feed_imported order by created_at`,
  )
  expect(lines).toEqual([
    { amount: 80, txn_type: 'credit', description: 'Aster Studio' },
    { amount: 12.3, txn_type: 'debit', description: 'Lumen Power · June' },
  ])
})

it('posts an opening balance once, and makes no line of it', async () => {
  const before = await c.trialBalance()
  const account = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Cash box', account_id: c.accounts['1000'], balance: 250 },
  })
  const post = () =>
    c.call('ledgra_post_bank_opening', {
      ...{ p_bank_account_id: account, p_date: '2024-01-01', p_amount: 250 },
    })
  await post()
  await expect(post()).rejects.toThrow('in the books already')
  expect(await c.trialBalance(before)).toEqual({ '1000': 250, '3800': -250 })
  const [held] = await c.sql('select balance::int from ledgra_bank_accounts where id = $1', [
    account,
  ])
  expect(held).toEqual({ balance: 250 })
})

it('lets a company go with all that its banks told', async () => {
  await c.call('ledgra_delete_company', { p_company_id: c.companyId, p_name: 'Northwind' })
  expect(await c.sql('select from ledgra_bank_transactions')).toEqual([])
})
