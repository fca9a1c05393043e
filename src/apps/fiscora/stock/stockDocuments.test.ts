import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let main: string
let shop: string
let before: Record<string, number>
beforeAll(async () => {
  c = await openTestCompany()
  main = await c.add('ledgra_warehouses', { name: 'Main', is_default: true })
  shop = await c.add('ledgra_warehouses', { name: 'Shop' })
})
beforeEach(async () => {
  before = await c.trialBalance()
})
afterAll(async () => {
  // Whatever was done: each inventory account holds what its stock is worth.
  const [stock] = await c.sql('select sum(value)::float as value from ledgra_stock_locations')
  expect(stock).toEqual({ value: (await c.trialBalance())[1300] })
  await c.backend.close()
})

const item = async (quantity = 0, unit_cost = 0) => {
  const id = await c.add('ledgra_items', {
    name: `Lamp ${crypto.randomUUID()}`,
    track_inventory: true,
  })
  if (quantity) {
    await c.call('ledgra_post_opening_stock', {
      p_company_id: c.companyId,
      p_opening: { posting_date: '2026-08-01', reference: ' FY26 ' },
      p_lines: [{ item_id: id, warehouse_id: main, quantity, unit_cost }],
    })
    before = await c.trialBalance()
  }
  return id
}
const adjust = (lines: object[], header: object = {}, allow = false) =>
  c.call('ledgra_post_adjustment', {
    p_company_id: c.companyId,
    p_header: { adjustment_date: '2026-08-27', ...header },
    p_lines: lines,
    p_allow_negative_stock: allow,
  })
const held = async (id: string, warehouse = main) => {
  const [at] = await c.sql(
    `select quantity_on_hand::float as quantity, avg_cost::float as cost, value::float
     from ledgra_stock_locations where item_id = $1 and warehouse_id = $2`,
    [id, warehouse],
  )
  return at
}

it('posts every reason of an adjustment to its own account', async () => {
  const id = await item(100, 4)
  const line = { item_id: id, warehouse_id: main }
  for (const [change, entry] of [
    [
      { reason: 'shrinkage', quantity_delta: -2 },
      { 1300: -8, 5300: 8 },
    ],
    [
      { reason: 'damage', quantity_delta: -3 },
      { 1300: -12, 5310: 12 },
    ],
    [
      { reason: 'damage', quantity_delta: 1 },
      { 1300: 4, 4900: -4 },
    ],
    [
      { reason: 'found_stock', quantity_delta: -1 },
      { 1300: -4, 4900: 4 },
    ],
    [
      { reason: 'cycle_count', quantity_delta: -5 },
      { 1300: -20, 5300: 20 },
    ],
    [
      { reason: 'found_stock', quantity_delta: 10, unit_cost_override: 15 },
      { 1300: 150, 4900: -150 },
    ],
    [
      { reason: 'revaluation', value_delta: -10, quantity_delta: 9 },
      { 1300: -10, 5320: 10 },
    ],
  ] as const) {
    const start = await c.trialBalance()
    await adjust([{ ...line, ...change }])
    expect(await c.trialBalance(start), JSON.stringify(change)).toEqual(entry)
  }
  expect(await held(id)).toEqual({ quantity: 100, cost: 5, value: 500 })
})

it('posts an adjustment whole or not at all', async () => {
  const id = await item(5, 2)
  const free = await item()
  const loss = { item_id: id, warehouse_id: main, reason: 'shrinkage' }
  const found = { item_id: free, warehouse_id: main, reason: 'found_stock', quantity_delta: 3 }
  for (const [lines, reason] of [
    [
      [
        { ...loss, quantity_delta: -1 },
        { ...loss, quantity_delta: -5 },
      ],
      'Insufficient stock: requested 5, on hand 4',
    ],
    [[found], 'Nothing to post: no value-changing lines on this adjustment.'],
    [[{ ...loss, warehouse_id: null }], 'Line 1 is missing a warehouse.'],
    [[], 'Add at least one line with item + warehouse before posting.'],
  ] as const)
    await expect(adjust([...lines])).rejects.toThrow(reason)
  expect(await c.trialBalance(before)).toEqual({})
  expect(await held(id)).toMatchObject({ quantity: 5 })
})

it('keeps what is under way, and what never arrived, in transit', async () => {
  const id = await item(10, 2.5)
  const issue = (lines: object[], to = shop) =>
    c.call('ledgra_issue_transfer', {
      p_company_id: c.companyId,
      p_header: { transfer_date: '2026-08-28', from_warehouse_id: main, to_warehouse_id: to },
      p_lines: lines,
    })
  await expect(issue([{ item_id: id, quantity: 11 }])).rejects.toThrow('Insufficient stock')
  await expect(issue([{ item_id: id, quantity: 1 }], main)).rejects.toThrow('must differ')
  const transfer = await issue([{ item_id: id, quantity: 4 }])
  expect(transfer).toMatchObject({ status: 'issued', total_value: 10, in_transit_value: 10 })
  expect(await c.trialBalance(before)).toEqual({ 1300: -10, 1310: 10 })

  const [line] = await c.sql<{ id: string }>(
    'select id from ledgra_stock_transfer_lines where transfer_id = $1',
    [transfer.id],
  )
  const receive = (quantity_received: number) =>
    c.call('ledgra_receive_transfer', {
      p_transfer_id: transfer.id,
      p_lines: [{ line_id: line!.id, quantity_received }],
    })
  await expect(receive(5)).rejects.toThrow('between 0 and 4 can arrive')
  expect(await receive(3)).toMatchObject({ status: 'received', in_transit_value: 2.5 })
  expect(await c.trialBalance(before)).toEqual({ 1300: -2.5, 1310: 2.5 })
  expect(await held(id, shop)).toEqual({ quantity: 3, cost: 2.5, value: 7.5 })
  await expect(receive(1)).rejects.toThrow('was already received')
})

it('merges opening stock into the average, against opening equity', async () => {
  const id = await item(10, 2)
  const open = (unit_cost: number, quantity = 10) =>
    c.call('ledgra_post_opening_stock', {
      p_company_id: c.companyId,
      p_opening: { posting_date: '2026-08-02' },
      p_lines: [{ item_id: id, warehouse_id: main, quantity, unit_cost }],
    })
  await expect(open(0)).rejects.toThrow('Unit cost must be > 0 when quantity > 0')
  await open(4)
  expect(await held(id)).toEqual({ quantity: 20, cost: 3, value: 60 })
  expect(await c.trialBalance(before)).toEqual({ 1300: 40, 3800: -40 })
})

it('posts what a count found, and only that', async () => {
  // 8 of 10 lamps at 2.50: 5.00 lost. 7 of 5 cables at 1.20: 2.40 found. All of the plugs.
  const [lamp, cable, plug] = [await item(10, 2.5), await item(5, 1.2), await item(3, 9)]
  const count = await c.call('ledgra_create_stock_count', {
    p_company_id: c.companyId,
    p_header: { warehouse_id: main, count_date: '2026-08-30' },
    p_item_ids: [lamp, cable, plug],
  })
  const p_count_id = count.id
  const post = () => c.call('ledgra_post_stock_count', { p_count_id })
  const move = (p_from: string, p_to: string) =>
    c.call('ledgra_move_stock_count', { p_count_id, p_from, p_to })
  const lines = await c.sql<{ id: string; item_id: string }>(
    'select id, item_id from ledgra_stock_count_lines where count_id = $1',
    [count.id],
  )
  const enter = (counted: (number | null)[]) =>
    c.call('ledgra_save_count_entries', {
      p_count_id,
      p_entries: [lamp, cable, plug].map((id, i) => ({
        line_id: lines.find((line) => line.item_id === id)!.id,
        counted_quantity: counted[i],
      })),
    })
  await c.call('ledgra_freeze_stock_count', { p_count_id })
  await enter([8, 7, null])
  await expect(post()).rejects.toThrow('Only an approved count can be posted.')
  await move('in_progress', 'counted')
  await expect(enter([8, 7, 3])).rejects.toThrow('stay as they are')
  await expect(move('in_progress', 'counted')).rejects.toThrow('Someone else')
  await move('counted', 'approved')
  await expect(post()).rejects.toThrow('1 line still need to be counted.')
  await move('approved', 'counted')
  await move('counted', 'in_progress')
  await enter([8, 7, 3])
  // Sold while the others still counted: the difference holds, whatever is there by now.
  const sold = [{ item_id: lamp, warehouse_id: main, quantity_delta: -4, reason: 'other' }]
  await adjust(sold, { adjustment_date: new Date().toISOString().slice(0, 10) })
  before = await c.trialBalance()
  await move('in_progress', 'counted')
  await move('counted', 'approved')
  expect(await post()).toMatchObject({ movements: 2, total_value_delta: -2.6 })
  expect(await c.trialBalance(before)).toEqual({ 1300: -2.6, 5300: 5, 4900: -2.4 })
  expect(await held(lamp)).toMatchObject({ quantity: 4 })
  await expect(post()).rejects.toThrow('Only an approved count can be posted.')
})
