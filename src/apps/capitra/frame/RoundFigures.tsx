import { counted } from '#core/ui/notation.ts'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { useTextScale } from '#core/ui/useTextScale.ts'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** The round in one line, above every view. */
export function RoundFigures() {
  const { investorCount, totalCommitted, progressPercent } = useFundraiseState()
  const { short, money } = useMoney()
  const isWide = useMediaQuery('(min-width: 1200px)')
  // Before that, the name of the view needs the room.
  const hasAll = useMediaQuery('(min-width: 1440px)')
  const scale = useTextScale()
  // Larger text needs the room for the buttons.
  if (!isWide || scale > 1.1) return null
  return (
    <p className="mr-2 flex items-center gap-2 whitespace-nowrap text-muted-foreground text-xs tabular-nums">
      {hasAll && (
        <>
          {counted(investorCount, 'investor')}
          <span aria-hidden>•</span>
        </>
      )}
      <span title={money(totalCommitted)} className="text-success">
        {short(totalCommitted)} committed
      </span>
      {hasAll && (
        <>
          <span aria-hidden>•</span>
          {Math.round(progressPercent)}% raised
        </>
      )}
    </p>
  )
}
