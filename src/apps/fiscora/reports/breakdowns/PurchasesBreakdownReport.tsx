import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { BreakdownReport, type BreakdownView } from './BreakdownReport.tsx'
import { usePurchasesBreakdowns } from './documentBreakdowns.ts'
import { contactSheet, itemSheet } from './documentSheets.ts'

type Purchases = NonNullable<ReturnType<typeof usePurchasesBreakdowns>['data']>

const views: readonly BreakdownView<Purchases>[] = [
  {
    key: 'vendor',
    label: 'By Vendor',
    sheet: ({ contacts }, drill) =>
      contactSheet('By Vendor', 'Vendor', 'Bills', '% of Purchases', contacts, drill),
    csv: ({ contacts }) =>
      contacts.map(({ name, total, paid, due, documents }) => ({
        name,
        total,
        paid,
        due,
        bills: documents,
      })),
  },
  {
    key: 'item',
    label: 'By Item',
    sheet: ({ items }, drill) => itemSheet('% of Purchases', items, drill),
    csv: ({ items }) => items.map(({ name, total, count }) => ({ name, total, count })),
  },
]

export default function PurchasesBreakdownReport() {
  const { range, setRange } = useReportPeriod()
  return (
    <BreakdownReport
      title="Purchases"
      kind="bill"
      views={views}
      period={range}
      onPeriod={setRange}
      query={usePurchasesBreakdowns(range)}
      emptyText="No purchases in this period"
      csvName="purchases-by-"
      filename={({ key }) => `purchases-by-${key}`}
      note="Every bill but drafts counts, void ones too."
    />
  )
}
