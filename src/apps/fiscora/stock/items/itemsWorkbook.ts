import { roundTo } from '#lib/number.ts'
import type { WorkbookSpec } from '#lib/reports/workbook.ts'
import { itemTypeLabel } from './itemRules.ts'
import type { FinanceItem } from './useItems.ts'

interface Titles {
  company: string
  subtitle: string
  currency: string
}

export const itemsWorkbook = (items: readonly FinanceItem[], titles: Titles): WorkbookSpec => ({
  filename: 'items',
  title: 'Items',
  ...titles,
  sheets: [
    {
      name: 'Items',
      note: 'Stock value = quantity on hand × cost price (tracked items only).',
      columns: [
        { header: 'SKU', width: 16 },
        { header: 'Name', width: 34 },
        { header: 'Type', width: 14 },
        { header: 'Sell Price', kind: 'money' },
        { header: 'Cost', kind: 'money' },
        { header: 'Qty on Hand', kind: 'qty' },
        { header: 'Stock Value', kind: 'money' },
        { header: 'Active', width: 9 },
        { header: 'Description', width: 40 },
        { header: 'Purchase Description', width: 40 },
      ],
      rows: items.map((item) => ({
        kind: 'data',
        cells: [
          item.sku,
          item.name,
          itemTypeLabel(item.item_type),
          item.unit_price,
          item.cost_price,
          item.track_inventory ? item.quantity_on_hand : null,
          item.track_inventory ? roundTo(item.quantity_on_hand * item.cost_price, 2) : null,
          item.is_active ? 'Yes' : 'No',
          item.description,
          item.purchase_description,
        ],
      })),
    },
  ],
})
