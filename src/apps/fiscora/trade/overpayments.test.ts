import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { tradeFaults } from '../../../../tests/ground/tradeFaults.ts'

let c: TestCompany
let bank: string
let aster: string
let lumen: string
let lamp: string
let before: Record<string, number>
const today = new Date().toISOString().slice(0, 10)
const dates = { issue_date: today, due_date: today }
const one = async (text: string, id: string) => (await c.sql<{ id: string }>(text, [id]))[0]!.id

beforeAll(async () => {
  c = await openTestCompany()
  bank = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Main', account_id: c.accounts['1010'] },
  })
  aster = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  lumen = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  await c.add('ledgra_warehouses', { name: 'Main', is_default: true })
  lamp = await c.add('ledgra_items', { name: 'Lamp', track_inventory: true })
})
beforeEach(async () => {
  before = await c.trialBalance()
})
afterAll(async () => {
  expect(await tradeFaults(c)).toEqual({})
  await c.backend.close()
})

it('ties a bill that came first to its order, and moves its cost to the goods', async () => {
  const line = { description: 'Lamp', item_id: lamp, quantity: 10, unit_price: 5 }
  const bill = await c.save('bill', { contact_id: lumen, ...dates }, [line], 'awaiting_payment')
  await c.pay('bill', bill.id, { amount: 50, payment_date: today, bank_account_id: bank })
  expect(await c.trialBalance(before)).toEqual({ 5100: 50, 1010: -50 })
  const order = await c.save(
    'purchase_order',
    { contact_id: lumen, order_date: today },
    [line],
    'sent',
  )
  expect(await c.call('ledgra_bills_before_order', { p_po_id: order.id })).toMatchObject([
    { id: bill.id },
  ])
  await c.call('ledgra_tie_bill', { p_bill_id: bill.id, p_po_id: order.id })
  expect(await c.trialBalance(before)).toEqual({ 2050: 50, 1010: -50 })
  expect(await c.call('ledgra_bills_before_order', { p_po_id: order.id })).toEqual([])
  const po_line_id = await one(
    'select id from ledgra_purchase_order_lines where po_id = $1',
    order.id,
  )
  await c.save(
    'goods_receipt',
    { po_id: order.id, receipt_date: today },
    [{ po_line_id, item_id: lamp, received_quantity: 10 }],
    'posted',
  )
  expect(await c.trialBalance(before)).toEqual({ 1300: 50, 1010: -50 })
})

it('takes back goods that were delivered by mistake, also once their invoice is void', async () => {
  const invoice = await c.save(
    'invoice',
    { contact_id: aster, ...dates },
    [{ description: 'Lamp', item_id: lamp, quantity: 4, unit_price: 9 }],
    'sent',
  )
  const note = await c.call('ledgra_deliver_invoice', { p_invoice_id: invoice.id })
  await c.move('invoice', invoice.id, 'void')
  expect(await c.trialBalance(before)).toEqual({ 1300: -20, 5000: 20 })
  await c.move('delivery_note', note.id, 'cancelled')
  expect(await c.trialBalance(before)).toEqual({})
})

it('keeps what a customer paid too much, and lets it go with the payment', async () => {
  const invoice = await c.save(
    'invoice',
    { contact_id: aster, ...dates },
    [{ description: 'Advice', quantity: 1, unit_price: 119.99 }],
    'sent',
  )
  const payment = { amount: 150, payment_date: today, bank_account_id: bank }
  await expect(c.pay('invoice', invoice.id, payment)).rejects.toThrow('exceeds balance due')
  await c.pay('invoice', invoice.id, { ...payment, keeps_rest: true })
  expect(await c.trialBalance(before)).toEqual({ 1010: 150, 4000: -119.99, 2400: -30.01 })
  const p_payment_id = await one(
    'select id from ledgra_invoice_payments where invoice_id = $1',
    invoice.id,
  )
  await c.call('ledgra_delete_payment', { p_kind: 'invoice', p_payment_id })
  expect(await c.trialBalance(before)).toEqual({ 1200: 119.99, 4000: -119.99 })
})

it('books what a vendor pays back in money', async () => {
  const credit = await c.save(
    'vendor_credit',
    { contact_id: lumen, issue_date: today, amount: 80 },
    undefined,
    'open',
  )
  await c.useCredit('vendor_credit', credit.id, { bank_account_id: bank, amount: 30 })
  const rest = await c.useCredit('vendor_credit', credit.id, { bank_account_id: bank, amount: 50 })
  expect(rest).toMatchObject({ status: 'closed', amount_remaining: 0 })
  expect(await c.trialBalance(before)).toEqual({ 1010: 80, 5100: -80 })
  const p_use_id = await one(
    'select id from ledgra_credit_uses where vendor_credit_id = $1 and amount = 50',
    credit.id,
  )
  await c.call('ledgra_take_back_credit', { p_use_id })
  expect(await c.sql('select amount_remaining::int as left from ledgra_vendor_credits')).toEqual([
    { left: 50 },
  ])
})

it('counts no opening balance twice, in whatever order they come', async () => {
  const savings = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Savings', account_id: c.accounts['1020'] },
  })
  await c.call('ledgra_post_bank_opening', {
    ...{ p_bank_account_id: savings, p_date: '2026-10-31', p_amount: 5000 },
  })
  expect(
    await c.sql('select balance::int from ledgra_bank_accounts where id = $1', [savings]),
  ).toEqual([{ balance: 5000 }])
  // The old program's trial balance has the same account.
  const line = (code: string, debit: number) => ({
    account_id: c.accounts[code],
    ...(debit > 0 ? { debit } : { credit: -debit }),
  })
  expect(
    await c.call('ledgra_import_records', {
      ...{ p_company_id: c.companyId, p_kind: 'opening' },
      p_records: [
        {
          ...{ date: '2026-10-31', description: 'Opening balances', import_key: '' },
          lines: [line('1020', 5000), line('1500', 700), line('3000', -5700)],
        },
      ],
    }),
  ).toEqual([{}])
  expect(await c.trialBalance(before)).toEqual({ 1020: 5000, 1500: 700, 3000: -5700 })
})
