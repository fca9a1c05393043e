/*
 * Lays out the app's navigation in groups and joins it with the screens that the folders beside it
 * register. The order of groups and places here is written by hand; the screens are found by their
 * file path, so a new folder needs no import here.
 */
import {
  FlaskConical,
  KeyRound,
  Languages,
  LayoutTemplate,
  ListChecks,
  Trash2,
  Users,
  Webhook,
  Workflow,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/** Every place of the app. A place shows once a folder beside this file lists a screen for it in its `views.ts`. */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'forms', label: 'Forms', icon: ListChecks, isFull: true },
      { key: 'templates', label: 'Templates', icon: LayoutTemplate, role: 'editor' },
    ],
  },
  {
    label: 'Work with answers',
    views: [
      { key: 'workflows', label: 'Workflows', icon: Workflow, role: 'editor' },
      { key: 'tests', label: 'A/B tests', icon: FlaskConical, role: 'editor' },
      { key: 'keys', label: 'API keys', icon: KeyRound, role: 'editor' },
      { key: 'webhooks', label: 'Webhooks', icon: Webhook, role: 'editor' },
    ],
  },
  {
    label: 'Manage',
    views: [
      { key: 'languages', label: 'Languages', icon: Languages, role: 'editor' },
      { key: 'members', label: 'Members', icon: Users, role: 'editor' },
      { key: 'trash', label: 'Trash', icon: Trash2, role: 'editor' },
    ],
  },
]

/**
 * The pattern goes one folder deep and so doesn't match this file itself. `eager` has the lists
 * ready at once, while the screens in them still load on demand.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
