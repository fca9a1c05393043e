/** Goods and papers in any order that a working day brings, with a ledger kept beside the system's own. */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { roundTo } from '#lib/number.ts'
import { applyStockMovement, type StockBalance } from '#lib/trade/applyStockMovement.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { tradeFaults } from '../../../../tests/ground/tradeFaults.ts'

let c: TestCompany
let customer: string
let vendor: string
let stores: string[]
let items: string[]
const today = new Date().toISOString().slice(0, 10)

beforeAll(async () => {
  c = await openTestCompany()
  customer = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  vendor = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  stores = [
    await c.add('ledgra_warehouses', { name: 'Main', is_default: true }),
    await c.add('ledgra_warehouses', { name: 'Shop' }),
  ]
  items = await Promise.all(
    ['Lamp', 'Bulb'].map((name) => c.add('ledgra_items', { name, track_inventory: true })),
  )
})
afterAll(() => c.backend.close())

/** Something that moved goods. What came with a receipt is struck out when the receipt is taken back. */
interface Event {
  place: string
  quantity_delta: number
  unit_cost?: number
  receipt?: string
  /** From here on, each piece costs its share of the value that is left. */
  shares?: true
}
interface Bought {
  id: string
  line: string
  item: string
  ordered: number
  price: number
  received: number
  bills: { id: string; quantity: number; amount: number }[]
  receipts: { id: string; quantity: number; place: string }[]
}
interface Sold {
  id: string
  line: string
  item: string
  quantity: number
  cost: number
  returned: number
  place: string
}

const cents = (amount: number) => roundTo(amount, 2)

class Ledger {
  events: Event[] = []
  /** What each place holds and is worth: always worked out from the first event on. */
  at(place: string) {
    let balance: StockBalance = { quantity: 0, avg_cost: 0 }
    let value = 0
    for (const event of this.events.filter((each) => each.place === place)) {
      const { quantity_delta, unit_cost, shares } = event
      if (shares) {
        if (balance.quantity) balance.avg_cost = roundTo(value / balance.quantity, 6)
        continue
      }
      const request = { item_id: place, warehouse_id: place, source_type: '', quantity_delta }
      const { next, movement } = applyStockMovement(balance, { ...request, unit_cost })
      balance = next
      value = balance.quantity > 0 ? cents(value + movement.value_delta) : 0
    }
    return { ...balance, value }
  }
}

/** The same numbers for the same seed. */
const random = (seed: number) => () => {
  seed = (seed * 48_271) % 2_147_483_647
  return seed / 2_147_483_647
}

it('agrees to the piece and the cent with a ledger kept by hand, whatever comes first', async () => {
  const next = random(20_270_101)
  const upTo = (most: number) => 1 + Math.floor(next() * most)
  const one = <T>(list: readonly T[]): T | undefined => list[Math.floor(next() * list.length)]
  const ledger = new Ledger()
  const bought: Bought[] = []
  const sold: Sold[] = []
  const placeOf = (item: string, store: string) => `${item} ${store}`
  const storeOf = (place: string) => place.split(' ')[1]!

  const billed = ({ bills }: Bought) => bills.reduce((total, { quantity }) => total + quantity, 0)
  const bill = async (order: Bought, quantity: number) => {
    const unit_price = order.price + one([0, 0, 0.35, -0.2])!
    const lines = [{ description: 'Goods', item_id: order.item, quantity, unit_price }]
    const head = { contact_id: vendor, issue_date: today, due_date: today }
    const { id, total } = await c.save(
      'bill',
      { ...head, purchase_order_id: order.id },
      lines,
      'awaiting_payment',
    )
    order.bills.push({ id, quantity, amount: total as number })
  }
  const receive = async (order: Bought, quantity: number) => {
    const store = one(stores)!
    const { id } = await c.save(
      'goods_receipt',
      { po_id: order.id, receipt_date: today, warehouse_id: store },
      [{ po_line_id: order.line, item_id: order.item, received_quantity: quantity }],
      'posted',
    )
    const place = placeOf(order.item, store)
    order.received += quantity
    order.receipts.push({ id, quantity, place })
    ledger.events.push({ place, quantity_delta: quantity, unit_cost: order.price, receipt: id })
  }
  const ship = async (item: string, store: string, quantity: number) => {
    const place = placeOf(item, store)
    const { value } = ledger.at(place)
    const lines = [{ description: 'Goods', item_id: item, quantity, unit_price: 30 }]
    const dates = { issue_date: today, due_date: today }
    const { id } = await c.save('invoice', { contact_id: customer, ...dates }, lines, 'sent')
    await c.call('ledgra_deliver_invoice', { p_invoice_id: id, p_warehouse_id: store })
    const [line] = await c.sql<{ id: string }>(
      'select id from ledgra_invoice_lines where invoice_id = $1',
      [id],
    )
    ledger.events.push({ place, quantity_delta: -quantity })
    const cost = cents(value - ledger.at(place).value) / quantity
    sold.push({ id, line: line!.id, item, quantity, cost, returned: 0, place })
  }
  /** Somewhere with goods, and how many there are. */
  const full = () =>
    one(
      items.flatMap((item) =>
        stores.flatMap((store) => {
          const { quantity } = ledger.at(placeOf(item, store))
          return quantity > 1 ? [{ item, store, quantity }] : []
        }),
      ),
    )

  const steps: Record<string, () => Promise<unknown> | undefined> = {
    order: async () => {
      const item = one(items)!
      const [ordered, price] = [upTo(40), cents(1 + next() * 9)]
      const lines = [{ description: 'Goods', item_id: item, quantity: ordered, unit_price: price }]
      const head = { contact_id: vendor, order_date: today }
      const { id } = await c.save('purchase_order', head, lines, 'sent')
      const [line] = await c.sql<{ id: string }>(
        'select id from ledgra_purchase_order_lines where po_id = $1',
        [id],
      )
      const empty = { received: 0, bills: [], receipts: [] }
      bought.push({ id, line: line!.id, item, ordered, price, ...empty })
    },
    receive: () => {
      const order = one(bought.filter(({ received, ordered }) => received < ordered))
      return order && receive(order, upTo(order.ordered - order.received))
    },
    bill: () => {
      const order = one(bought.filter((each) => billed(each) < each.ordered))
      return order && bill(order, upTo(order.ordered - billed(order)))
    },
    'void a bill': async () => {
      const order = one(bought.filter(({ bills }) => bills.length > 0))
      const last = order?.bills.pop()
      if (last) await c.move('bill', last.id, 'void')
    },
    'take a receipt back': async () => {
      const order = one(bought.filter(({ bills, receipts }) => !bills.length && receipts.length))
      const last = order?.receipts.at(-1)
      if (!last || ledger.at(last.place).quantity < last.quantity) return
      const without = new Ledger()
      without.events = ledger.events.filter(({ receipt }) => receipt !== last.id)
      // Sold before their like had come: nobody would say that they were never there.
      try {
        without.at(last.place)
      } catch {
        return
      }
      await c.move('goods_receipt', last.id, 'cancelled')
      order!.receipts.pop()
      order!.received -= last.quantity
      ledger.events = without.events.filter(({ place, shares }) => !shares || place !== last.place)
      ledger.events.push({ place: last.place, quantity_delta: 0, shares: true })
    },
    ship: () => {
      const from = full()
      return from && ship(from.item, from.store, upTo(from.quantity - 1))
    },
    return: async () => {
      const sale = one(sold.filter(({ quantity, returned }) => returned < quantity))
      if (!sale) return
      const quantity = upTo(sale.quantity - sale.returned)
      const back = { original_invoice_line_id: sale.line, item_id: sale.item, quantity }
      await c.save(
        'sales_return',
        { contact_id: customer, original_invoice_id: sale.id },
        [{ ...back, unit_price: 30 }],
        'received',
      )
      sale.returned += quantity
      const unit_cost = roundTo(sale.cost, 6)
      ledger.events.push({ place: sale.place, quantity_delta: quantity, unit_cost })
    },
    transfer: async () => {
      const from = full()
      if (!from) return
      const to = stores.find((store) => store !== from.store)!
      const quantity = upTo(from.quantity - 1)
      const { avg_cost } = ledger.at(placeOf(from.item, from.store))
      const sent = await c.call('ledgra_issue_transfer', {
        p_company_id: c.companyId,
        p_header: { transfer_date: today, from_warehouse_id: from.store, to_warehouse_id: to },
        p_lines: [{ item_id: from.item, quantity }],
      })
      await c.call('ledgra_receive_transfer', { p_transfer_id: sent.id, p_lines: [] })
      ledger.events.push(
        { place: placeOf(from.item, from.store), quantity_delta: -quantity },
        { place: placeOf(from.item, to), quantity_delta: quantity, unit_cost: avg_cost },
      )
    },
    'count while shipping': async () => {
      const from = full()
      if (!from || from.quantity < 4) return
      const { id: p_count_id } = await c.call('ledgra_create_stock_count', {
        p_company_id: c.companyId,
        p_header: { warehouse_id: from.store, count_date: today },
        p_item_ids: [from.item],
      })
      await c.call('ledgra_freeze_stock_count', { p_count_id })
      const [line] = await c.sql<{ id: string }>(
        'select id from ledgra_stock_count_lines where count_id = $1',
        [p_count_id],
      )
      await ship(from.item, from.store, 1)
      // One is missing, whatever left before and after the counting.
      const counted_quantity = from.quantity - 2
      await c.call('ledgra_save_count_entries', {
        p_count_id,
        p_entries: [{ line_id: line!.id, counted_quantity }],
      })
      await ship(from.item, from.store, 1)
      for (const [p_from, p_to] of [
        ['in_progress', 'counted'],
        ['counted', 'approved'],
      ]) {
        await c.call('ledgra_move_stock_count', { p_count_id, p_from, p_to })
      }
      await c.call('ledgra_post_stock_count', { p_count_id })
      ledger.events.push({ place: placeOf(from.item, from.store), quantity_delta: -1 })
    },
  }

  const compare = async (step: string) => {
    expect(await tradeFaults(c), step).toEqual({})
    const held = await c.sql<{ place: string; quantity: number; value: number }>(
      `select item_id || ' ' || warehouse_id as place, quantity_on_hand::float as quantity, value::float
       from ledgra_stock_locations`,
    )
    for (const { place, quantity, value } of held) {
      const own = ledger.at(place)
      expect({ quantity, value }, `${step} in ${storeOf(place)}`).toEqual({
        quantity: own.quantity,
        value: own.value,
      })
    }
  }
  await steps.order!()
  const names = Object.keys(steps)
  for (let n = 0; n < 120; n++) {
    const name = one(names)!
    await steps[name]!()
    await compare(`${n}: ${name}`)
  }

  // Once all has come and is billed, nothing waits, and every price difference has been booked once.
  for (const order of bought) {
    if (order.received < order.ordered) await receive(order, order.ordered - order.received)
    if (billed(order) < order.ordered) await bill(order, order.ordered - billed(order))
  }
  await compare('the end')
  const balance = await c.trialBalance()
  expect(balance['2050']).toBeUndefined()
  const difference = bought.flatMap(({ bills, receipts, price }) => [
    ...bills.map(({ amount }) => amount),
    ...receipts.map(({ quantity }) => -cents(quantity * price)),
  ])
  expect(balance['5200'] ?? 0).toBe(cents(difference.reduce((total, each) => total + each, 0)))
})
