import { useState } from 'react'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { percentOfWhole } from '#lib/number.ts'
import { periodSubtitle, tidyPeriod } from '#lib/reports/period.ts'
import type { ColumnSpec } from '#lib/reports/workbook.ts'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { type RevenueKind, useContactRevenue } from './managementQueries.ts'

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
                ...(isIncome && {
                  behind: {
                    label: row.name,
                    kind: 'invoice' as const,
                    period,
                    where: {
                      contact_id: row.contactId === '__none__' ? null : row.contactId,
                      valid: true as const,
                    },
                  },
                }),
              })),
              { kind: 'total', cells: ['Total'], autoSum: true },
            ],
          },
        ],
      })}
    />
  )
}
