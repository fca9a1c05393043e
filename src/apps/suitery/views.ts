/*
 * Lays down the places of the app with their labels, icons, tabs and rights, in one group without
 * a heading, and joins them with the screens that the subfolders declare.
 */
import {
  BookUser,
  ChartNoAxesCombined,
  LayoutDashboard,
  Settings,
  Shield,
  Target,
  Users,
  UsersRound,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/** Every place of the app. What only admins of an organisation see names the right "admin". */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'overview', label: 'Overview', icon: LayoutDashboard },
      {
        key: 'goals',
        label: 'Goals',
        icon: Target,
        tabs: [
          { key: 'list', label: 'Goals' },
          { key: 'alignment', label: 'Alignment' },
          { key: 'timeline', label: 'Timeline' },
          { key: 'risks', label: 'Risks' },
          { key: 'templates', label: 'Templates' },
        ],
      },
      { key: 'teams', label: 'Teams', icon: UsersRound },
      { key: 'members', label: 'Members', icon: Users },
      { key: 'directory', label: 'Directory', icon: BookUser },
      { key: 'permissions', label: 'Permissions', icon: Shield },
      { key: 'analytics', label: 'Analytics', icon: ChartNoAxesCombined, right: 'admin' },
      { key: 'settings', label: 'Settings', icon: Settings, right: 'admin' },
    ],
  },
]

/**
 * The glob takes the default export of `views.ts` in each direct subfolder; one nested deeper
 * isn't found. Being eager, these lists are loaded together with this module.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
