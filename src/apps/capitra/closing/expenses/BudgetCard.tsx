/*
 * Draws one budget as a card with its figures, a bar and the first few expenses. The sums come
 * from `budgetUse`, and the list from `countedExpenses`. The expenses must already be narrowed to
 * the budget's category, since the card doesn't filter by it.
 */
import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { useMoney } from '../../parts/money.ts'
import { type ExpenseBudget, expenseCategoryStyles, type FundraiseExpense } from './expenses.ts'
import { budgetUse, countedExpenses } from './spending.ts'

interface BudgetCardProps {
  budget: ExpenseBudget
  /** Those of its category. */
  expenses: readonly FundraiseExpense[]
  /**
   * Placed in the header as it is, so the commands stay with whoever renders the card.
   */
  menu: ReactNode
}

/** How much of a budget is spent, and on what. */
export function BudgetCard({ budget: { category, budget }, expenses, menu }: BudgetCardProps) {
  const { money } = useMoney()
  // A category without a style of its own is shown as `admin`, so that entry has to stay in the
  // table.
  const {
    icon: Icon,
    label,
    color,
  } = expenseCategoryStyles[category] ?? expenseCategoryStyles.admin!
  // A budget used up exactly isn't over yet.
  const { spent, remaining, isOver, usedPercent } = budgetUse(budget, expenses)
  const counted = countedExpenses(expenses)
  // The third label tells which way the difference goes, so the amount drops its sign: 1,000
  // budgeted and 1,200 spent read 'Over' 200.
  const figures = [
    ['Budget', money(budget)],
    ['Spent', money(spent)],
    [isOver ? 'Over' : 'Remaining', money(Math.abs(remaining))],
  ]
  // The bar stops at full, so 130% looks like 100% and only the colour and the badge tell them
  // apart. Only the third figure is tinted. At most three expenses are listed: with five, the last
  // line reads '+2 more'.
  return (
    <li>
      <Card className={cn('flex h-full flex-col gap-3', isOver && 'border-destructive')}>
        <header className="flex items-center gap-2">
          <Icon aria-hidden className={cn('size-4', color)} />
          <h3 className="min-w-0 flex-1 truncate font-medium">{label}</h3>
          {isOver && <Badge tone="destructive">Over Budget</Badge>}
          {menu}
        </header>
        <dl className="grid grid-cols-3 gap-2">
          {figures.map(([name, value], i) => (
            <div key={name}>
              <dt className="text-2xs text-muted-foreground uppercase tracking-wide">{name}</dt>
              <dd
                className={cn(
                  'font-semibold tabular-nums',
                  i === 2 && (isOver ? 'text-destructive' : 'text-success'),
                )}
              >
                {value}
              </dd>
            </div>
          ))}
        </dl>
        <Bar
          fraction={Math.min(100, usedPercent) / 100}
          color={isOver ? 'var(--destructive)' : 'var(--success)'}
        />
        <ul className="flex flex-col gap-1 text-xs">
          {counted.slice(0, 3).map(({ id, description, amount }) => (
            <li key={id} className="flex justify-between gap-3">
              <span className="truncate">{description}</span>
              <span className="tabular-nums">{money(amount)}</span>
            </li>
          ))}
          {counted.length > 3 && (
            <li className="text-muted-foreground">+{counted.length - 3} more</li>
          )}
        </ul>
      </Card>
    </li>
  )
}
