/*
 * Shows how fast campaigns went out and how the mail of 90 days spreads over the hours of the day.
 * Three queries run side by side: counts by hour, counts by day, and the finished send jobs. The
 * page appears once the hours are there, while the other two fill in their chart and table when
 * they arrive. Speeds come from readJobs, which takes the waiting time of an A/B test out of a
 * job's duration before dividing.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { sumCounts } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { countsBy } from '../parts/figureQueries.ts'
import { count, dayName, figureColumn, NothingSent, nameColumn } from '../parts/pieces.tsx'
import { deliveryRates, sendsPerMinute, velocityInsights } from './deliveryRules.ts'

/**
 * A time that is null or can't be read makes the difference NaN, and the final fallback turns that
 * into 0. Callers therefore get a number in every case, though it is negative when to lies before
 * from.
 */
const minutesBetween = (from: string | null, to: string | null) =>
  (Date.parse(to ?? '') - Date.parse(from ?? '')) / 60_000 || 0

/**
 * Reads finished jobs that sent something. The order decides which jobs survive the limit: the 200
 * completed last. The ranking by speed covers only those, and isn't bound to the 90 days of the
 * other figures.
 */
async function readJobs(workspaceId: string) {
  const jobs = dataOf(
    await supabase
      .from('heraldo_send_jobs')
      .select(
        'id, sent, started_at, completed_at, heraldo_campaigns(name), heraldo_ab_tests(ends_at, completed_at, test_duration_hours)',
      )
      .eq('workspace_id', workspaceId)
      .eq('status', 'completed')
      .gt('sent', 0)
      .order('completed_at', { ascending: false })
      .limit(200),
  )
  return (jobs ?? []).map(({ id, sent, started_at, completed_at, ...others }) => {
    const minutes = minutesBetween(started_at, completed_at)
    // While a test waits for its readers, nothing is sent.
    const test = others.heraldo_ab_tests
    // The test's start isn't among the columns read, so it is worked out backwards: the planned
    // end less the duration in milliseconds. Without a test this is null, and without an end time
    // it is NaN.
    const begun = test && Date.parse(test.ends_at ?? '') - test.test_duration_hours * 3_600_000
    // Both null and NaN count as no waiting. The check has to come first, because toISOString
    // throws on an invalid date. A test that hasn't been completed also gives 0, through
    // minutesBetween.
    const waited = begun ? minutesBetween(new Date(begun).toISOString(), test.completed_at) : 0
    const name = others.heraldo_campaigns?.name ?? 'Unknown'
    // A job of 300 minutes with a test of 240 is left with 60 minutes of sending. The floor of one
    // minute keeps very short jobs, and those without usable times, from being divided by zero or
    // by a fraction.
    const job = { id, name, sent, minutes: Math.max(minutes - waited, 1) }
    return { ...job, speed: sendsPerMinute(job) }
  })
}
type Job = Awaited<ReturnType<typeof readJobs>>[number]

const jobsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-send-velocity', workspaceId ?? null],
    tables: ['heraldo_send_jobs'],
    enabled: Boolean(workspaceId),
    read: () => readJobs(workspaceId ?? ''),
  })

/**
 * Minutes are rounded for display only. The speed was already worked out from the exact value, so
 * dividing the two visible numbers can give a slightly different result.
 */
const columns: Column<Job>[] = [
  nameColumn('Campaign'),
  figureColumn('speed', 'Mails a minute', 130),
  figureColumn('minutes', 'Minutes', 90, (minutes) => count(Math.max(1, Math.round(minutes)))),
  figureColumn('sent', 'Sent', 90),
]

/** How fast and how evenly mail goes out. */
export default function Velocity() {
  const { workspaceId } = useMarketing()
  const query = useQuery(countsBy(workspaceId, 'hour', 90))
  const daily = useQuery(countsBy(workspaceId, 'day', 90))
  const jobs = useQuery(jobsOf(workspaceId))
  // toSorted makes a copy, so the query's cached list keeps its order by completion. Until the
  // jobs have loaded this is undefined, and the fastest figure shows a dash.
  const ranked = jobs.data?.toSorted((a, b) => b.speed - a.speed)
  return (
    <QueryView query={query} empty={<NothingSent />}>
      {(cells) => {
        const counts = sumCounts(cells)
        // Creates all 24 hours, 0 to 23, so that hours without mail still have their place in the
        // chart with a value of 0.
        const hours = Array.from({ length: 24 }, (_, hour) => ({
          hour,
          sent: sum(cells.filter((cell) => cell.hour === hour).map(({ sent }) => sent)),
        }))
        // The number of different hours of the day with any mail, whatever the day. It divides the
        // whole total: 1,200 mails that all went out at 9, 10 or 11 give 400 in a busy hour, over
        // all days together. The division below uses at least 1 in case no hour had mail.
        const busy = hours.filter(({ sent }) => sent > 0).length
        return (
          <>
            <FigureRow>
              <Figure label="Sent in 90 days" value={count(counts.sent)} />
              <Figure label="Delivered" value={`${deliveryRates(counts).deliveryRate}%`} />
              <Figure
                label="Fastest"
                value={ranked?.[0] ? `${count(ranked[0].speed)}/min` : '—'}
                detail={ranked?.[0]?.name}
              />
              <Figure
                label="In a busy hour"
                value={count(Math.round(counts.sent / Math.max(busy, 1)))}
                detail="All days together"
              />
            </FigureRow>
            <AdviceList advice={velocityInsights(counts, hours, ranked?.[0])} />
            <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
              <ChartCard
                title="By hour of the day"
                description="As your clock shows it"
                kind="bar"
                data={hours}
                xKey="hour"
                series={[{ key: 'sent', label: 'Sent' }]}
                hideLegend
              />
              <ChartCard
                title="The last days with mail"
                kind="bar"
                data={(daily.data ?? [])
                  .filter(({ sent }) => sent > 0)
                  .slice(-14)
                  .map((day) => ({ ...day, day: dayName(day.day) }))}
                xKey="day"
                series={[
                  { key: 'sent', label: 'Sent' },
                  { key: 'delivered', label: 'Delivered', color: 'var(--success)' },
                ]}
              />
            </div>
            <DataTable
              label="Campaigns by speed"
              columns={columns}
              rows={ranked}
              query={jobs}
              rowId={({ id }) => id}
              empty={null}
            />
          </>
        )
      }}
    </QueryView>
  )
}
