/*
 * Sets up the navigation of the fund app: which views there are, in which groups and in what
 * order. The screens come from the folders beside it and are joined to these entries at the end.
 */
import {
  Activity,
  BriefcaseBusiness,
  Building2,
  CalendarDays,
  ChartNoAxesCombined,
  FileSpreadsheet,
  Handshake,
  House,
  Landmark,
  SquareKanban,
  Users,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/**
 * The first group has no label.
 */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'home', label: 'Home', icon: House },
      // Any address that names no view leads to the board.
      { key: 'pipeline', label: 'Pipeline', icon: SquareKanban, isForRecords: true },
      { key: 'deals', label: 'Deals', icon: Handshake },
      { key: 'activities', label: 'Activities', icon: Activity },
      { key: 'analytics', label: 'Analytics', icon: ChartNoAxesCombined },
    ],
  },
  {
    label: 'Network',
    views: [
      { key: 'companies', label: 'Companies', icon: Building2 },
      { key: 'people', label: 'People', icon: Users },
      { key: 'events', label: 'Events', icon: CalendarDays },
    ],
  },
  {
    label: 'Fund',
    views: [
      { key: 'portfolio', label: 'Portfolio', icon: BriefcaseBusiness },
      { key: 'fundraising', label: 'Fundraising', icon: Landmark },
      { key: 'integrations', label: 'Import & Export', icon: FileSpreadsheet },
    ],
  },
]

/**
 * The pattern reaches exactly one folder down, so this file doesn't import itself. `eager` loads
 * the lists at once, so `withScreens` gets them without waiting.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
