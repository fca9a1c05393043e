import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let warehouse: string
let customer: string
beforeAll(async () => {
  c = await openTestCompany()
  warehouse = await c.add('ledgra_warehouses', { name: 'Main', is_default: true })
  customer = await c.add('ledgra_contacts', { name: 'Cedar Dental' })
})
afterAll(() => c.backend.close())

const item = async (quantity: number) => {
  const id = await c.add('ledgra_items', { name: crypto.randomUUID(), track_inventory: true })
  await c.call('ledgra_post_opening_stock', {
    p_company_id: c.companyId,
    p_opening: { posting_date: '2026-08-01' },
    p_lines: [{ item_id: id, warehouse_id: warehouse, quantity, unit_cost: 4 }],
  })
  return id
}
const order = async (item_id: string, quantity: number) => {
  const lines = [{ item_id, description: 'Lamp', quantity, unit_price: 9 }]
  const { id } = await c.save(
    'sales_order',
    { contact_id: customer, issue_date: '2026-08-20' },
    lines,
    'confirmed',
  )
  const [line] = await c.sql<{ id: string }>(
    'select id from ledgra_sales_order_lines where order_id = $1',
    [id],
  )
  return { id, line: line!.id }
}
const pack = ({ id, line }: { id: string; line: string }, quantity: number) =>
  c.call('ledgra_build_package', {
    p_company_id: c.companyId,
    p_package: { sales_order_id: id },
    p_lines: [{ line_id: line, quantity }],
  })
const advance = (p_package_id: string, p_status: string, p_shipment?: object) =>
  c.call('ledgra_advance_package', { p_package_id, p_status, ...(p_shipment && { p_shipment }) })
const stateOf = async (line: string) =>
  (
    await c.sql(
      `select l.shipped_quantity::float as shipped, l.backorder_quantity::float as open, o.status, i.quantity_on_hand::float as held
       from ledgra_sales_order_lines l join ledgra_sales_orders o on o.id = l.order_id join ledgra_items i on i.id = l.item_id
       where l.id = $1`,
      [line],
    )
  )[0]

it('sends goods once, from the package through its delivery note', async () => {
  const sold = await order(await item(12), 10)
  await expect(pack(sold, 10.001)).rejects.toThrow('Line 1: cannot pack 10.001 — only 10 remaining')
  await expect(pack(sold, 0)).rejects.toThrow('Select at least one line with quantity > 0')
  const parcel = await pack(sold, 3)
  expect(await stateOf(sold.line)).toEqual({
    shipped: 3,
    open: 7,
    status: 'partially_shipped',
    held: 12,
  })
  const before = await c.trialBalance()
  await expect(
    advance(parcel.id, 'shipped', { carrier: 'Swift', tracking_url: 'javascript:alert(1)' }),
  ).rejects.toThrow('Tracking URL must start with')
  await advance(parcel.id, 'shipped', { carrier: 'Swift', tracking_number: 'S-1' })
  expect(await stateOf(sold.line)).toEqual({
    shipped: 3,
    open: 7,
    status: 'partially_shipped',
    held: 9,
  })
  expect(await c.trialBalance(before)).toEqual({ 1300: -12, 5000: 12 })
  await expect(advance(parcel.id, 'shipped')).rejects.toThrow('Only packed packages can be shipped')

  const rest = await pack(sold, 7)
  expect(await stateOf(sold.line)).toMatchObject({ shipped: 10, open: 0, status: 'shipped' })
  await advance(rest.id, 'cancelled')
  expect(await stateOf(sold.line)).toEqual({
    shipped: 3,
    open: 7,
    status: 'partially_shipped',
    held: 9,
  })
})

it('releases the back-orders that the stock covers, and promises nothing twice', async () => {
  const lamp = await item(13)
  const lines: string[] = []
  for (const [quantity, promised] of [
    [7, 1],
    [7, 2],
    [5, 3],
  ] as const) {
    const sold = await order(lamp, quantity)
    await advance((await pack(sold, 1)).id, 'shipped')
    await c.sql('update ledgra_sales_order_lines set promise_date = $2 where id = $1', [
      sold.line,
      `2026-09-0${promised}`,
    ])
    lines.push(sold.line)
  }
  const release = () => c.call('ledgra_release_backorders', { p_company_id: c.companyId })
  // 10 on hand for 6, 6 and 4. The other test's order of 7 has its own goods.
  const released = async () =>
    (
      await c.sql<{ id: string }>(
        `select id from ledgra_sales_order_lines where id = any ($1) and backorder_status = 'released'`,
        [lines],
      )
    )
      .map(({ id }) => lines.indexOf(id))
      .sort()
  await release()
  expect(await released()).toEqual([0, 2])
  expect(await release()).toBe(0)
  expect(await released()).toEqual([0, 2])
})

it('has a supplier send goods, and books their bill as cost of what was sold', async () => {
  const lamp = await item(2)
  const sold = await order(lamp, 3)
  const vendor = await c.add('ledgra_contacts', { name: 'Brass & Sons', contact_type: 'vendor' })
  const send = (quantity: number) =>
    c.call('ledgra_create_drop_shipment', {
      p_company_id: c.companyId,
      p_shipment: { sales_order_id: sold.id, vendor_id: vendor },
      p_lines: [{ line_id: sold.line, quantity, unit_cost: 5 }],
    })
  await expect(send(4)).rejects.toThrow("that much isn't left to send")
  const shipment = await send(3)
  await expect(send(3)).rejects.toThrow("that much isn't left to send")
  await expect(pack(sold, 1)).rejects.toThrow('its supplier ships it')
  await c.call('ledgra_advance_drop_shipment', { p_id: shipment.id, p_status: 'shipped' })
  expect(await stateOf(sold.line)).toEqual({ shipped: 3, open: 0, status: 'shipped', held: 2 })
  const before = await c.trialBalance()
  const bill = await c.call('ledgra_make_next', {
    p_kind: 'purchase_order',
    p_id: shipment.purchase_order_id,
    p_to: 'bill',
  })
  await c.move('bill', bill.id, 'awaiting_payment')
  expect(await c.trialBalance(before)).toEqual({ 5000: 15, 2000: -15 })
})
