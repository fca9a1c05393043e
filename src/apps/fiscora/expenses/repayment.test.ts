import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import type { TestUser } from '../../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let bank: string
/** Hands in expenses and has no other place in the books. */
let driver: TestUser
let colleague: TestUser
let bookkeeper: TestUser
let before: Record<string, number>

type Expense = { id: string; status: string; amount: number; journal_entry_id: string | null }

/** Calls a database function as someone, or gives the reason why not. */
async function as<Answer = Expense>(who: TestUser, name: string, args: object): Promise<Answer> {
  const { data, error } = await who.client.rpc(name as 'ledgra_save_expense', args as never)
  if (error) throw new Error(error.message)
  return data as Answer
}
const today = '2027-01-01'
const handIn = (who: TestUser, expense: object, more: object = {}) =>
  as(who, 'ledgra_save_expense', {
    p_company_id: c.companyId,
    p_expense: {
      date: today,
      description: 'Taxi',
      amount: 50,
      category_account_id: c.accounts['6400'],
      ...expense,
    },
    ...more,
  })
const approve = (who: TestUser, id: string) => as(who, 'ledgra_approve_expense', { p_id: id })
const approved = async (expense: object, who = driver) =>
  approve(c.owner, (await handIn(who, expense)).id)
const plan = (ids: string[], run: object = {}) =>
  as<{ id: string; run_number: string }>(bookkeeper, 'ledgra_save_reimbursement_run', {
    p_company_id: c.companyId,
    p_run: { payment_date: today, currency: 'USD', bank_account_id: bank, ...run },
    p_expense_ids: ids,
  })
const move = (id: string, status: string, who = c.owner) =>
  as(who, 'ledgra_move_reimbursement_run', { p_id: id, p_status: status })
const pay = (id: string) => as<object>(bookkeeper, 'ledgra_process_reimbursement_run', { p_id: id })
const posted = () => c.trialBalance(before)

async function employee(name: string, role: string): Promise<TestUser> {
  const person = await c.backend.user(name)
  const [company] = await c.sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies where id = $1',
    [c.companyId],
  )
  await c.backend.service
    .from('workspace_members')
    .insert({ workspace_id: company!.workspace_id, user_id: person.id, role: 'guest' })
  const added = await c.owner.client
    .from('ledgra_members')
    .insert({ company_id: c.companyId, email: person.email, role_id: role })
  if (added.error) throw added.error
  return person
}

beforeAll(async () => {
  c = await openTestCompany()
  bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Operating',
    account_id: c.accounts['1010'],
  })
  const role = await c.add('ledgra_roles', {
    name: 'Employee',
    permissions: { expenses: ['view', 'edit'] },
  })
  driver = await employee('driver', role)
  colleague = await employee('colleague', role)
  const books = await c.add('ledgra_roles', {
    name: 'Books',
    permissions: { purchases: ['view', 'edit', 'post'], banking: ['view'] },
  })
  bookkeeper = await employee('bookkeeper', books)
})
beforeEach(async () => {
  before = await c.trialBalance()
})
afterAll(() => c.backend.close())

it('takes an expense from handing in to repayment, and pays it once', async () => {
  const taxi = await handIn(driver, { amount: 57.5, tax_amount: 7.5 })
  const lunch = await handIn(colleague, {
    description: 'Lunch',
    amount: 20.25,
    category_account_id: c.accounts['6410'],
  })
  expect(await posted()).toEqual({})
  await expect(approve(driver, taxi.id)).rejects.toThrow("doesn't allow this")
  for (const { id } of [taxi, lunch]) await approve(c.owner, id)
  expect(await posted()).toEqual({ 6400: 50, 1410: 7.5, 6410: 20.25, 2300: -77.75 })
  await expect(approve(c.owner, taxi.id)).rejects.toThrow('Already approved')

  // Two windows gather the same expense at once: one of them gets it.
  const runs = await Promise.allSettled([plan([taxi.id, lunch.id]), plan([taxi.id])])
  const made = runs.filter((run) => run.status === 'fulfilled')
  const refused = runs.find((run) => run.status === 'rejected')
  expect([made.length, String(refused?.reason)]).toEqual([
    1,
    expect.stringMatching(/Taxi: already in run REIMB-1001/),
  ])
  const { id } = made[0]!.value
  await expect(pay(id)).rejects.toThrow('Approve the run before processing')
  await expect(move(id, 'approved', bookkeeper)).rejects.toThrow("doesn't allow this")
  await move(id, 'approved')
  const payouts = await Promise.allSettled([pay(id), pay(id)])
  expect(payouts.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  const paid = runs[0]!.status === 'fulfilled' ? 77.75 : 57.5
  expect(await posted()).toMatchObject({ 1010: -paid })
  await expect(plan([taxi.id])).rejects.toThrow(/already in run|Already reimbursed/)
  await expect(as(c.owner, 'ledgra_reject_expense', { p_id: taxi.id, p_reason: 'No' }))
    .rejects // .
    .toThrow('Already reimbursed')

  // The bank sends the money back: everything is owed again.
  await move(id, 'cancelled')
  expect(await posted()).toEqual({ 6400: 50, 1410: 7.5, 6410: 20.25, 2300: -77.75 })
  await plan([taxi.id])
})
