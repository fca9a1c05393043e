/*
 * Lays down the order, grouping, labels and icons of the app's places and joins them with the
 * screens that the folders beside it bring. Dashboard, contracts and approvals ask for no role;
 * the places after them ask for an editor. A key is also part of the address: the template screens
 * call open with "templates", so renaming that key means changing those calls too.
 */
import {
  BookOpenCheck,
  Bot,
  Building2,
  CalendarDays,
  ChartNoAxesCombined,
  FileClock,
  FileText,
  FolderOpen,
  HeartPulse,
  LayoutDashboard,
  LayoutTemplate,
  Library,
  ListTodo,
  MessagesSquare,
  Plug,
  RefreshCcw,
  Stamp,
  Workflow,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/** Every place of the app. A place shows once a folder beside this file lists a screen for it in its `views.ts`. */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'dashboard', label: 'Overview', icon: LayoutDashboard },
      { key: 'contracts', label: 'Contracts', icon: FileText, isFull: true },
      {
        key: 'approvals',
        label: 'Approvals',
        icon: Stamp,
        tabs: [
          { key: 'requests', label: 'Requests' },
          { key: 'chains', label: 'Chains' },
        ],
      },
      { key: 'obligations', label: 'Obligations', icon: ListTodo, role: 'editor' },
      { key: 'renewals', label: 'Renewals', icon: RefreshCcw, role: 'editor' },
      { key: 'calendar', label: 'Calendar', icon: CalendarDays, role: 'editor' },
    ],
  },
  {
    label: 'Draw up',
    views: [
      { key: 'templates', label: 'Templates', icon: LayoutTemplate, role: 'editor', isFull: true },
      { key: 'clauses', label: 'Clauses', icon: Library, role: 'editor' },
      { key: 'negotiation', label: 'Negotiation', icon: MessagesSquare, role: 'editor' },
      { key: 'playbooks', label: 'Playbooks', icon: BookOpenCheck, role: 'editor' },
      { key: 'ai-suite', label: 'AI help', icon: Bot, role: 'editor' },
    ],
  },
  {
    label: 'Look up',
    views: [
      { key: 'counterparties', label: 'Counterparties', icon: Building2, role: 'editor' },
      { key: 'documents', label: 'Files', icon: FolderOpen, role: 'editor' },
      { key: 'analytics', label: 'Analytics', icon: ChartNoAxesCombined, role: 'editor' },
      { key: 'health', label: 'Health', icon: HeartPulse, role: 'editor' },
      { key: 'audit', label: 'Log', icon: FileClock, role: 'editor' },
    ],
  },
  {
    label: 'Set up',
    startsFolded: true,
    views: [
      { key: 'automations', label: 'Rules', icon: Workflow, role: 'editor' },
      { key: 'integrations', label: 'Integrations', icon: Plug, role: 'editor' },
    ],
  },
]

/**
 * The pattern reaches exactly one folder down, so it finds ./templates/views.ts but not this file
 * itself. Eager loading puts the lists there at once, without a promise to wait for, and each must
 * be the default export of its file. Vite resolves the call at build time, so pattern and options
 * have to stay literals.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
