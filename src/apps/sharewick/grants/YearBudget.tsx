import { Bar } from '#core/ui/Bar.tsx'
import type { GrantBudgetYear } from '#lib/grants/budget.ts'
import { useEquity } from '../frame/EquityProvider.tsx'

/** How far the budget of a year, and each part of it, is used up. */
export function YearBudget({ year }: { year: GrantBudgetYear }) {
  const { formatNumber } = useEquity().format
  const lines = [
    {
      id: '',
      label: 'All grants',
      budget: year.annualCeiling,
      granted: year.grantedThisYear,
      remaining: year.remainingCeiling,
    },
    ...year.subBudgets,
  ]
  return (
    <ul className="flex flex-col gap-3">
      {lines.map(({ id, label, budget, granted, remaining }) => (
        <li key={id} className="flex flex-col gap-1">
          <p className="flex justify-between gap-4">
            <span className={id ? '' : 'font-medium'}>{label}</span>
            <span className="text-muted-foreground tabular-nums">
              {formatNumber(granted)} of {formatNumber(budget)}
              {remaining < 0 && (
                <span className="text-destructive"> · {formatNumber(-remaining)} over</span>
              )}
            </span>
          </p>
          <Bar
            fraction={budget > 0 ? granted / budget : Number(granted > 0)}
            color={remaining < 0 ? 'var(--destructive)' : undefined}
          />
        </li>
      ))}
    </ul>
  )
}
