import { Notice } from '#core/ui/Notice.tsx'
import { budgetLeft } from '#lib/grants/budget.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useGrantBook } from './useGrantBook.ts'

interface BudgetEffectProps {
  /** What is about to be granted, beyond what counts already. */
  shares: number
  subBudgetId?: string
}

/** What a grant would leave of the pool and of the year's budget, as they stand now. */
export function BudgetEffect({ shares, subBudgetId }: BudgetEffectProps) {
  const { format } = useEquity()
  const { usage, policy, query } = useGrantBook()
  if (!query.data) return null
  const inPool = usage.poolRemaining
  const inBudget = budgetLeft(usage, policy, subBudgetId)
  const count = format.formatNumber
  if (shares > inPool) {
    return (
      <Notice tone="warning" title={`${count(shares - inPool)} more than the pool holds`}>
        The option pool has {count(inPool)} shares left. Increase it in the company’s profile before
        these are granted.
      </Notice>
    )
  }
  if (shares > inBudget) {
    return (
      <Notice tone="warning" title={`${count(shares - inBudget)} over this year’s budget`}>
        The policy leaves {count(inBudget)} of the {count(inPool)} shares in the pool for this.
      </Notice>
    )
  }
  return (
    <p className="text-muted-foreground text-xs">
      Leaves {count(inPool - shares)} shares in the option pool
      {policy.enabled && ` and ${count(inBudget - shares)} in this year’s budget`}.
    </p>
  )
}
