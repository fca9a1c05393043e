import {
  ChartColumn,
  Ellipsis,
  LayoutDashboard,
  ListFilter,
  type LucideIcon,
  Maximize,
  Minimize,
  Pencil,
  Plus,
  RefreshCw,
  Table2,
  Trash2,
  Type,
} from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import type { DashboardWidget } from './widgets.ts'

export interface DashboardTable {
  databaseId: string
  name: string
}

interface DashboardHeaderProps {
  name: string
  canEdit: boolean
  isEditing: boolean
  isFull: boolean
  tables: readonly DashboardTable[]
  onAddWidget: (type: DashboardWidget['type'], databaseId: string) => void
  onToggleEditing: () => void
  onRefresh: () => Promise<unknown>
  onToggleFull: () => void
  onRename: () => void
  onDelete: () => void
}

export function DashboardHeader({
  name,
  canEdit,
  isEditing,
  isFull,
  tables,
  onAddWidget,
  onToggleEditing,
  onRefresh,
  onToggleFull,
  onRename,
  onDelete,
}: DashboardHeaderProps) {
  const [isRefreshing, refresh] = useBusy()
  /** Each widget names its table, so that it is asked for where there are several. */
  const ofTable = (type: DashboardWidget['type'], label: string, icon: LucideIcon) =>
    tables.length > 1 ? (
      <Submenu icon={icon} label={label}>
        {tables.map((table) => (
          <MenuItem key={table.databaseId} onClick={() => onAddWidget(type, table.databaseId)}>
            {table.name}
          </MenuItem>
        ))}
      </Submenu>
    ) : (
      <MenuItem
        icon={icon}
        disabled={tables.length === 0}
        onClick={() => onAddWidget(type, tables[0]!.databaseId)}
      >
        {label}
      </MenuItem>
    )
  return (
    <header className="flex h-11 shrink-0 items-center gap-1 border-b bg-card px-3">
      <LayoutDashboard aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <h1 className="mr-auto min-w-0 truncate px-1.5 font-semibold">{name}</h1>
      {isEditing && (
        <DropdownMenu
          align="end"
          trigger={
            <Button variant="outline" size="sm">
              <Plus aria-hidden /> Add Widget
            </Button>
          }
        >
          {ofTable('chart', 'Chart', ChartColumn)}
          <MenuItem icon={Type} onClick={() => onAddWidget('text', '')}>
            Text Block
          </MenuItem>
          <MenuSeparator />
          {ofTable('filter', 'Filter Control', ListFilter)}
          {ofTable('table', 'Mini Table', Table2)}
        </DropdownMenu>
      )}
      {canEdit && (
        <Button variant={isEditing ? 'default' : 'ghost'} size="sm" onClick={onToggleEditing}>
          {isEditing ? 'Done Editing' : 'Edit Dashboard'}
        </Button>
      )}
      <IconButton
        icon={RefreshCw}
        size="icon-sm"
        label="Refresh"
        disabled={isRefreshing}
        onClick={() => refresh(onRefresh)}
        className={cn(isRefreshing && '[&_svg]:animate-spin')}
      />
      <IconButton
        icon={isFull ? Minimize : Maximize}
        size="icon-sm"
        label={isFull ? 'Leave full screen' : 'Full screen'}
        onClick={onToggleFull}
      />
      {canEdit && (
        <DropdownMenu
          align="end"
          trigger={<IconButton icon={Ellipsis} size="icon-sm" label="Dashboard actions" />}
        >
          <MenuItem icon={Pencil} onClick={onRename}>
            Rename Dashboard
          </MenuItem>
          <MenuItem icon={Trash2} destructive onClick={onDelete}>
            Delete Dashboard
          </MenuItem>
        </DropdownMenu>
      )}
    </header>
  )
}
