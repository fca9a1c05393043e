import type { ComponentType } from 'react'
import type { Icon } from '#core/ui/icon.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import type { CellMarks, CellType } from '../grid/cellTypes.ts'
import type { Dashboard } from './workbooks.ts'

export interface SheetDialogProps {
  onClose: () => void
}

/** Another way to look at a tab's rows, such as a board. Its screen reads them with `useSheet`. */
export interface SheetView {
  type: string
  label: string
  description: string
  icon: Icon
  load: () => Promise<{ default: ComponentType }>
}

export interface SheetTool {
  key: string
  label: string
  icon: Icon
  /** The dialog that it opens; without one, the tool's own key. */
  dialog?: string
  /** Only for those who may change the tab. */
  isForEditors?: boolean
  /** Stands in the menu behind the others, which small windows have room for. */
  isRare?: boolean
  /** A hook that gives the number in its badge. */
  useCount?: () => number
}

export interface ColumnMenuProps {
  propertyId: string
  /** The column's header, beside which the menu opens. */
  anchor: Element
  onClose: () => void
}

export interface DashboardProps {
  dashboard: Dashboard
  canEdit: boolean
  /** Settles once it is stored. */
  /** Stores what changed since `before`, and answers with the layout as it stands then. */
  onUpdateLayout: (widgets: readonly unknown[], before: readonly unknown[]) => Promise<unknown>
  /** Shows the tab of a table. */
  onOpenTable: (databaseId: string) => void
  onRename: (name: string) => void
  onDelete: () => void
}

export interface CreateDashboardProps {
  onCreate: (name: string, template: string) => Promise<void>
  onClose: () => void
}

/** What a folder of the app adds to every tab, as the default export of its `parts.ts`. */
export interface SheetParts {
  cells?: readonly CellType[]
  views?: readonly SheetView[]
  /** By key; `useSheet().panels.open(key)` opens one. */
  dialogs?: Readonly<Record<string, () => Promise<{ default: ComponentType<SheetDialogProps> }>>>
  tools?: readonly SheetTool[]
  /** A hook that says how cells are marked: colours, bars, mistakes. */
  useMarks?: () => CellMarks
  columnMenu?: () => Promise<{ default: ComponentType<ColumnMenuProps> }>
  dashboard?: () => Promise<{ default: ComponentType<DashboardProps> }>
  /** Without this dialog the tab bar offers no dashboards. */
  createDashboard?: () => Promise<{ default: ComponentType<CreateDashboardProps> }>
}

const all = Object.values(
  import.meta.glob<SheetParts>('../*/parts.ts', { eager: true, import: 'default' }),
)

const last = <Key extends keyof SheetParts>(key: Key): SheetParts[Key] =>
  all.findLast((parts) => parts[key])?.[key]

const loaded = <Props extends object>(
  load: (() => Promise<{ default: ComponentType<Props> }>) | undefined,
) => load && lazyView(load)

type UseMarks = () => readonly CellMarks[]

/** One hook of several, which are the same ones on every screen. */
const useNoMarks: UseMarks = () => []
const both = (useOthers: UseMarks, useOne: () => CellMarks): UseMarks =>
  // biome-ignore lint/correctness/noComponentHookFactories: it is made once, when the app loads.
  function useBoth() {
    return [...useOthers(), useOne()]
  }

/** What all folders add, put together. */
export const sheetParts = {
  cells: all.flatMap(({ cells = [] }) => cells),
  views: all
    .flatMap(({ views = [] }) => views)
    .map((view) => ({ ...view, Screen: lazyView(view.load) })),
  dialogs: new Map(
    all
      .flatMap(({ dialogs = {} }) => Object.entries(dialogs))
      .map(([key, load]) => [key, lazyView(load)]),
  ),
  tools: all.flatMap(({ tools = [] }) => tools),
  useMarks: all.flatMap(({ useMarks }) => useMarks ?? []).reduce(both, useNoMarks),
  ColumnMenu: loaded(last('columnMenu')),
  Dashboard: loaded(last('dashboard')),
  CreateDashboard: loaded(last('createDashboard')),
}
