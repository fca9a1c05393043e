/*
 * Shows a workspace's task figures for a chosen project and period, and can turn them into a text.
 * The view holds the two choices and passes them to useReport; QueryView hands the answer to
 * Report, which draws the tiles, the weekly chart, the bars and the team. Report also joins names
 * to the members, as the figures carry only their ids, and StatusReport needs those names as well.
 * The text is written only when asked for, from the figures already on screen, and lives in
 * StatusReport's own state.
 */
import { CircleAlert, CircleCheckBig, Clock, Copy, ListChecks, TrendingUp } from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { callFunction } from '#core/data/functions.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Chart, preloadCharts } from '#core/ui/ChartCard.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { StatCard } from '#core/ui/StatCard.tsx'
import { readFilled, readObject } from '#lib/read.ts'
import { share } from '#lib/tasks/share.ts'
import { type ReportMember, writeStatusReport } from '#lib/tasks/statusReport.ts'
import { priorities, statuses } from '#lib/tasks/task.ts'
import { dayIn } from '#lib/zone.ts'
import { Later } from '../parts/Later.tsx'
import { projectOptions } from '../parts/projectOptions.tsx'
import { shortDay } from '../parts/TaskBits.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { workstepPriorityConfig, workstepStatusConfig } from '../records/configs.ts'
import { type Period, periods, useReport } from './reportFigures.ts'

/**
 * Stands for no project in the select. It must not equal a project's id, since the view finds the
 * project by comparing ids.
 */
const everything = 'all'
// Brought with this view, which may be opened on the train.
preloadCharts()

/** How work goes on over a time, and what that means. */
export default function WorkstepReportsView() {
  // The zone decides which day counts as today for the report, rather than the clock of the
  // device.
  const { workspaceId, zone, projects } = useWorkstepApp()
  const [projectId, setProjectId] = useState(everything)
  const [period, setPeriod] = useState<Period>('30d')
  // With 'all' chosen nothing is found, so the report is asked for without a project and covers
  // the whole workspace. The same happens when the chosen project is no longer in the list.
  const project = projects.find(({ id }) => id === projectId)
  // The day is part of what the query is kept under, so a render after midnight in that zone
  // counts anew.
  const query = useReport(workspaceId, project?.id, period, dayIn(zone))
  // Report is keyed by the project, so choosing another one mounts it afresh and drops a text
  // written about the former. With all projects chosen, that text gets the plain name 'Project'.
  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center gap-2">
        <Select
          aria-label="Project"
          className="w-64"
          value={projectId}
          onValueChange={setProjectId}
          options={[{ value: everything, label: 'All projects' }, ...projectOptions(projects)]}
        />
        <SegmentedControl
          label="Period"
          value={period}
          onValueChange={setPeriod}
          options={periods.map(({ value, label }) => ({ value, label }))}
          className="ml-auto"
        />
      </div>
      <QueryView
        query={query}
        isEmpty={({ stats }) => stats.totalTasks === 0}
        failure="The report could not be counted."
        empty={
          <EmptyState
            icon={TrendingUp}
            title="Nothing to report yet"
            description="As soon as there are tasks in this time, their figures stand here."
          />
        }
      >
        {(report) => (
          <Report
            key={projectId}
            report={report}
            period={period}
            projectName={project?.name ?? 'Project'}
          />
        )}
      </QueryView>
    </div>
  )
}

/**
 * The type follows what useReport gives, so a figure added there is known here without a second
 * list.
 */
interface ReportProps {
  report: NonNullable<ReturnType<typeof useReport>['data']>
  period: Period
  projectName: string
}

/**
 * Draws one counted report. Every part takes its numbers from the same answer, so the tiles, bars
 * and text agree with each other.
 */
function Report({ report, period, projectName }: ReportProps) {
  const { stats, status, priority, weeks } = report
  const nameOf = usePeople(report.members.map(({ userId }) => userId))
  // Members keep the order in which the report lists them, and the team's positions are counted
  // from that order; nothing is sorted here.
  const members = report.members.map((member) => ({ ...member, name: nameOf(member.userId).name }))
  // Draws one block of bars, for statuses or priorities. The rows set the order and the look, held
  // the counts. A key that is missing or zero gets no row, which is why the later non-null
  // assertion holds. Widths are measured against all tasks and not against the longest bar: 5 of
  // 20 tasks fill a quarter of the track.
  const bars = (
    title: string,
    rows: readonly { key: string; label: string; ink: string }[],
    held: Record<string, number>,
  ) => (
    <Section title={title} className="min-w-0 flex-1">
      <ul className="flex flex-1 flex-col gap-1.5 rounded-lg border bg-card p-4">
        {rows
          .filter(({ key }) => held[key])
          .map(({ key, label, ink }) => (
            <li key={key} className="grid grid-cols-[6rem_1fr_3rem] items-center gap-2">
              <span className="truncate text-xs">{label}</span>
              <span aria-hidden className="h-2.5 rounded-full bg-accent">
                <span
                  className="block h-full rounded-full"
                  style={{ width: `${share(held[key]!, stats.totalTasks)}%`, background: ink }}
                />
              </span>
              <span className="text-right tabular-nums">{writeFigure(held[key])}</span>
            </li>
          ))}
      </ul>
    </Section>
  )
  // The start of each week is shortened for the axis, while the text below gets the weeks with
  // their full days. The chart's series keys must match the fields created and completed of a
  // week. The team section is left out when there are no members.
  return (
    <>
      <div className="grid grid-cols-2 gap-3 @2xl/view:grid-cols-5">
        <StatCard icon={ListChecks} label="Tasks" value={writeFigure(stats.totalTasks)} />
        <StatCard
          icon={CircleCheckBig}
          label="Completed"
          value={writeFigure(stats.completedTasks)}
          detail={`${stats.completionRate}%`}
        />
        <StatCard
          icon={TrendingUp}
          label="In progress"
          value={writeFigure(stats.inProgressTasks)}
        />
        <StatCard icon={CircleAlert} label="Overdue" value={writeFigure(stats.overdueTasks)} />
        <StatCard icon={Clock} label="Days to finish one" value={stats.avgCompletionDays} />
      </div>
      <Section title="Made and finished by week">
        <div className="flex h-60 flex-col rounded-lg border bg-card p-3">
          <Later>
            <Chart
              title="Made and finished by week"
              kind="bar"
              data={weeks.map((week) => ({ ...week, start: shortDay(week.start) }))}
              xKey="start"
              series={[
                { key: 'created', label: 'Created', color: 'var(--muted-foreground)' },
                { key: 'completed', label: 'Completed', color: 'var(--success)' },
              ]}
            />
          </Later>
        </div>
      </Section>
      <div className="flex gap-4 max-md:flex-col">
        {bars(
          'By status',
          statuses.map((key) => ({ key, ...workstepStatusConfig[key] })),
          status,
        )}
        {bars(
          'By priority',
          priorities.map((key) => ({ key, ...workstepPriorityConfig[key] })),
          priority,
        )}
      </div>
      {members.length > 0 && (
        <Section title="Team">
          <ol className="rounded-lg border bg-card">
            {members.map((member, i) => (
              <TeamPerformanceRow key={member.userId} member={member} position={i + 1} />
            ))}
          </ol>
        </Section>
      )}
      <StatusReport
        projectName={projectName}
        period={period}
        stats={stats}
        members={members}
        weeks={weeks}
      />
    </>
  )
}

/**
 * One member's line in the team list. The position comes from the caller and starts at 1; the
 * badge looks at overdue alone, so a single overdue task turns it red however much is completed.
 */
function TeamPerformanceRow({ member, position }: { member: ReportMember; position: number }) {
  const { name, completed, inProgress, overdue } = member
  // The whole is the sum of the three counts: 6 completed, 3 in progress and 1 overdue make 10, so
  // the bar stands at 60%.
  const percent = share(completed, completed + inProgress + overdue)
  return (
    <li className="flex min-h-11 items-center gap-3 border-b px-4 last:border-b-0">
      <span className="w-6 text-muted-foreground text-xs tabular-nums">#{position}</span>
      <Avatar name={name} className="size-6" />
      <span className="w-40 truncate">{name}</span>
      <span className="w-24 text-muted-foreground text-xs tabular-nums">{completed} completed</span>
      <span
        role="img"
        aria-label={`${percent}%`}
        className="h-2 min-w-8 flex-1 rounded-full bg-accent"
      >
        <span className="block h-full rounded-full bg-success" style={{ width: `${percent}%` }} />
      </span>
      <Badge tone={overdue ? 'destructive' : 'success'}>
        {overdue ? `${overdue} overdue` : 'On track'}
      </Badge>
    </li>
  )
}

/**
 * Built from ReportProps, so that what Report hands down and what is taken here can't drift apart.
 */
interface StatusReportProps extends Pick<ReportProps, 'projectName' | 'period'> {
  stats: ReportProps['report']['stats']
  members: readonly ReportMember[]
  weeks: ReportProps['report']['weeks']
}

/** The figures as a text to send on. A model says what they mean; the figures are ours. */
function StatusReport({ projectName, period, stats, members, weeks }: StatusReportProps) {
  const { workspaceId } = useWorkstepApp()
  // Decides only whether the hint about the model is shown while there is no text.
  const isReady = useAiReady()
  // Empty means that nothing has been written yet. This one value decides whether the copy button
  // shows, what the other button says and whether the text or the hint stands below.
  const [text, setText] = useState('')
  // The first function makes the request, the second takes its answer. The request needs no input,
  // since it reads the figures of the current render; hence run(undefined). The signal is handed
  // on so that a running request can be cancelled. Names go out in snake case, and the lists are
  // cut: of 10 members the first 8 are sent, of 13 weeks the last 4, and shorter lists go whole.
  const writing = useAiCall(
    (_: undefined, signal) =>
      callFunction(
        'workstep-insights',
        {
          workspaceId,
          action: 'status_report',
          stats: {
            total: stats.totalTasks,
            completed: stats.completedTasks,
            overdue: stats.overdueTasks,
            in_progress: stats.inProgressTasks,
            completion_rate: stats.completionRate,
            avg_completion_days: stats.avgCompletionDays,
          },
          team_summary: members.slice(0, 8).map(({ name, completed, inProgress, overdue }) => ({
            name,
            completed,
            in_progress: inProgress,
            overdue,
          })),
          project_name: projectName,
          date_range: period,
          weekly_trend: weeks.slice(-4),
        },
        signal,
      ),
    (answer) => {
      // The answer may hold a finished report, and that is taken first. If readFilled finds none,
      // the text is put together here from the figures and the insights, with all members rather
      // than the first eight. A new text replaces the old one only at this point, so the old one
      // stays readable until then.
      const { insights } = answer
      setText(
        readFilled(readObject(answer).report) ??
          writeStatusReport({ projectName, period, today: new Date(), stats, insights, members }),
      )
    },
  )
  return (
    <Section
      title="Status report"
      actions={
        <>
          {text && (
            <Button
              size="sm"
              variant="ghost"
              onClick={async () => {
                // Copies the text as it was written, not as AnswerText lays it out.
                await copyText(text, 'Report copied')
              }}
            >
              <Copy aria-hidden /> Copy
            </Button>
          )}
          <AiButton
            size="sm"
            variant="outline"
            call={writing}
            onClick={() => writing.run(undefined)}
          >
            {text ? 'Write anew' : 'Write report'}
          </AiButton>
        </>
      }
    >
      <AiNotice error={writing.error} onRetry={writing.again} />
      {text ? (
        // An Arabic name keeps to itself, and leaves the figures behind it in their order.
        <div className="rounded-lg border bg-card p-4 [&_strong]:[unicode-bidi:isolate]">
          <AnswerText text={text} />
        </div>
      ) : (
        isReady && (
          <p className="text-muted-foreground">
            A model says in a few sentences what these figures mean.
          </p>
        )
      )}
    </Section>
  )
}
