import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
beforeAll(async () => {
  c = await openTestCompany()
})
afterAll(() => c.backend.close())

const ask = (name: string, args: object) => c.call(name, { p_company_id: c.companyId, ...args })
const work = (unit_price: number) => [{ description: 'Work', quantity: 1, unit_price }]

it('asks people for the dimensions that the policy requires, and tags what a document earns', async () => {
  const sales = await c.add('ledgra_classes', { code: 'A', name: 'Sales' })
  const dimension = { key: 'class', label: 'Department', enabled: true }
  await ask('ledgra_merge_settings', {
    p_patch: {
      accounting_policy: { dimensions: [{ ...dimension, required_on: ['journal', 'invoice'] }] },
    },
  })
  const post = (more = {}) =>
    ask('ledgra_post_entry', {
      p_entry: { date: '2025-03-01', description: 'Rent', currency: 'EUR', exchange_rate: 0.9 },
      p_lines: [
        { account_id: c.accounts['1010'], credit: 10 },
        { account_id: c.accounts['6200'], debit: 5 },
        { account_id: c.accounts['6200'], debit: 5, ...more },
      ],
    })
  await expect(post({ class_id: sales })).rejects.toThrow('Line 2: choose a Department.')

  const contact_id = await c.add('ledgra_contacts', { name: 'Ann', contact_type: 'both' })
  const dates = { contact_id, issue_date: '2025-03-01', due_date: '2025-03-01' }
  const invoice = await c.save('invoice', dates, work(100))
  await expect(c.move('invoice', invoice.id, 'sent')).rejects.toThrow('Choose a Department')
  await c.save('invoice', { ...dates, id: invoice.id, class_id: sales }, undefined, 'sent')
  // Bills were not named.
  await c.save('bill', { ...dates, bill_number: '1' }, work(30), 'awaiting_payment')
  const tagged = await c.sql(
    `select a.code, l.credit::int from ledgra_journal_lines l join ledgra_accounts a on a.id = l.account_id
     where class_id = $1`,
    [sales],
  )
  expect(tagged).toEqual([{ code: '4000', credit: 100 }])

  // What posts by itself has nobody to ask.
  await c.add('ledgra_recurring_journals', {
    name: 'Rent',
    next_run_date: '2025-04-01',
    end_after_count: 1,
    lines: [
      { account_id: c.accounts['6200'], debit: 7 },
      { account_id: c.accounts['1010'], credit: 7 },
    ],
  })
  await c.backend.service.functions.invoke('run-due-work')
  expect(await c.trialBalance()).toMatchObject({ 6200: 7 })
  await ask('ledgra_merge_settings', { p_patch: { accounting_policy: {} } })
})

it('values what was open at the year’s end, though it was paid before anyone looked', async () => {
  const contact_id = await c.add('ledgra_contacts', { name: 'Ben', contact_type: 'both' })
  const dates = { contact_id, issue_date: '2025-06-01', due_date: '2025-07-01' }
  const euros = { ...dates, currency: 'EUR', exchange_rate: 0.9 }
  const yen = { ...dates, currency: 'JPY', exchange_rate: 150, bill_number: '2' }
  const invoice = await c.save('invoice', euros, work(900), 'sent')
  const bill = await c.save('bill', yen, work(30_000), 'awaiting_payment')
  const pay = (kind: string, id: string, amount: number, payment_date: string, rate: number) =>
    c.pay(kind, id, {
      amount,
      payment_date,
      exchange_rate: rate,
      account_id: c.accounts['1010'],
    })
  await pay('invoice', invoice.id, 450, '2025-10-01', 1)
  await pay('invoice', invoice.id, 450, '2026-01-10', 0.8)
  await pay('bill', bill.id, 30_000, '2026-01-12', 160)

  // €450 booked at $500 are worth $562.50, and ¥30,000 booked at $200 cost $187.50.
  const id = await c.add('ledgra_currency_revaluations', {
    revaluation_date: '2025-12-31',
    fx_rates: { EUR: 0.8, JPY: 160 },
  })
  await c.call('ledgra_post_revaluation', { p_id: id })
  const balancesOn = async (day: string) =>
    Object.fromEntries(
      (
        await c.sql<{ code: string; balance: number }>(
          `select a.code, sum(s.debit - s.credit)::float as balance
           from app.ledger_sums($1, null, $2) s join ledgra_accounts a on a.id = s.account_id
           where a.code = any ('{1200,2000,7300,7310,8300}') group by 1 having sum(s.debit - s.credit) <> 0`,
          [c.companyId, day],
        )
      ).map(({ code, balance }) => [code, balance]),
    )
  // $100 and $30 of the first test are open too.
  expect(await balancesOn('2025-12-31')).toEqual({ 1200: 662.5, 2000: -217.5, 7310: -75, 8300: 50 })
  expect(await balancesOn('2026-01-31')).toEqual({ 1200: 100, 2000: -30, 7300: -75, 8300: 50 })
})

it('leaves no cent behind when a payment in the middle is taken back', async () => {
  const contact_id = await c.add('ledgra_contacts', { name: 'Cleo' })
  const dates = { contact_id, issue_date: '2026-06-01', due_date: '2026-07-01' }
  const before = await c.trialBalance()
  const { id } = await c.save(
    'invoice',
    { ...dates, currency: 'EUR', exchange_rate: 0.9 },
    work(90),
    'sent',
  )
  const pay = (amount: number) =>
    c.pay('invoice', id, { amount, exchange_rate: 0.9, account_id: c.accounts['1010'] })
  // €5 are $5.56, and the next €5 the $5.55 that make €10 $11.11.
  await pay(5)
  await pay(5)
  const [first] = await c.sql<{ id: string }>(
    'select id from ledgra_invoice_payments where invoice_id = $1 order by created_at limit 1',
    [id],
  )
  await c.call('ledgra_delete_payment', { p_kind: 'invoice', p_payment_id: first!.id })
  expect((await c.trialBalance(before))['1200']).toBe(94.44)
  await pay(85)
  expect((await c.trialBalance(before))['1200']).toBeUndefined()
})
