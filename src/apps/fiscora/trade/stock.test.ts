import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Json } from '#lib/database.generated.ts'
import { applyStockMovement, type StockBalance } from '#lib/trade/applyStockMovement.ts'
import { priceLine } from '#lib/trade/priceLines.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let warehouse: string
beforeAll(async () => {
  c = await openTestCompany()
  warehouse = await c.add('ledgra_warehouses', { name: 'Main', is_default: true })
})
afterAll(() => c.backend.close())

interface Move {
  quantity_delta: number
  unit_cost?: number
  override_unit_cost?: number
  value_delta?: number
}

const addItem = () =>
  c.add('ledgra_items', { name: `Lamp ${crypto.randomUUID()}`, track_inventory: true })
const move = async (item_id: string, movement: Move, allow = false) => {
  await c.sql('select app.move_stock($1, $2, $3, $4, $5)', [
    c.companyId,
    'adjustment',
    { date: '2026-08-27', description: 'Test' },
    JSON.stringify([{ item_id, warehouse_id: warehouse, ...movement }]),
    allow,
  ])
}
const held = async (item: string) => {
  const [at] = await c.sql<StockBalance>(
    `select quantity_on_hand::float as quantity, avg_cost::float from ledgra_stock_locations where item_id = $1`,
    [item],
  )
  return at ?? { quantity: 0, avg_cost: 0 }
}

it('follows the moving average of a textbook example', async () => {
  // Bought 40 at 10, sold 20, bought 30 at 15, sold 30: 590 sold, and 20 left that are worth 260.
  const item = await addItem()
  for (const step of [
    { quantity_delta: 40, unit_cost: 10 },
    { quantity_delta: -20 },
    { quantity_delta: 30, unit_cost: 15 },
    { quantity_delta: -30 },
  ])
    await move(item, step)
  const [sold] = await c.sql(
    `select -sum(value_delta)::float as cost from ledgra_stock_movements where item_id = $1 and quantity_delta < 0`,
    [item],
  )
  expect(sold).toEqual({ cost: 590 })
  expect(await held(item)).toEqual({ quantity: 20, avg_cost: 13 })
  const [kept] = await c.sql(
    'select quantity_on_hand::float, cost_price::float from ledgra_items where id = $1',
    [item],
  )
  expect(kept).toEqual({ quantity_on_hand: 20, cost_price: 13 })
})

it('keeps one rule for plans and for the books', async () => {
  const at = (quantity: number, avg_cost: number) => ({ quantity, avg_cost })
  for (const [before, movement, result, allow] of [
    [null, { quantity_delta: 10, unit_cost: 4.5 }, at(10, 4.5)],
    [at(10, 4), { quantity_delta: 10, unit_cost: 6 }, at(20, 5)],
    [at(10, 4), { quantity_delta: 5, unit_cost: 0 }, at(15, 2.666667)],
    [at(10, 4), { quantity_delta: 0, value_delta: 20 }, at(10, 6)],
    [at(3, 4), { quantity_delta: -3 }, at(0, 0)],
    [at(2, 4), { quantity_delta: -3 }, at(-1, 0), true],
    [at(2, 4), { quantity_delta: -3 }, 'Insufficient stock: requested 3, on hand 2'],
    [at(10, 4), { quantity_delta: 0, value_delta: -50 }, 'Revaluation would push inventory value'],
    [null, { quantity_delta: 0, value_delta: 5 }, 'Cannot revalue a balance with zero on hand'],
    [null, { quantity_delta: 0 }, 'Movement with zero quantity must carry'],
    [null, { quantity_delta: 1 }, 'Inbound movements require a unit_cost'],
    [null, { quantity_delta: 1, unit_cost: -1 }, 'unit_cost must be ≥ 0'],
  ] as [StockBalance | null, Move, StockBalance | string, boolean?][]) {
    const item = await addItem()
    if (before) {
      await move(item, { quantity_delta: before.quantity, unit_cost: before.avg_cost })
    }
    const request = { item_id: item, warehouse_id: warehouse, source_type: 'grn', ...movement }
    const plan = () => applyStockMovement(before, request, { allowNegativeStock: allow ?? false })
    const name = JSON.stringify([before, movement])
    if (typeof result === 'string') {
      expect(plan, name).toThrow(result)
      await expect(move(item, movement, allow), name).rejects.toThrow(result)
    } else {
      expect(plan().next, name).toEqual(result)
      await move(item, movement, allow)
      expect(await held(item), name).toEqual(result)
    }
  }
})

it('shares what is left among what is there, whatever some of it left at', async () => {
  const item = await addItem()
  const before = await c.trialBalance()
  await move(item, { quantity_delta: 10, unit_cost: 4 })
  await move(item, { quantity_delta: -4, override_unit_cost: 7 })
  expect(await held(item)).toEqual({ quantity: 6, avg_cost: 2 })
  await move(item, { quantity_delta: -4, override_unit_cost: 7 })
  // Never less than nothing: 28 were asked of a stock worth 12.
  expect(await held(item)).toEqual({ quantity: 2, avg_cost: 0 })
  expect(await c.trialBalance(before)).toEqual({ 5300: 16, 5000: -16 })
})

it('leaves no value in an overdrawn location, and fills it up again at the whole price', async () => {
  const item = await addItem()
  const before = await c.trialBalance()
  await move(item, { quantity_delta: 2, unit_cost: 4 })
  await move(item, { quantity_delta: -7 }, true)
  // Seven issued at 4 took 28 off a stock worth 8: the 20 too much go back.
  expect(await c.trialBalance(before)).toEqual({ 5300: 20, 5000: -20 })
  await move(item, { quantity_delta: 10, unit_cost: 12 })
  expect(await held(item)).toEqual({ quantity: 5, avg_cost: 24 })
  expect(await c.trialBalance(before)).toMatchObject({ 1300: 120 })
})

it('sells the last piece once, to whoever is first', async () => {
  const item = await addItem()
  await move(item, { quantity_delta: 1, unit_cost: 30 })
  const colleague = await c.backend.user('colleague')
  const { data: workspace } = await c.owner.client.from('workspaces').select('id').single()
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role) values ($1, $2, 'editor')`,
    [workspace!.id, colleague.id],
  )
  const pack = async () =>
    (await c.save('delivery_note', {}, [{ item_id: item, quantity: 1 }], 'packed')).id
  const notes = [await pack(), await pack()]
  const sales = await Promise.allSettled([
    c.move('delivery_note', notes[0]!, 'shipped', {}, c.owner),
    c.move('delivery_note', notes[1]!, 'shipped', {}, colleague),
  ])
  const refused = sales.filter((sale) => sale.status === 'rejected')
  expect(refused.map(({ reason }) => reason.message)).toEqual([
    'Insufficient stock: requested 1, on hand 0',
  ])
  expect(await held(item)).toEqual({ quantity: 0, avg_cost: 0 })
  const left = await c.sql(
    `select from ledgra_delivery_notes where id = any ($1) and status = 'packed'`,
    [notes],
  )
  expect(left).toHaveLength(1)
})

it.each(['half_up', 'half_even', 'down', 'up'] as const)(
  'prices lines as the screen does, rounding %s',
  async (rounding) => {
    await c.call('ledgra_merge_settings', {
      p_company_id: c.companyId,
      p_patch: { preferences: { rounding } },
    })
    const rate = await c.add('ledgra_tax_rates', { name: 'VAT 7.5%', rate: 7.5 })
    const lines = [
      { quantity: 1.1, unit_price: 1.15 },
      { quantity: 3, unit_price: 0.335, discount_percent: 12.5 },
      { quantity: 7, unit_price: 19.99, discount_amount: 0.5, tax_amount: 2.005 },
      { quantity: 0.333, unit_price: 1000.05, discount_percent: 100 },
      { quantity: 1, unit_price: 0.125 },
      { quantity: 1, unit_price: 0.135 },
    ].flatMap((line) => [line, { ...line, tax_rate_id: rate }])
    const [priced] = await c.sql<{ lines: Record<string, number>[] }>(
      'select app.price_lines($1, $2, 2) as lines',
      [c.companyId, JSON.stringify(lines.map((line) => ({ description: 'x', ...line }))) as Json],
    )
    const { lines: stored } = priced!
    for (const [i, line] of lines.entries()) {
      expect(stored[i], JSON.stringify(line)).toMatchObject(
        priceLine(line, 'tax_rate_id' in line ? 7.5 : null, 2, rounding),
      )
    }
  },
)
