import { useQuery } from '@tanstack/react-query'
import { CalendarCheck, ChartNoAxesColumn, Clock, Hourglass, UserX } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { LoadingFigures } from '#core/ui/Figure.tsx'
import { HeatGrid } from '#core/ui/HeatGrid.tsx'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { plural } from '#lib/text.ts'
import { dayNames } from '../availability/WeeklyAvailabilityEditor.tsx'
import { useDaymark } from '../parts/useDaymark.ts'
import { deviceZone } from '../records/ownHours.ts'

interface Figures {
  total: number
  totalBefore: number
  upcoming: number
  confirmed: number
  cancelled: number
  noShows: number
  minutes: number
  leadHours: number
  /** By weekday from Sunday, then by two hours from midnight. */
  grid: number[][]
  types: { name: string; count: number }[]
  days: { day: string; count: number }[]
}

const figuresOf = (workspaceId: string | undefined, days: number) =>
  tableQuery({
    key: ['booking-figures', workspaceId ?? null, days],
    tables: ['bookings'],
    enabled: Boolean(workspaceId),
    read: async () =>
      (await callDatabase('booking_figures', {
        p_workspace_id: workspaceId ?? '',
        p_days: days,
        p_zone: deviceZone(),
      })) as unknown as Figures,
  })

const ranges = [
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
  { value: '365', label: 'A year' },
]

/** What became of the reader's bookings. */
export default function Analytics() {
  const { workspaceId } = useDaymark()
  const [range, setRange] = useState('30')
  return (
    <>
      <Toolbar>
        <SegmentedControl label="Period" options={ranges} value={range} onValueChange={setRange} />
      </Toolbar>
      <QueryView
        query={useQuery(figuresOf(workspaceId, Number(range)))}
        failure="Your bookings could not be counted."
        loading={<LoadingFigures count={4} />}
        isEmpty={({ total }) => total === 0}
        empty={
          <EmptyState
            icon={ChartNoAxesColumn}
            title="Nothing was booked in this time"
            description="Once guests book with you, you see here when and what."
            className="m-auto"
          />
        }
      >
        {(figures) => <Charts figures={figures} days={Number(range)} />}
      </QueryView>
    </>
  )
}

const hourNames = Array.from({ length: 12 }, (_, i) => {
  const hour = i * 2
  if (i % 2 === 1) return ''
  return hour === 0 ? '12a' : hour < 12 ? `${hour}a` : hour === 12 ? '12p' : `${hour - 12}p`
})

function Charts({ figures, days }: { figures: Figures; days: number }) {
  const { figure, shortDay, weekStart } = useNotation()
  const { total, totalBefore, confirmed, cancelled, grid } = figures
  const trend = totalBefore > 0 ? Math.round(((total - totalBefore) / totalBefore) * 1000) / 10 : 0
  const decided = confirmed + cancelled
  const rate = decided > 0 ? Math.round((confirmed / decided) * 100) : 0
  const week = dayNames.map((_, i) => (i + weekStart) % 7)
  return (
    <>
      <div className="grid shrink-0 grid-cols-2 gap-3 @3xl/view:grid-cols-4">
        <KpiCard
          label="Bookings"
          value={total}
          icon={CalendarCheck}
          trend={
            trend === 0
              ? undefined
              : { value: trend, label: days === 30 ? 'vs last month' : 'vs the time before' }
          }
        />
        <KpiCard label="Still to come" value={figures.upcoming} icon={Hourglass} />
        <KpiCard
          label="Hours in meetings"
          value={Math.round(figures.minutes / 6) / 10}
          icon={Clock}
        />
        <KpiCard label="Nobody came" value={figures.noShows} icon={UserX} />
      </div>
      <div className="grid shrink-0 grid-cols-1 gap-4 @3xl/view:grid-cols-[minmax(0,2fr)_minmax(0,1fr)]">
        <Card>
          <Section title="When meetings take place">
            <HeatGrid
              label="Bookings by weekday and time"
              columns={hourNames}
              rows={week.map((day) => ({
                label: dayNames[day]!.slice(0, 3),
                values: grid[day] ?? [],
              }))}
              describe={(row, column) =>
                `${dayNames[week[row]!]} ${column * 2}:00-${column * 2 + 2}:00 — ${plural(grid[week[row]!]?.[column] ?? 0, 'booking')}`
              }
            />
          </Section>
        </Card>
        <Card className="flex flex-col items-center justify-center gap-3">
          <Ring
            label={`${rate}% took place or stand`}
            fraction={decided > 0 ? confirmed / decided : 1}
            size={112}
          >
            <span className="font-semibold text-xl">{rate}%</span>
          </Ring>
          <p>Confirmed ({figure(confirmed)})</p>
          <p className="text-muted-foreground">Cancelled ({figure(cancelled)})</p>
        </Card>
      </div>
      <ChartCard
        title="Booked by day"
        kind="bar"
        data={figures.days.map(({ day, count }) => ({ day: shortDay(day), count }))}
        xKey="day"
        series={[{ key: 'count', label: 'Bookings' }]}
        numberFormat={figure}
        hideLegend
        className="shrink-0"
      />
      <ChartCard
        title="What was booked"
        kind="bar"
        data={figures.types}
        xKey="name"
        series={[{ key: 'count', label: 'Bookings' }]}
        numberFormat={figure}
        hideLegend
        className="shrink-0"
      />
    </>
  )
}
