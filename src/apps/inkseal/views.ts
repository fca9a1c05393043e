import {
  Bell,
  Bot,
  CalendarDays,
  ChartNoAxesCombined,
  Contact,
  FileChartColumn,
  FileSignature,
  FileText,
  History,
  LayoutDashboard,
  LayoutTemplate,
  Palette,
  PenLine,
  Plug,
  Send,
  Settings,
  Shield,
  Stamp,
  TabletSmartphone,
  UserCheck,
  Webhook,
  Workflow,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'
import { viewSkeleton } from './parts/skeletons/viewSkeleton.tsx'

/**
 * Every place of the app. A place shows once a folder beside this file lists a screen for it in its
 * own `views.ts`: `export default [{ at: 'templates', load: () => import('./TemplateList.tsx') }]`.
 */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'dashboard', label: 'Dashboard', icon: LayoutDashboard },
      { key: 'documents', label: 'Agreements', icon: FileText },
      { key: 'templates', label: 'Templates', icon: LayoutTemplate },
      { key: 'bulk', label: 'Bulk Send', icon: Send },
      { key: 'in-person', label: 'In Person', icon: TabletSmartphone },
      {
        key: 'calendar',
        label: 'Calendar',
        icon: CalendarDays,
        tabs: [
          { key: 'month', label: 'Month' },
          { key: 'expiry', label: 'Expiry' },
        ],
      },
      { key: 'notifications', label: 'Notifications', icon: Bell },
    ],
  },
  {
    label: 'Insights',
    views: [
      { key: 'analytics', label: 'Analytics', icon: ChartNoAxesCombined },
      { key: 'reports', label: 'Reports', icon: FileChartColumn },
      { key: 'audit', label: 'Audit Trail', icon: History },
      { key: 'ai-suite', label: 'AI Suite', icon: Bot },
    ],
  },
  {
    label: 'Manage',
    views: [
      { key: 'contacts', label: 'Contacts', icon: Contact },
      { key: 'workflows', label: 'Workflows', icon: Workflow },
      { key: 'delegation', label: 'Delegation', icon: UserCheck },
      { key: 'retention', label: 'Retention', icon: Shield },
      { key: 'notarization', label: 'Notarization', icon: Stamp },
      { key: 'branding', label: 'Branding', icon: Palette },
      { key: 'integrations', label: 'Integrations', icon: Plug },
      { key: 'webhooks', label: 'Webhooks', icon: Webhook },
      { key: 'settings', label: 'Settings', icon: Settings },
      // Opened from an agreement, whose id follows in the address.
      { key: 'editor', label: 'Field Editor', icon: PenLine, isUnlisted: true, isFull: true },
      { key: 'signing', label: 'Signing', icon: FileSignature, isUnlisted: true },
    ],
  },
]

/** What there is for people who sign and don't send. */
const forSigners = ['dashboard', 'documents', 'notifications', 'settings', 'signing']

export const views = withScreens(
  places.map((group) => ({
    ...group,
    views: group.views.map((view) => ({
      ...view,
      role: forSigners.includes(view.key) ? undefined : ('editor' as const),
      skeleton: viewSkeleton(view.key),
    })),
  })),
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
