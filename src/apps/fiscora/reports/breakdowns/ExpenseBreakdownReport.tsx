import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { BreakdownReport, type BreakdownView } from './BreakdownReport.tsx'
import { type CountedShare, useExpenseBreakdowns } from './documentBreakdowns.ts'
import { shareSheet } from './shares.ts'

type Expenses = NonNullable<ReturnType<typeof useExpenseBreakdowns>['data']>

const view = (
  key: string,
  subject: string,
  column: string,
  rowsOf: (data: Expenses) => CountedShare[],
): BreakdownView<Expenses> => ({
  key,
  label: `By ${subject}`,
  sheet: (data, drill) =>
    shareSheet({
      name: `By ${subject}`,
      columns: [
        { header: subject, width: 32 },
        { header: 'Count', kind: 'qty' },
        { header: 'Total', kind: 'money' },
      ],
      share: 'Share',
      rows: rowsOf(data),
      cells: ({ name, count, total }) => [name, count, total],
      behind: ({ id, name }) => drill(name, { [column]: id }),
    }),
  csv: (data) => rowsOf(data).map(({ name, total, count }) => ({ name, total, count })),
})

const views = [
  view('category', 'Category', 'category_account_id', ({ categories }) => categories),
  view('employee', 'Employee', 'submitted_by', ({ employees }) => employees),
  view('project', 'Project', 'project_id', ({ projects }) => projects),
]

export default function ExpenseBreakdownReport() {
  const { range, setRange } = useReportPeriod()
  return (
    <BreakdownReport
      title="Expenses"
      kind="expense"
      views={views}
      period={range}
      onPeriod={setRange}
      query={useExpenseBreakdowns(range)}
      emptyText="No expenses in this period"
      csvName="expenses-by-"
      filename={() => `expense-breakdown-${range.to || 'all'}`}
      fileTitle="Expense Breakdown"
      hasAllViews
    />
  )
}
