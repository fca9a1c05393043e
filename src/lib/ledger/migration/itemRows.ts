import { roundTo } from '#lib/number.ts'
import { nameKey } from '#lib/text.ts'
import { isGone } from './contactRows.ts'
import type { ItemRecord } from './records.ts'
import { type ParseOutcome, type SheetTable, sheetRows } from './sheetTable.ts'

export const itemColumns = {
  name: ['name', 'item name', 'product name', 'product/service name', 'item', 'product'],
  sku: ['sku', 'item code', 'product code', 'code'],
  description: ['description', 'sales description'],
  purchaseDescription: ['purchase description'],
  type: ['type', 'item type', 'product type', 'product/service type'],
  price: [
    'rate',
    'sales price',
    'selling price',
    'sell price',
    'unit price',
    'price',
    'sales rate',
    'amount',
  ],
  cost: [
    'purchase price',
    'purchase rate',
    'cost',
    'cost price',
    'purchase cost',
    'purchase amount',
  ],
  status: ['status', 'active', 'is active'],
  onHand: ['quantity on hand', 'qty on hand', 'stock on hand', 'opening stock', 'on hand'],
} as const

function itemTypeOf(text: string): ItemRecord['item_type'] {
  if (/non.?inventory/.test(text)) return 'non_inventory'
  return /inventory|stock|product|goods/.test(text) ? 'product' : 'service'
}

export function parseItemRows(table: SheetTable): ParseOutcome<ItemRecord> {
  const rows: ItemRecord[] = []
  const warnings: string[] = []
  const taken = new Set<string>()
  let stocked = 0
  for (const row of sheetRows(table, itemColumns)) {
    const name = row.text('name')
    if (!name || isGone(row.text('status'))) continue
    if (taken.has(nameKey(name))) {
      warnings.push(`${row.label}: duplicate item "${name}" — first occurrence kept`)
      continue
    }
    taken.add(nameKey(name))
    const type = row.text('type').toLowerCase()
    const bought = row.text('purchaseDescription')
    // What the other program counted is counted here as well.
    const hasStock = row.text('onHand') !== ''
    const isStocked =
      itemTypeOf(type) === 'product' ? /inventory|stock/.test(type) || hasStock : hasStock && !type
    rows.push({
      name,
      sku: row.text('sku') || null,
      description: row.text('description') || null,
      ...(bought && { purchase_description: bought }),
      item_type: isStocked ? 'product' : itemTypeOf(type),
      track_inventory: isStocked,
      // A screw may cost 0.0125.
      unit_price: roundTo(row.amount('price') ?? 0, 6),
      cost_price: roundTo(row.amount('cost') ?? 0, 6),
    })
    warnings.push(...row.faults)
    if (isStocked && row.amount('onHand')) stocked += 1
  }
  if (stocked > 0) {
    // Stock has a value in the books, and that comes with the opening balances.
    warnings.push(
      `${table.sheetName}: the quantities of ${stocked} ${stocked === 1 ? 'item' : 'items'} are not brought in. Count them in afterwards, with a stock adjustment.`,
    )
  }
  return {
    rows,
    warnings,
    errors: rows.length ? [] : [`${table.sheetName}: no item rows found`],
  }
}
