import type { FinanceExpense } from '#lib/expenses/expenses.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { ExpenseStatus } from './ExpenseStatus.tsx'
import { ExpenseTitle } from './ExpenseTitle.tsx'

interface ExpenseCardsProps {
  expenses: readonly FinanceExpense[]
  /** Who handed one in, for those who see everyone's. */
  nameOf?: (userId: string | null) => string
  onOpen: (id: string) => void
}

/** Expenses on a phone: all that counts within its width, and rows as high as a thumb. */
export function ExpenseCards({ expenses, nameOf, onOpen }: ExpenseCardsProps) {
  const formats = useFinanceFormats()
  return (
    <ul aria-label="Expenses" className="shrink-0 divide-y rounded-lg border bg-card">
      {expenses.map((expense) => (
        <li key={expense.id}>
          <button
            type="button"
            onClick={() => onOpen(expense.id)}
            className="grid w-full grid-cols-[minmax(0,1fr)_auto] gap-x-3 gap-y-0.5 px-3 py-2.5 text-left focus-visible:outline-2 focus-visible:outline-ring focus-visible:-outline-offset-2"
          >
            <ExpenseTitle expense={expense} />
            <span className="text-right tabular-nums">
              {formats.money(expense.amount, expense.currency)}
            </span>
            <span className="truncate text-muted-foreground text-xs">
              {[formats.day(expense.date), nameOf?.(expense.submitted_by)]
                .filter(Boolean)
                .join(' · ')}
            </span>
            <span className="justify-self-end">
              <ExpenseStatus expense={expense} />
            </span>
          </button>
        </li>
      ))}
    </ul>
  )
}
