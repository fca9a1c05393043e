import { dividedBy, exact, plus, times, toDecimal } from '../fraction.ts'
import { roundTo } from '../number.ts'

/** What a warehouse holds of an item. */
export interface StockBalance {
  quantity: number
  avg_cost: number
}

export interface StockRequest {
  item_id: string
  warehouse_id: string
  source_type: string
  source_id?: string | null
  source_line_id?: string | null
  /** Now, where none is given. */
  movement_date?: string | null
  description?: string | null
  reference?: string | null
  /** Above 0 comes in, below 0 leaves; 0 changes the value alone. */
  quantity_delta: number
  /** Of what comes in. */
  unit_cost?: number | null
  /** Of what leaves, in place of the average. */
  override_unit_cost?: number | null
  /** Of a change of value alone. */
  value_delta?: number | null
}

export interface StockMovement {
  item_id: string
  warehouse_id: string
  source_type: string
  source_id: string | null
  source_line_id: string | null
  movement_date: string
  description: string | null
  reference: string | null
  quantity_delta: number
  unit_cost: number
  value_delta: number
  running_quantity: number
  running_avg_cost: number
}

const messages = {
  item_required: 'item_id is required',
  warehouse_required: 'warehouse_id is required',
  not_a_number: 'quantity_delta must be a finite number',
  zero_quantity_without_revaluation:
    'Movement with zero quantity must carry a non-zero value_delta',
  revaluation_requires_positive_qty: 'Cannot revalue a balance with zero on hand',
  revaluation_would_make_negative_value: 'Revaluation would push inventory value below zero',
  negative_unit_cost: 'unit_cost must be ≥ 0',
  inbound_needs_cost: 'Inbound movements require a unit_cost',
  insufficient_stock: 'Insufficient stock',
}

export class StockRuleError extends Error {
  readonly code: keyof typeof messages

  constructor(code: keyof typeof messages, message: string = messages[code]) {
    super(message)
    this.code = code
  }
}

/** Quantities, costs and averages to a millionth, values to the cent. */
export const roundQuantity = (value: number): number => roundTo(value, 6)
const roundMoney = (value: number): number => roundTo(value, 2)

export const stockBalanceKey = (itemId: string, warehouseId: string): string =>
  `${itemId}::${warehouseId}`

const product = (a: number, b: number) => times(exact(a), exact(b))

/**
 * What a movement makes of a balance at moving-average cost. It plans: `app.move_stock` is the same rule
 * in the database and the one that decides, since others may sell at the same moment.
 */
export function applyStockMovement(
  balance: StockBalance | null | undefined,
  request: StockRequest,
  { allowNegativeStock = false } = {},
): { next: StockBalance; movement: StockMovement } {
  const { item_id, warehouse_id, quantity_delta } = request
  if (!item_id) throw new StockRuleError('item_required')
  if (!warehouse_id) throw new StockRuleError('warehouse_required')
  if (!Number.isFinite(quantity_delta)) throw new StockRuleError('not_a_number')
  const held = roundQuantity(balance?.quantity ?? 0)
  const average = roundQuantity(balance?.avg_cost ?? 0)

  const result = (delta: number, unit_cost: number, value_delta: number, avg_cost: number) => {
    const quantity = roundQuantity(held + delta)
    return {
      next: { quantity, avg_cost },
      movement: {
        item_id,
        warehouse_id,
        source_type: request.source_type,
        source_id: request.source_id ?? null,
        source_line_id: request.source_line_id ?? null,
        movement_date: request.movement_date || new Date().toISOString(),
        description: request.description ?? null,
        reference: request.reference ?? null,
        quantity_delta: delta,
        unit_cost,
        value_delta,
        running_quantity: quantity,
        running_avg_cost: avg_cost,
      },
    }
  }

  if (quantity_delta === 0) {
    const value = roundMoney(request.value_delta ?? 0)
    if (value === 0) throw new StockRuleError('zero_quantity_without_revaluation')
    if (held <= 0) throw new StockRuleError('revaluation_requires_positive_qty')
    const worth = plus(product(held, average), exact(value))
    if (worth.over < 0n) throw new StockRuleError('revaluation_would_make_negative_value')
    return result(0, 0, value, toDecimal(dividedBy(worth, exact(held)), 6))
  }

  if (quantity_delta > 0) {
    if (request.unit_cost == null) throw new StockRuleError('inbound_needs_cost')
    const cost = roundQuantity(request.unit_cost)
    if (!(cost >= 0 && Number.isFinite(cost))) throw new StockRuleError('negative_unit_cost')
    const added = roundQuantity(quantity_delta)
    const quantity = roundQuantity(held + added)
    const worth = plus(product(held, average), product(added, cost))
    const next = quantity > 0 ? toDecimal(dividedBy(worth, exact(quantity)), 6) : 0
    return result(added, cost, toDecimal(product(added, cost), 2), next)
  }

  const taken = roundQuantity(-quantity_delta)
  if (taken > held && !allowNegativeStock) {
    const reason = `Insufficient stock: requested ${taken}, on hand ${held}`
    throw new StockRuleError('insufficient_stock', reason)
  }
  const given = request.override_unit_cost
  const cost = given != null && given >= 0 ? roundQuantity(given) : average
  return result(-taken, cost, 0 - toDecimal(product(taken, cost), 2), taken < held ? average : 0)
}
