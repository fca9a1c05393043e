import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Json } from '#lib/database.generated.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let owner: TestUser
let bookkeeper: TestUser
let company_id: string
/** By code; every test has a company of its own. */
let accounts: Record<string, string>

const sql = <Row = Record<string, unknown>>(text: string, params?: unknown[]) =>
  backend.context.engine.asOwner(async (db) => (await db.query<Row>(text, params)).rows)

async function get<T>(asked: PromiseLike<{ data: T; error: { message: string } | null }>) {
  const { data, error } = await asked
  if (error) throw new Error(error.message)
  return data as NonNullable<T>
}

/** Lines by account code: debits above 0, credits below. */
const lines = (amounts: Record<string, number>) =>
  Object.entries(amounts).map(([code, amount]) => ({
    account_id: accounts[code]!,
    ...(amount > 0 ? { debit: amount } : { credit: -amount }),
  }))
const post = (date: string, amounts: Record<string, number>, more: object = {}) =>
  get(
    bookkeeper.client.rpc('ledgra_post_entry', {
      p_company_id: company_id,
      p_entry: { date, description: 'Test', ...more } as Json,
      p_lines: lines(amounts) as Json,
    }),
  )
/** Debits less credits up to a day, without the accounts that are even. */
async function balances(p_to: string) {
  const sums = await get(bookkeeper.client.rpc('ledgra_sums', { p_company_id: company_id, p_to }))
  const codes = Object.fromEntries(Object.entries(accounts).map(([code, id]) => [id, code]))
  return Object.fromEntries(
    (sums as { account_id: string; debit: number; credit: number }[])
      .map(({ account_id, debit, credit }) => [codes[account_id]!, debit - credit] as const)
      .filter(([, balance]) => balance !== 0)
      .sort(([a], [b]) => a.localeCompare(b)),
  )
}

async function openBooks() {
  const { id: workspace_id } = await get(owner.client.from('workspaces').select('id').single())
  const company = { workspace_id, name: 'Northwind', base_currency: 'USD' }
  company_id = (await get(owner.client.from('ledgra_companies').insert(company).select().single()))
    .id
  const chart = {
    asset: ['1010', '1020', '1200', '1410'],
    liability: ['2000', '2200', '2400'],
    revenue: ['4000', '7310'],
    expense: ['5100', '6200', '8310', '8900'],
  }
  const rows = Object.entries(chart).flatMap(([account_type, codes]) =>
    codes.map((code) => ({
      company_id,
      code,
      name: code,
      account_type,
      sub_type: code < '1100' ? 'bank' : code === '2000' ? 'accounts_payable' : null,
    })),
  )
  const added = await get(bookkeeper.client.from('ledgra_accounts').insert(rows).select())
  accounts = Object.fromEntries(added.map(({ code, id }) => [code!, id]))
}

beforeAll(async () => {
  backend = await openTestBackend()
  owner = await backend.user('owner')
  bookkeeper = await backend.user('bookkeeper')
  await backend.workspace(owner, [[bookkeeper, 'editor']])
})
afterAll(() => backend.close())

const runDueWork = () => backend.service.functions.invoke('run-due-work')

it('books a schedule by itself on each month’s last day, once, and waits for a closed period', async () => {
  await openBooks()
  await get(
    owner.client
      .from('ledgra_period_locks')
      .insert({ company_id, lock_through_date: '2024-01-31' })
      .select(),
  )
  const rent = await get(
    bookkeeper.client
      .from('ledgra_recurring_journals')
      .insert({
        company_id,
        name: 'Rent',
        next_run_date: '2024-01-31',
        end_after_count: 4,
        lines: lines({ '6200': 900, '1010': -900 }),
      })
      .select()
      .single(),
  )
  const schedule = () =>
    get(bookkeeper.client.from('ledgra_recurring_journals').select().eq('id', rent.id).single())
  const booked = async () =>
    (
      await get(
        bookkeeper.client
          .from('ledgra_journal_entries')
          .select('date')
          .eq('source_id', rent.id)
          .order('date'),
      )
    ).map(({ date }) => date)
  await runDueWork()
  expect(await booked()).toEqual([])
  expect(await schedule()).toMatchObject({
    is_active: true,
    last_error: expect.stringContaining('period_locked'),
  })

  await sql('update public.ledgra_period_locks set is_active = false')
  // Two people press at the same moment.
  const run = () =>
    bookkeeper.client.rpc('ledgra_run_recurring_journal', { p_id: rent.id, p_generated_count: 0 })
  await Promise.all([run(), run()])
  expect(await booked()).toEqual(['2024-01-31'])
  await runDueWork()
  await runDueWork()
  expect(await booked()).toEqual(['2024-01-31', '2024-02-29', '2024-03-31', '2024-04-30'])
  expect(await schedule()).toMatchObject({ is_active: false, last_error: null, generated_count: 4 })
  expect(await balances('2024-12-31')).toEqual({ '1010': -3600, '6200': 3600 })
})

it('refuses a schedule whose sides differ, and lets nobody post through one who may not post', async () => {
  await openBooks()
  const add = (values: object) =>
    bookkeeper.client
      .from('ledgra_recurring_journals')
      .insert({
        company_id,
        name: 'Rent',
        next_run_date: '2999-01-01',
        auto_post: false,
        lines: lines({ '6200': 900, '1010': -900 }),
        ...values,
      })
      .select()
      .single()
  const run = async (lines: object[]) => {
    const { id } = await get(add({ lines }))
    const args = { p_id: id, p_generated_count: 0 }
    return (await bookkeeper.client.rpc('ledgra_run_recurring_journal', args)).error?.message
  }
  expect(await run(lines({ '6200': 900, '1010': -899.99 }))).toBe(
    'Template is unbalanced: debits ($900.00) must equal credits ($899.99)',
  )
  expect(await run(lines({ '6200': 900 }))).toBe('Schedule has no lines')
  expect(await run(lines({ '6200': 900, '1010': -899.9995 }))).toBeUndefined()
  // It was to be a draft, which counts nowhere.
  expect(await balances('2999-12-31')).toEqual({})
  const allow = (auto_post_threshold: number) =>
    get(
      owner.client.rpc('ledgra_merge_settings', {
        p_company_id: company_id,
        p_patch: { accounting_policy: { auto_post_threshold } },
      }),
    )
  await allow(899.99)
  await run(lines({ '6200': 900, '1010': -900 }))
  expect(await balances('2999-12-31')).toEqual({})
  await allow(900)
  await run(lines({ '6200': 900, '1010': -900 }))
  expect(await balances('2999-12-31')).toEqual({ '1010': -900, '6200': 900 })

  const role = await get(
    owner.client
      .from('ledgra_roles')
      .insert({ company_id, name: 'Clerk', permissions: { accounting: ['view', 'edit'] } })
      .select()
      .single(),
  )
  const clerk = { company_id, email: bookkeeper.email, role_id: role.id }
  expect((await owner.client.from('ledgra_members').insert(clerk)).error).toBeNull()
  expect((await add({ auto_post: true })).error?.message).toContain("doesn't allow this")
  expect((await add({})).error).toBeNull()
})

const invoice = (number: string, values: Record<string, unknown>) => {
  const row = { company_id, invoice_number: number, due_date: '2026-12-31', ...values }
  return sql(
    `insert into public.ledgra_invoices (${Object.keys(row)}) values (${Object.keys(row).map((_, i) => `$${i + 1}`)})`,
    Object.values(row),
  )
}

it('fills a tax return from the books, and files it once they agree', async () => {
  await openBooks()
  // Two invoices count: 1,000 + 200 tax, and €550 + €110 at 1.10, which is 500 + 100.
  const home = { subtotal: 1000, tax_total: 200, total: 1200 }
  const abroad = { subtotal: 550, tax_total: 110, total: 660, currency: 'EUR', exchange_rate: 1.1 }
  await invoice('1', { ...home, issue_date: '2026-03-31', status: 'sent' })
  await invoice('2', { ...abroad, issue_date: '2026-01-01', status: 'viewed' })
  await invoice('3', { ...home, issue_date: '2026-02-01', status: 'draft' })
  await invoice('4', { ...home, issue_date: '2026-04-01', status: 'sent' })
  await post('2026-03-31', { '1200': 1200, '4000': -1000, '2200': -200 })
  const euros = { currency: 'EUR', exchange_rate: 1.1 }
  await post('2026-01-01', { '1200': 660, '4000': -550, '2200': -110 }, euros)
  await post('2026-04-01', { '1200': 1200, '4000': -1000, '2200': -200 })
  // A credit note, a bill, and the payment of the last quarter's tax, which is none of this one's.
  await post('2026-02-10', { '4000': 50, '2200': 10, '2400': -60 })
  await post('2026-02-11', { '5100': 300, '1410': 40, '2000': -340 })
  // Tax on imports, which customs are paid on their own.
  await post('2026-02-12', { '1410': 20, '1010': -20 })
  await post('2026-01-20', { '2200': 500, '1010': -500 })

  const quarter = { company_id, period_start: '2026-01-01', period_end: '2026-03-31' }
  const computed = await get(
    bookkeeper.client.from('ledgra_tax_returns').insert(quarter).select().single(),
  )
  const totals = { sales_subtotal: 1500, tax_collected: 300, invoice_count: 2 }
  expect(computed).toMatchObject({
    status: 'computed',
    totals: { ...totals, output_tax: 290, input_tax: 60, net_due: 230 },
  })

  const move = (p_status: string) =>
    bookkeeper.client.rpc('ledgra_move_tax_return', {
      p_id: computed.id,
      p_status,
      p_reference: 'HM-1',
    })
  await post('2026-03-01', { '5100': 100, '1410': 20, '2000': -120 })
  expect(await get(move('filed'))).toMatchObject([
    { status: 'computed', totals: { input_tax: 80, net_due: 210 } },
  ])
  const before = await balances('2999-12-31')
  expect(await get(move('filed'))).toMatchObject([{ status: 'filed', filing_reference: 'HM-1' }])
  expect((await move('filed')).error?.message).toBe('This return is filed already.')
  const after = await balances('2999-12-31')
  expect([before['1410'], after['1410']]).toEqual([80, undefined])
  expect(after['2200']).toBe(before['2200']! + 80)
  const { error } = await bookkeeper.client
    .from('ledgra_tax_returns')
    .delete()
    .eq('id', computed.id)
  expect(error?.message).toBe('A return that was filed stays.')
  // Without purchases there is nothing to set off.
  const april = { company_id, period_start: '2026-04-01', period_end: '2026-04-30' }
  const small = await get(
    bookkeeper.client.from('ledgra_tax_returns').insert(april).select().single(),
  )
  const [filed] = await get(
    bookkeeper.client.rpc('ledgra_move_tax_return', { p_id: small.id, p_status: 'filed' }),
  )
  expect(filed).toMatchObject({ status: 'filed', journal_entry_id: null, totals: { net_due: 200 } })
  // The same days for another authority set nothing off again.
  const second = await get(
    bookkeeper.client.from('ledgra_tax_returns').insert(quarter).select().single(),
  )
  expect(second.totals).toMatchObject({ input_tax: 80 })
  await get(bookkeeper.client.rpc('ledgra_move_tax_return', { p_id: second.id, p_status: 'filed' }))
  expect(await balances('2999-12-31')).toEqual(after)
})

it('revalues open foreign balances at the month’s end and takes that back the next day', async () => {
  await openBooks()
  const open = { currency: 'EUR', exchange_rate: 1.1, status: 'sent' }
  await invoice('1', { ...open, total: 1100, issue_date: '2026-01-10' })
  await invoice('2', { ...open, total: 1100, issue_date: '2025-12-31' })
  await invoice('3', { ...open, total: 500, issue_date: '2026-01-11', currency: 'GBP' })
  await sql(
    `insert into public.ledgra_bills (company_id, bill_number, issue_date, due_date, currency, exchange_rate, status, total)
     values ($1, 'B', '2026-01-12', '2026-02-12', 'EUR', 1.1, 'awaiting_payment', 220)`,
    [company_id],
  )
  const euroAccount = { company_id, account_name: 'Euros', currency: 'EUR' }
  await get(
    bookkeeper.client
      .from('ledgra_bank_accounts')
      .insert({ ...euroAccount, account_id: accounts['1020']! })
      .select(),
  )
  await post('2026-01-05', { '1020': 550, '4000': -550 }, { currency: 'EUR', exchange_rate: 1.1 })
  const rate = (rate_date: string, rate: number) =>
    get(
      bookkeeper.client
        .from('ledgra_fx_rates')
        .insert({ company_id, rate_date, base_currency: 'USD', quote_currency: 'EUR', rate })
        .select(),
    )
  await rate('2026-01-15', 1.2)
  await rate('2026-01-31', 1)
  await rate('2026-02-01', 2)

  const revalue = async () => {
    const month = { company_id, period_start: '2026-01-01', period_end: '2026-01-31' }
    return get(bookkeeper.client.from('ledgra_fx_revaluations').insert(month).select().single())
  }
  const postIt = (p_id: string) => get(bookkeeper.client.rpc('ledgra_post_revaluation', { p_id }))
  // €1,100 at 1.00 are worth 100 more than the 1,000 booked, €220 cost 20 more, €550 at hand gain 50.
  const first = await revalue()
  expect(first).toMatchObject({ total_unrealized_gl: 130, rates_used: { EUR: 1 } })
  const before = await balances('2026-01-31')
  await postIt(first.id)
  await postIt(first.id)
  const gains = { '1020': 550, '1200': 100, '2000': -20, '7310': -150, '8310': 20 }
  expect(await balances('2026-01-31')).toEqual({ ...before, ...gains })
  expect(await balances('2026-02-01')).toEqual(before)

  // The same again books nothing, and at a corrected rate only the difference.
  await bookkeeper.client.rpc('ledgra_post_revaluation', { p_id: (await revalue()).id })
  expect(await balances('2026-01-31')).toEqual({ ...before, ...gains })
  const corrected = await get(
    bookkeeper.client
      .from('ledgra_currency_revaluations')
      .insert({ company_id, revaluation_date: '2026-01-31', fx_rates: { EUR: 1.25 } })
      .select()
      .single(),
  )
  // Both invoices count at typed rates: 2 × (880 − 1,000) + (200 − 176) + (440 − 500).
  expect(corrected.total_unrealized_gl).toBe(-276)
  await postIt(corrected.id)
  expect(await balances('2026-01-31')).toMatchObject({ '1020': 440, '1200': -240, '2000': 24 })
  expect(await balances('2026-02-01')).toEqual(before)

  // The company can still go, with all of this.
  const gone = { p_company_id: company_id, p_name: 'Northwind' }
  expect((await owner.client.rpc('ledgra_delete_company', gone)).error).toBeNull()
})
