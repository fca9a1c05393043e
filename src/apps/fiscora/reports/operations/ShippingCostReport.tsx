import { periodSubtitle, tidyPeriod } from '#lib/reports/period.ts'
import { sheetFromRows } from '#lib/reports/workbook.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ReportDateRange } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { sumsOf, useShippingCostByOrder } from './operationsQueries.ts'
import { SummaryLine } from './SummaryLine.tsx'

export default function ShippingCostReport() {
  const { range, setRange } = useReportPeriod()
  const { money } = useFinanceFormats()
  const { from, to } = tidyPeriod(range)
  return (
    <ReportPage
      query={useShippingCostByOrder(range)}
      controls={<ReportDateRange value={range} onChange={setRange} />}
      emptyText="No shipments in this period"
      cardTitle="Shipping cost per sales order"
      csv={(rows) => ({
        filename: 'shipping-cost.csv',
        rows: rows.map(({ key, carriers, ...row }) => ({ ...row, carriers: carriers.join('|') })),
        first: [
          'order_number',
          'customer_name',
          'packages',
          'shipments',
          'carriers',
          'currency',
          'total_cost',
        ],
      })}
      summary={(rows) => {
        const { shipments, total_cost } = sumsOf(rows, ['shipments', 'total_cost'])
        return <SummaryLine figures={{ Shipments: shipments, 'Total cost': money(total_cost) }} />
      }}
      report={(rows) => ({
        filename: `shipping-cost-${to ?? 'report'}`,
        title: 'Shipping Cost per Sales Order',
        subtitle: periodSubtitle(from, to),
        sheets: [
          sheetFromRows(
            'Shipping Cost',
            [
              { header: 'Order', width: 18 },
              { header: 'Customer', width: 28 },
              { header: 'Packages', kind: 'qty' },
              { header: 'Shipments', kind: 'qty' },
              { header: 'Carriers', width: 24 },
              { header: 'Total cost', kind: 'money' },
            ],
            rows.map((row) => [
              row.order_number,
              row.customer_name,
              row.packages,
              row.shipments,
              row.carriers.join(', ') || '—',
              row.total_cost,
            ]),
            {
              totalRow: true,
              note: `Shipments: ${sumsOf(rows, ['shipments']).shipments}`,
            },
          ),
        ],
      })}
    />
  )
}
