/*
 * Lists the places of the app in four groups and joins them with the screens that the folders
 * beside it offer. A place is only planned here, with key, label and icon; its screen comes from
 * the `views.ts` of a folder. The keys are also used as addresses inside the app: `SourceLink`
 * opens `precedents`, `citations` and `editor` by name, so renaming one means changing it there as
 * well.
 */
import {
  BookMarked,
  Bot,
  BriefcaseBusiness,
  CalendarDays,
  ChartNoAxesCombined,
  Clock,
  Columns2,
  ContactRound,
  DoorOpen,
  FileClock,
  FilePenLine,
  FileText,
  FolderOpen,
  Gavel,
  LayoutDashboard,
  LayoutTemplate,
  Library,
  MessagesSquare,
  Plug,
  ReceiptText,
  ScanSearch,
  ShieldCheck,
  Signature,
  Swords,
  Workflow,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

/**
 * Shared by the entries below through shorthand. Templates and clauses leave it out, so they ask
 * for no role here.
 */
const role = 'editor'

/** Every place of the app. A place shows once a folder beside this file lists a screen for it in its `views.ts`. */
const places: readonly PlannedGroup[] = [
  {
    views: [
      { key: 'dashboard', label: 'Overview', icon: LayoutDashboard, role },
      { key: 'matters', label: 'Matters', icon: BriefcaseBusiness, role },
      { key: 'matter-detail', label: 'Matter', icon: FolderOpen, role, isUnlisted: true },
      { key: 'calendar', label: 'Calendar', icon: CalendarDays, role },
      { key: 'messages', label: 'Messages', icon: MessagesSquare, role, isFull: true },
      { key: 'contacts', label: 'Contacts', icon: ContactRound, role },
      { key: 'conflicts', label: 'Conflicts', icon: Swords, role },
    ],
  },
  {
    label: 'Papers',
    views: [
      { key: 'documents', label: 'Documents', icon: FileText, role },
      { key: 'editor', label: 'Editor', icon: FilePenLine, role, isFull: true, isUnlisted: true },
      { key: 'doc-compare', label: 'Compare', icon: Columns2, role },
      { key: 'templates', label: 'Templates', icon: LayoutTemplate, isFull: true },
      { key: 'clauses', label: 'Clauses', icon: Library },
      { key: 'esign', label: 'Signatures', icon: Signature, role },
    ],
  },
  {
    label: 'Research',
    views: [
      { key: 'research', label: 'Research', icon: ScanSearch, role, isFull: true },
      { key: 'ai-suite', label: 'AI help', icon: Bot, role },
      { key: 'ai-draft', label: 'AI draft', icon: Bot, role, isUnlisted: true },
      { key: 'ai-review', label: 'AI review', icon: Bot, role, isUnlisted: true },
      { key: 'precedents', label: 'Precedents', icon: Gavel, role },
      { key: 'citations', label: 'Citations', icon: BookMarked, role },
      { key: 'compliance', label: 'Compliance', icon: ShieldCheck, role },
    ],
  },
  {
    label: 'Firm',
    views: [
      { key: 'billing', label: 'Time and billing', icon: Clock, role },
      { key: 'timesheets', label: 'Timesheets', icon: Clock, role, isUnlisted: true },
      { key: 'invoices', label: 'Invoices', icon: ReceiptText, role },
      { key: 'portal', label: 'Client portal', icon: DoorOpen, role },
      { key: 'analytics', label: 'Analytics', icon: ChartNoAxesCombined, role },
      { key: 'audit', label: 'Log', icon: FileClock, role },
      { key: 'workflows', label: 'Workflows', icon: Workflow, role },
      { key: 'integrations', label: 'Integrations', icon: Plug, role },
    ],
  },
]

/**
 * The pattern reaches exactly one folder down, so a `views.ts` placed deeper is not found. Vite
 * resolves it at build time, which is why it must be a literal. The lists are loaded eagerly, but
 * a list such as that of `research` holds only a `load` function, so its screen stays out of the
 * first load. The result maps each path, such as `./research/views.ts`, to that file's default
 * export.
 */
export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
