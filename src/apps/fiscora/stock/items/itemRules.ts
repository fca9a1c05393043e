import { toNumber } from '#lib/number.ts'

export const itemTypes = {
  product: 'Goods',
  service: 'Service',
  non_inventory: 'Non-inventory',
} as const
export type ItemType = keyof typeof itemTypes

export const isItemType = (value: unknown): value is ItemType =>
  typeof value === 'string' && Object.hasOwn(itemTypes, value)

export const itemTypeLabel = (type: string): string =>
  isItemType(type) ? itemTypes[type] : 'Goods'

const costingMethods = ['moving_average'] as const
const longestName = 200
const longestSku = 64

/** Whatever a form, a file or another record says of an item. */
export interface ItemValues {
  name?: string | null
  sku?: string | null
  item_type?: string | null
  costing_method?: string | null
  track_inventory?: boolean | null
  unit_price?: number | string | null
  cost_price?: number | string | null
  income_account_id?: string | null
  expense_account_id?: string | null
  inventory_account_id?: string | null
  cogs_account_id?: string | null
  tax_rate_id?: string | null
  purchase_tax_rate_id?: string | null
  preferred_vendor_id?: string | null
  reorder_point?: number | string | null
}

export interface ItemIssue {
  field: keyof ItemValues
  severity: 'error' | 'warning'
  message: string
}

const numberOf = (value: unknown) => {
  const number = typeof value === 'string' ? toNumber(value) : Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}

/** The values as they are stored: only what is kept in stock has stock accounts and a reorder point. */
export function normalizeItem(values: ItemValues) {
  const item_type = isItemType(values.item_type) ? values.item_type : 'product'
  const isStockable = item_type === 'product'
  const track_inventory = isStockable && values.track_inventory !== false
  const { reorder_point } = values
  return {
    name: (values.name ?? '').trim(),
    sku: values.sku?.trim() || null,
    item_type,
    costing_method:
      costingMethods.find((known) => known === values.costing_method) ?? 'moving_average',
    track_inventory,
    unit_price: numberOf(values.unit_price),
    cost_price: numberOf(values.cost_price),
    income_account_id: values.income_account_id || null,
    expense_account_id: values.expense_account_id || null,
    inventory_account_id: (isStockable && values.inventory_account_id) || null,
    cogs_account_id: (isStockable && values.cogs_account_id) || null,
    tax_rate_id: values.tax_rate_id || null,
    purchase_tax_rate_id: values.purchase_tax_rate_id || null,
    preferred_vendor_id: values.preferred_vendor_id || null,
    reorder_point:
      track_inventory && reorder_point != null && reorder_point !== ''
        ? numberOf(reorder_point)
        : null,
  }
}

/** What is wrong with an item. A warning doesn't keep it from being saved. */
export function validateItem(values: ItemValues): ItemIssue[] {
  const item = normalizeItem(values)
  const issues: ItemIssue[] = []
  const refuse = (field: ItemIssue['field'], isWrong: boolean, message: string) =>
    isWrong && issues.push({ field, severity: 'error', message })

  refuse('name', !item.name, 'Name is required')
  refuse('name', item.name.length > longestName, `Name must be ≤ ${longestName} characters`)
  refuse('sku', (item.sku?.length ?? 0) > longestSku, `SKU must be ≤ ${longestSku} characters`)
  refuse('unit_price', item.unit_price < 0, 'Sales price cannot be negative')
  refuse('cost_price', item.cost_price < 0, 'Cost price cannot be negative')
  if (item.unit_price > 0 && item.cost_price > item.unit_price) {
    issues.push({
      field: 'cost_price',
      severity: 'warning',
      message: 'Cost is higher than sales price — margin will be negative',
    })
  }
  const lacks = (
    field: 'income_account_id' | 'expense_account_id' | 'inventory_account_id' | 'cogs_account_id',
    message: string,
  ) => refuse(field, !item[field], message)
  if (item.item_type === 'product') {
    lacks('income_account_id', 'Stocked products need an income (revenue) account')
    lacks('inventory_account_id', 'Stocked products need an inventory asset account')
    lacks('cogs_account_id', 'Stocked products need a COGS account')
  } else if (item.item_type === 'service') {
    lacks('income_account_id', 'Services need an income (revenue) account')
  } else {
    lacks('income_account_id', 'Non-inventory items need an income account')
    lacks('expense_account_id', 'Non-inventory items need a purchase expense account')
  }
  refuse('reorder_point', (item.reorder_point ?? 0) < 0, 'Reorder point cannot be negative')
  return issues
}

/** A tracked item with no more on hand than its reorder point. */
export const isLow = (item: { reorder_point: number | null; quantity_on_hand: number }): boolean =>
  item.reorder_point !== null && item.quantity_on_hand <= item.reorder_point
