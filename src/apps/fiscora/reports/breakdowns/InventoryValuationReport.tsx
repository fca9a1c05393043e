import { sum } from '#lib/number.ts'
import { total } from '#lib/reports/balances.ts'
import { sheetFromRows } from '#lib/reports/workbook.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { combineQueries } from '../kit/combineQueries.ts'
import { ReportStatTile } from '../kit/ReportCard.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { useBreakdown } from './breakdownQuery.ts'

interface ItemValue {
  id: string
  name: string
  sku: string | null
  quantity: number
  unitCost: number
  unitPrice: number
  valueCost: number
  valueRetail: number
  margin: number
  lowStock: boolean
}

export function useInventoryValuation() {
  const query = useBreakdown<ItemValue[]>(
    'fiscora-inventory-valuation',
    'ledgra_inventory_valuation',
    ['ledgra_items', 'ledgra_stock_locations'],
  )
  return combineQueries([query], (rows) => ({
    rows,
    totalCost: total(rows.map(({ valueCost }) => valueCost)),
    totalRetail: total(rows.map(({ valueRetail }) => valueRetail)),
    skuCount: rows.length,
    units: sum(rows.map(({ quantity }) => quantity)),
  }))
}

export default function InventoryValuationReport() {
  const { money, locale } = useFinanceFormats()
  return (
    <ReportPage
      query={useInventoryValuation()}
      emptyText="No items in stock are tracked"
      summary={({ totalCost, totalRetail, skuCount, units }) => (
        <div className="grid shrink-0 grid-cols-4 max-sm:grid-cols-2 gap-3">
          <ReportStatTile label="Value at cost" value={money(totalCost)} />
          <ReportStatTile label="Value at price" value={money(totalRetail)} />
          <ReportStatTile label="Items" value={skuCount.toLocaleString(locale)} />
          <ReportStatTile label="Units" value={units.toLocaleString(locale)} />
        </div>
      )}
      csv={({ rows }) => ({
        filename: 'inventory-valuation.csv',
        rows,
        first: [
          'name',
          'sku',
          'quantity',
          'unitCost',
          'unitPrice',
          'valueCost',
          'valueRetail',
          'margin',
          'lowStock',
        ],
      })}
      report={({ rows }) => {
        const sheet = sheetFromRows(
          'Inventory Valuation',
          [
            { header: 'Item', width: 34 },
            { header: 'SKU', width: 16 },
            { header: 'Quantity', kind: 'qty' },
            { header: 'Unit Cost', kind: 'money' },
            { header: 'Unit Price', kind: 'money' },
            { header: 'Value at Cost', kind: 'money' },
            { header: 'Value at Price', kind: 'money' },
            { header: 'Margin %', kind: 'percent' },
            { header: 'Stock', width: 10 },
          ],
          rows.map((row) => [
            row.name,
            row.sku,
            row.quantity,
            row.unitCost,
            row.unitPrice,
            row.valueCost,
            row.valueRetail,
            row.margin,
            row.lowStock ? 'Low' : null,
          ]),
          { autoFilter: true, zebra: true },
        )
        const totals = [
          'Total',
          null,
          sum(rows.map(({ quantity }) => quantity)),
          null,
          null,
          total(rows.map(({ valueCost }) => valueCost)),
          total(rows.map(({ valueRetail }) => valueRetail)),
        ]
        return {
          filename: 'inventory-valuation',
          title: 'Inventory Valuation',
          sheets: [
            {
              ...sheet,
              rows: [
                ...sheet.rows.map((row, i) => ({
                  ...row,
                  behind: `items/${rows[i]!.id}`,
                  tones: rows[i]!.lowStock
                    ? Array.from<'bad' | undefined>({ length: 8 }).concat('bad')
                    : [],
                })),
                { kind: 'total', cells: totals },
              ],
            },
          ],
        }
      }}
    />
  )
}
