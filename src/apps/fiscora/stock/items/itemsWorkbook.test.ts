import { expect, it } from 'vitest'
import { parseMigrationFile } from '#lib/ledger/migration/parseFile.ts'
import { buildWorkbook } from '#lib/reports/buildWorkbook.ts'
import { readTableFile } from '#lib/tables/readTableFile.ts'
import { itemsWorkbook } from './itemsWorkbook.ts'
import type { FinanceItem } from './useItems.ts'

it('lists items so that an import reads them as they were', async () => {
  const item = (more: Partial<FinanceItem>) =>
    ({
      sku: '007',
      item_type: 'product',
      unit_price: 1234.5,
      cost_price: 0.0125,
      track_inventory: false,
      quantity_on_hand: 0,
      is_active: true,
      description: 'Two lines\nof text',
      purchase_description: 'As ordered',
      ...more,
    }) as FinanceItem
  const items = [
    item({ name: '机, "large"', track_inventory: true, quantity_on_hand: 3 }),
    item({ name: 'Not counted' }),
    item({ name: 'Advice', item_type: 'service', sku: null }),
    item({ name: 'Freight', item_type: 'non_inventory' }),
  ]
  const archived = item({ name: 'Gone', is_active: false })
  const titles = { company: 'Mill', subtitle: 'All', currency: 'JPY' }
  const { buffer } = await buildWorkbook(itemsWorkbook([...items, archived], titles))
  const file = readTableFile(new Uint8Array(buffer), 'items.xlsx')
  const { bundle, units } = parseMigrationFile(file, { sourceId: 'other', currency: 'JPY' })
  expect(units).toMatchObject([
    {
      entity: 'items',
      errors: [],
      warnings: [expect.stringContaining('quantities of 1 item are not')],
    },
  ])
  expect(bundle.items).toEqual(
    items.map(({ name, sku, item_type, track_inventory, unit_price, cost_price }) => ({
      name,
      sku,
      description: 'Two lines\nof text',
      purchase_description: 'As ordered',
      item_type,
      track_inventory,
      unit_price,
      cost_price,
    })),
  )
})
