import { ChevronLeft, ChevronRight, FolderKanban, Send } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { exactSum } from '#lib/number.ts'
import { type WeekLine, weekLineKey, weekOf, weekRows } from '#lib/projects/week.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { FinanceTableSkeleton } from '../kit/states.tsx'
import { useProjects } from '../projects/projects.ts'
import { DayEntries } from './DayEntries.tsx'
import { ProjectSelect } from './ProjectSelect.tsx'
import { SubmitTimesheetDialog } from './SubmitTimesheetDialog.tsx'
import { TimerBar } from './TimerBar.tsx'
import { TimesheetStatus } from './TimesheetStatus.tsx'
import { useTaskNames } from './taskNames.ts'
import { useTimeTracking } from './timeEntries.ts'
import { useTimesheetApprovals } from './timesheets.ts'
import { useOwnProjects } from './usualRates.ts'
import { WeekGrid } from './WeekGrid.tsx'
import { useWeekWrites } from './weekWrites.ts'

const live = ['ledgra_time_entries', 'ledgra_timesheet_approvals'] as const

/** The user's own week: the timer, the hours of each day, and handing them in. */
export default function WeekPage() {
  const { user } = useAuth()
  const { open } = useFrame()
  const { projects, query: projectQuery } = useProjects()
  const own = useOwnProjects()
  const taskName = useTaskNames()
  const canAddProjects = useMay('edit')
  const { weekStart, day: write, figure } = useFinanceFormats()
  const today = localToday()
  const [chosenDay, setChosenDay] = useState<Day>(today)
  const [added, setAdded] = useState<WeekLine[]>([])
  const [isSubmitting, setSubmitting] = useState(false)
  const days = useMemo(() => weekOf(chosenDay, weekStart), [chosenDay, weekStart])
  const [from, to] = [days[0]!, days[6]!]
  const userId = user?.id ?? ''
  const week = useTimeTracking({ from, to, userId })
  const before = useTimeTracking({ from: addDays(from, -7), to: addDays(from, -1), userId })
  const { approvals, person } = useTimesheetApprovals()
  const commit = useWeekWrites({ from, to, userId })
  useLiveRows(live, 'user_id', user?.id)

  const unsubmitted = week.entries.filter(
    ({ approval_status, timer_started_at }) =>
      approval_status === 'unsubmitted' && !timer_started_at,
  )
  const toSubmit = exactSum(unsubmitted.map(({ hours }) => hours))
  const submit: Command = {
    id: 'timesheet.submit',
    label: 'Submit timesheet',
    icon: Send,
    available: unsubmitted.length > 0,
    run: () => setSubmitting(true),
  }
  useCommands([submit])

  const rows = useMemo(() => {
    const isOpen = ({ project_id }: WeekLine) => own.some(({ id }) => id === project_id)
    const nameOf = ({ project_id, task_id }: WeekLine) =>
      `${projects.find(({ id }) => id === project_id)?.name}\n${taskName(task_id)}`
    // Last week's projects are probably this week's too. Whoever begins finds a few lines to type in.
    const last = before.entries.filter(isOpen)
    const first = own.slice(0, 5).map(({ id }) => ({ project_id: id, task_id: null }))
    const lines = [...(last.length > 0 ? last : first), ...added.filter(isOpen)]
    return weekRows(days, week.entries, lines).sort((a, b) => nameOf(a).localeCompare(nameOf(b)))
  }, [days, week.entries, before.entries, added, own, projects, taskName])

  if (projects.length > 0 && own.length === 0 && !canAddProjects && week.entries.length === 0) {
    return (
      <EmptyState
        icon={FolderKanban}
        title="You don't work on a project yet"
        description="Whoever keeps the books can make you a member of one. Then you log your time here."
      />
    )
  }
  if (projectQuery.data && projects.length === 0) {
    return (
      <EmptyState
        icon={FolderKanban}
        title="Time is logged on projects"
        description={
          canAddProjects
            ? 'Create the first one, then start the timer or fill in your week here.'
            : 'There are none yet. Ask someone who keeps the books to create one.'
        }
        {...(canAddProjects && { actionLabel: 'Open projects', onAction: () => open('projects') })}
      />
    )
  }
  const failed = [projectQuery, week.query].find(({ data, error }) => !data && error)
  if (failed?.error) {
    return (
      <LoadFailure
        title="Your hours could not be loaded."
        error={failed.error}
        onRetry={failed.refetch}
      />
    )
  }
  const sheets = approvals.filter(
    ({ user_id, period_start, period_end }) =>
      user_id === userId && period_start <= to && period_end >= from,
  )
  return (
    <>
      <TimerBar />
      <Toolbar>
        <IconButton
          icon={ChevronLeft}
          label="Week before"
          onClick={() => setChosenDay(addDays(chosenDay, -7))}
        />
        <IconButton
          icon={ChevronRight}
          label="Week after"
          onClick={() => setChosenDay(addDays(chosenDay, 7))}
        />
        <h2 className="font-semibold text-base tabular-nums">
          {write(from)} – {write(to)}
        </h2>
        {!days.includes(today) && (
          <Button size="sm" variant="ghost" onClick={() => setChosenDay(today)}>
            This week
          </Button>
        )}
        <div className="ml-auto flex items-center gap-4">
          {sheets[0] && unsubmitted.length === 0 && <TimesheetStatus status={sheets[0].status} />}
          <CommandButton command={submit} size="sm" variant="default" />
        </div>
      </Toolbar>
      {sheets[0]?.status === 'rejected' && unsubmitted.length > 0 && (
        <Notice
          tone="warning"
          title={`${person(sheets[0].approved_by).name} sent this timesheet back`}
        >
          {sheets[0].decision_notes || 'Change your hours and submit them again.'}
        </Notice>
      )}
      {week.query.data && projectQuery.data && !before.isLoading ? (
        <WeekGrid
          days={days}
          rows={rows}
          today={today}
          chosenDay={chosenDay}
          onChooseDay={setChosenDay}
          onCommit={commit}
          onOpen={(day) => {
            setChosenDay(day)
            document.getElementById('day-entries')?.scrollIntoView({ block: 'nearest' })
          }}
        />
      ) : (
        <FinanceTableSkeleton rows={4} />
      )}
      <div className="-mt-2 flex shrink-0 items-center gap-2">
        <ProjectSelect
          key={added.length}
          className="w-56"
          value={null}
          onValueChange={(project_id) => {
            const line = { project_id, task_id: null }
            const isThere = rows.some(({ key }) => key === weekLineKey(line))
            if (!isThere) setAdded((lines) => [...lines, line])
          }}
        />
        <span className="text-muted-foreground text-xs">
          adds a line. Type hours as 1.5 or 1:30; arrows and Enter lead on.
        </span>
        <span className="ml-auto shrink-0 text-muted-foreground tabular-nums">
          {toSubmit > 0 ? figure(toSubmit) : 'No'} hours to submit
        </span>
      </div>
      <div id="day-entries" className="shrink-0">
        <DayEntries
          day={chosenDay}
          entries={week.entries.filter(({ date }) => date === chosenDay)}
        />
      </div>
      {isSubmitting && (
        <SubmitTimesheetDialog from={from} to={to} onClose={() => setSubmitting(false)} />
      )}
    </>
  )
}
