import {
  Activity,
  CalendarClock,
  ChartNoAxesColumn,
  CircleCheckBig,
  FolderKanban,
  Inbox,
  LayoutTemplate,
  Plug,
  UsersRound,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/** The places that span projects. The views of a single one are in project/projectViews.ts. */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'my-tasks', label: 'My tasks', icon: CircleCheckBig },
      { key: 'inbox', label: 'Inbox', icon: Inbox },
      { key: 'activity', label: 'Activity', icon: Activity },
      {
        key: 'project',
        label: 'Project',
        icon: FolderKanban,
        isUnlisted: true,
        isFull: true,
        ownsTitle: true,
      },
    ],
  },
  {
    label: 'Planning',
    views: [
      { key: 'workload', label: 'Workload', icon: UsersRound },
      { key: 'timesheet', label: 'Timesheet', icon: CalendarClock },
      { key: 'reports', label: 'Reports', icon: ChartNoAxesColumn },
    ],
  },
  {
    label: 'Set up',
    startsFolded: true,
    views: [
      { key: 'templates', label: 'Templates', icon: LayoutTemplate },
      { key: 'integrations', label: 'Integrations', icon: Plug },
    ],
  },
]

export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
