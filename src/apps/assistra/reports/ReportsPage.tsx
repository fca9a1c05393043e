/*
 * Shows the helpdesk's figures for a chosen period and prints them. The period and the helpdesk's
 * time zone become a pair of days, from which the query is built; the report that comes back feeds
 * the cards, both charts, the agents' table and the printed paper. The second day of the pair is
 * the first one after the period, and everyDay, isOver and the paper's heading all count on that.
 */
import { useQuery } from '@tanstack/react-query'
import { AlarmClock, ChartColumn, CheckCheck, Clock, Hourglass, Inbox, Printer } from 'lucide-react'
import { useState } from 'react'
import { printPaper } from '#core/papers/printPaper.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { writeAxisDay } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { shadeOf } from '#core/ui/shades.ts'
import { addDays, type Day, daysBetween } from '#lib/day.ts'
import { statusWords, ticketPriorities } from '#lib/support/ticket.ts'
import { dayIn } from '#lib/zone.ts'
import { HelpdeskStatCard } from '../parts/HelpdeskStatCard.tsx'
import { priorityColors } from '../parts/looks.ts'
import { useHelpdesk } from '../records/desk.ts'
import { daysOf, type HelpdeskReport, type ReportPeriod, reportOf } from '../records/figures.ts'
import { AgentReportRow } from './AgentReportRow.tsx'
import { reportPaper, writeHours } from './reportPaper.ts'

/**
 * The values are what daysOf takes to work out the days, so a new choice here has to be one that
 * ReportPeriod allows.
 */
const reportPeriods: { value: ReportPeriod; label: string }[] = [
  { value: '7', label: '7 days' },
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
  { value: 'month', label: 'Last month' },
]

/** Every day of the period, also those on which nobody wrote. */
function everyDay({ days }: HelpdeskReport, [from, to]: [Day, Day]) {
  // Counts are looked up by day, since the report may leave out days without tickets and a chart
  // of its bare list would close those gaps.
  const counts = new Map(days.map(({ day, created }) => [day, created]))
  // The end day itself gets no bar: from the 1st to the 4th gives three entries, for the 1st, 2nd
  // and 3rd. This fits the heading of the printed paper, which steps back one day from the end.
  return Array.from({ length: daysBetween(from, to) }, (_, i) => {
    const day = addDays(from, i)
    // The name Tickets has to match the series key that the chart is given below. A day that is
    // missing from the report counts as 0.
    return {
      day: writeAxisDay(day),
      Tickets: counts.get(day) ?? 0,
    }
  })
}

/** Who waits too long, and who answers how much. */
export default function ReportsPage() {
  const { workspaceId, zone } = useHelpdesk()
  const [period, setPeriod] = useState<ReportPeriod>('30')
  // Worked out anew on each render in the helpdesk's zone, not the browser's, so that colleagues
  // in different places see the same days.
  const days = daysOf(period, zone)
  // The end day is not part of the period, so an end that equals today means that yesterday was
  // the last day and the period is over. The number of people waiting now says nothing about such
  // a period: its card is hidden, and it no longer keeps the page from counting as empty.
  const isOver = days[1] <= dayIn(zone)
  const query = useQuery({
    ...reportOf(workspaceId, days, zone),
    // Keeps the former period's report on screen while the next one loads, instead of an empty
    // page. Print is disabled meanwhile, because the paper would put the new days above the old
    // figures.
    placeholderData: (before) => before,
  })
  // A running period without new tickets still shows its figures while somebody waits: total 0
  // with waiting 2 is not empty, but for a period that is over it is. The resolved card leaves out
  // its percentage when the total is 0, which avoids a division by zero; 12 resolved of 16 read as
  // 75%. Priorities come from the fixed list, so one without tickets keeps its place in the chart
  // with a 0.
  return (
    <>
      <Toolbar>
        <SegmentedControl
          label="Period"
          value={period}
          onValueChange={setPeriod}
          options={reportPeriods}
        />
        <p className="text-muted-foreground">Tickets that came in within this time</p>
        <Button
          variant="outline"
          className="ml-auto"
          disabled={!query.data?.total || query.isPlaceholderData}
          onClick={() => query.data && printPaper(reportPaper(query.data, days))}
        >
          <Printer aria-hidden /> Print
        </Button>
      </Toolbar>
      <QueryView
        query={query}
        failure="The report could not be loaded."
        isEmpty={({ total, waiting }) => total === 0 && (isOver || waiting === 0)}
        empty={
          <EmptyState
            icon={ChartColumn}
            title="No tickets in this time"
            description="How many ask, how long they wait and who answers them will be here."
          />
        }
      >
        {(report) => (
          <>
            <div className="grid grid-cols-[repeat(auto-fit,minmax(11rem,1fr))] gap-3">
              <HelpdeskStatCard
                icon={Inbox}
                label="Tickets"
                value={writeFigure(report.total)}
                color={shadeOf('blue')}
              />
              <HelpdeskStatCard
                icon={CheckCheck}
                label="Resolved"
                value={writeFigure(report.resolved)}
                sub={
                  report.total > 0 &&
                  `${Math.round((report.resolved / report.total) * 100)}% of them`
                }
                color={shadeOf('green')}
              />
              {!isOver && (
                <HelpdeskStatCard
                  icon={Hourglass}
                  label="Waiting now"
                  value={writeFigure(report.waiting)}
                  sub="Customers without an answer"
                  color={shadeOf('orange')}
                />
              )}
              <HelpdeskStatCard
                icon={Clock}
                label="First answer"
                value={writeHours(report.avgFirstResponseHours)}
                sub={`Solved after ${writeHours(report.avgResolutionHours)}`}
                color={shadeOf('purple')}
              />
              <HelpdeskStatCard
                icon={AlarmClock}
                label="Deadlines missed"
                value={writeFigure(report.breaches)}
                color={shadeOf('red')}
              />
            </div>
            <div className="grid grid-cols-1 gap-3 lg:grid-cols-2">
              <ChartCard
                title="Tickets by day"
                kind="bar"
                data={everyDay(report, days)}
                xKey="day"
                series={[{ key: 'Tickets' }]}
                hideLegend
              />
              <ChartCard
                title="By priority"
                kind="bar"
                data={ticketPriorities.map((priority) => ({
                  priority: statusWords(priority),
                  Tickets: report.priorities[priority] ?? 0,
                }))}
                xKey="priority"
                series={[{ key: 'Tickets', color: shadeOf(priorityColors.urgent ?? 'gray') }]}
                hideLegend
              />
            </div>
            <Card className="overflow-x-auto p-0">
              <table className="w-full min-w-[46rem]">
                <caption className="px-4 pt-3 pb-1 text-left font-medium">Agents</caption>
                <thead>
                  <tr className="border-b text-muted-foreground text-xs [&>th]:h-8 [&>th]:px-4 [&>th]:text-right [&>th]:font-medium">
                    <th className="!text-left">Agent</th>
                    <th>Tickets</th>
                    <th>Resolved</th>
                    <th>Avg. Resolution</th>
                    <th>Satisfaction</th>
                    <th>SLA Breaches</th>
                    <th className="!text-left">Resolution Rate</th>
                  </tr>
                </thead>
                <tbody>
                  {report.agents.map((line, i) => (
                    <AgentReportRow key={line.assignee_id} line={line} place={i} />
                  ))}
                </tbody>
              </table>
            </Card>
          </>
        )}
      </QueryView>
    </>
  )
}
