import { afterAll, beforeAll, expect, it } from 'vitest'
import type { TestUser } from '../../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

// What options cost, from the queue into the books and back.

let c: TestCompany
let editor: TestUser
let viewer: TestUser
let equityId: string
let workspaceId: string

beforeAll(async () => {
  c = await openTestCompany()
  editor = await c.backend.user('editor')
  viewer = await c.backend.user('viewer')
  const [books] = await c.sql<{ workspace_id: string }>('select workspace_id from ledgra_companies')
  workspaceId = books!.workspace_id
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role) values ($1, $2, 'editor'), ($1, $3, 'viewer')`,
    [workspaceId, editor.id, viewer.id],
  )
  equityId = await c.backend.company(c.owner, workspaceId)
})
afterAll(() => c.backend.close())

const link = (who: TestUser, expense = '6150', equity = '3200', books = c.companyId) =>
  who.client.rpc('sharewick_link_finance', {
    p_company_id: equityId,
    p_finance_company_id: books,
    p_expense_account_id: c.accounts[expense]!,
    p_equity_account_id: c.accounts[equity]!,
  })

async function queue(month: number, amount: number, more = {}): Promise<string> {
  const posting = {
    workspace_id: workspaceId,
    sharewick_company_id: equityId,
    kind: 'sbc_expense',
    period_year: 2026,
    period_month: month,
    amount,
    currency: 'USD',
    ...more,
  }
  const added = await c.owner.client.from('sharewick_journal_postings').insert(posting).select('id')
  if (added.error) throw added.error
  return added.data[0]!.id
}

const post = (who: TestUser, id: string, reason?: string) =>
  who.client
    .rpc('sharewick_post_expense', {
      p_posting_id: id,
      ...(reason !== undefined && { p_reverse_reason: reason }),
    })
    .single()

it('is tied to books by someone with rights in both, and to fitting accounts', async () => {
  const early = await queue(1, 10)
  expect((await post(c.owner, early)).error?.message).toContain('Choose the finance company')
  expect((await link(viewer)).error?.code).toBe('42501')
  expect((await link(c.owner, '1000')).error?.message).toContain('Choose an expense account')

  const stranger = await c.backend.user('stranger')
  const elsewhere = await c.backend.workspace(stranger)
  const [foreign] = await c.sql<{ id: string }>(
    `insert into ledgra_companies (workspace_id, name) values ($1, 'Elsewhere') returning id`,
    [elsewhere],
  )
  expect((await link(c.owner, '6150', '3200', foreign!.id)).error?.code).toBe('42501')
  const past = { ledgra_company_id: foreign!.id }
  const forced = await c.owner.client.from('sharewick_companies').update(past).eq('id', equityId)
  expect(forced.error?.code).toBe('42501')

  expect((await link(editor)).error).toBeNull()
})

it('is posted once by two people at once, reversed, and posted again', async () => {
  const march = await queue(3, 1234.56)
  expect((await post(viewer, march)).error?.code).toBe('42501')
  const both = await Promise.all([post(c.owner, march), post(editor, march)])
  const entry = both[0].data?.journal_entry_id
  expect(entry).toBeTruthy()
  expect(both.map(({ data }) => data)).toMatchObject(
    both.map(() => ({ id: march, status: 'posted', journal_entry_id: entry })),
  )
  expect(await c.trialBalance()).toEqual({ '6150': 1234.56, '3200': -1234.56 })
  const [written] = await c.sql('select date::text, source_id from ledgra_journal_entries')
  expect(written).toEqual({ date: '2026-03-31', source_id: march })

  // Not behind the queue's back.
  const alone = await c.owner.client.rpc('ledgra_reverse_entry', { p_entry_id: entry! })
  expect(alone.error?.message).toContain('belongs to an expense posting')

  const back = await Promise.all([post(c.owner, march, 'Late'), post(editor, march, 'Typo')])
  expect(back[0].data).toMatchObject({ kind: 'sbc_reversal', status: 'posted', amount: 1234.56 })
  expect(back[1].data?.id).toBe(back[0].data?.id)
  expect(await c.trialBalance()).toEqual({})

  await post(editor, await queue(3, 1200))
  // Options that lapse take back a part.
  await post(editor, await queue(4, 200.05, { kind: 'sbc_reversal' }))
  expect(await c.trialBalance()).toEqual({ '6150': 999.95, '3200': -999.95 })
})

it('books another currency at the rate of the month’s end, and waits for one', async () => {
  const before = await c.trialBalance()
  const may = await queue(5, 100, { currency: 'EUR' })
  expect((await post(editor, may)).data).toMatchObject({
    status: 'failed',
    error_message: expect.stringContaining('exchange rate for EUR on 2026-05-31'),
  })
  await c.call('ledgra_merge_settings', {
    p_company_id: c.companyId,
    p_patch: { fx: { manual_rates: { EUR: 0.8 } } },
  })
  expect((await post(editor, may)).data).toMatchObject({ status: 'posted', error_message: null })
  expect(await c.trialBalance(before)).toEqual({ '6150': 125, '3200': -125 })
})

it('changes nothing in a closed month, and takes back today what it says too much', async () => {
  const june = await queue(6, 50)
  await post(editor, june)
  const late = await queue(6, 70)
  const before = await c.trialBalance()
  await c.add('ledgra_period_locks', { lock_through_date: '2026-06-30' })
  const reason = 'The books are closed through 2026-06-30.'

  expect((await post(editor, late)).data).toMatchObject({ status: 'failed', error_message: reason })
  expect(await c.trialBalance(before)).toEqual({})

  // Somebody had left by then: the whole posting, or a part of it.
  const back = (await post(editor, june, 'Left in May')).data!
  expect(back).toMatchObject({ kind: 'sbc_reversal', status: 'posted', period_month: 6 })
  const part = (await post(editor, await queue(6, 5, { kind: 'sbc_reversal' }))).data!
  const booked = await c.sql(
    'select date = current_date as today from ledgra_journal_entries where id = any ($1)',
    [[back.journal_entry_id, part.journal_entry_id]],
  )
  expect(booked).toEqual([{ today: true }, { today: true }])
  expect(await c.trialBalance(before)).toEqual({ '6150': -55, '3200': 55 })

  await c.sql('update ledgra_period_locks set is_active = false')
  expect((await post(editor, late)).data?.status).toBe('posted')
})

it('waits again when its books are deleted', async () => {
  const gone = { p_company_id: c.companyId, p_name: 'Northwind' }
  expect((await c.owner.client.rpc('ledgra_delete_company', gone)).error).toBeNull()
  const rows = await c.sql(
    'select distinct status, journal_entry_id from sharewick_journal_postings',
  )
  expect(rows).toEqual([{ status: 'pending', journal_entry_id: null }])
})
