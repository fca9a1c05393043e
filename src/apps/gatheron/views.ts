/*
 * Builds the navigation of this app from a fixed list of places and the screens that the folders
 * beside it export. The list sets keys, labels, icons and order, and withScreens joins it with the
 * screens.
 */
import {
  CalendarDays,
  ChartNoAxesColumn,
  LayoutDashboard,
  Library,
  ListChecks,
  Plug,
  Settings,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'dashboard', label: 'Dashboard', icon: LayoutDashboard },
      { key: 'meetings', label: 'Meetings', icon: CalendarDays },
      { key: 'library', label: 'Library', icon: Library },
      { key: 'action-items', label: 'Action Items', icon: ListChecks },
      { key: 'insights', label: 'Insights', icon: ChartNoAxesColumn },
      { key: 'integrations', label: 'Integrations', icon: Plug },
      { key: 'settings', label: 'Settings', icon: Settings },
    ],
  },
]

/**
 * The glob reaches exactly one folder down, and eager loads those views.ts modules at once, taking
 * only their default exports.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
