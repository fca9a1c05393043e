/*
 * Lays out the navigation of the app in three groups and joins it with the screens that the
 * folders beside it offer. The plan holds labels, icons, tabs and the role a place asks for; the
 * screens come from the lists of the folders, such as the one that puts a page at 'tickets'.
 */
import {
  BookOpen,
  ChartColumn,
  Contact,
  Inbox,
  LayoutTemplate,
  Settings2,
  Smile,
  SquareKanban,
  Workflow,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/** Every place of the app. A place shows once a folder beside this file lists a screen for it in its `views.ts`. */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'tickets', label: 'Tickets', icon: Inbox, isFull: true },
      { key: 'board', label: 'Board', icon: SquareKanban, isFull: true, ownsTitle: true },
      { key: 'contacts', label: 'Customers', icon: Contact },
      { key: 'knowledge', label: 'Knowledge base', icon: BookOpen },
    ],
  },
  {
    label: 'Insight',
    views: [
      { key: 'reports', label: 'Reports', icon: ChartColumn },
      { key: 'satisfaction', label: 'Satisfaction', icon: Smile },
    ],
  },
  {
    label: 'Prepare',
    startsFolded: true,
    views: [
      {
        key: 'templates',
        label: 'Templates',
        icon: LayoutTemplate,
        tabs: [
          { key: 'replies', label: 'Replies' },
          { key: 'macros', label: 'Macros' },
          { key: 'tickets', label: 'New tickets' },
          { key: 'tags', label: 'Tags' },
        ],
      },
      {
        key: 'rules',
        label: 'Rules',
        icon: Workflow,
        tabs: [
          { key: 'routing', label: 'Who answers' },
          { key: 'deadlines', label: 'Deadlines' },
          { key: 'automation', label: 'Automation' },
        ],
      },
      { key: 'setup', label: 'Ways in', icon: Settings2, role: 'admin' },
    ],
  },
]

/**
 * Vite resolves this pattern at build time, so it has to be a literal. It reaches one folder down
 * and thus leaves this module out. The small lists are read at once, while the pages behind their
 * load functions still wait.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
