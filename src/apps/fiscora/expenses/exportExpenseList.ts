import { localToday } from '#lib/day.ts'
import { type FinanceExpense, sourceLabels, statusLabels } from '#lib/expenses/expenses.ts'
import { toNumber } from '#lib/number.ts'
import type { WorkbookSpec } from '#lib/reports/workbook.ts'
import { exportWorkbook } from '../reports/kit/exportWorkbook.ts'

interface ListedWith {
  /** The filter of the list: "all", or a status. */
  status: string
  company: string
  currency: string
}

const expenseWorkbook = (
  expenses: readonly FinanceExpense[],
  { status, company, currency }: ListedWith,
): WorkbookSpec => ({
  filename: `expenses-${localToday()}`,
  title: 'Expenses',
  company,
  subtitle: status === 'all' ? 'All expenses' : `${statusLabels[status] ?? status} expenses`,
  currency,
  sheets: [
    {
      name: 'Expenses',
      note: "Amount and Tax are shown in each expense's own currency.",
      columns: [
        { header: 'Date', kind: 'date' },
        { header: 'Vendor', width: 26 },
        { header: 'Description', width: 34 },
        { header: 'Category', width: 20 },
        { header: 'Project', width: 18 },
        { header: 'Source', width: 14 },
        { header: 'Status', width: 12 },
        { header: 'Currency', width: 10 },
        { header: 'Amount', kind: 'money' },
        { header: 'Tax', kind: 'money' },
      ],
      rows: expenses.map((expense) => ({
        kind: 'data',
        cells: [
          expense.date,
          expense.contact_name ?? '',
          expense.description ?? '',
          expense.category_name ?? 'Uncategorized',
          expense.project_name ?? '',
          sourceLabels[expense.payment_source] ?? expense.payment_source,
          statusLabels[expense.status] ?? expense.status,
          (expense.currency || currency).toUpperCase(),
          toNumber(expense.amount),
          toNumber(expense.tax_amount),
        ],
      })),
    },
  ],
})

/** Hands over the list as a workbook. */
export async function exportExpenseList(
  expenses: readonly FinanceExpense[],
  shown: ListedWith,
): Promise<void> {
  if (expenses.length > 0) await exportWorkbook(expenseWorkbook(expenses, shown))
}
