import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { tradeFaults } from '../../../../tests/ground/tradeFaults.ts'

let c: TestCompany
let customer: string
let lamp: string
let bank: string
const today = new Date().toISOString().slice(0, 10)

beforeAll(async () => {
  c = await openTestCompany()
  customer = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Main',
    account_id: c.accounts['1010'],
  })
  const warehouse = await c.add('ledgra_warehouses', { name: 'Main' })
  lamp = await c.add('ledgra_items', { name: 'Desk lamp', track_inventory: true })
  await c.call('ledgra_post_opening_stock', {
    p_company_id: c.companyId,
    p_opening: { posting_date: today },
    p_lines: [{ item_id: lamp, warehouse_id: warehouse, quantity: 100, unit_cost: 4 }],
  })
})
afterEach(async () => {
  expect(await tradeFaults(c)).toEqual({})
})
afterAll(() => c.backend.close())

const next = (kind: string, id: string, to: string) =>
  c.call('ledgra_make_next', { p_kind: kind, p_id: id, p_to: to })
const lines = () => [{ description: 'Desk lamp', item_id: lamp, quantity: 3, unit_price: 20 }]
const order = () =>
  c.save('sales_order', { contact_id: customer, issue_date: today }, lines(), 'confirmed')
const estimate = () =>
  c.save(
    'estimate',
    { contact_id: customer, issue_date: today, expiry_date: today },
    lines(),
    'sent',
  )
const shippedNote = async () => {
  const note = await next('sales_order', (await order()).id, 'delivery_note')
  await c.move('delivery_note', note.id, 'packed')
  return c.move('delivery_note', note.id, 'shipped')
}
const statusOf = async (table: string, id: string) =>
  (await c.sql<{ status: string }>(`select status from ${table} where id = $1`, [id]))[0]!.status

it.each([
  ['sales_order', order, 'ledgra_sales_orders', 'confirmed'],
  ['estimate', estimate, 'ledgra_estimates', 'accepted'],
  ['delivery_note', shippedNote, 'ledgra_delivery_notes', 'shipped'],
] as const)('bills a %s again once its invoice is gone', async (kind, make, table, status) => {
  const source = await make()
  const draft = await next(kind, source.id, 'invoice')
  await expect(next(kind, source.id, 'invoice')).rejects.toThrow(/already/i)
  await c.move('invoice', draft.id, 'cancelled')
  await expect(next(kind, source.id, 'invoice')).rejects.toThrow(/already/i)
  await c.move('invoice', draft.id, 'draft')
  expect((await c.owner.client.from('ledgra_invoices').delete().eq('id', draft.id)).error).toBe(
    null,
  )
  expect(await statusOf(table, source.id)).toBe(status)

  const sent = await next(kind, source.id, 'invoice')
  await c.move('invoice', sent.id, 'sent')
  if (kind !== 'delivery_note') {
    await expect(c.move(kind, source.id, status)).rejects.toThrow('This was invoiced')
  }
  await c.move('invoice', sent.id, 'void')
  expect(await next(kind, source.id, 'invoice')).toMatchObject({ status: 'draft', total: 60 })
})

it('takes no more back than was sold, and a refund only with its return', async () => {
  const invoice = await c.save(
    'invoice',
    { contact_id: customer, issue_date: today, due_date: today },
    lines(),
    'sent',
  )
  const [line] = await c.sql<{ id: string }>(
    'select id from ledgra_invoice_lines where invoice_id = $1',
    [invoice.id],
  )
  const giveBack = (quantity: number, refund_method = 'bank_transfer') =>
    c.save(
      'sales_return',
      { contact_id: customer, original_invoice_id: invoice.id, refund_method },
      [{ original_invoice_line_id: line!.id, item_id: lamp, quantity, unit_price: 20 }],
    )
  const first = await giveBack(2)
  await expect(giveBack(2)).rejects.toThrow('Desk lamp: 3 were invoiced, and 4 would be returned.')
  await c.move('sales_return', first.id, 'received')
  const before = await c.trialBalance()
  await c.move('sales_return', first.id, 'refunded', { bank_account_id: bank })
  expect(await c.trialBalance(before)).toEqual({ '1010': -40, '4000': 40 })

  await expect(c.move('invoice', invoice.id, 'void')).rejects.toThrow('Take back the refund of')
  const [entry] = await c.sql<{ id: string }>(
    `select id from ledgra_journal_entries where source_id = $1 and source_step = 'refunded'`,
    [first.id],
  )
  await expect(c.call('ledgra_reverse_entry', { p_entry_id: entry!.id })).rejects.toThrow(
    'This entry belongs to return',
  )
  await c.call('ledgra_take_back_refund', { p_return_id: first.id })
  expect(await c.trialBalance(before)).toEqual({})
  expect(await statusOf('ledgra_sales_returns', first.id)).toBe('received')

  // The same where the refund is a credit note: open, it stands in the way; voided, it doesn't.
  const second = await giveBack(1, 'credit_note')
  await c.move('sales_return', second.id, 'received')
  const { refund_credit_note_id: note } = await c.move('sales_return', second.id, 'refunded')
  await c.move('credit_note', note as string, 'open')
  const takeBack = () => c.call('ledgra_take_back_refund', { p_return_id: second.id })
  await expect(takeBack()).rejects.toThrow('Void credit note')
  await c.move('credit_note', note as string, 'void')
  await takeBack()
  expect(await statusOf('ledgra_sales_returns', second.id)).toBe('received')
})

it('adds a landed cost to what is left of an item, on however many lines it came', async () => {
  const bulb = await c.add('ledgra_items', { name: 'Bulb', track_inventory: true })
  const line = { description: 'Bulb', item_id: bulb, quantity: 10, unit_price: 1 }
  const bought = await c.save(
    'purchase_order',
    { contact_id: customer, order_date: today },
    [line, line],
    'sent',
  )
  const ordered = await c.sql<{ id: string }>(
    'select id from ledgra_purchase_order_lines where po_id = $1',
    [bought.id],
  )
  const receipt = await c.save(
    'goods_receipt',
    { po_id: bought.id, receipt_date: today },
    ordered.map(({ id }) => ({ po_line_id: id, item_id: bulb, received_quantity: 10 })),
    'posted',
  )
  const [place] = await c.sql<{ warehouse_id: string }>(
    'select warehouse_id from ledgra_stock_locations where item_id = $1',
    [bulb],
  )
  await c.call('ledgra_post_adjustment', {
    p_company_id: c.companyId,
    p_header: { adjustment_date: today },
    p_lines: [{ item_id: bulb, ...place, quantity_delta: -15, reason: 'damage' }],
  })
  const before = await c.trialBalance()
  // Five of twenty are left, so a quarter of the freight is still in stock.
  const cost = await c.call('ledgra_add_landed_cost', {
    p_company_id: c.companyId,
    p_cost: { cost_date: today, amount: 20, goods_receipt_id: receipt.id },
  })
  expect(await c.trialBalance(before)).toMatchObject({ '1300': 5, '5000': 15 })
  await c.call('ledgra_take_back_landed_cost', { p_id: cost.id })
  expect(await c.trialBalance(before)).toEqual({})
})

it('leaves no cent behind where a credit in another currency is taken back', async () => {
  const paper = { contact_id: customer, issue_date: today, currency: 'EUR', exchange_rate: 3 }
  const line = [{ description: 'Hours', quantity: 1, unit_price: 1 }]
  const invoice = await c.save('invoice', { ...paper, due_date: today }, line, 'sent')
  const note = await c.save('credit_note', paper, line, 'open')
  // Five cents are worth 0.02 and then 0.01, on the note as on the invoice.
  await c.useCredit('credit_note', note.id, { invoice_id: invoice.id, amount: 0.05 })
  const [first] = await c.sql<{ id: string }>(
    'select id from ledgra_credit_uses where credit_note_id = $1',
    [note.id],
  )
  await c.useCredit('credit_note', note.id, { invoice_id: invoice.id, amount: 0.05 })
  await c.call('ledgra_take_back_credit', { p_use_id: first!.id })
})
