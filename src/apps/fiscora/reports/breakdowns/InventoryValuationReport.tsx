import { type Day, localToday } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { total } from '#lib/reports/balances.ts'
import { periodSubtitle } from '#lib/reports/period.ts'
import { type CellValue, type ColumnSpec, sheetFromRows } from '#lib/reports/workbook.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { combineQueries } from '../kit/combineQueries.ts'
import { ReportStatTile } from '../kit/ReportCard.tsx'
import { ReportDayPicker, useReportDay } from '../kit/ReportDay.tsx'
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

function useInventoryValuation(day: Day) {
  const query = useBreakdown<ItemValue[]>(
    `fiscora-inventory-valuation-${day}`,
    'ledgra_inventory_valuation',
    ['ledgra_items', 'ledgra_stock_locations'],
    {},
    { p_day: day },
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
  const { day, setDay } = useReportDay()
  const isPast = day < localToday()
  /** Nobody keeps what items were sold at: a past day goes without prices and what follows from them. */
  const known = <Cell,>(cells: Cell[]) =>
    isPast ? cells.filter((_, column) => ![4, 6, 7, 8].includes(column)) : cells
  return (
    <ReportPage
      query={useInventoryValuation(day)}
      controls={<ReportDayPicker value={day} onChange={setDay} />}
      emptyText="No items in stock are tracked"
      summary={({ totalCost, totalRetail, skuCount, units }) => (
        <div className="grid shrink-0 grid-cols-4 max-sm:grid-cols-2 gap-3">
          <ReportStatTile label="Value at cost" value={money(totalCost)} />
          {!isPast && <ReportStatTile label="Value at price" value={money(totalRetail)} />}
          <ReportStatTile label="Items" value={skuCount.toLocaleString(locale)} />
          <ReportStatTile label="Units" value={units.toLocaleString(locale)} />
        </div>
      )}
      csv={({ rows }) => ({
        filename: `inventory-valuation-${day}.csv`,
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
          known<ColumnSpec>([
            { header: 'Item', width: 34 },
            { header: 'SKU', width: 16 },
            { header: 'Quantity', kind: 'qty' },
            { header: 'Unit Cost', kind: 'money' },
            { header: 'Unit Price', kind: 'money' },
            { header: 'Value at Cost', kind: 'money' },
            { header: 'Value at Price', kind: 'money' },
            { header: 'Margin %', kind: 'percent' },
            { header: 'Stock', width: 10 },
          ]),
          rows.map((row) =>
            known<CellValue>([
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
          ),
          { autoFilter: true, zebra: true },
        )
        const totals = known([
          'Total',
          null,
          sum(rows.map(({ quantity }) => quantity)),
          null,
          null,
          total(rows.map(({ valueCost }) => valueCost)),
          total(rows.map(({ valueRetail }) => valueRetail)),
        ])
        return {
          filename: `inventory-valuation-${day}`,
          title: 'Inventory Valuation',
          subtitle: periodSubtitle(undefined, day),
          sheets: [
            {
              ...sheet,
              rows: [
                ...sheet.rows.map((row, i) => ({
                  ...row,
                  behind: `items/${rows[i]!.id}`,
                  tones:
                    rows[i]!.lowStock && !isPast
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
