/*
 * Lays out the navigation of the app and joins it with the screens that its folders register. The
 * groups and their order are fixed here, while each folder's `views.ts` tells how its screen is
 * loaded; `withScreens` receives both.
 */
import {
  Bell,
  BookOpen,
  CalendarCheck,
  CalendarDays,
  CalendarPlus,
  ChartNoAxesColumn,
  Clock,
  Layers,
  Palette,
  Plug,
  Settings2,
  Users,
  Workflow,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/**
 * Shown texts can change freely, but a key has to match what a folder registers, as "types" does
 * with `at` in `types/views.ts`.
 */
const places: readonly PlannedGroup[] = [
  { label: 'Schedule', views: [{ key: 'schedule', label: 'Calendar', icon: CalendarDays }] },
  {
    label: 'Manage',
    views: [
      { key: 'bookings', label: 'Bookings', icon: CalendarCheck },
      { key: 'teams', label: 'Teams', icon: Users },
      { key: 'types', label: 'Event Types', icon: CalendarPlus },
      { key: 'workflows', label: 'Workflows', icon: Workflow },
      { key: 'analytics', label: 'Analytics', icon: ChartNoAxesColumn },
    ],
  },
  {
    label: 'Connect',
    views: [
      { key: 'calendars', label: 'Calendars', icon: Layers },
      { key: 'integrations', label: 'Integrations', icon: Plug },
    ],
  },
  {
    label: 'Preferences',
    views: [
      { key: 'availability', label: 'Availability', icon: Clock },
      { key: 'branding', label: 'Branding', icon: Palette },
      { key: 'preferences', label: 'General', icon: Settings2 },
      { key: 'notifications', label: 'Notifications', icon: Bell },
    ],
  },
  { label: 'Resources', views: [{ key: 'learning', label: 'Learning Center', icon: BookOpen }] },
]

/**
 * Reads the lists one folder down at startup; the screens themselves still wait for `load`. Vite
 * needs the pattern written out as a literal.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
