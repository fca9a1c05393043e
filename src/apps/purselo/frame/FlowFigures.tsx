import { writeFigure } from '#core/ui/notation.ts'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { useTextScale } from '#core/ui/useTextScale.ts'
import { useDealFlowState } from '../records/dealFlow.ts'

/** How much there is, in one line above every view. */
export function FlowFigures() {
  const { deals, companies, people } = useDealFlowState()
  const isWide = useMediaQuery('(min-width: 1200px)')
  const scale = useTextScale()
  // Larger text needs the room for the buttons.
  if (!isWide || scale > 1.1) return null
  return (
    <p className="mr-2 flex items-center gap-2 whitespace-nowrap text-muted-foreground text-xs tabular-nums">
      <span>{writeFigure(deals.length)} deals</span>
      <span aria-hidden>•</span>
      <span>{writeFigure(companies.length)} companies</span>
      <span aria-hidden>•</span>
      <span>{writeFigure(people.length)} people</span>
    </p>
  )
}
