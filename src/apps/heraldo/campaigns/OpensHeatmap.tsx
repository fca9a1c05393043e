import { Card } from '#core/ui/Card.tsx'
import { dayLabel, hourLabel, peakOf } from './engagement.ts'

/** When a campaign was opened, through the hours of the week. */
export function OpensHeatmap({ matrix }: { matrix: number[][] }) {
  const peak = peakOf(matrix)
  return (
    <Card>
      <h2 className="font-medium">When it was opened</h2>
      <table className="mt-3 w-full table-fixed border-separate border-spacing-0.5 text-2xs">
        <thead>
          <tr>
            <td className="w-8" />
            {matrix[0]?.map((_, hour) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: an hour is its place.
              <th key={hour} className="font-normal text-muted-foreground">
                {hour % 3 === 0 ? hourLabel(hour) : ''}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {matrix.map((hours, day) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a day is its place.
            <tr key={day}>
              <th className="text-left font-normal text-muted-foreground">{dayLabel(day)}</th>
              {hours.map((opens, hour) => (
                <td
                  // biome-ignore lint/suspicious/noArrayIndexKey: an hour is its place.
                  key={hour}
                  title={`${dayLabel(day)} ${hourLabel(hour)}: ${opens} opens`}
                  className="h-5 rounded-sm bg-accent"
                >
                  <span
                    className="block size-full rounded-sm bg-primary"
                    style={{ opacity: peak.opens ? opens / peak.opens : 0 }}
                  >
                    <span className="sr-only">{opens}</span>
                  </span>
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      <p className="mt-2 text-muted-foreground text-xs">
        Peak: {dayLabel(peak.day)} {hourLabel(peak.hour)} ({peak.opens} opens)
      </p>
    </Card>
  )
}
