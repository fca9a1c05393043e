/*
 * Shows one reader's open and recently completed tasks, sorted into groups by urgency, with the
 * times tracked today beside them. The task list comes from useMyTasks, passes through QueryView
 * for the loading, failed and empty states, and is split by groupMyTasks before a MyTasksGroup
 * draws each part. Ticking a task writes to the same cached list through toggleMyTask, so the
 * groups redraw from that change. The day column has a query of its own for the week's time
 * entries and doesn't wait for the tasks.
 */
import {
  CalendarDays,
  CalendarRange,
  CircleAlert,
  CircleCheckBig,
  CircleDashed,
  Clock,
  Sun,
  UsersRound,
} from 'lucide-react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { runOffered } from '#core/ui/runOffered.ts'
import { weekOf } from '#core/views/spans.ts'
import { dayOf, localToday } from '#lib/day.ts'
import { useWeekEntries } from '../hours/timeEntries.ts'
import { TaskListSkeleton } from '../parts/TaskListSkeleton.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { DaySchedule, type ScheduleEntry } from './DaySchedule.tsx'
import { MyTasksGroup } from './MyTasksGroup.tsx'
import { groupMyTasks, toggleMyTask, useMyTasks } from './myTasks.ts'

/**
 * The order here is the order on the screen. Each key has to be a field of what groupMyTasks
 * returns, because the list is looked up as held[key]; "as const" keeps the keys literal, so the
 * type checker catches one that has no such field.
 */
const groups = [
  { key: 'overdue', title: 'Overdue', icon: CircleAlert, accentColor: 'text-destructive' },
  { key: 'today', title: 'Today', icon: Sun, accentColor: 'text-warning' },
  { key: 'week', title: 'Next 7 days', icon: CalendarDays, accentColor: 'text-primary' },
  { key: 'later', title: 'Later', icon: CalendarRange, accentColor: 'text-muted-foreground' },
  {
    key: 'undated',
    title: 'No due date',
    icon: CircleDashed,
    accentColor: 'text-muted-foreground',
  },
  {
    key: 'others',
    title: 'Created for others',
    icon: UsersRound,
    accentColor: 'text-muted-foreground',
  },
  { key: 'done', title: 'Recently completed', icon: CircleCheckBig, accentColor: 'text-success' },
] as const

/** What the reader has to do, over all projects, and what the day went into. */
export default function WorkstepMyTasksView() {
  // Without canEdit the empty state offers no action, and ticking a task does nothing, while
  // opening one still works. An empty projects list turns the offer from a new task into a new
  // project.
  const { userId, canEdit, openTask, projects, ask } = useWorkstepApp()
  const query = useMyTasks(userId)
  const today = localToday()
  return (
    <div className="flex items-start gap-6">
      <div className="min-w-0 flex-1">
        <QueryView
          query={query}
          failure="Your tasks could not be loaded."
          loading={<TaskListSkeleton />}
          empty={
            <EmptyState
              icon={CircleCheckBig}
              title="Nothing to do"
              description={
                projects.length
                  ? 'Tasks that you add or that are given to you will stand here by their day.'
                  : 'Begin a project, and its tasks for you will stand here by their day.'
              }
              actionLabel={canEdit ? (projects.length ? 'New task' : 'New project') : undefined}
              onAction={() => (projects.length ? runOffered('task.add') : ask({ kind: 'project' }))}
            />
          }
        >
          {(tasks) => {
            // Split anew from the whole list at each render, so a task that was just ticked moves
            // to the completed group without a new read.
            const held = groupMyTasks(tasks, today)
            return (
              <div className="flex flex-col gap-4">
                {groups.map(({ key, ...group }) => (
                  <MyTasksGroup
                    key={key}
                    {...group}
                    tasks={held[key]}
                    defaultOpen={key !== 'done' && key !== 'others'}
                    onToggleComplete={(task) => canEdit && toggleMyTask(userId, task)}
                    onSelectTask={({ id, project_id }) => openTask({ id, projectId: project_id })}
                  />
                ))}
              </div>
            )
          }}
        </QueryView>
      </div>
      <MyDay />
    </div>
  )
}

/** What the reader's timer ran for today. */
function MyDay() {
  const { workspaceId, userId } = useWorkstepApp()
  const today = localToday()
  // Entries are asked for by the first day of the week, so today's are picked out below. Until
  // they arrive the list is empty, and the column looks as it does on a day without times.
  const { data = [] } = useWeekEntries(workspaceId, weekOf(today)[0]!, userId)
  // British format gives a 24-hour clock in the browser's own time zone: five past two in the
  // afternoon becomes "14:05".
  const clock = (moment: string) =>
    new Date(moment).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' })
  // Returning a list of one or none filters and converts in one pass, and lets the compiler know
  // that both moments are set. An entry without an end is left out, as is one booked on today
  // whose start falls on another day: a column for a single day couldn't place either.
  const entries = data.flatMap(({ id, task_title, day, started_at, ended_at }): ScheduleEntry[] =>
    day === today && started_at && ended_at && dayOf(new Date(started_at)) === today
      ? [{ id, title: task_title, start: clock(started_at), end: clock(ended_at) }]
      : [],
  )
  return (
    <aside aria-label="My day" className="w-64 shrink-0 max-lg:hidden">
      <h2 className="mb-2 flex items-center gap-2 font-medium">
        <Clock aria-hidden className="size-4 text-muted-foreground" /> My day
      </h2>
      <DaySchedule entries={entries} />
      {entries.length === 0 && (
        <p className="mt-2 text-muted-foreground text-xs">
          Start the timer of a task, and its time will stand here.
        </p>
      )}
    </aside>
  )
}
