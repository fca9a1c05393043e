/*
 * Follows the size of the list over a chosen period. Two queries share that period: the list's
 * days, which drive the figures and both charts, and the joins by source, which drive the bars at
 * the end. The growth figures and the first source meet in buildGrowthInsights, whose advice
 * stands between the figures and the charts.
 */
import { useQuery } from '@tanstack/react-query'
import { TrendingUp } from 'lucide-react'
import { useState } from 'react'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { percent } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { listDaysOf } from '../../records/audiences.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { BarList, count, dayName, PeriodChoice } from '../parts/pieces.tsx'
import { joinedOf } from './Audience.tsx'
import { NoReaders } from './AudienceView.tsx'
import { buildGrowthInsights, growthOf, sourceLabel } from './readerRules.ts'

/** How the list grows, day by day, and where new readers come from. */
export default function Growth() {
  const { workspaceId } = useMarketing()
  // Must start as one of the periods that PeriodChoice offers, 7, 30 or 90, or the control would
  // show no choice as selected.
  const [days, setDays] = useState(30)
  // Both this query and the one for the sources take the same number of days; if they differed,
  // the sources would tell of another time than the figures above them.
  const query = useQuery(listDaysOf(workspaceId, days))
  const { data: joined = [] } = useQuery(joinedOf(workspaceId, days))
  // The base of the shares by source: 30 joins out of 120 give 25%. It is counted from the joins
  // by source, not from the joined figure that growthOf returns.
  const all = sum(joined.map((each) => each.count))
  // The order in which the rows arrive is kept, and it matters, because the first entry is handed
  // to the insights as the source to speak of. With no joins that entry is undefined.
  const sources = joined.map((each) => ({
    ...each,
    label: sourceLabel(each.source),
    pct: percent(each.count, all),
  }))
  // The choice of period sits outside QueryView, so it stays within reach while a period loads or
  // after it failed to load.
  return (
    <>
      <PeriodChoice days={days} onChange={setDays} />
      <QueryView query={query} failure="The list's days could not be loaded." empty={<NoReaders />}>
        {(list) => {
          // The last entry gives the present size, so the days must run from oldest to newest. An
          // empty list gives 0.
          const current = list.at(-1)?.total_subscribers ?? 0
          const growth = growthOf(list, current)
          // Two days are the least that make a curve; with fewer, a hint takes the place of the
          // charts. In the chart data the written day is set after the spread, so it wins over any
          // field of that name, and xKey refers to it.
          return (
            <>
              <FigureRow>
                <Figure label="Readers" value={count(current)} />
                <Figure
                  label="Growth"
                  value={`${growth.growthRate}%`}
                  detail={`${growth.perDay} a day`}
                />
                <Figure
                  label="Joined"
                  value={count(growth.joined)}
                  detail={growth.best && `Most on ${dayName(growth.best.date)}`}
                />
                <Figure
                  label="Left"
                  value={count(growth.left)}
                  detail={growth.worst && `Worst on ${dayName(growth.worst.date)}`}
                />
              </FigureRow>
              <AdviceList advice={buildGrowthInsights(growth, sources[0])} />
              {list.length > 1 ? (
                <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
                  <ChartCard
                    title="Readers"
                    kind="area"
                    data={growth.days.map((day) => ({ ...day, day: dayName(day.date) }))}
                    xKey="day"
                    series={[{ key: 'total_subscribers', label: 'Readers' }]}
                    hideLegend
                  />
                  <ChartCard
                    title="Joined and left"
                    kind="bar"
                    data={growth.days.map((day) => ({ ...day, day: dayName(day.date) }))}
                    xKey="day"
                    series={[
                      { key: 'new_subscribers', label: 'Joined', color: 'var(--success)' },
                      { key: 'unsubscribes', label: 'Left', color: 'var(--destructive)' },
                    ]}
                  />
                </div>
              ) : (
                <EmptyHint
                  icon={TrendingUp}
                  title="Too early for a curve"
                  hint="It begins with the second day."
                />
              )}
              <BarList
                title="Where they came from"
                items={sources.map(({ source, label, count: joinedBy, pct }) => ({
                  id: source,
                  label,
                  value: joinedBy,
                  text: `${count(joinedBy)} (${pct}%)`,
                }))}
              />
            </>
          )
        }}
      </QueryView>
    </>
  )
}
