import { afterAll, beforeAll, expect, it } from 'vitest'
import type { TestUser } from '../../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let vendor: string
let clerk: TestUser
let boss: TestUser
let chief: TestUser
const today = new Date().toISOString().slice(0, 10)
const dates = { issue_date: today, due_date: today }

beforeAll(async () => {
  c = await openTestCompany()
  vendor = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  for (const name of ['clerk', 'boss', 'chief'] as const) {
    const user = await c.backend.user(name)
    await c.sql(
      `insert into workspace_members (workspace_id, user_id, role)
       select workspace_id, $2, 'editor' from ledgra_companies where id = $1`,
      [c.companyId, user.id],
    )
    if (name === 'clerk') clerk = user
    else if (name === 'boss') boss = user
    else chief = user
  }
})
afterAll(() => c.backend.close())

const lines = (unit_price: number) => [{ description: 'Desk lamp', quantity: 1, unit_price }]
const bill = (price: number, status?: string) =>
  c.save('bill', { contact_id: vendor, ...dates }, lines(price), status, {}, clerk)
const post = (id: string, who = clerk) => c.move('bill', id, 'awaiting_payment', {}, who)
const ask = async (id: string) => {
  const asked = { p_kind: 'bill', p_id: id }
  const { data, error } = await clerk.client.rpc('ledgra_ask_for_approval', asked)
  if (error) throw new Error(error.message)
  return data[0]!
}
const decide = async (who: TestUser, p_request_id: string, p_decision = 'approved') => {
  const { data, error } = await who.client.rpc('ledgra_decide_approval', {
    p_request_id,
    p_decision,
  })
  return error?.message ?? data![0]!.status
}

it('holds a bill back until everyone has agreed, in their order, to what it says', async () => {
  const rule = { name: 'Above 1,000', document_type: 'bill', min_amount: 1000 }
  const row = { company_id: c.companyId, ...rule, approver_ids: [boss.id, chief.id] }
  const refused = await clerk.client.from('ledgra_approval_rules').insert(row)
  expect(refused.error).not.toBeNull()
  await c.add('ledgra_approval_rules', row)

  expect((await bill(999, 'awaiting_payment')).status).toBe('awaiting_payment')
  const before = await c.trialBalance()
  await expect(bill(1000, 'awaiting_payment')).rejects.toThrow(
    'Submit this bill for approval first.',
  )
  const { id } = await bill(1000)
  const first = await ask(id)
  await expect(post(id)).rejects.toThrow('Awaiting approver decision.')
  const notNow = 'You are not authorized to decide on this request right now.'
  expect(await decide(clerk, first.id)).toBe(notNow)
  expect(await decide(chief, first.id)).toBe(notNow)
  expect(await decide(boss, first.id)).toBe('pending')
  expect(await decide(boss, first.id)).toBe(notNow)
  expect(await decide(chief, first.id)).toBe('approved')

  // Another amount is another question.
  await c.save('bill', { id }, lines(5000), undefined, {}, clerk)
  await expect(post(id)).rejects.toThrow('Approval was cancelled. Resubmit to continue.')
  const second = await ask(id)
  expect(await decide(boss, second.id, 'rejected')).toBe('rejected')
  await expect(post(id)).rejects.toThrow('Approval was rejected.')
  expect(await c.trialBalance(before)).toEqual({})

  const third = await ask(id)
  await decide(boss, third.id)
  await decide(chief, third.id)
  expect((await post(id)).status).toBe('awaiting_payment')

  // An administrator may pass, and the log says so.
  const passed = await bill(2000)
  expect((await post(passed.id, c.owner)).status).toBe('awaiting_payment')
  const log = await c.sql('select action from ledgra_audit_log where entity_id = $1', [passed.id])
  expect(log).toContainEqual({ action: 'posted without approval' })
})

it('goes on without an approver who leaves', async () => {
  const [early, late] = [await bill(3000), await bill(3000)]
  const first = await ask(early.id)
  const second = await ask(late.id)
  expect(await decide(boss, second.id)).toBe('pending')
  const leave = ({ id }: TestUser) =>
    c.sql('delete from workspace_members where user_id = $1 returning workspace_id', [id])
  await leave(boss)
  expect(await decide(chief, first.id)).toBe('approved')
  // What boss said before still counts.
  expect(await decide(chief, second.id)).toBe('approved')

  const { id } = await bill(4000)
  expect((await ask(id)).approver_ids).toEqual([chief.id])
  await leave(chief)
  await expect(post(id)).rejects.toThrow('Approval was cancelled. Resubmit to continue.')
  await expect(ask(id)).rejects.toThrow('Whoever approves “Above 1,000” has left.')
  expect((await post(id, c.owner)).status).toBe('awaiting_payment')
})

it('lets an order be billed again once its bill is gone', async () => {
  const order = await c.save(
    'purchase_order',
    { contact_id: vendor, order_date: today },
    lines(50),
    'sent',
  )
  const toBill = () =>
    c.call('ledgra_make_next', { p_kind: 'purchase_order', p_id: order.id, p_to: 'bill' })
  const first = await toBill()
  await expect(toBill()).rejects.toThrow('PO already has a linked bill')
  const gone = await c.owner.client.from('ledgra_bills').delete().eq('id', first.id)
  expect(gone.error).toBeNull()
  const second = await toBill()
  await c.move('bill', second.id, 'awaiting_payment')
  await c.move('bill', second.id, 'void')
  expect((await toBill()).status).toBe('draft')
})

it('makes a recurring bill on its day, as a draft, and waits for the next month', async () => {
  const line = { description: 'Office rent', quantity: 1, unit_price: 1200 }
  const id = await c.add('ledgra_recurring_schedules', {
    name: 'Office rent',
    contact_id: vendor,
    source_type: 'bill',
    frequency: 'monthly',
    next_date: today,
    template_data: { currency: 'USD', lines: [line] },
  })
  // Twice, as when the work is tried again.
  await c.sql('select ledgra_run_due_document($1)', [id])
  await c.sql('select ledgra_run_due_document($1)', [id])
  const bills = await c.sql(
    `select b.status, b.total::float, b.issue_date::text from ledgra_bills b
     join ledgra_bill_lines l on l.bill_id = b.id where l.description = 'Office rent'`,
  )
  expect(bills).toEqual([{ status: 'draft', total: 1200, issue_date: today }])
})
