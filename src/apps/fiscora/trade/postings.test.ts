import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { tradeFaults } from '../../../../tests/ground/tradeFaults.ts'

let c: TestCompany
let customer: string
let vendor: string
let item: string
let bank: string
let tax: string
/** Where the books stood before the test. */
let before: Record<string, number>
const today = new Date().toISOString().slice(0, 10)
const sold = (price: number, more: object = {}) => ({
  description: 'Desk lamp',
  quantity: 1,
  unit_price: price,
  ...more,
})
const posted = () => c.trialBalance(before)
const dates = { issue_date: today, due_date: today }

beforeAll(async () => {
  c = await openTestCompany()
  customer = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  vendor = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  await c.add('ledgra_warehouses', { name: 'Main', is_default: true })
  item = await c.add('ledgra_items', { name: 'Desk lamp', track_inventory: true })
  bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Operating',
    account_id: c.accounts['1010'],
  })
  tax = await c.add('ledgra_tax_rates', { name: 'VAT 15%', rate: 15 })
})
beforeEach(async () => {
  before = await c.trialBalance()
})
afterEach(async () => {
  expect(await tradeFaults(c)).toEqual({})
})
afterAll(() => c.backend.close())

const invoice = (lines: object[], status?: string, more: object = {}) =>
  c.save('invoice', { contact_id: customer, ...dates, ...more }, lines, status)
const bill = (lines: object[], more: object = {}) =>
  c.save('bill', { contact_id: vendor, ...dates, ...more }, lines, 'awaiting_payment')

/** Orders goods and receives them, as one receipt. */
async function receive(quantity: number, unitCost: number) {
  const order = await c.save(
    'purchase_order',
    { contact_id: vendor, order_date: today },
    [{ description: 'Desk lamp', item_id: item, quantity, unit_price: unitCost }],
    'sent',
  )
  const [line] = await c.sql<{ id: string }>(
    'select id from ledgra_purchase_order_lines where po_id = $1',
    [order.id],
  )
  const receipt = await c.save(
    'goods_receipt',
    { po_id: order.id, receipt_date: today },
    [
      {
        po_line_id: line!.id,
        item_id: item,
        ordered_quantity: quantity,
        received_quantity: quantity,
      },
    ],
    'posted',
  )
  return { order, line: line!.id, receipt }
}

it('invoices: receivables against revenue by account and tax', async () => {
  const { id, status, total } = await invoice(
    [
      sold(60, { account_id: c.accounts['4100'], tax_rate_id: tax }),
      sold(40, { tax_rate_id: tax }),
    ],
    'sent',
  )
  expect([status, total]).toEqual(['sent', 115])
  expect(await posted()).toEqual({ 1200: 115, 4100: -60, 4000: -40, 2200: -15 })
  await c.move('invoice', id, 'void')
  expect(await posted()).toEqual({})
})

it('customer pays: the bank chosen, else clearing, against receivables', async () => {
  const { id } = await invoice([sold(100)], 'sent')
  expect(await c.pay('invoice', id, { amount: 30, bank_account_id: bank })).toMatchObject({
    status: 'partial',
    amount_due: 70,
  })
  // A cent too much is taken, and goes to rounding.
  expect(await c.pay('invoice', id, { amount: 70.01 })).toMatchObject({
    status: 'paid',
    amount_due: 0,
  })
  expect(await posted()).toEqual({ 1010: 30, 1090: 70.01, 4000: -100, 8900: -0.01 })

  const payments = await c.sql<{ id: string }>(
    'select id from ledgra_invoice_payments where invoice_id = $1 order by amount',
    [id],
  )
  await expect(c.move('invoice', id, 'void')).rejects.toThrow('is paid or used in part')
  for (const payment of payments)
    await c.call('ledgra_delete_payment', { p_kind: 'invoice', p_payment_id: payment.id })
  await c.move('invoice', id, 'void')
  expect(await posted()).toEqual({})
})

it('retainers and credit notes: received or opened, applied, refunded and taken back', async () => {
  const { id } = await invoice([sold(100)], 'sent')
  const retainer = await c.save(
    'retainer',
    { contact_id: customer, amount: 50 },
    undefined,
    'open',
    {
      bank_account_id: bank,
    },
  )
  expect(await posted()).toEqual({ 1200: 100, 4000: -100, 1010: 50, 2400: -50 })
  const note = await c.save('credit_note', { contact_id: customer, total: 40 }, undefined, 'open')
  expect(await posted()).toEqual({ 1200: 100, 4000: -60, 1010: 50, 2400: -90 })

  await c.useCredit('retainer', retainer.id, { invoice_id: id, amount: 50 })
  await c.useCredit('credit_note', note.id, { invoice_id: id, amount: 25 })
  expect(await posted()).toEqual({ 1200: 25, 4000: -60, 1010: 50, 2400: -15 })
  await expect(
    c.useCredit('credit_note', note.id, { bank_account_id: bank, amount: 15.02 }),
  ).rejects.toThrow('Amount exceeds available credit ($15.00)')
  expect(
    await c.useCredit('credit_note', note.id, { bank_account_id: bank, amount: 15 }),
  ).toMatchObject({
    status: 'closed',
    amount_applied: 25,
    amount_refunded: 15,
    amount_remaining: 0,
  })
  expect(await posted()).toEqual({ 1200: 25, 4000: -60, 1010: 35 })

  const [use] = await c.sql<{ id: string }>(
    'select id from ledgra_credit_uses where retainer_id = $1',
    [retainer.id],
  )
  await c.call('ledgra_take_back_credit', { p_use_id: use!.id })
  expect(await posted()).toEqual({ 1200: 75, 4000: -60, 1010: 35, 2400: -50 })
})

it('a return repaid without a credit note: revenue and tax against the bank', async () => {
  const { id } = await invoice([sold(20, { quantity: 2, tax_rate_id: tax })], 'sent')
  before = await c.trialBalance()
  const [line] = await c.sql<{ id: string }>(
    'select id from ledgra_invoice_lines where invoice_id = $1',
    [id],
  )
  const back = await c.save(
    'sales_return',
    { contact_id: customer, original_invoice_id: id, refund_method: 'bank' },
    [{ original_invoice_line_id: line!.id, quantity: 1, unit_price: 20, tax_amount: 3 }],
    'received',
  )
  expect(back.refund_amount).toBe(23)
  await c.move('sales_return', back.id, 'refunded', { bank_account_id: bank })
  expect(await posted()).toEqual({ 4000: 20, 2200: 3, 1010: -23 })
})

it('goods received, billed at another price, and paid in a run', async () => {
  const { line } = await receive(10, 4)
  expect(await posted()).toEqual({ 1300: 40, 2050: -40 })
  const lamps = { description: 'Desk lamp', po_line_id: line }
  const first = await bill([
    { ...lamps, quantity: 4, unit_price: 4.5, tax_rate_id: tax },
    { description: 'Freight', quantity: 1, unit_price: 7, account_id: c.accounts['6000'] },
  ])
  expect(await posted()).toEqual({ 1300: 40, 2050: -24, 5200: 2, 6000: 7, 1410: 2.7, 2000: -27.7 })
  const second = await bill([{ ...lamps, quantity: 6, unit_price: 4 }])
  expect(await posted()).toMatchObject({ 1300: 40, 5200: 2, 2000: -51.7 })
  expect(await posted()).not.toHaveProperty('2050')

  const run = await c.save(
    'payment_run',
    { payment_date: today, bank_account_id: bank },
    [
      { bill_id: first.id, amount: 27.7 },
      { bill_id: second.id, amount: 20 },
    ],
    'processed',
  )
  expect(run).toMatchObject({ status: 'processed', total_amount: 47.7, line_count: 2 })
  expect(await posted()).toMatchObject({ 2000: -4, 1010: -47.7 })
  await c.move('payment_run', run.id, 'void')
  expect(await posted()).toMatchObject({ 2000: -51.7 })
})

it('supplier credits: opened against purchases, applied to what we owe', async () => {
  const { id } = await bill([{ description: 'Paper', quantity: 1, unit_price: 80 }])
  const credit = await c.save(
    'vendor_credit',
    { contact_id: vendor, amount: 30 },
    undefined,
    'open',
  )
  expect(await posted()).toEqual({ 5100: 50, 2000: -80, 1250: 30 })
  await c.useCredit('vendor_credit', credit.id, { bill_id: id, amount: 30 })
  expect(await posted()).toEqual({ 5100: 50, 2000: -50 })
})

it('landed cost: to the goods still there, and to cost of goods for those already sold', async () => {
  const fresh = await c.add('ledgra_items', { name: 'Floor lamp', track_inventory: true })
  const old = item
  item = fresh
  const { receipt } = await receive(10, 4)
  item = old
  await c
    .save(
      'delivery_note',
      { contact_id: customer },
      [{ item_id: fresh, description: 'Floor lamp', quantity: 4 }],
      'packed',
    )
    .then(({ id }) => c.move('delivery_note', id, 'shipped'))
  expect(await posted()).toEqual({ 1300: 24, 2050: -40, 5000: 16 })
  await c.call('ledgra_add_landed_cost', {
    p_company_id: c.companyId,
    p_cost: {
      cost_date: today,
      amount: 20,
      goods_receipt_id: receipt.id,
      account_id: c.accounts['6000'],
    },
  })
  expect(await posted()).toEqual({ 1300: 36, 2050: -40, 5000: 24, 6000: -20 })
})

it('paid at another rate than booked: the difference is a realised gain or loss', async () => {
  // 100 euros, worth 125 dollars when invoiced and 130, then 110, when paid.
  const { id } = await invoice([sold(100)], 'sent', { currency: 'EUR', exchange_rate: 0.8 })
  expect(await posted()).toEqual({ 1200: 125, 4000: -125 })
  await c.pay('invoice', id, { amount: 52, bank_account_id: bank, exchange_rate: 0.77 })
  expect(await posted()).toEqual({ 1200: 60, 4000: -125, 1010: 67.53, 7300: -2.53 })
  await c.pay('invoice', id, { amount: 48, bank_account_id: bank, exchange_rate: 0.9 })
  expect(await posted()).toEqual({ 4000: -125, 1010: 120.86, 7300: -2.53, 8300: 6.67 })
})

it('a foreign supplier: goods at the rate of their receipt, the bill and its payment at their own', async () => {
  const order = await c.save(
    'purchase_order',
    { contact_id: vendor, order_date: today, currency: 'EUR', exchange_rate: 0.8 },
    [{ description: 'Desk lamp', item_id: item, quantity: 10, unit_price: 8 }],
    'sent',
  )
  const [line] = await c.sql<{ id: string }>(
    'select id from ledgra_purchase_order_lines where po_id = $1',
    [order.id],
  )
  await c.save(
    'goods_receipt',
    { po_id: order.id, receipt_date: today },
    [{ po_line_id: line!.id, item_id: item, received_quantity: 10 }],
    'posted',
  )
  expect(await posted()).toEqual({ 1300: 100, 2050: -100 })
  const { id } = await bill(
    [{ description: 'Desk lamp', po_line_id: line!.id, quantity: 10, unit_price: 8 }],
    { currency: 'EUR', exchange_rate: 0.75 },
  )
  expect(await posted()).toEqual({ 1300: 100, 5200: 6.67, 2000: -106.67 })
  const run = await c.save(
    'payment_run',
    { payment_date: today, bank_account_id: bank, currency: 'EUR', exchange_rate: 0.7 },
    [{ bill_id: id, amount: 80 }],
    'processed',
  )
  expect(run.journal_entry_id).toBeTruthy()
  expect(await posted()).toEqual({ 1300: 100, 5200: 6.67, 1010: -114.29, 8300: 7.62 })
})

it('goods that come back are worth what they left at, and a receipt can be taken back', async () => {
  const lamp = await c.add('ledgra_items', { name: 'Wall lamp', track_inventory: true })
  const old = item
  item = lamp
  await receive(4, 10)
  const note = await c.save(
    'delivery_note',
    { contact_id: customer },
    [{ item_id: lamp, description: 'Wall lamp', quantity: 3 }],
    'packed',
  )
  await c.move('delivery_note', note.id, 'shipped')
  const { receipt } = await receive(4, 20)
  expect(await posted()).toEqual({ 1300: 90, 2050: -120, 5000: 30 })
  await c.save(
    'sales_return',
    { contact_id: customer },
    [
      { item_id: lamp, quantity: 1, unit_price: 30 },
      { item_id: lamp, quantity: 1, unit_price: 30, restock: false },
    ],
    'received',
  )
  expect(await posted()).toEqual({ 1300: 100, 2050: -120, 5000: 20 })
  await c.move('goods_receipt', receipt.id, 'cancelled')
  expect(await posted()).toEqual({ 1300: 20, 2050: -40, 5000: 20 })
  item = old
})

it('keeps the control accounts and the stock account at what the records say', async () => {
  const [books] = await c.sql(`select
    (select sum(outstanding_balance) from ledgra_contacts)::float as contacts,
    (select sum(amount_due / coalesce(exchange_rate, 1)) from ledgra_invoices where status <> 'draft')::float as receivable,
    (select sum(amount_due / coalesce(exchange_rate, 1)) from ledgra_bills where status <> 'draft')::float as payable,
    (select sum(value) from ledgra_stock_locations)::float as stock,
    (select sum(value_delta) from ledgra_stock_movements)::float as moved,
    (select sum(quantity_on_hand * cost_price) from ledgra_items)::float as valued`)
  const balance = await c.trialBalance()
  const { contacts, receivable, payable, stock, moved, valued } = books as Record<string, number>
  expect(receivable).toBeCloseTo(balance['1200']!)
  expect(payable).toBeCloseTo(-balance['2000']!)
  expect(contacts).toBeCloseTo(receivable! - payable!)
  for (const value of [stock, moved, valued]) expect(value).toBeCloseTo(balance['1300']!)
})
