import { afterAll, beforeAll, expect, it } from 'vitest'
import type { TestUser } from '../../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'
import { addDays } from '../../../lib/day.ts'

let c: TestCompany
let mail: Awaited<ReturnType<typeof openMailServer>>
const today = new Date().toISOString().slice(0, 10)

beforeAll(async () => {
  mail = await openMailServer()
  c = await openTestCompany('USD', { PAGE_URL: 'https://books.example.com', ...mail.settings })
})
afterAll(async () => {
  await c.backend.close()
  await mail.close()
})
const lettersTo = (email: string) => mail.lettersTo(email)

async function call(name: string, body: object, who: TestUser = c.owner) {
  const { data, error } = await who.client.functions.invoke(name, { body })
  const refusal = error && (await (error.context as Response).json())
  return { data, refusal: refusal?.detail ?? refusal?.message ?? refusal?.error }
}

/** As the backend's timer does. */
async function runDueWork() {
  const { error } = await c.backend.service.functions.invoke('run-due-work', { body: {} })
  expect(error).toBeNull()
}

const sold = (contact_id: string, document: object = {}, status?: string) =>
  c.save(
    'invoice',
    { contact_id, issue_date: today, due_date: today, ...document },
    [{ description: 'Advice', quantity: 2, unit_price: 50 }],
    status,
  )
const statusOf = async (id: string) =>
  (await c.sql('select status from ledgra_invoices where id = $1', [id]))[0]!.status

it('mails an invoice with its PDF and books it, or does neither', async () => {
  const contact = await c.add('ledgra_contacts', { name: 'Aster', email: 'aster@example.com' })
  const { id } = await sold(contact)
  const letter = { invoice_id: id, recipient_email: 'aster@example.com' }
  const attachment = { filename: 'Invoice.pdf', content_base64: btoa('%PDF-1.7 …'.slice(0, 8)) }

  const viewer = await c.backend.user('reader')
  await c.backend.service.from('workspace_members').insert({
    workspace_id: (
      await c.sql<{ id: string }>('select workspace_id as id from ledgra_companies')
    )[0]!.id,
    user_id: viewer.id,
    role: 'viewer',
  })
  expect((await call('ledgra-send-invoice', letter, viewer)).refusal).toMatch("doesn't allow")

  // An invoice that the books refuse isn't mailed either.
  await c.sql(`update ledgra_accounts set is_active = false where account_type = 'revenue'`)
  expect((await call('ledgra-send-invoice', letter)).refusal).toBeTruthy()
  expect([await statusOf(id), lettersTo('aster@example.com')]).toEqual(['draft', []])
  await c.sql(`update ledgra_accounts set is_active = true where account_type = 'revenue'`)

  expect((await call('ledgra-send-invoice', { ...letter, attachment })).data).toEqual({
    sent: true,
    attachment_filename: 'Invoice.pdf',
  })
  expect(await statusOf(id)).toBe('sent')
  expect(await c.trialBalance()).toEqual({ 1200: 100, 4000: -100 })
  expect(lettersTo('aster@example.com')[0]).toMatch(/Invoice\.pdf/)

  // A colleague who may not post sends what was posted, and no paper of their own.
  const seller = await c.backend.user('seller')
  const { workspace_id } = (
    await c.sql<{ workspace_id: string }>('select workspace_id from ledgra_companies')
  )[0]!
  await c.backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: seller.id, role: 'editor' })
  const role_id = await c.add('ledgra_roles', {
    name: 'Seller',
    permissions: { sales: ['view', 'edit'] },
  })
  await c.add('ledgra_members', { email: seller.email, role_id })
  const forged = await call('ledgra-send-invoice', { ...letter, attachment }, seller)
  expect(forged.data.attachment_filename).toMatch(/^invoice-inv-\d+\.pdf$/)
  expect(lettersTo('aster@example.com').at(-1)).not.toMatch(attachment.content_base64)
})

it('makes, books and mails a recurring invoice on its day, and ends on time', async () => {
  const before = await c.trialBalance()
  const contact = await c.add('ledgra_contacts', {
    name: 'Birch',
    email: 'birch@example.com',
    payment_terms: 14,
  })
  const lines = [{ description: 'Support', quantity: 1, unit_price: 80 }]
  const id = await c.add('ledgra_recurring_schedules', {
    name: 'Support',
    contact_id: contact,
    frequency: 'daily',
    next_date: addDays(today, -1),
    end_after_count: 2,
    auto_send: true,
    template_data: { lines },
  })
  await runDueWork()
  await runDueWork()
  const [schedule] = await c.sql(
    'select status, made_count, last_error from ledgra_recurring_schedules where id = $1',
    [id],
  )
  expect(schedule).toEqual({ status: 'ended', made_count: 2, last_error: null })
  const made = await c.sql(
    `select status, due_date - issue_date as days from ledgra_invoices where contact_id = $1`,
    [contact],
  )
  expect(made).toEqual(Array(2).fill({ status: 'sent', days: 14 }))
  expect(await c.trialBalance(before)).toEqual({ 1200: 160, 4000: -160 })
  expect(lettersTo('birch@example.com')).toHaveLength(2)
  expect(lettersTo('birch@example.com')[0]).toMatch(/invoice-inv-\d+\.pdf/)
  expect((await call('ledgra-recurring-runner', {})).data).toEqual({ ran: 0 })
})

it('reminds once at each step, in one letter for each customer', async () => {
  const contact = await c.add('ledgra_contacts', { name: 'Cedar', email: 'cedar@example.com' })
  for (const days of [5, 20]) {
    const issue_date = addDays(today, -days)
    await sold(contact, { issue_date, due_date: issue_date }, 'sent')
  }
  await sold(contact, { due_date: addDays(today, 30) }, 'sent')
  await c.add('ledgra_payment_reminder_settings', {})
  const run = () =>
    call('ledgra-send-payment-reminders', { mode: 'company', companyId: c.companyId })
  expect((await run()).data).toEqual({ processed: 2 })
  expect((await run()).data).toEqual({ processed: 0 })
  expect(await c.sql('select step from ledgra_payment_reminders order by step')).toEqual([
    { step: 3 },
    { step: 14 },
  ])
  expect(lettersTo('cedar@example.com')).toHaveLength(1)
})

it('states an account from what came before to what is still open, by its age', async () => {
  const contact = await c.add('ledgra_contacts', { name: 'Dill', email: 'dill@example.com' })
  const old = addDays(today, -50)
  const first = await sold(contact, { issue_date: old, due_date: old }, 'sent')
  await c.pay('invoice', first.id, { amount: 30, payment_date: addDays(today, -40) })
  await c.pay('invoice', first.id, { amount: 20, payment_date: today })
  await sold(contact, {}, 'sent')
  await sold(contact)
  const { data, refusal } = await call('ledgra-generate-statement', {
    companyId: c.companyId,
    contactId: contact,
    periodStart: addDays(today, -10),
    periodEnd: today,
    autoSend: true,
  })
  expect(refusal).toBeUndefined()
  expect(data).toMatchObject({ email: { sent: true } })
  const [statement] = await c.sql(
    `select balance_forward, total_invoiced, total_paid, closing_balance, aging, status
     from ledgra_customer_statements where id = $1`,
    [data.ids[0]],
  )
  expect(JSON.parse(JSON.stringify(statement), (_, value) => Number(value) || value)).toMatchObject(
    {
      balance_forward: 70,
      total_invoiced: 100,
      total_paid: 20,
      closing_balance: 150,
      aging: { current: 100, 60: 50 },
      status: 'sent',
    },
  )
  expect(lettersTo('dill@example.com')[0]).toMatch(/ST-1001\.pdf/)

  // Printed again, it still comes to its balance, whatever was written up since.
  const printed = () => c.call('ledgra_statement', { p_id: data.ids[0] })
  const before = await printed()
  await c.pay('invoice', first.id, { amount: 50, payment_date: addDays(today, -5) })
  await c.sql("update ledgra_contacts set name = 'Dill & Sons' where id = $1", [contact])
  expect(await printed()).toMatchObject({
    moves: (before as unknown as { moves: object[] }).moves,
    contact: { name: 'Dill' },
  })
})

it('states a month with the credit that was left at its end, whatever became of it since', async () => {
  const contact = await c.add('ledgra_contacts', { name: 'Fern' })
  const invoice = await sold(contact, { issue_date: '2026-11-10', due_date: '2026-11-10' }, 'sent')
  const credit = (unit_price: number) =>
    c.save(
      'credit_note',
      { contact_id: contact, issue_date: '2026-11-15' },
      [{ description: 'Discount', quantity: 1, unit_price }],
      'open',
    )
  const [used, unused] = [await credit(40), await credit(7)]
  const on = { date: '2026-11-20' }
  await c.useCredit('credit_note', used.id, { ...on, amount: 25, invoice_id: invoice.id })
  const bank_account_id = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Refunds', account_id: c.accounts['1010'] },
  })
  await c.useCredit('credit_note', used.id, { ...on, amount: 10, bank_account_id })
  const november = async () => {
    const [p_id] = (await c.call('ledgra_make_statements', {
      ...{ p_company_id: c.companyId, p_contact_id: contact },
      ...{ p_from: '2026-11-01', p_to: '2026-11-30' },
    })) as unknown as string[]
    return c.call('ledgra_statement', { p_id })
  }
  const told = { credit: 12, statement: { closing_balance: 75 } }
  expect(await november()).toMatchObject(told)
  for (const { id } of await c.sql('select id from ledgra_credit_uses where credit_note_id = $1', [
    used.id,
  ]))
    await c.call('ledgra_take_back_credit', { p_use_id: id, p_date: '2026-12-05' })
  await c.move('credit_note', unused.id, 'void', { date: '2026-12-05' })
  expect(await november()).toMatchObject(told)
})

it('owes a salesperson their share of what is paid, and takes it back with the payment', async () => {
  const plan = await c.add('ledgra_commission_plans', { name: 'Field', rate: 7.5 })
  const seller = await c.add('ledgra_salespersons', { name: 'Sam', commission_plan_id: plan })
  const contact = await c.add('ledgra_contacts', { name: 'Elm' })
  const { id } = await sold(contact, { salesperson_id: seller }, 'sent')
  const earned = () =>
    c.sql(
      'select commission_amount::text as amount, period_start::text as month from ledgra_commission_entries',
    )
  await c.pay('invoice', id, { amount: 60 })
  expect(await earned()).toEqual([])
  // Written up late, it counts for the month in which the customer paid.
  await c.pay('invoice', id, { amount: 40, payment_date: '2099-03-31' })
  expect(await earned()).toEqual([{ amount: '7.50', month: '2099-03-01' }])
  const [payment] = await c.sql(
    'select id from ledgra_invoice_payments where invoice_id = $1 limit 1',
    [id],
  )
  await c.call('ledgra_delete_payment', { p_kind: 'invoice', p_payment_id: payment!.id })
  expect(await earned()).toEqual([])

  // 100 euros are 125 dollars, in the list and in the report.
  const abroad = { currency: 'EUR', exchange_rate: 0.8, salesperson_id: seller }
  await c.pay('invoice', (await sold(contact, abroad, 'sent')).id, { amount: 100 })
  expect(await earned()).toMatchObject([{ amount: '9.38' }])
  expect(await c.call('ledgra_commission_summary', { p_company_id: c.companyId })).toMatchObject([
    { base_amount: 125, commission_amount: 9.38 },
  ])

  // The plan ends, and what was earned until then is still owed.
  await c.sql('update ledgra_commission_plans set is_active = false where id = $1', [plan])
  await c.call('ledgra_recompute_commissions', { p_company_id: c.companyId })
  expect(await earned()).toMatchObject([{ amount: '9.38' }])
})

it('mails a stranger no code for each of many portal links', async () => {
  const email = 'stranger@example.com'
  const refusals: string[] = []
  for (let i = 0; i < 15; i++) {
    const p_invite = { email, portal_type: 'accountant' }
    const invited = await c.call('ledgra_invite_to_portal', { p_company_id: c.companyId, p_invite })
    const { refusal } = await call('fiscora-portal', { token: invited.token, email })
    if (refusal) refusals.push(refusal)
  }
  expect(refusals.length).toBeGreaterThan(2)
  expect(refusals[0]).toMatch('Try again in an hour')
})
