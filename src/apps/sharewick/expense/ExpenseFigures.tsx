import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { Expense } from './useExpense.ts'

interface ExpenseFiguresProps {
  /** Missing until the grants are known. */
  expense: Expense | undefined
  /** As the schedule names it: "2027-03". */
  thisMonth: string
}

/** How much of what the grants are worth has been expensed. */
export function ExpenseFigures({ expense, thisMonth }: ExpenseFiguresProps) {
  const { format } = useEquity()
  const { schedule = [], total = 0 } = expense ?? {}
  const whole = schedule.at(-1)?.cumulative ?? 0
  const toDate = schedule.findLast(({ monthKey }) => monthKey <= thisMonth)?.cumulative ?? 0
  const current = schedule.find(({ monthKey }) => monthKey === thisMonth)?.total ?? 0
  const lost = total - whole
  const money = (amount: number) => (expense ? format.formatCurrency(amount) : '—')
  return (
    <FigureRow>
      <Figure label="This month" value={money(current)} />
      <Figure label="Expensed to date" value={money(toDate)} />
      <Figure label="Still to come" value={money(whole - toDate)} />
      <Figure
        label="Fair value of all grants"
        value={money(total)}
        detail={lost >= 0.01 && `${money(lost)} of it will not vest`}
      />
    </FigureRow>
  )
}
