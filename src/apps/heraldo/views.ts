import {
  BookOpen,
  CalendarDays,
  HeartPulse,
  Images,
  LayoutDashboard,
  LayoutTemplate,
  Mail,
  PenLine,
  Puzzle,
  Settings,
  Users,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'
import { figurePlaces } from './figures/places.ts'

/** Every place of the app. A place shows once a folder beside this file lists a screen for it in its `views.ts`. */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'dashboard', label: 'Dashboard', icon: LayoutDashboard },
      {
        key: 'campaigns',
        label: 'Campaigns',
        icon: Mail,
        tabs: [
          { key: 'all', label: 'All' },
          { key: 'sending', label: 'Sending' },
          { key: 'reviews', label: 'Reviews' },
          { key: 'compare', label: 'Compare' },
          { key: 'goals', label: 'Goals' },
          { key: 'errors', label: 'Undelivered' },
        ],
      },
      { key: 'calendar', label: 'Calendar', icon: CalendarDays },
      // Opened from the list, with the campaign's id in the address.
      { key: 'campaign', label: 'Campaign', icon: PenLine, isUnlisted: true, ownsTitle: true },
    ],
  },
  {
    label: 'Readers',
    views: [
      {
        key: 'audiences',
        label: 'Audiences',
        icon: Users,
        tabs: [
          { key: 'readers', label: 'Readers' },
          { key: 'lists', label: 'Audiences' },
          { key: 'segments', label: 'Segments' },
          { key: 'tags', label: 'Tags' },
          { key: 'imports', label: 'Imports' },
        ],
      },
      {
        key: 'list-health',
        label: 'List health',
        icon: HeartPulse,
        tabs: [
          { key: 'overview', label: 'Overview' },
          { key: 'engagement', label: 'Engagement' },
          { key: 'suppressions', label: 'Suppressions' },
          { key: 'rules', label: 'Rules' },
          { key: 'compliance', label: 'Compliance' },
        ],
      },
    ],
  },
  figurePlaces,
  {
    label: 'Content',
    views: [
      { key: 'templates', label: 'Templates', icon: LayoutTemplate },
      {
        key: 'content-library',
        label: 'Content Library',
        icon: Puzzle,
        tabs: [
          { key: 'snippets', label: 'Snippets' },
          { key: 'dynamic', label: 'Dynamic text' },
        ],
      },
      {
        key: 'assets',
        label: 'Assets',
        icon: Images,
        tabs: [
          { key: 'files', label: 'Files' },
          { key: 'brand', label: 'Brand kit' },
        ],
      },
    ],
  },
  {
    label: 'Manage',
    views: [
      { key: 'info-center', label: 'Info Center', icon: BookOpen },
      {
        key: 'settings',
        label: 'Settings',
        icon: Settings,
        tabs: [
          { key: 'sender', label: 'Company' },
          { key: 'senders', label: 'Senders' },
          { key: 'domains', label: 'Domains' },
          { key: 'warm-up', label: 'Warm-up' },
          { key: 'figures', label: 'Figures' },
          { key: 'preferences', label: 'Preference page' },
          { key: 'fields', label: 'Custom fields' },
        ],
      },
    ],
  },
]

export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
