/*
 * Lays out the navigation of the console and joins it to the screens. `places` fixes keys, labels,
 * icons and order, while each feature folder tells in its own `views.ts` which place it fills.
 * `descriptions` repeats the keys of `places`; as a plain record of strings it is not checked
 * against them, so a renamed key must be changed in both.
 */
import {
  Bot,
  ChartNoAxesCombined,
  Database,
  History,
  LayoutDashboard,
  LayoutGrid,
  Mail,
  Megaphone,
  Palette,
  Puzzle,
  Settings2,
  Shield,
  Users,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/** Every place of the console, in the order in which the arrow keys go through them. */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'dashboard', label: 'Dashboard', icon: LayoutDashboard },
      { key: 'users', label: 'Users', icon: Users },
      { key: 'apps', label: 'Apps', icon: LayoutGrid },
      {
        key: 'ai',
        label: 'AI',
        icon: Bot,
        tabs: [
          { key: 'models', label: 'Models' },
          { key: 'usage', label: 'Usage' },
          { key: 'limits', label: 'Limits' },
        ],
      },
      { key: 'plugins', label: 'Plugins', icon: Puzzle },
      { key: 'themes', label: 'Themes', icon: Palette },
      { key: 'mail', label: 'Mail', icon: Mail },
      { key: 'security', label: 'Security', icon: Shield },
      { key: 'storage', label: 'Storage', icon: Database },
      { key: 'audit', label: 'Audit Log', icon: History },
      { key: 'system', label: 'System', icon: Settings2 },
      { key: 'analytics', label: 'Analytics', icon: ChartNoAxesCombined },
      { key: 'announcements', label: 'Announcements', icon: Megaphone },
    ],
  },
]

/** What each place is for, by which the palette finds it too. */
export const descriptions: Record<string, string> = {
  dashboard: 'The state of the whole suite at a glance',
  users: 'Accounts, super administrators and passwords',
  apps: 'The order in which everyone finds the apps',
  ai: 'AI services, the model of each app, and what it costs',
  plugins: 'What the marketplace offers to everyone',
  themes: 'Themes, brand and colours',
  mail: 'Sender, letters that can be switched off, and what became of them',
  security: 'Rules for passwords, sessions and addresses',
  storage: 'Stored files, upload limits and quotas',
  audit: 'Who changed what, and when',
  system: 'Maintenance, settings and their backup',
  analytics: 'Activity by day, and the pages used most',
  announcements: 'Notices to the members of organizations',
}

/**
 * The pattern reaches exactly one folder down, so a new feature folder with a `views.ts` is found
 * without an import here, and this module does not match itself. `eager` puts these small lists
 * into the bundle at once; the panels stay behind their `load` functions. `import: 'default'`
 * yields the arrays themselves rather than whole modules.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
