import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../../tests/ground/financeCompany.ts'

let c: TestCompany
const today = new Date().toISOString().slice(0, 10)
beforeAll(async () => {
  c = await openTestCompany()
})
afterAll(() => c.backend.close())

const merge = (p_source_id: string, p_target_id: string) =>
  c.call('ledgra_merge_contacts', { p_source_id, p_target_id })
const paper = (contact_id: string, more: object = {}) => ({
  contact_id,
  issue_date: today,
  due_date: today,
  ...more,
})
const lines = [{ description: 'Hours', quantity: 1, unit_price: 50 }]

it('makes one contact of two, with all that either owes and was ever booked for', async () => {
  const double = await c.add('ledgra_contacts', {
    name: 'Cedar Dental Ltd',
    contact_type: 'both',
    email: 'office@cedar.example',
    phone: '1234567',
    tags: ['north', 'dental'],
  })
  const kept = await c.add('ledgra_contacts', {
    name: 'Cedar Dental',
    phone: '7654321',
    tags: ['vip', 'north'],
    parent_contact_id: double,
  })
  const child = await c.add('ledgra_contacts', { name: 'Cedar East', parent_contact_id: double })
  const sent = await c.save('invoice', paper(double), lines, 'sent')
  await c.pay('invoice', sent.id, { amount: 20 })
  await c.save('invoice', paper(kept), lines, 'sent')
  const bill = await c.save(
    'bill',
    paper(double, { bill_number: 'A-1' }),
    lines,
    'awaiting_payment',
  )
  // One line stands in a month that is sealed, the other one doesn't.
  const bank = await c.add('ledgra_bank_accounts', {
    account_name: 'M',
    account_id: c.accounts['1010'],
  })
  const line = { bank_account_id: bank, contact_id: double, amount: 5, txn_type: 'credit' }
  await c.add('ledgra_bank_transactions', { ...line, date: '2024-02-29' })
  await c.add('ledgra_bank_transactions', { ...line, date: '2024-03-01' })
  await c.sql(
    `insert into ledgra_reconciliation_reports (company_id, bank_account_id, period_start, period_end, status)
     values ($1, $2, '2024-02-01', '2024-02-29', 'signed_off')`,
    [c.companyId, bank],
  )
  const plan = await c.add('ledgra_recurring_journals', {
    name: 'Rent',
    next_run_date: today,
    lines: [{ account_id: c.accounts['1010'], contact_id: double, debit: 5 }],
  })
  const before = await c.trialBalance()

  await merge(double, kept)
  expect(
    await c.sql(
      `select lines #>> '{0,contact_id}' as contact from ledgra_recurring_journals where id = $1`,
      [plan],
    ),
  ).toEqual([{ contact: kept }])
  expect(
    await c.sql('select contact_id from ledgra_bank_transactions where amount = 5 order by date'),
  ).toEqual([{ contact_id: double }, { contact_id: kept }])
  const [one] = await c.sql(
    `select contact_type, email, phone, tags, parent_contact_id, outstanding_balance::float as owes
     from ledgra_contacts where id = $1`,
    [kept],
  )
  expect(one).toEqual({
    contact_type: 'both',
    email: 'office@cedar.example',
    phone: '7654321',
    tags: ['vip', 'north', 'dental'],
    parent_contact_id: null,
    owes: 30,
  })
  const left = await c.sql(
    `select is_active, outstanding_balance::float as owes, merged_into_id,
       (select count(*)::int from ledgra_journal_lines where contact_id = $1) as lines,
       (select parent_contact_id from ledgra_contacts where id = $2) as above_child
     from ledgra_contacts where id = $1`,
    [double, child],
  )
  expect(left).toEqual([
    { is_active: false, owes: 0, merged_into_id: kept, lines: 0, above_child: kept },
  ])
  expect(await c.trialBalance()).toEqual(before)
  // What was theirs goes on: the rest is paid, and the bill too.
  await c.pay('invoice', sent.id, { amount: 30 })
  await c.pay('bill', bill.id, { amount: 50 })

  const back = await c.owner.client
    .from('ledgra_contacts')
    .update({ is_active: true })
    .eq('id', double)
  expect(back.error?.message).toContain('was merged into another contact')
  await expect(merge(kept, double)).rejects.toThrow('merged already')
})

it('merges nobody into someone else’s business, nor two bills into one number', async () => {
  const [customer, vendor, double] = await Promise.all([
    c.add('ledgra_contacts', { name: 'Buyer' }),
    c.add('ledgra_contacts', { name: 'Seller', contact_type: 'vendor' }),
    c.add('ledgra_contacts', { name: 'Seller Inc', contact_type: 'vendor' }),
  ])
  await expect(merge(vendor!, customer!)).rejects.toThrow('once one of them is both')
  await c.save('bill', paper(vendor!, { bill_number: 'B-7' }), lines, 'awaiting_payment')
  const twice = await c.save(
    'bill',
    paper(double!, { bill_number: 'B-7' }),
    lines,
    'awaiting_payment',
  )
  await expect(merge(double!, vendor!)).rejects.toThrow('Both have a bill B-7.')
  await c.move('bill', twice.id, 'void')
  await merge(double!, vendor!)

  const stranger = await c.backend.user('stranger')
  const { error } = await stranger.client.rpc('ledgra_merge_contacts', {
    p_source_id: customer!,
    p_target_id: vendor!,
  })
  expect(error?.code).toBe('42501')
})
