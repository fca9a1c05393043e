import { useEquity } from '../frame/EquityProvider.tsx'
import { useGrantBook } from './useGrantBook.ts'

/** The reserve that each fiscal year opened with, and what was granted of it. */
export function BudgetYears() {
  const { format } = useEquity()
  const { usage, policy } = useGrantBook()
  const count = format.formatNumber
  return (
    <table className="w-full tabular-nums">
      <thead className="text-muted-foreground text-xs">
        <tr className="[&>th]:h-8 [&>th]:border-b [&>th]:text-right [&>th]:font-medium [&>th:first-child]:text-left">
          <th>Fiscal year</th>
          <th>Opening reserve</th>
          {policy.enabled && <th>Budget</th>}
          <th>Granted</th>
        </tr>
      </thead>
      <tbody>
        {usage.years.map((each) => (
          <tr
            key={each.fiscalYear}
            className="[&>td]:h-8 [&>td]:text-right [&>td:first-child]:text-left"
          >
            <td>{each.fiscalYear || 'Undated'}</td>
            <td>{count(each.openingReserve)}</td>
            {policy.enabled && <td>{count(each.annualCeiling)}</td>}
            <td className={policy.enabled && each.overCeiling ? 'text-destructive' : ''}>
              {count(each.grantedThisYear)}
              {policy.enabled && each.overCeiling && (
                <span className="sr-only"> (over the budget)</span>
              )}
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
