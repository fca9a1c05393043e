/*
 * Draws opens as a grid of weekdays by hours, with the busiest hour named above it. The first
 * index of the matrix is the day and the second the hour, and a missing cell is described as 0
 * opens.
 */
import { Card } from '#core/ui/Card.tsx'
import { HeatGrid } from '#core/ui/HeatGrid.tsx'
import { counted } from '#core/ui/notation.ts'
import { dayLabel, hourLabel, peakOf } from './engagement.ts'

/** When mail was opened, through the hours of the week. */
export function OpensHeatmap({ matrix }: { matrix: number[][] }) {
  // The column headings further down name each third hour only (0, 3, 6 up to 21), so 24 columns
  // stay readable.
  const peak = peakOf(matrix)
  return (
    <Card>
      <h2 className="font-medium">When it was opened</h2>
      <p className="mb-3 text-muted-foreground text-xs">
        Peak: {dayLabel(peak.day)} {hourLabel(peak.hour)} ({counted(peak.opens, 'open')})
      </p>
      <HeatGrid
        label="Opens by weekday and hour"
        columns={Array.from({ length: 24 }, (_, hour) => (hour % 3 === 0 ? hourLabel(hour) : ''))}
        rows={matrix.map((values, day) => ({ label: dayLabel(day), values }))}
        describe={(day, hour) =>
          `${dayLabel(day)} ${hourLabel(hour)}: ${counted(matrix[day]?.[hour] ?? 0, 'open')}`
        }
      />
    </Card>
  )
}
