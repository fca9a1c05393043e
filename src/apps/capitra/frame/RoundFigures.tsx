import { counted } from '#core/ui/notation.ts'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** The round in one line, above every view. */
export function RoundFigures() {
  const { investorCount, totalCommitted, progressPercent } = useFundraiseState()
  const { short, money } = useMoney()
  return (
    <p className="mr-2 hidden items-center gap-2 whitespace-nowrap text-muted-foreground text-xs tabular-nums lg:flex">
      {counted(investorCount, 'investor')}
      <span aria-hidden>•</span>
      <span title={money(totalCommitted)} className="text-success">
        {short(totalCommitted)} committed
      </span>
      <span aria-hidden>•</span>
      {Math.round(progressPercent)}% raised
    </p>
  )
}
