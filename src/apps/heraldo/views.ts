import {
  BellRing,
  Blocks,
  BookOpen,
  CalendarDays,
  ClipboardPen,
  Droplets,
  HeartPulse,
  Images,
  LayoutDashboard,
  LayoutTemplate,
  Link,
  Mail,
  MessageSquare,
  PanelsTopLeft,
  PenLine,
  Puzzle,
  ReceiptText,
  Settings,
  Share2,
  Siren,
  UserRound,
  Users,
  Webhook,
  Workflow,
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
          { key: 'engagement', label: 'Engagement' },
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
    label: 'By itself',
    views: [
      {
        key: 'automations',
        label: 'Automations',
        icon: Workflow,
        tabs: [
          { key: 'all', label: 'All' },
          { key: 'templates', label: 'Templates' },
        ],
      },
      { key: 'drip', label: 'Drip Sequences', icon: Droplets },
      { key: 'automation', label: 'Automation', icon: Workflow, isUnlisted: true, ownsTitle: true },
      {
        key: 'transactional',
        label: 'Transactional Email',
        icon: ReceiptText,
        tabs: [
          { key: 'messages', label: 'Messages' },
          { key: 'templates', label: 'Templates' },
          { key: 'statistics', label: 'Statistics' },
        ],
      },
    ],
  },
  {
    label: 'Who comes in',
    views: [
      { key: 'forms', label: 'Forms', icon: ClipboardPen },
      { key: 'form', label: 'Form', icon: ClipboardPen, isUnlisted: true, ownsTitle: true },
      { key: 'landing-pages', label: 'Landing Pages', icon: PanelsTopLeft },
      {
        key: 'landing-page',
        label: 'Landing page',
        icon: PanelsTopLeft,
        isUnlisted: true,
        ownsTitle: true,
      },
      { key: 'links', label: 'Tagged links', icon: Link },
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
      { key: 'reader', label: 'Reader', icon: UserRound, isUnlisted: true, ownsTitle: true },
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
    label: 'Other channels',
    views: [
      { key: 'sms', label: 'SMS Campaigns', icon: MessageSquare },
      { key: 'push', label: 'Push Notifications', icon: BellRing },
      { key: 'social', label: 'Social Media', icon: Share2 },
    ],
  },
  {
    label: 'Manage',
    views: [
      { key: 'alerts', label: 'Alerts', icon: Siren },
      {
        key: 'events',
        label: 'Events & Webhooks',
        icon: Webhook,
        tabs: [
          { key: 'custom', label: 'Events' },
          { key: 'webhooks', label: 'Webhooks', role: 'admin' },
        ],
      },
      {
        key: 'integrations',
        label: 'Integrations',
        icon: Blocks,
        tabs: [
          { key: 'ecosystem', label: 'Orvane Ecosystem' },
          { key: 'external', label: 'External & API' },
          { key: 'webhook-logs', label: 'Webhook Logs', role: 'admin' },
        ],
      },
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
          { key: 'notifications', label: 'Notifications' },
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
