/*
 * Shows the totals of visits, visitors, reading time and PDF downloads in one row.
 */
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import type { Figures } from '../records/figures.ts'
import { readingTime } from './readingTime.ts'

export function FigureTotals({ figures }: { figures: Figures }) {
  const { figure } = useNotation()
  // The average needs at least one visit, or it would divide by zero. 500 seconds over 4 visits
  // give 125, which reads "2 min a visit on average".
  const { totalViews, uniqueSessions, seconds, totalDownloads } = figures
  return (
    <FigureRow>
      <Figure label="Visits" value={figure(totalViews)} />
      <Figure label="Visitors" value={figure(uniqueSessions)} />
      <Figure
        label="Read for"
        value={readingTime(seconds)}
        detail={
          totalViews > 0 && `${readingTime(Math.round(seconds / totalViews))} a visit on average`
        }
      />
      <Figure label="Saved as PDF" value={figure(totalDownloads)} />
    </FigureRow>
  )
}
