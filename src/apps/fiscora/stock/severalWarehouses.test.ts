import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { tradeFaults } from '../../../../tests/ground/tradeFaults.ts'
import { toReturnLine } from './returns/salesReturns.ts'

let c: TestCompany
let main: string
let shop: string
let customer: string
let vendor: string
const today = new Date().toISOString().slice(0, 10)
beforeAll(async () => {
  c = await openTestCompany()
  main = await c.add('ledgra_warehouses', { name: 'Main', is_default: true })
  shop = await c.add('ledgra_warehouses', { name: 'Shop' })
  customer = await c.add('ledgra_contacts', { name: 'Cedar Dental' })
  vendor = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
})
afterEach(async () => expect(await tradeFaults(c)).toEqual({}))
afterAll(() => c.backend.close())

const item = () =>
  c.add('ledgra_items', { name: `Lamp ${crypto.randomUUID()}`, track_inventory: true })

async function receive(item_id: string, quantity: number, unit_price: number) {
  const lines = [{ description: 'Lamp', item_id, quantity, unit_price }]
  const head = { contact_id: vendor, order_date: today }
  const { id: po_id } = await c.save('purchase_order', head, lines, 'sent')
  const [line] = await c.sql<{ id: string }>(
    'select id from ledgra_purchase_order_lines where po_id = $1',
    [po_id],
  )
  const received = [{ po_line_id: line!.id, item_id, received_quantity: quantity }]
  return c.save('goods_receipt', { po_id, receipt_date: today }, received, 'posted')
}
async function bring(item_id: string, quantity: number, from = main, to = shop) {
  const sent = await c.call('ledgra_issue_transfer', {
    p_company_id: c.companyId,
    p_header: { transfer_date: today, from_warehouse_id: from, to_warehouse_id: to },
    p_lines: [{ item_id, quantity }],
  })
  await c.call('ledgra_receive_transfer', { p_transfer_id: sent.id, p_lines: [] })
}
const valueAt = async (item_id: string, warehouse: string) =>
  (
    await c.sql<{ value: number }>(
      'select value::float from ledgra_stock_locations where item_id = $1 and warehouse_id = $2',
      [item_id, warehouse],
    )
  )[0]?.value
const ship = (p_package_id: string, p_shipment?: object) =>
  c.call('ledgra_advance_package', {
    p_package_id,
    p_status: 'shipped',
    ...(p_shipment && { p_shipment }),
  })
async function order(item_id: string, quantity: number) {
  const lines = [{ item_id, description: 'Lamp', quantity, unit_price: 50 }]
  const head = { contact_id: customer, issue_date: today }
  const { id } = await c.save('sales_order', head, lines, 'confirmed')
  const [line] = await c.sql<{ id: string }>(
    'select id from ledgra_sales_order_lines where order_id = $1',
    [id],
  )
  const pack = (pieces: number) =>
    c.call('ledgra_build_package', {
      p_company_id: c.companyId,
      p_package: { sales_order_id: id },
      p_lines: [{ line_id: line!.id, quantity: pieces }],
    })
  const send = async (pieces: number) => ship((await pack(pieces)).id)
  return { id, pack, send }
}

it('adds a landed cost to the goods where they are by now', async () => {
  const lamp = await item()
  const receipt = await receive(lamp, 10, 4)
  // Six are in the shop, two are sold, and the shop's own two cost what they did.
  const before = await receive(lamp, 2, 4)
  await c.move('goods_receipt', before.id, 'cancelled')
  await bring(lamp, 6)
  await (await order(lamp, 2)).send(2)
  const books = await c.trialBalance()
  await c.call('ledgra_add_landed_cost', {
    p_company_id: c.companyId,
    p_cost: { cost_date: today, amount: 30, goods_receipt_id: receipt.id },
  })
  expect(await c.trialBalance(books)).toEqual({ 1300: 24, 5000: 6, 5100: -30 })
  expect([await valueAt(lamp, main), await valueAt(lamp, shop)]).toEqual([14, 42])
})

it('sends a package from where its goods are, and says where that is', async () => {
  const lamp = await item()
  await receive(lamp, 3, 4)
  await bring(lamp, 3)
  const { id } = await (await order(lamp, 3)).pack(3)
  await expect(ship(id)).rejects.toThrow('requested 3, on hand 0 in Main. Elsewhere: Shop 3.')
  await ship(id, { warehouse_id: shop })
  expect(await valueAt(lamp, shop)).toBe(0)
})

it('delivers an invoice from each warehouse that has some of it', async () => {
  const lamp = await item()
  await receive(lamp, 5, 4)
  await bring(lamp, 2)
  const line = { item_id: lamp, description: 'Lamp', quantity: 4, unit_price: 9 }
  const head = { contact_id: customer, issue_date: today, due_date: today }
  const { id: p_invoice_id } = await c.save('invoice', head, [line], 'sent')
  const left = () => c.call('ledgra_undelivered_goods', { p_invoice_id })
  const deliver = (p_warehouse_id: string) =>
    c.call('ledgra_deliver_invoice', { p_invoice_id, p_warehouse_id })
  await deliver(main)
  expect(await left()).toMatchObject([{ quantity: 1, warehouse_id: shop }])
  await expect(deliver(main)).rejects.toThrow('Elsewhere: Shop 2.')
  await deliver(shop)
  expect([await left(), await valueAt(lamp, main), await valueAt(lamp, shop)]).toEqual([[], 0, 4])
  await expect(deliver(shop)).rejects.toThrow('Nothing on this invoice')
})

it('takes goods of two deliveries back at what they cost together, and none that never left', async () => {
  const lamp = await item()
  await receive(lamp, 5, 10)
  const { id, send } = await order(lamp, 8)
  await send(5)
  await receive(lamp, 5, 20)
  await send(1)
  const invoice = await c.call('ledgra_make_next', {
    p_kind: 'sales_order',
    p_id: id,
    p_to: 'invoice',
  })
  await c.move('invoice', invoice.id, 'sent')
  const [line] = await c.sql<{ id: string }>(
    'select id from ledgra_invoice_lines where invoice_id = $1',
    [invoice.id],
  )
  const books = await c.trialBalance()
  // Eight are billed and come back, of which six had left: for 50 and 20.
  for (const quantity of [4, 4]) {
    const back = { original_invoice_line_id: line!.id, item_id: lamp, quantity, unit_price: 50 }
    const head = { contact_id: customer, original_invoice_id: invoice.id }
    await c.save('sales_return', head, [back], 'received')
  }
  expect(await c.trialBalance(books)).toEqual({ 1300: 70, 5000: -70 })
})

it('refunds a line’s share of its amount, however little a piece costs', () => {
  const line = { id: 'l', item_id: null, description: 'Bolt', tax_amount: 0 }
  const share = (amount: number, all: number, before: number, quantity: number) => {
    const entry = { line: { ...line, amount, quantity: all }, before, quantity, currency: 'EUR' }
    const { unit_price } = toReturnLine({ ...entry, restock: true, condition: 'new' })
    return Math.round(unit_price * quantity * 1e6) / 1e6
  }
  expect(share(33.33, 4000, 0, 4000)).toBe(33.33)
  expect([0, 1, 2].map((before) => share(10, 3, before, 1))).toEqual([3.33, 3.34, 3.33])
})
