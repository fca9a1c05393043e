import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Json } from '#lib/database.generated.ts'
import { accountTemplates } from '#lib/ledger/accountTemplates.ts'
import { defaultAccountSlots } from '#lib/ledger/defaultAccounts.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let owner: TestUser
let bookkeeper: TestUser
let viewer: TestUser
let companyId: string
const accounts: Record<string, string> = {}

/** Past every row rule, as an import or a careless script would write. */
const sql = <Row = Record<string, unknown>>(text: string, params?: unknown[]) =>
  backend.context.engine.asOwner(async (db) => (await db.query<Row>(text, params)).rows)

const debit = (account: string, amount: number | string, more: object = {}) => ({
  account_id: accounts[account] ?? account,
  debit: amount,
  ...more,
})
const credit = (account: string, amount: number | string, more: object = {}) => ({
  account_id: accounts[account] ?? account,
  credit: amount,
  ...more,
})

async function post(entry: object, lines: object[], who = bookkeeper, company = companyId) {
  const { data, error } = await who.client.rpc('ledgra_post_entry', {
    p_company_id: company,
    p_entry: { date: '2026-03-15', description: 'Test', ...entry } as Json,
    p_lines: lines as Json,
  })
  if (error) throw new Error(error.message)
  return data[0]!
}
const sale = () => [debit('1100', 100), credit('4000', 100)]

async function addCompany(name: string): Promise<string> {
  const { data: workspace } = await owner.client.from('workspaces').select('id').single()
  const { data, error } = await owner.client
    .from('ledgra_companies')
    .insert({ workspace_id: workspace!.id, name, base_currency: 'USD' })
    .select()
    .single()
  if (error) throw error
  return data.id
}

async function addAccounts(company: string, list: [code: string, type: string][]) {
  const rows = list.map(([code, account_type]) => ({
    company_id: company,
    code,
    name: `Account ${code}`,
    account_type,
  }))
  const { data, error } = await bookkeeper.client.from('ledgra_accounts').insert(rows).select()
  if (error) throw error
  return Object.fromEntries(data.map(({ code, id }) => [code!, id]))
}

beforeAll(async () => {
  backend = await openTestBackend()
  owner = await backend.user('owner')
  bookkeeper = await backend.user('bookkeeper')
  viewer = await backend.user('viewer')
  await backend.workspace(owner, [
    [bookkeeper, 'editor'],
    [viewer, 'viewer'],
  ])
  companyId = await addCompany('Northwind')
  Object.assign(
    accounts,
    await addAccounts(companyId, [
      ['1100', 'asset'],
      ['1200', 'asset'],
      ['4000', 'revenue'],
      ['6000', 'expense'],
      ['8900', 'expense'],
    ]),
  )
})
afterAll(() => backend.close())

it('posts an entry once, also where its answer was lost and it is sent again', async () => {
  const id = crypto.randomUUID()
  const first = await post({ id }, sale())
  expect(await post({ id }, sale())).toMatchObject({ entry_number: first.entry_number })
  await expect(post({ id }, [debit('1100', 7), credit('4000', 7)])).rejects.toThrow(
    'is posted already',
  )
  expect(
    await sql('select from ledgra_journal_lines where journal_entry_id = $1', [id]),
  ).toHaveLength(2)
})

it('numbers entries without gaps, also after a refused one, and posts a record only once', async () => {
  const source = { source_id: crypto.randomUUID() }
  const first = await post(source, sale())
  await expect(post({}, [debit('1100', 100), credit('4000', 99.99)])).rejects.toThrow(
    'Debits (100.00) must equal credits (99.99).',
  )
  const again = await post(source, sale())
  const nextStep = await post({ ...source, source_step: 'paid' }, sale())
  expect(again.id).toBe(first.id)
  const count = (number: string | null) => Number(number!.replace('JE-', ''))
  expect(count(nextStep.entry_number)).toBe(count(first.entry_number) + 1)
})

it('refuses what would make the books wrong', async () => {
  const other = await addCompany('Southwind')
  const foreign = (await addAccounts(other, [['1000', 'asset']]))['1000']!
  const archived = (await addAccounts(companyId, [['1999', 'asset']]))['1999']!
  await bookkeeper.client.from('ledgra_accounts').update({ is_active: false }).eq('id', archived)

  for (const [entry, lines, reason] of [
    [{}, [], 'Add at least one line'],
    [{}, [debit(archived, 5), credit('4000', 5)], 'Line 1: "Account 1999" is archived.'],
    [{}, [debit('1100', 5), credit(foreign, 5)], 'foreign key'],
    [{}, [debit('1100', 5), { credit: 5 }], 'Line 2: pick an account.'],
    [{}, [debit('1100', -5), credit('4000', -5)], 'check constraint'],
    [{ currency: 'EUR' }, sale(), 'needs a valid exchange rate to USD'],
    [{}, [debit('1100', 5, { currency: 'EUR' }), credit('4000', 5)], 'currency EUR differs'],
    [{ descripton: 'typo' }, sale(), 'Nothing is known about "descripton"'],
  ] as const)
    await expect(post(entry, [...lines]), reason).rejects.toThrow(reason)
  await expect(post({}, sale(), viewer)).rejects.toThrow("doesn't allow this")
  expect(await sql('select from ledgra_journal_entries where not is_posted')).toEqual([])
})

it('keeps what is posted, whoever writes', async () => {
  const { id } = await post({}, sale())
  const draft = '00000000-0000-4000-8000-000000000001'
  const header = `insert into ledgra_journal_entries (id, company_id, date, is_posted) values ('${draft}', '${companyId}', '2026-03-01'`
  const line = (entry: string, side: string) =>
    `insert into ledgra_journal_lines (journal_entry_id, company_id, account_id, ${side}, base_${side})
     values ('${entry}', '${companyId}', '${accounts['1100']}', 7, 7)`
  for (const statements of [
    `update ledgra_journal_lines set debit = 200 where journal_entry_id = '${id}' and debit > 0`,
    `delete from ledgra_journal_lines where journal_entry_id = '${id}'`,
    line(id, 'debit'),
    `update ledgra_journal_entries set date = '2026-04-01' where id = '${id}'`,
    `update ledgra_journal_entries set is_posted = false where id = '${id}'`,
    `delete from ledgra_journal_entries where id = '${id}'`,
    `${header}, true)`,
    `${header}, false); ${line(draft, 'debit')}; update ledgra_journal_entries set is_posted = true where id = '${draft}'`,
  ])
    await expect(
      backend.context.engine.asOwner((db) => db.exec(statements)),
      statements,
    ).rejects.toThrow(/posted|must equal credits/i)
  await sql('update ledgra_journal_entries set is_reconciled = true where id = $1', [id])
  const added = await bookkeeper.client.rpc('ledgra_attach_to_entry', {
    p_entry_id: id,
    p_attachment: { id: 'a', key: 'journals/a', name: 'receipt.pdf' },
  })
  expect(added.data).toMatchObject([{ name: 'receipt.pdf', uploadedBy: bookkeeper.id }])
})

it('keeps what proves a closed period', async () => {
  const entry = await post({ date: '2023-05-01' }, sale())
  const [company] = await sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies where id = $1',
    [companyId],
  )
  const key = `journals/${entry.id}/receipt.pdf`
  const attach = () =>
    bookkeeper.client.rpc('ledgra_attach_to_entry', {
      p_entry_id: entry.id,
      p_attachment: { id: 'a', key, name: 'receipt.pdf' },
    })
  const mayDelete = () =>
    bookkeeper.client.rpc('may_use_files', {
      p_paths: [`${company!.workspace_id}/fiscora/${key}`],
      p_write: true,
    })
  const detach = () =>
    bookkeeper.client.rpc('ledgra_detach_from_entry', {
      ...{ p_entry_id: entry.id, p_attachment_id: 'a' },
    })
  expect((await mayDelete()).data).toBe(true)
  await attach()
  expect((await mayDelete()).data).toBe(false)
  expect((await detach()).data).toEqual([])
  await attach()
  await owner.client
    .from('ledgra_period_locks')
    .insert({ company_id: companyId, lock_through_date: '2023-12-31' })
    .throwOnError()
  expect((await detach()).error?.message).toMatch('period_locked')
})

it('takes an entry back once, at the rate it was posted with', async () => {
  const entry = await post({ currency: 'EUR', exchange_rate: 0.9 }, [
    debit('1100', 100),
    credit('4000', 33.33),
    credit('4000', 33.33),
    credit('4000', 33.34),
  ])
  const linesOf = (id: string) =>
    sql<{ debit: string; credit: string; base_debit: string; base_credit: string }>(
      `select trim_scale(debit)::text as debit, trim_scale(credit)::text as credit,
        trim_scale(base_debit)::text as base_debit, trim_scale(base_credit)::text as base_credit
       from ledgra_journal_lines where journal_entry_id = $1 order by position`,
      [id],
    )
  const lines = await linesOf(entry.id)
  // 111.11 against 37.03, 37.03 and 37.04: the cent that converting leaves over is booked.
  expect(lines.map((line) => [line.base_debit, line.base_credit])).toEqual([
    ['111.11', '0'],
    ['0', '37.03'],
    ['0', '37.03'],
    ['0', '37.04'],
    ['0', '0.01'],
  ])

  const reverse = () => bookkeeper.client.rpc('ledgra_reverse_entry', { p_entry_id: entry.id })
  const { data } = await reverse()
  const reversal = data![0]!
  expect(reversal).toMatchObject({
    description: `Reversal of ${entry.entry_number}`,
    reference: entry.entry_number,
    currency: 'EUR',
    exchange_rate: 0.9,
  })
  expect(await linesOf(reversal.id)).toEqual(
    lines.map((line) => ({
      debit: line.credit,
      credit: line.debit,
      base_debit: line.base_credit,
      base_credit: line.base_debit,
    })),
  )
  expect((await reverse()).error?.message).toBe(
    `${entry.entry_number} is already reversed by ${reversal.entry_number}.`,
  )
})

it('closes a period to everyone but those whom a soft policy lets through, and says so', async () => {
  const company = await addCompany('Closed')
  const own = await addAccounts(company, [
    ['1000', 'asset'],
    ['4000', 'revenue'],
  ])
  const lines = [debit(own['1000']!, 10), credit(own['4000']!, 10)]
  const lock = { company_id: company, lock_through_date: '2026-03-31', reason: 'Q1' }
  expect((await bookkeeper.client.from('ledgra_period_locks').insert(lock)).error).not.toBeNull()
  expect((await owner.client.from('ledgra_period_locks').insert(lock)).error).toBeNull()

  const late = { date: '2026-03-31' }
  const override = { ...late, overrides_lock: true }
  await expect(post(late, lines, owner, company)).rejects.toThrow('period_locked')
  await expect(post(override, lines, bookkeeper, company)).rejects.toThrow('period_locked')
  await post({ date: '2026-04-01' }, lines, bookkeeper, company)
  const entry = await post(override, lines, owner, company)
  const { data: log } = await owner.client
    .from('ledgra_audit_log')
    .select('action, user_id')
    .eq('entity_id', entry.id)
  expect(log).toEqual([{ action: 'posted_in_closed_period', user_id: owner.id }])

  // Whoever keeps the settings doesn't let themselves into what others closed.
  const { data: role } = await owner.client
    .from('ledgra_roles')
    .insert({ company_id: company, name: 'Helper', permissions: { settings: ['view', 'edit'] } })
    .select()
    .single()
  const place = { company_id: company, email: bookkeeper.email, role_id: role!.id }
  await owner.client.from('ledgra_members').insert(place).throwOnError()
  const change = (accounting_policy: object) =>
    bookkeeper.client.rpc('ledgra_merge_settings', {
      p_company_id: company,
      p_patch: { accounting_policy: { ...accounting_policy } },
    })
  expect((await change({ period_lock_override_roles: ['helper'] })).error?.code).toBe('42501')
  expect((await change({ basis: 'cash' })).error).toBeNull()

  await owner.client.rpc('ledgra_merge_settings', {
    p_company_id: company,
    p_patch: { accounting_policy: { period_lock_strength: 'hard' } },
  })
  await expect(post(override, lines, owner, company)).rejects.toThrow('period_locked')

  const { error } = await owner.client.rpc('ledgra_delete_company', {
    p_company_id: company,
    p_name: 'Closed',
  })
  expect(error).toBeNull()
  expect(await sql('select from ledgra_journal_lines where company_id = $1', [company])).toEqual([])
})

it('keeps accounts that are needed, and all of them while the chart is locked', async () => {
  const chart = (who = bookkeeper) => who.client.from('ledgra_accounts')
  const base = { company_id: companyId, account_type: 'asset' }
  const { data } = await chart()
    .insert([
      { ...base, name: 'Till', is_system: true },
      { ...base, name: 'Parent', is_system: false },
    ])
    .select()
  const [system, parent] = data!.map(({ id }) => id) as [string, string]
  const { data: child } = await chart()
    .insert({ ...base, name: 'Child', parent_account_id: parent })
    .select()
    .single()
  await post({}, sale())

  const refusal = async (change: PromiseLike<{ error: { message: string } | null }>) =>
    (await change).error?.message
  await chart().update({ is_system: false }).eq('id', system)
  expect(await refusal(chart().delete().eq('id', system))).toMatch('archive instead')
  expect(await refusal(chart().delete().eq('id', parent))).toMatch('Move or delete child')
  expect(await refusal(chart().delete().eq('id', accounts['4000']!))).toMatch(/used by \d+ journal/)
  expect(await refusal(chart().update({ parent_account_id: child!.id }).eq('id', parent))).toMatch(
    'descendant',
  )
  expect(
    await refusal(chart().update({ account_type: 'expense' }).eq('id', accounts['4000']!)),
  ).toMatch('posted to')
  expect(await refusal(chart().insert({ ...base, name: 'Twin', code: ' 1100 ' }))).toMatch('unique')

  const lock = (who: TestUser, p_locked: boolean) =>
    who.client.rpc('ledgra_set_coa_lock', { p_company_id: companyId, p_locked, p_reason: 'Audit' })
  expect(await refusal(lock(bookkeeper, true))).toMatch("doesn't allow")
  expect(await refusal(lock(owner, true))).toBeUndefined()
  expect(await refusal(chart(owner).update({ name: 'New' }).eq('id', parent))).toMatch('is locked')
  await post({}, sale())
  await lock(owner, false)
})

it('begins numbers anew without repeating one, and passes over those that are taken', async () => {
  const next = async () =>
    (await sql<{ n: string }>(`select app.next_number($1, 'journal', 'JE') as n`, [companyId]))[0]!
      .n
  const set = (columns: string) =>
    sql(`update ledgra_number_sequences set ${columns} where company_id = $1`, [companyId])
  await post({ entry_number: 'JE-5001' }, sale())
  await set('next_number = 5001')
  expect(await next()).toBe('JE-5002')
  await set(`reset_cadence = 'monthly', counts_from = '2020-01-01', next_number = 70`)
  const month = new Date().toISOString().slice(0, 7)
  expect([await next(), await next()]).toEqual([`JE-${month}-0001`, `JE-${month}-0002`])
})

it('lets a company go with all its records', async () => {
  // Its accounts go before the lines of its documents, unless the check waits for both.
  const held = await sql<{ key: string }>(`
    select k.conname as key from pg_constraint k
    where k.contype = 'f' and k.confdeltype in ('a', 'r') and not k.condeferred and k.conrelid <> k.confrelid
      and k.confrelid in (select conrelid from pg_constraint where contype = 'f' and confrelid = 'ledgra_companies'::regclass)
      and k.conrelid::regclass::text like 'ledgra%' and k.conrelid not in (
        select conrelid from pg_constraint
        where contype = 'f' and confrelid = 'ledgra_companies'::regclass and confdeltype = 'c')`)
  expect(held, 'Declare these foreign keys "deferrable initially deferred".').toEqual([])
})

it('finds the default accounts in every starter chart, and those that a company chose', async () => {
  const defaults = await sql<{ purpose: string; code: string }>(
    `select purpose, coalesce(code, app.setting_defaults() #>> array_prepend('fiscora', setting)) as code from app.default_accounts`,
  )
  const codes = Object.fromEntries(defaults.map(({ purpose, code }) => [purpose, code]))
  for (const { key, code } of defaultAccountSlots) expect(codes[key], key).toBe(code)
  for (const { key, accounts: chart } of accountTemplates) {
    const missing = Object.values(codes).filter((code) => !chart.some((each) => each.code === code))
    expect(missing, key).toEqual([])
  }
  const accountFor = async (purpose: string) =>
    (
      await sql<{ id: string }>('select app.default_account($1, $2) as id', [companyId, purpose])
    )[0]!.id
  expect(await accountFor('sales')).toBe(accounts['4000'])
  await owner.client.rpc('ledgra_merge_settings', {
    p_company_id: companyId,
    p_patch: {
      default_accounts: { sales: accounts['1200']! },
      accounting_policy: { rounding_account: '6000' },
    },
  })
  expect(await accountFor('sales')).toBe(accounts['1200'])
  expect(await accountFor('rounding')).toBe(accounts['6000'])
  expect(await accountFor('inventory')).toBeNull()
})

it('sums any days by account, month and dimension as the lines do', async () => {
  const { data: retail } = await bookkeeper.client
    .from('ledgra_classes')
    .insert({ company_id: companyId, code: 'RETAIL', name: 'Retail' })
    .select()
    .single()
  const classId = retail!.id
  for (const date of ['2025-11-30', '2025-12-01', '2025-12-31', '2026-01-10', '2026-02-28'])
    await post({ date }, [debit('6000', 1.1, { class_id: classId }), credit('1200', 1.1)])
  const total = async (p_from?: string, p_to?: string, p_by?: string[]) => {
    const { data } = await viewer.client.rpc('ledgra_sums', {
      p_company_id: companyId,
      ...(p_from && { p_from }),
      ...(p_to && { p_to }),
      ...(p_by && { p_by }),
    })
    return (data as { account_id: string; month: string; debit: number; class_id: string }[])
      .filter(({ account_id }) => account_id === accounts['6000'])
      .map(({ month, debit, class_id }) => [month, debit, class_id])
  }
  expect(await total()).toEqual([[null, 5.5, null]])
  expect(await total('2025-12-01', '2026-01-31')).toEqual([[null, 3.3, null]])
  expect(await total('2025-12-02', '2026-01-10')).toEqual([[null, 2.2, null]])
  expect(await total('2026-01-05', '2026-01-20')).toEqual([[null, 1.1, null]])
  expect(await total('2025-12-31', undefined, ['month', 'class'])).toEqual([
    ['2025-12-01', 1.1, classId],
    ['2026-01-01', 1.1, classId],
    ['2026-02-01', 1.1, classId],
  ])
})
