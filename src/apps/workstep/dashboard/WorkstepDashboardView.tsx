/*
 * Shows a project's figures as a grid of widgets that each reader can remove and put back. The
 * view computes all metrics once from the project's tasks, and each widget's render function picks
 * its part of them and draws it as figures, a ring, a chart or a task list. The widgets table
 * fixes what exists and in which order; the stored list of removed types decides what is left out.
 * Editing only shows the controls, as each removal or return is handed to the store at once.
 */
import {
  CalendarClock,
  ChartPie,
  CircleAlert,
  CircleCheckBig,
  Flag,
  LayoutDashboard,
  Plus,
  UserRoundX,
} from 'lucide-react'
import { type ReactNode, Suspense, useMemo, useState } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { Chart, preloadCharts } from '#core/ui/ChartCard.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { readList } from '#lib/read.ts'
import { dashboardMetrics } from '#lib/tasks/metrics.ts'
import { dayIn } from '#lib/zone.ts'
import { Later } from '../parts/Later.tsx'
import { shortDay } from '../parts/TaskBits.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { priorityOf, statusOf } from '../records/configs.ts'
import { DashboardTaskList } from './DashboardTaskList.tsx'
import { DashboardWidgetFrame } from './DashboardWidgetFrame.tsx'

/**
 * Loaded as a module of its own, so a widget that uses it may suspend; the Suspense around each
 * widget below catches that.
 */
const DashboardDonut = lazyView(() => import('./DashboardDonut.tsx'))
// Brought with this view, which may be opened on the train.
DashboardDonut.preload()
preloadCharts()

/**
 * Taken from the function itself, so that a changed metric shows up as a type error in the widgets
 * that read it.
 */
type Metrics = ReturnType<typeof dashboardMetrics>

interface Widget {
  /**
   * Serves as React key and as the name kept in the reader's stored list. Under a new name, a
   * widget that somebody removed would come back.
   */
  type: string
  title: string
  size: 'sm' | 'lg'
  /** Has a frame of its own. */
  isFramed?: boolean
  /**
   * Called as a plain function and not mounted as a component. It must not use hooks: they would
   * belong to the view, and their number would change whenever a widget is removed.
   */
  render: (metrics: Metrics, openTask: (id: string) => void) => ReactNode
}

/**
 * Turns the dates into short labels for the axis. The other fields pass through untouched, as the
 * charts find their series in them by key.
 */
const days = <T extends { date: string }>(trend: readonly T[]) =>
  trend.map((entry) => ({ ...entry, date: shortDay(entry.date) }))

/**
 * The order here is the order on screen. Since the view filters this list, a widget that is put
 * back returns to its old place and not to the end.
 */
const widgets: readonly Widget[] = [
  {
    type: 'stats',
    title: 'Figures',
    size: 'lg',
    isFramed: true,
    render: ({ stats }) => (
      <FigureRow>
        <Figure label="Tasks" value={writeFigure(stats.total)} />
        <Figure
          label="Completed"
          value={writeFigure(stats.completed)}
          detail={`${stats.completionRate}%`}
        />
        <Figure label="In progress" value={writeFigure(stats.inProgress)} />
        <Figure label="Due this week" value={writeFigure(stats.dueThisWeek)} />
        <Figure label="Overdue" value={writeFigure(stats.overdue)} />
      </FigureRow>
    ),
  },
  {
    type: 'status',
    title: 'By status',
    size: 'sm',
    // A key that statusOf doesn't know still gets its slice, under the raw key and in grey, so the
    // ring keeps the whole count.
    render: ({ statusData }) => (
      <DashboardDonut
        title="By status"
        icon={ChartPie}
        data={statusData.map(({ key, value }) => ({
          name: statusOf(key)?.label ?? key,
          value,
          color: statusOf(key)?.ink ?? '#888',
        }))}
      />
    ),
  },
  {
    type: 'priority',
    title: 'By priority',
    size: 'sm',
    // Falls back like the widget above: an unknown priority shows its raw key in grey.
    render: ({ priorityData }) => (
      <DashboardDonut
        title="By priority"
        icon={Flag}
        data={priorityData.map(({ key, value }) => ({
          name: priorityOf(key)?.label ?? key,
          value,
          color: priorityOf(key)?.ink ?? '#888',
        }))}
      />
    ),
  },
  {
    type: 'upcoming',
    title: 'Upcoming',
    size: 'sm',
    render: ({ upcomingTasks }, onOpen) => (
      <DashboardTaskList
        title="Upcoming"
        icon={CalendarClock}
        tasks={upcomingTasks}
        showDate
        onOpen={onOpen}
      />
    ),
  },
  {
    type: 'activity',
    title: 'Last 14 days',
    size: 'lg',
    render: ({ activityTrend }) => (
      <>
        <h3 className="mb-2 font-medium">Last 14 days</h3>
        <div className="flex h-52 flex-col">
          <Later>
            <Chart
              title="Last 14 days"
              kind="area"
              data={days(activityTrend)}
              xKey="date"
              series={[
                { key: 'completed', label: 'Completed', color: 'var(--success)' },
                { key: 'created', label: 'Created', color: 'var(--primary)' },
              ]}
            />
          </Later>
        </div>
      </>
    ),
  },
  {
    type: 'overdue',
    title: 'Overdue',
    size: 'sm',
    render: ({ overdueTasks }, onOpen) => (
      <DashboardTaskList
        title="Overdue"
        icon={CircleAlert}
        tasks={overdueTasks}
        showDate
        onOpen={onOpen}
      />
    ),
  },
  {
    type: 'unassigned',
    title: 'Unassigned',
    size: 'sm',
    // Passes no showDate, so these rows carry no date even when a task has one.
    render: ({ unassignedTasks }, onOpen) => (
      <DashboardTaskList
        title="Unassigned"
        icon={UserRoundX}
        tasks={unassignedTasks}
        onOpen={onOpen}
      />
    ),
  },
  {
    type: 'completed',
    title: 'Recently completed',
    size: 'sm',
    // With strikethrough the rows show the day of completion instead of the due date.
    render: ({ recentlyCompleted }, onOpen) => (
      <DashboardTaskList
        title="Recently completed"
        icon={CircleCheckBig}
        tasks={recentlyCompleted}
        strikethrough
        onOpen={onOpen}
      />
    ),
  },
  {
    type: 'cumulative',
    title: 'Completed in all',
    size: 'lg',
    // There is just one series, and the heading already names it, so the legend is left out.
    render: ({ cumulativeTrend }) => (
      <>
        <h3 className="mb-2 font-medium">Completed in all, over 14 days</h3>
        <div className="flex h-44 flex-col">
          <Later>
            <Chart
              title="Completed in all"
              kind="line"
              data={days(cumulativeTrend)}
              xKey="date"
              series={[{ key: 'total', label: 'Completed' }]}
              hideLegend
            />
          </Later>
        </div>
      </>
    ),
  },
]

/** A project at a glance. Each reader keeps the widgets that tell them something. */
export default function WorkstepDashboardView() {
  const { openTask, zone } = useWorkstepApp()
  const { projectId, tasks } = useProject()
  // The day is taken in the app's zone and not from the browser's clock. The same zone goes into
  // the metrics, so that both agree on where a day begins.
  const today = dayIn(zone)
  // Counts tasks, not the shown list that the timeline and the graph draw. Opening the edit mode
  // or removing a widget doesn't count them again, as neither is among the dependencies.
  const metrics = useMemo(() => dashboardMetrics(tasks, today, zone), [tasks, today, zone])
  // Holds what was removed, not what was kept. A widget newly added to the table therefore appears
  // for everybody, and a stored type that no longer exists matches nothing and does no harm.
  const [removed, setRemoved] = useStoredValue('workstep-dashboard-removed', readList)
  const [isEditing, setEditing] = useState(false)
  const shown = widgets.filter(({ type }) => !removed.includes(type))
  // The exact rest of shown. With 'stats' and 'overdue' removed, the menu offers those two and the
  // grid shows the others.
  const others = widgets.filter((widget) => !shown.includes(widget))
  // A type can't be added twice from here, since only shown widgets have a remove button. Each
  // widget has its own Suspense, so one that still loads leaves just its own frame empty while the
  // rest of the grid stands.
  return (
    <div className="flex flex-col gap-3">
      <div className="flex justify-end gap-2">
        {isEditing && others.length > 0 && (
          <DropdownMenu
            align="end"
            trigger={
              <Button size="sm" variant="outline">
                <Plus aria-hidden /> Add widget
              </Button>
            }
          >
            {others.map(({ type, title }) => (
              <MenuItem
                key={type}
                onClick={() => setRemoved(removed.filter((each) => each !== type))}
              >
                {title}
              </MenuItem>
            ))}
          </DropdownMenu>
        )}
        <Button
          size="sm"
          variant={isEditing ? 'default' : 'ghost'}
          onClick={() => setEditing(!isEditing)}
        >
          {isEditing ? 'Done' : 'Edit dashboard'}
        </Button>
      </div>
      {shown.length === 0 && (
        <EmptyState
          icon={LayoutDashboard}
          title="No widgets"
          description="Every widget was removed."
          actionLabel="Show all"
          onAction={() => setRemoved([])}
        />
      )}
      <div className="grid grid-cols-1 gap-3 @xl/view:grid-cols-2 @2xl/view:grid-cols-3">
        {shown.map(({ type, title, size, isFramed, render }) => (
          <DashboardWidgetFrame
            key={type}
            label={title}
            size={size}
            isFramed={isFramed}
            isEditing={isEditing}
            onRemove={() => setRemoved([...removed, type])}
          >
            <Suspense>{render(metrics, (id) => openTask({ id, projectId }))}</Suspense>
          </DashboardWidgetFrame>
        ))}
      </div>
    </div>
  )
}
