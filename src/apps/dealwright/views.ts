/*
 * Sets the order, labels and icons of the places in this app and hands them to `withScreens`
 * together with the lists that the folders beside it export. A group without a label, like the one
 * with Home, is allowed.
 */
import {
  Building2,
  CalendarDays,
  ChartColumn,
  ChartGantt,
  Contact,
  Handshake,
  House,
  ListChecks,
  Medal,
  Plug,
  SquareKanban,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/** Every place of the app. A place shows once a folder beside this file lists a screen for it in its `views.ts`. */
const places: readonly PlannedGroup[] = [
  { views: [{ key: 'dashboard', label: 'Home', icon: House }] },
  {
    label: 'Sales',
    views: [
      { key: 'pipeline', label: 'Pipeline', icon: SquareKanban },
      { key: 'deals', label: 'Deals', icon: Handshake },
      { key: 'calendar', label: 'Calendar', icon: CalendarDays },
      { key: 'timeline', label: 'Timeline', icon: ChartGantt },
    ],
  },
  {
    label: 'Customers',
    views: [
      { key: 'contacts', label: 'Contacts', icon: Contact },
      { key: 'companies', label: 'Companies', icon: Building2 },
      { key: 'activities', label: 'Activities', icon: ListChecks },
    ],
  },
  {
    label: 'Insight',
    views: [
      { key: 'analytics', label: 'Analytics', icon: ChartColumn },
      { key: 'team', label: 'Team', icon: Medal },
      { key: 'integrations', label: 'Integrations', icon: Plug },
    ],
  },
]

/**
 * The glob is `eager`, so the lists are there at once, while the screens in them stay behind their
 * own `load`. It looks exactly one folder deep.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
