import { roundTo } from '#lib/number.ts'
import {
  applyStockMovement,
  type StockBalance,
  type StockMovement,
  stockBalanceKey,
} from '#lib/trade/applyStockMovement.ts'
import { type PostingLine, postingLines, sumByAccount } from '../kit/postingLines.ts'

interface TransferItem {
  name: string
  track_inventory: boolean
  inventory_account_id: string | null
}

interface TransferIssueLine {
  line_id: string
  item_id: string | null
  quantity: number
  description?: string | null
}

interface TransferImpact {
  line_id: string
  item_name: string
  quantity: number
  unit_cost: number
  value: number
  inventory_account_id: string | null
}

export interface TransferPlan {
  impacts: TransferImpact[]
  movements: { line_id: string; movement: StockMovement }[]
  validations: { code: string; message: string; line_id?: string }[]
  totalValue: number
}

/** What a transfer takes out of its source, and what stands in its way. It writes nothing. */
export function planTransferIssue(
  header: { from_warehouse_id: string | null; to_warehouse_id: string | null },
  lines: readonly TransferIssueLine[],
  items: ReadonlyMap<string, TransferItem>,
  balances: ReadonlyMap<string, StockBalance>,
  defaults: { inventory: string | null },
  {
    movementDate,
    allowNegativeStock = false,
  }: { movementDate?: string; allowNegativeStock?: boolean } = {},
): TransferPlan {
  const { from_warehouse_id: from, to_warehouse_id: to } = header
  const plan: TransferPlan = { impacts: [], movements: [], validations: [], totalValue: 0 }
  const refuse = (code: string, message: string, line_id?: string) =>
    void plan.validations.push({ code, message, ...(line_id && { line_id }) })
  if (!from) refuse('missing_from_warehouse', 'Pick a source warehouse.')
  if (!to) refuse('missing_to_warehouse', 'Pick a destination warehouse.')
  if (from && from === to)
    refuse('same_warehouse', 'Source and destination warehouses must differ.')
  if (lines.length === 0) {
    refuse('no_lines', 'Add at least one transfer line.')
    return plan
  }
  const working = new Map(balances)
  const used = new Set<string>()
  for (const { line_id, item_id, quantity, description } of lines) {
    const item = item_id ? items.get(item_id) : undefined
    if (!item_id) refuse('missing_item', 'Pick an item.', line_id)
    else if (!item) refuse('missing_item', 'Item not found.', line_id)
    else if (!item.track_inventory)
      refuse('untracked_item', `${item.name} is not a stocked item.`, line_id)
    else if (!(Number.isFinite(quantity) && quantity > 0))
      refuse('bad_quantity', 'Quantity must be > 0.', line_id)
    else if (used.has(item_id))
      refuse(
        'duplicate_line_item',
        `${item.name} appears on more than one line — combine them.`,
        line_id,
      )
    else {
      used.add(item_id)
      if (!from) continue
      const key = stockBalanceKey(item_id, from)
      const balance = working.get(key) ?? { quantity: 0, avg_cost: 0 }
      if (balance.quantity < quantity && !allowNegativeStock) {
        refuse(
          'insufficient_stock',
          `${item.name}: only ${balance.quantity} on hand at source (need ${quantity}).`,
          line_id,
        )
        continue
      }
      const { next, movement } = applyStockMovement(
        balance,
        {
          item_id,
          warehouse_id: from,
          source_type: 'transfer_out',
          source_line_id: line_id,
          movement_date: movementDate,
          quantity_delta: -quantity,
          description,
        },
        { allowNegativeStock },
      )
      working.set(key, next)
      plan.movements.push({ line_id, movement })
      plan.impacts.push({
        line_id,
        item_name: item.name,
        quantity,
        unit_cost: movement.unit_cost,
        value: Math.abs(movement.value_delta),
        inventory_account_id: item.inventory_account_id ?? defaults.inventory,
      })
    }
  }
  plan.totalValue = roundTo(
    plan.impacts.reduce((total, { value }) => total + value, 0),
    2,
  )
  return plan
}

type TransferPosting =
  { ok: true; lines: PostingLine[]; total: number } | { ok: false; reason: string; message: string }

/** The goods leave the inventory accounts and wait in transit. */
export function buildTransferIssuePosting(
  { impacts, totalValue }: Pick<TransferPlan, 'impacts' | 'totalValue'>,
  inTransitAccountId: string | null,
): TransferPosting {
  const refuse = (reason: string, message: string) => ({ ok: false as const, reason, message })
  if (impacts.length === 0) return refuse('no_lines', 'No issuable lines.')
  if (!inTransitAccountId) {
    return refuse(
      'missing_in_transit_account',
      'Set an Inventory-in-transit account on the transfer or in Default Accounts.',
    )
  }
  const homeless = impacts.find(({ inventory_account_id }) => !inventory_account_id)
  if (homeless) {
    return refuse('missing_inventory_account', `${homeless.item_name} has no inventory account.`)
  }
  const credits = sumByAccount(
    impacts.map(({ inventory_account_id, value }) => [inventory_account_id!, value]),
  )
  return {
    ok: true,
    total: totalValue,
    lines: [
      {
        account_id: inTransitAccountId,
        debit: totalValue,
        credit: 0,
        description: 'Transfer — in transit',
      },
      ...postingLines('credit', credits, 'Transfer — issued from source'),
    ],
  }
}
