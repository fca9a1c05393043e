import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let workspace_id: string
const people: Record<'owner' | 'ben' | 'cleo' | 'stranger', TestUser> = {} as never

beforeAll(async () => {
  backend = await openTestBackend()
  for (const name of ['owner', 'ben', 'cleo', 'stranger'] as const) {
    people[name] = await backend.user(name)
  }
  workspace_id = await backend.workspace(people.owner, [
    [people.ben, 'editor'],
    [people.cleo, 'viewer'],
  ])
  await backend.workspace(people.stranger)
})
afterAll(() => backend.close())

const complete = {
  legal_name: 'Harbor & Pine Ltd',
  requested_amount: 50_000,
  term_months: 24,
  purpose: 'A second oven',
  contact_name: 'Ben',
  contact_title: 'CEO',
  contact_email: 'ben@harbor.example',
  contact_phone: '+1 555 000 0000',
  annual_revenue: 1,
  monthly_revenue: 1,
  monthly_expenses: 1,
  existing_debt: 0,
  cash_on_hand: 0,
  accounts_receivable: 0,
  accounts_payable: 0,
}
const apply = async (who: TestUser, values: object = complete) => {
  const row = { workspace_id, ...values }
  const { data } = await who.client.from('ledgra_loan_applications').insert(row).select().single()
  return data!.id
}
const submit = (id: string, who = people.ben) => who.client.rpc('ledgra_submit_loan', { p_id: id })
const decide = (who: TestUser, p_id: string, p_from: string, p_to: string, p_notes?: string) =>
  who.client.rpc('ledgra_decide_loan', { p_id, p_from, p_to, ...(p_notes && { p_notes }) })
const assign = (id: string, to: TestUser, who = people.owner) =>
  who.client.rpc('ledgra_assign_loan', { p_id: id, p_assignee_id: to.id })
const seenBy = async (id: string) => {
  const seen = await Promise.all(
    Object.entries(people).map(async ([name, { client }]) => {
      const { data } = await client.from('ledgra_loan_applications').select().eq('id', id)
      return data?.length ? name : undefined
    }),
  )
  return seen.filter(Boolean)
}

it('shows an application to its applicant, the admins and its reviewer, and lets only those decide who may', async () => {
  const { owner, ben, cleo, stranger } = people
  const id = await apply(ben, { ...complete, purpose: null })
  expect(await seenBy(id)).toEqual(['ben'])
  expect((await submit(id)).error?.message).toBe('Still missing: purpose.')
  const own = ben.client.from('ledgra_loan_applications')
  expect((await own.update({ purpose: 'An oven' }).eq('id', id)).error).toBeNull()
  expect((await own.update({ status: 'approved' }).eq('id', id)).error?.code).toBe('42501')
  expect((await submit(id)).error).toBeNull()
  expect(await seenBy(id)).toEqual(['owner', 'ben'])

  for (const who of [ben, cleo, stranger]) {
    expect((await decide(who, id, 'submitted', 'approved')).error).not.toBeNull()
  }
  expect((await assign(id, ben)).error?.message).toBe('Nobody reviews their own application.')
  expect((await assign(id, stranger)).error?.code).toBe('23514')
  expect((await assign(id, cleo, ben)).error?.code).toBe('42501')
  expect((await assign(id, cleo)).error).toBeNull()
  expect(await seenBy(id)).toEqual(['owner', 'ben', 'cleo'])

  // The reviewer asks back, and the applicant answers.
  expect((await decide(cleo, id, 'submitted', 'additional_info', 'Which?')).error).toBeNull()
  const late = await decide(owner, id, 'submitted', 'approved')
  expect(late.error?.message).toContain('changed meanwhile')
  const { data: changed } = await own.update({ purpose: 'A deck oven' }).eq('id', id).select()
  expect(changed).toHaveLength(1)
  await submit(id)
  expect((await decide(cleo, id, 'submitted', 'approved')).error).toBeNull()
  const { data: loan } = await own.select('status, created_by').eq('id', id).single()
  expect(loan).toEqual({ status: 'approved', created_by: ben.id })
  // A decided application is nobody's to rewrite.
  expect((await own.update({ requested_amount: 1 }).eq('id', id).select()).data).toEqual([])
  expect((await submit(id)).error).not.toBeNull()
})

it('never lets an admin decide about an application of their own', async () => {
  const { owner } = people
  const id = await apply(owner)
  await submit(id, owner)
  expect((await decide(owner, id, 'submitted', 'approved')).error?.message).toBe(
    'Nobody decides about their own application.',
  )
})

it('keeps the papers of an application among those who see it', async () => {
  const { ben, owner, cleo } = people
  const id = await apply(ben)
  const may = async (who: TestUser, p_write = false) =>
    (
      await who.client.rpc('may_use_files', {
        p_paths: [`${workspace_id}/fiscora/loans/${id}/accounts.pdf`],
        p_write,
      })
    ).data
  expect([await may(ben, true), await may(owner), await may(cleo)]).toEqual([true, false, false])
  await submit(id)
  expect([await may(ben, true), await may(owner), await may(cleo)]).toEqual([false, true, false])

  // Only papers from that folder, which is closed now, can come with it.
  const draft = await apply(ben)
  const papers = (key: string) =>
    ben.client.rpc('ledgra_change_loan_papers', { p_id: draft, p_added: [{ id: '1', key }] })
  expect((await papers(`loans/${id}/accounts.pdf`)).error?.code).toBe('23514')
  expect((await papers(`loans/${draft}/accounts.pdf`)).error).toBeNull()
})
