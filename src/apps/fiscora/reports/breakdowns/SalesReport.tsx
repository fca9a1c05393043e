import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { BreakdownReport, type BreakdownView } from './BreakdownReport.tsx'
import { useSalesBreakdowns } from './documentBreakdowns.ts'
import { contactSheet, itemSheet } from './documentSheets.ts'
import { shareSheet } from './shares.ts'

type Sales = NonNullable<ReturnType<typeof useSalesBreakdowns>['data']>

const views: readonly BreakdownView<Sales>[] = [
  {
    key: 'customer',
    label: 'By Customer',
    sheet: ({ contacts }, drill) =>
      contactSheet('By Customer', 'Customer', 'Invoices', '% of Sales', contacts, drill),
    csv: ({ contacts }) =>
      contacts.map(({ name, total, paid, due, documents }) => ({
        name,
        total,
        paid,
        due,
        invoices: documents,
      })),
  },
  {
    key: 'item',
    label: 'By Item',
    sheet: ({ items }, drill) => itemSheet('% of Sales', items, drill),
    csv: ({ items }) => items.map(({ name, total, count }) => ({ name, total, count })),
  },
  {
    key: 'salesperson',
    label: 'By Salesperson',
    sheet: ({ people }, drill) =>
      shareSheet({
        name: 'By Salesperson',
        columns: [
          { header: 'Salesperson', width: 34 },
          { header: 'Invoices', kind: 'qty' },
          { header: 'Total', kind: 'money' },
        ],
        share: '% of Sales',
        rows: people,
        cells: ({ name, documents, total }) => [name, documents, total],
        behind: ({ id, name }) => drill(name, { created_by: id }),
      }),
    csv: ({ people }) =>
      people.map(({ name, total, documents }) => ({ name, total, invoices: documents })),
  },
]

export default function SalesReport() {
  const { range, setRange } = useReportPeriod()
  return (
    <BreakdownReport
      title="Sales"
      kind="invoice"
      views={views}
      period={range}
      onPeriod={setRange}
      query={useSalesBreakdowns(range)}
      emptyText="No sales in this period"
      csvName="sales-by-"
      filename={({ key }) => `sales-by-${key}`}
      note="Every invoice but drafts counts, void ones too."
    />
  )
}
