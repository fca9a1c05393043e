/*
 * Draws one month as a calendar of campaigns, placing each on the day it was sent or is scheduled
 * for. Days are reckoned in the zone from useZone, and the month shown is an offset from the
 * current month there. Campaigns come from the live list and their figures from a second query,
 * matched by id, so the calendar can be drawn before the figures arrive. The figures on top count
 * the shown month only, while the grid also fills the neighbouring days that complete its weeks.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeMoment } from '#core/ui/dayText.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { addDays, addMonths, type Day, daysBetween } from '#lib/day.ts'
import { readObject, readText } from '#lib/read.ts'
import { dayIn } from '#lib/zone.ts'
import { lookOf } from '../../parts/campaignLooks.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { campaigns } from '../../records/campaigns.ts'
import { useZone } from '../../settings/zone.ts'
import { useCampaignResults } from '../parts/figureQueries.ts'
import { count, dayName, share, useCountsOpens } from '../parts/pieces.tsx'
import { weekdays } from '../times/timeRules.ts'

/** The days of whole weeks that hold a month, from a Sunday on. */
function gridOf(first: Day): Day[] {
  // Noon keeps the date clear of clock changes around midnight. The result counts the days from
  // Sunday, so it is also the number of cells before the 1st.
  const before = new Date(`${first}T12:00:00`).getDay()
  // A month of 30 days that starts on a Wednesday has 3 cells before it, and 33 / 7 rounds up to 5
  // weeks. A February of 28 days that starts on a Sunday needs just 4.
  const weeks = Math.ceil((before + daysBetween(first, addMonths(first, 1))) / 7)
  // The first offsets are negative where the month does not start on a Sunday, which brings in the
  // last days of the month before; the end runs on into the next month in the same way.
  return Array.from({ length: weeks * 7 }, (_, i) => addDays(first, i - before))
}

/** What went out on each day of a month, or will, and what it brought. Its days are the same for everybody. */
export default function Month() {
  const { workspaceId } = useMarketing()
  const { open } = useFrame()
  const { query } = campaigns.useList(workspaceId)
  const results = useCampaignResults()
  const countsOpens = useCountsOpens()
  const zone = useZone()
  const today = dayIn(zone)
  // Months away from the current one, negative for the past. Only the offset is kept, so the start
  // is worked out afresh from today on each render.
  const [moved, setMoved] = useState(0)
  // Counts from the 1st, a day that every month has, so no step can land on a missing 31st.
  const first = addMonths(`${today.slice(0, 7)}-01`, moved)
  // Compares the year along with the month, so the same month of another year does not match.
  const isInMonth = (day: Day) => day.slice(0, 7) === first.slice(0, 7)
  return (
    <>
      <Toolbar>
        <IconButton icon={ChevronLeft} label="Month before" onClick={() => setMoved(moved - 1)} />
        <IconButton icon={ChevronRight} label="Month after" onClick={() => setMoved(moved + 1)} />
        <h2 className="font-medium">
          {new Date(`${first}T12:00:00`).toLocaleDateString('en-US', {
            month: 'long',
            year: 'numeric',
          })}
        </h2>
      </Toolbar>
      <QueryView query={query} failure="The calendar could not be loaded.">
        {(rows) => {
          // The time of sending wins over the planned one, so a campaign that went out late stands
          // on the day it really left. A campaign without a usable time gives an empty array and
          // is left out of the calendar and the counts.
          const dated = rows.flatMap((campaign) => {
            const at = campaign.sent_at ?? readText(readObject(campaign.schedule).scheduled_at, '')
            return at ? [{ ...campaign, day: dayIn(zone, at), at: new Date(at) }] : []
          })
          const shown = dated.filter(({ day }) => isInMonth(day))
          // Groups all dated campaigns rather than the shown ones, because the grid also holds
          // days of the months on either side.
          const byDay = Map.groupBy(dated, ({ day }) => day)
          // Groups keep the order in which their days first turn up, and sort is stable, so of two
          // equally busy days the one met first wins. An empty month gives undefined, shown as a
          // dash.
          const busiest = [...Map.groupBy(shown, ({ day }) => day)].sort(
            ([, a], [, b]) => b.length - a.length,
          )[0]
          return (
            <>
              <FigureRow>
                <Figure label="Sent" value={shown.filter(({ sent_at }) => sent_at).length} />
                <Figure label="Planned" value={shown.filter(({ sent_at }) => !sent_at).length} />
                <Figure label="Busiest day" value={busiest ? dayName(busiest[0]) : '—'} />
              </FigureRow>
              <Card className="overflow-x-auto p-0">
                <div className="grid min-w-2xl grid-cols-7 text-xs">
                  {weekdays.map((day) => (
                    <p key={day} className="border-b px-2 py-1.5 text-muted-foreground">
                      {day}
                    </p>
                  ))}
                  {gridOf(first).map((day) => (
                    <div
                      key={day}
                      className={cn(
                        'flex min-h-20 min-w-0 flex-col gap-1 border-b border-l p-1.5',
                        !isInMonth(day) && 'bg-muted text-muted-foreground',
                      )}
                    >
                      <span
                        className={cn(
                          'tabular-nums',
                          day === today && 'font-semibold text-primary',
                        )}
                      >
                        {Number(day.slice(8))}
                      </span>
                      {byDay.get(day)?.map(({ id, name, status, at }) => {
                        // Missing while the results load, and for a campaign that has none. The
                        // button then shows the status in place of the figures.
                        const own = results.data?.find((result) => result.id === id)
                        return (
                          <button
                            key={id}
                            type="button"
                            // By the own clock, where it may be another day.
                            title={`${name} · ${lookOf(status).label} · ${writeMoment(at)}`}
                            className="min-w-0 rounded-sm bg-primary-tint px-1.5 py-0.5 text-left hover:bg-accent"
                            onClick={() => open(`campaign/${id}`)}
                          >
                            <span className="block truncate font-medium">{name}</span>
                            <span className="block truncate text-muted-foreground">
                              {own
                                ? [count(own.sent), countsOpens && share(own.openRate)]
                                    .filter(Boolean)
                                    .join(' · ')
                                : lookOf(status).label}
                            </span>
                          </button>
                        )
                      })}
                    </div>
                  ))}
                </div>
              </Card>
            </>
          )
        }}
      </QueryView>
    </>
  )
}
