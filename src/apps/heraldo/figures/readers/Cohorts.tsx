/*
 * Draws a grid of retention with a line for each month of joining and a column for each month
 * since. The cohorts of the counted audience go through retentionOf together with the current
 * month, and its rows and averages are then shaped for HeatGrid.
 */
import { Card } from '#core/ui/Card.tsx'
import { HeatGrid } from '#core/ui/HeatGrid.tsx'
import { dayIn } from '#lib/zone.ts'
import { useZone } from '../../settings/zone.ts'
import { useAudienceFigures } from '../parts/figureQueries.ts'
import { count } from '../parts/pieces.tsx'
import { AudienceView } from './AudienceView.tsx'
import { retentionOf } from './readerRules.ts'

/**
 * Takes a month such as "2024-03" and gives "Mar 2024". Without a zone suffix the string is read
 * as local time, and noon in the middle of the month keeps it far from either edge, so no shift of
 * hours can name a neighbouring month.
 */
const monthName = (month: string) =>
  new Date(`${month}-15T12:00:00`).toLocaleDateString('en-US', { month: 'short', year: 'numeric' })

/** Of those who joined in a month, how many still read something in each month since. */
export default function Cohorts() {
  const { query } = useAudienceFigures()
  const zone = useZone()
  return (
    <AudienceView query={query}>
      {({ cohorts }) => {
        // The first seven characters of a day are its month, "2024-03-14" giving "2024-03". It is
        // taken in the zone from the settings, since around midnight at the end of a month the
        // browser's own zone could already be in another one.
        const { rows, average } = retentionOf(cohorts, dayIn(zone).slice(0, 7))
        // These lines are also looked up by index when a cell is described, so their order must
        // stay that of the grid's rows.
        const lines = rows.map(({ month, members, retention }) => ({
          label: monthName(month),
          detail: count(members),
          values: retention,
        }))
        // With a single cohort the average row is left out. Where it is drawn it comes last: with
        // three lines its index is 3, which finds no line, and the description falls back to the
        // name "Average" and the average's own values.
        return (
          <Card>
            <h2 className="mb-3 font-medium">Still reading, by the month in which they joined</h2>
            <HeatGrid
              label="Readers who are still active"
              columns={average.map((_, i) => (i === 0 ? 'Joined' : `+${i}`))}
              rows={[
                ...lines,
                ...(lines.length > 1 ? [{ label: 'Average', values: average }] : []),
              ]}
              most={100}
              describe={(row, column) =>
                `${lines[row]?.label ?? 'Average'}, month ${column}: ${lines[row]?.values[column] ?? average[column]}%`
              }
              write={(value) => `${value}%`}
            />
          </Card>
        )
      }}
    </AudienceView>
  )
}
