import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let customer: string
let vendor: string
let lamp: string
const today = new Date().toISOString().slice(0, 10)

beforeAll(async () => {
  c = await openTestCompany()
  customer = await c.add('ledgra_contacts', { name: 'Aster Studio', payment_terms: 0 })
  vendor = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  await c.add('ledgra_warehouses', { name: 'Main' })
  lamp = await c.add('ledgra_items', { name: 'Desk lamp', track_inventory: true })
})
afterAll(() => c.backend.close())

const next = (kind: string, id: string, to: string) =>
  c.call('ledgra_make_next', { p_kind: kind, p_id: id, p_to: to })

it('orders, receives in parts and bills what came, then sells it in parts and bills it once', async () => {
  const tax = await c.add('ledgra_tax_rates', { name: 'VAT 10%', rate: 10 })
  const bought = await c.save('purchase_order', { contact_id: vendor, order_date: today }, [
    { description: 'Desk lamp', item_id: lamp, quantity: 10, unit_price: 4, tax_amount: 5 },
    { description: 'Freight', quantity: 1, unit_price: 6 },
  ])
  await expect(next('purchase_order', bought.id, 'bill')).rejects.toThrow('Send the PO before')
  await c.move('purchase_order', bought.id, 'sent')
  const [line] = await c.sql<{ id: string }>(
    `select id from ledgra_purchase_order_lines where po_id = $1 and position = 0`,
    [bought.id],
  )
  await c.save(
    'goods_receipt',
    { po_id: bought.id, receipt_date: today },
    [{ po_line_id: line!.id, item_id: lamp, received_quantity: 6 }],
    'posted',
  )
  // Six lamps with six tenths of the tax, and the freight, which nobody receives.
  expect(await next('purchase_order', bought.id, 'bill')).toMatchObject({
    subtotal: 30,
    tax_total: 3,
    purchase_order_id: bought.id,
  })
  await expect(next('purchase_order', bought.id, 'bill')).rejects.toThrow('already has a linked')

  const estimate = await c.save(
    'estimate',
    { contact_id: customer, issue_date: today, expiry_date: today },
    [
      { description: 'Desk lamp', item_id: lamp, quantity: 5, unit_price: 20, tax_rate_id: tax },
      { description: 'Installation', quantity: 1, unit_price: 50, discount_percent: 20 },
    ],
    'sent',
  )
  const order = await next('estimate', estimate.id, 'sales_order')
  expect(order).toMatchObject({ status: 'open', total: 150, source_estimate_id: estimate.id })
  await expect(next('estimate', estimate.id, 'invoice')).rejects.toThrow('already converted')

  const note = await next('sales_order', order.id, 'delivery_note')
  const [installation] = await c.sql<{ id: string }>(
    `delete from ledgra_delivery_note_lines where delivery_note_id = $1 and item_id is null returning id`,
    [note.id],
  )
  expect(installation).toBeTruthy()
  await c.sql('update ledgra_delivery_note_lines set quantity = 2 where delivery_note_id = $1', [
    note.id,
  ])
  await expect(next('delivery_note', note.id, 'invoice')).rejects.toThrow('Ship the delivery note')
  await c.move('delivery_note', note.id, 'packed')
  await c.move('delivery_note', note.id, 'shipped')
  expect(await next('delivery_note', note.id, 'invoice')).toMatchObject({
    total: 44,
    due_date: today,
  })
  const [shipped] = await c.sql('select status from ledgra_sales_orders where id = $1', [order.id])
  expect(shipped).toEqual({ status: 'partially_shipped' })
  const late = await next('sales_order', order.id, 'delivery_note')
  // The other three lamps and the installation.
  const rest = await next('sales_order', order.id, 'invoice')
  expect(rest).toMatchObject({ subtotal: 100, tax_total: 6, status: 'draft' })
  await expect(next('sales_order', order.id, 'invoice')).rejects.toThrow('Already converted')
  await c.move('delivery_note', late.id, 'packed')
  await c.move('delivery_note', late.id, 'shipped')
  await expect(next('delivery_note', late.id, 'invoice')).rejects.toThrow(
    'invoiced with their order',
  )
})
