/*
 * Lists the views of a project in one ordered table: what each is called, its icon, and how its
 * screen is loaded. Each screen sits behind its own dynamic import, so its code is fetched apart
 * from this list. The order of the entries carries meaning, because `inBar` counts from the top.
 */
import {
  Activity,
  CalendarDays,
  ChartGantt,
  Flag,
  LayoutDashboard,
  List,
  type LucideIcon,
  Repeat,
  SquareKanban,
  Table2,
  Timer,
  Waypoints,
  Zap,
} from 'lucide-react'
import { type LazyView, lazyView } from '#core/ui/lazyView.ts'

interface ProjectView {
  key: string
  label: string
  icon: LucideIcon
  /**
   * The import path has to stay a literal inside its own arrow function, so that the bundler can
   * split the screen off and nothing loads before it is asked for.
   */
  screen: LazyView
  /** Shows tasks one by one, so that filters and sorts mean something there. */
  isFiltered?: boolean
}

/** The ways to look at one project. The first ones stand in the bar, the others in its menu. */
export const projectViews: readonly ProjectView[] = [
  {
    key: 'list',
    label: 'List',
    icon: List,
    screen: lazyView(() => import('../list/TaskList.tsx')),
    isFiltered: true,
  },
  {
    key: 'board',
    label: 'Board',
    icon: SquareKanban,
    screen: lazyView(() => import('../board/WorkstepBoardView.tsx')),
    isFiltered: true,
  },
  {
    key: 'table',
    label: 'Table',
    icon: Table2,
    screen: lazyView(() => import('../table/WorkstepTableView.tsx')),
    isFiltered: true,
  },
  {
    key: 'calendar',
    label: 'Calendar',
    icon: CalendarDays,
    screen: lazyView(() => import('../calendar/WorkstepCalendarView.tsx')),
    isFiltered: true,
  },
  {
    key: 'timeline',
    label: 'Timeline',
    icon: ChartGantt,
    screen: lazyView(() => import('../calendar/WorkstepTimelineView.tsx')),
    isFiltered: true,
  },
  {
    key: 'sprints',
    label: 'Sprints',
    icon: Timer,
    screen: lazyView(() => import('../sprints/WorkstepSprintView.tsx')),
  },
  {
    key: 'dashboard',
    label: 'Dashboard',
    icon: LayoutDashboard,
    screen: lazyView(() => import('../dashboard/WorkstepDashboardView.tsx')),
  },
  {
    key: 'milestones',
    label: 'Milestones',
    icon: Flag,
    screen: lazyView(() => import('../milestones/WorkstepMilestonesView.tsx')),
  },
  {
    key: 'graph',
    label: 'Dependencies',
    icon: Waypoints,
    screen: lazyView(() => import('../graph/WorkstepDependencyGraphView.tsx')),
    isFiltered: true,
  },
  {
    key: 'recurring',
    label: 'Recurring',
    icon: Repeat,
    screen: lazyView(() => import('../recurring/WorkstepRecurringTasksView.tsx')),
  },
  {
    key: 'automations',
    label: 'Automations',
    icon: Zap,
    screen: lazyView(() => import('../automations/WorkstepAutomationsView.tsx')),
  },
  {
    key: 'activity',
    label: 'Activity',
    icon: Activity,
    screen: lazyView(() => import('../activity/ProjectActivity.tsx')),
  },
]
/**
 * Counted from the top of `projectViews`, seven reaches from List to Dashboard, and Milestones is
 * the first one after it. A view put in above Dashboard pushes Dashboard out of the bar unless
 * this number grows too.
 */
export const inBar = 7
