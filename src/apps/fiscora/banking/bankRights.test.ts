import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { bankFaults } from '../../../../tests/ground/bankFaults.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let bank: string
let clerk: TestCompany['owner']['client']
beforeAll(async () => {
  c = await openTestCompany()
  bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Operating',
    account_id: c.accounts['1010'],
  })
  // Someone who keeps the lines and may not post.
  const { service, user } = c.backend
  const person = await user('clerk')
  const [company] = await c.sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies',
  )
  const { workspace_id } = company!
  const row = { workspace_id, user_id: person.id, role: 'viewer' as const }
  expect((await service.from('workspace_members').insert(row)).error).toBeNull()
  const role_id = await c.add('ledgra_roles', {
    name: 'Clerk',
    permissions: { banking: ['view', 'edit'] },
  })
  await c.add('ledgra_members', { email: person.email, role_id, role: null })
  clerk = person.client
})
afterEach(async () => expect(await bankFaults(c)).toEqual([]))
afterAll(() => c.backend.close())

const tell = (date: string, amount: number, more: object = {}) =>
  c.add('ledgra_bank_transactions', {
    ...{ bank_account_id: bank, date, amount, txn_type: 'debit', description: 'Told' },
    ...more,
  })
const seal = (month: string, end: string, more: object = {}) =>
  c.call('ledgra_finalize_reconciliation', {
    ...{ p_bank_account_id: bank, p_period_start: `${month}-01`, p_period_end: end },
    ...{ p_opening_balance: 0, p_closing_balance: 0, p_signature_name: 'Ada', ...more },
  })

it('keeps lines in cents and on days that can be posted', async () => {
  const id = await tell('2024-01-05', 1.005)
  const { data } = await c.owner.client
    .from('ledgra_bank_transactions')
    .select('amount')
    .eq('id', id)
  expect(data).toEqual([{ amount: 1.01 }])
  await c.owner.client.from('ledgra_bank_transactions').delete().eq('id', id)
  for (const date of ['0026-01-05', 'infinity']) {
    await expect(tell(date, 1)).rejects.toMatchObject({ code: '23514' })
  }
})

it('leaves what a bank told of its balance to the bank', async () => {
  const id = await tell('2024-01-05', 1)
  const lines = () => clerk.from('ledgra_bank_transactions')
  expect((await lines().update({ told_balance: 5000 }).eq('id', id)).error?.code).toBe('42501')
  expect((await lines().delete().eq('id', id)).error).toBeNull()
})

it('holds the entry of a difference to its match', async () => {
  await c.call('ledgra_post_entry', {
    p_company_id: c.companyId,
    p_entry: { date: '2024-02-10', description: 'Rent' },
    p_lines: [
      { account_id: c.accounts['6100'], debit: 20 },
      { account_id: c.accounts['1010'], credit: 20 },
    ],
  })
  const [posted] = await c.sql<{ id: string }>('select id from ledgra_bank_transactions')
  const line = await tell('2024-02-11', 20.03)
  await c.call('ledgra_match_bank_lines', { p_line_id: line, p_candidate_id: posted!.id })
  const [difference] = await c.sql<{ id: string }>(
    "select id from ledgra_journal_entries where source_step = 'difference'",
  )
  await expect(c.call('ledgra_reverse_entry', { p_entry_id: difference!.id })).rejects.toThrow(
    'belongs to the match of a bank line',
  )
  const parted = await clerk.rpc('ledgra_unmatch_bank_line', { p_line_id: line })
  expect(parted.error?.code).toBe('42501')
  expect(await c.trialBalance()).toMatchObject({ 1010: -20.03 })
})

it('lets those write rules that post who may post', async () => {
  const rules = () => clerk.from('ledgra_bank_rules')
  const rule = { company_id: c.companyId, name: 'Fees' }
  expect((await rules().insert({ ...rule, auto_create_journal: true })).error?.code).toBe('42501')
  const { data } = await rules().insert(rule).select('id').single()
  const changed = await rules().update({ auto_create_journal: true }).eq('id', data!.id)
  expect(changed.error?.code).toBe('42501')
})

it('seals only what is over, with a statement of its own company', async () => {
  const nextMonth = new Date(Date.now() + 40 * 86_400_000).toISOString().slice(0, 10)
  await expect(seal('2024-03', nextMonth)).rejects.toThrow("isn't over yet")
  const [company] = await c.sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies',
  )
  const signed = (folder: string, digest = 'a'.repeat(64)) =>
    seal('2024-03', '2024-03-31', {
      p_statement_file_s3_key: `${company!.workspace_id}/fiscora/bank-statements/${folder}/march.pdf`,
      p_statement_file_sha256: digest,
    })
  await expect(signed(crypto.randomUUID())).rejects.toThrow("one of this company's files")
  await expect(signed(`${c.companyId}/..`)).rejects.toThrow("one of this company's files")
  await expect(signed(c.companyId, '')).rejects.toThrow('SHA-256')
  await signed(c.companyId)

  // What the seal holds can't be led past it.
  const moved = await c.owner.client
    .from('ledgra_bank_accounts')
    .update({ account_id: c.accounts['1020']! })
    .eq('id', bank)
  expect(moved.error?.code).toBe('PT409')
  // A feed tells of the sealed month again, in other words, and of the next one.
  const [feed] = await c.sql<{ id: string }>(
    `insert into ledgra_bank_feed_connections (company_id, bank_account_id, provider)
     values ($1, $2, 'test') returning id`,
    [c.companyId, bank],
  )
  const line = { amount: '5', txn_type: 'debit', description: 'Fee' }
  const { data } = await c.backend.service.rpc('ledgra_store_feed_lines', {
    p_connection_id: feed!.id,
    p_lines: [
      { ...line, date: '2024-03-31' },
      { ...line, date: '2024-04-01' },
    ],
    p_status: 'connected',
  })
  expect(data).toBe(1)
})

it('takes a sealed posting back by what it moved, whatever the rate has become', async () => {
  await c.sql(
    `insert into ledgra_fx_rates (company_id, rate_date, base_currency, quote_currency, rate)
     values ($1, '2024-01-01', 'USD', 'EUR', 0.9), ($1, '2024-06-01', 'USD', 'EUR', 0.5)`,
    [c.companyId],
  )
  const euros = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Euros', account_id: c.accounts['1020'], currency: 'EUR' },
  })
  const { data } = await c.owner.client.rpc('ledgra_post_entry', {
    p_company_id: c.companyId,
    p_entry: { date: '2024-01-10', description: 'Sale' },
    p_lines: [
      { account_id: c.accounts['1020']!, debit: 100 },
      { account_id: c.accounts['4100']!, credit: 100 },
    ],
  })
  const lines = () =>
    c.sql<{ id: string; amount: number }>(
      'select id, amount::float from ledgra_bank_transactions where bank_account_id = $1',
      [euros],
    )
  await seal('2024-01', '2024-01-31', {
    ...{ p_bank_account_id: euros, p_closing_balance: 90, p_txn_ids: [(await lines())[0]!.id] },
  })
  await c.call('ledgra_reverse_entry', { p_entry_id: data![0]!.id, p_date: '2024-06-10' })
  expect((await lines()).map(({ amount }) => amount)).toEqual([90, 90])
})
