import { useState } from 'react'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { percentOfWhole } from '#lib/number.ts'
import { periodSubtitle, tidyPeriod } from '#lib/reports/period.ts'
import type { ColumnSpec } from '#lib/reports/workbook.ts'
import type { Drill } from '../kit/DrillSheet.tsx'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { type ContactRevenue, type RevenueKind, useContactRevenue } from './managementQueries.ts'

const kinds: { value: RevenueKind; label: string }[] = [
  { value: 'income', label: 'Customers' },
  { value: 'spending', label: 'Vendors' },
]
const money = (header: string): ColumnSpec => ({ header, kind: 'money' })

/** Which customers bring in the money, and where it goes. */
export default function ContactRevenueReport() {
  const [kind, setKind] = useState<RevenueKind>('income')
  const { range, setRange } = useReportPeriod()
  const period = tidyPeriod(range)
  const isIncome = kind === 'income'
  const title = isIncome ? 'Income by Customer' : 'Spending by Vendor'

  /** The invoices or bills of a row; what was paid, and expenses, have no list of their own. */
  const behind = ({ contactId, name }: ContactRevenue['rows'][number]) => {
    const documents = (open?: true): Drill => ({
      label: name,
      kind: isIncome ? 'invoice' : 'bill',
      period,
      where: {
        contact_id: contactId === '__none__' ? null : contactId,
        valid: true,
        ...(open && { open }),
      },
    })
    const all = documents()
    return isIncome
      ? [all, all, undefined, documents(true), all]
      : [undefined, undefined, all, undefined, undefined]
  }

  return (
    <ReportPage
      query={useContactRevenue(kind, range)}
      controls={
        <>
          <SegmentedControl label="Kind" options={kinds} value={kind} onValueChange={setKind} />
          <ReportPeriodPicker value={range} onChange={setRange} />
        </>
      }
      emptyText={isIncome ? 'No invoices in this period' : 'No bills or expenses in this period'}
      csv={({ rows }) => ({
        filename: `${isIncome ? 'income-by-customer' : 'spending-by-vendor'}.csv`,
        rows: rows.map(({ name, count, total, paid, due, billTotal, expenseTotal }) =>
          isIncome
            ? { name, count, total, paid, due }
            : { name, count, total, billTotal, expenseTotal },
        ),
      })}
      report={({ rows, grandTotal }) => ({
        filename: `${isIncome ? 'income-by-customer' : 'spending-by-vendor'}-${period.to ?? 'all'}`,
        title,
        subtitle: periodSubtitle(period.from, period.to),
        sheets: [
          {
            name: title,
            autoFilter: true,
            columns: [
              { header: isIncome ? 'Customer' : 'Vendor', width: 36 },
              { header: isIncome ? 'Invoices' : 'Documents', kind: 'qty' },
              ...(isIncome
                ? [money('Paid'), money('Outstanding')]
                : [money('Bills'), money('Expenses')]),
              money('Total'),
              { header: 'Share', kind: 'percent' },
            ],
            rows: [
              ...rows.map((row) => ({
                kind: 'data' as const,
                cells: [
                  row.name,
                  row.count,
                  ...(isIncome ? [row.paid, row.due] : [row.billTotal, row.expenseTotal]),
                  row.total,
                  percentOfWhole(row.total, grandTotal),
                ],
                behind: behind(row),
              })),
              { kind: 'total', cells: ['Total'], autoSum: true },
            ],
          },
        ],
      })}
    />
  )
}
