import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let investor: TestUser
let workspaceId: string
let companyId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  investor = await backend.user('investor')
  workspaceId = await backend.workspace(ann, [[investor, 'editor']])
  companyId = await backend.company(ann, workspaceId)
  const people = [{ email: investor.email, role: 'investor' }]
  await ann.client.rpc('sharewick_merge_settings', {
    p_company_id: companyId,
    p_patch: { access: { people } },
  })
})
afterAll(() => backend.close())

const queue = (person: TestUser, changes = {}) =>
  person.client.from('sharewick_journal_postings').insert({
    workspace_id: workspaceId,
    sharewick_company_id: companyId,
    kind: 'sbc_expense',
    period_year: 2027,
    period_month: 1,
    amount: 120.5,
    currency: 'USD',
    ...changes,
  })

it('lets a posting wait for the ledger, and be taken back once', async () => {
  expect((await queue(ann)).error).toBeNull()
  expect((await queue(ann, { status: 'posted' })).error?.code).toBe('42501')
  const { data } = await ann.client.from('sharewick_journal_postings').select().single()
  expect(data).toMatchObject({ status: 'pending', amount: 120.5 })

  const reversal = { kind: 'sbc_reversal', payload: { reverses: data!.id, reason: 'Wrong month' } }
  expect((await queue(ann, reversal)).error).toBeNull()
  expect((await queue(ann, reversal)).error?.code).toBe('23505')
})

it('queues a month once, however many people do it at the same moment', async () => {
  const march = (earlier: number) => queue(ann, { period_month: 3, payload: { earlier } })
  const [first, second] = await Promise.all([march(0), march(0)])
  expect([first, second].map(({ error }) => error?.code).sort()).toEqual(['23505', undefined])
  expect((await march(1)).error).toBeNull()
})

it('shows what people cost only to those who may see their grants', async () => {
  const { data } = await investor.client.from('sharewick_journal_postings').select()
  expect(data).toEqual([])
  expect((await queue(investor)).error?.code).toBe('42501')
})

it('belongs to the workspace of its company', async () => {
  const other = await backend.workspace(ann)
  expect((await queue(ann, { workspace_id: other })).error?.code).toBe('23503')
})

it('leaves earlier grants as they were measured when the assumptions change', async () => {
  const grant = { company_id: companyId, recipient_name: 'Ada', shares_granted: 10 }
  const days = ['2025-01-01', '2026-06-01', '2027-01-01']
  const grants = days.map((grant_date) => ({ ...grant, grant_date }))
  await ann.client.from('sharewick_option_grants').insert(grants)
  const change = (person: TestUser, from: string, before: number, next: number) =>
    person.client.rpc('sharewick_save_assumptions', {
      p_company_id: companyId,
      p_before: { volatility: before },
      p_next: { volatility: next },
      p_from: from,
    })
  const measured = async () => {
    const rows = ann.client.from('sharewick_option_grants').select('measured_with')
    return (await rows.order('grant_date')).data?.map(({ measured_with }) => measured_with)
  }
  expect((await change(ann, '2026-01-01', 0.5, 0.6)).error).toBeNull()
  expect(await measured()).toEqual([{ volatility: 0.5 }, null, null])
  expect((await change(ann, '2027-01-01', 0.6, 0.7)).error).toBeNull()
  expect(await measured()).toEqual([{ volatility: 0.5 }, { volatility: 0.6 }, null])
  expect((await change(investor, '2028-01-01', 1, 1)).error?.code).toBe('42501')
  expect(await measured()).toEqual([{ volatility: 0.5 }, { volatility: 0.6 }, null])
})
