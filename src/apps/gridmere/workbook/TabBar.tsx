import { ChevronDown, LayoutDashboard, PencilLine, Plus, Table2, Trash2 } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { ConfirmDeleteDialog } from '#core/ui/ConfirmDeleteDialog.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import type { TabKind, WorkbookTabs } from './useWorkbookTabs.ts'
import type { Dashboard, WorkbookTab } from './workbooks.ts'

interface TabBarProps {
  tabs: readonly WorkbookTab[]
  dashboards: readonly Dashboard[]
  controller: WorkbookTabs
  canEdit: boolean
  onAddDashboard?: () => void
}

interface ShownTab {
  id: string
  name: string
  kind: TabKind
}

/** Tables first, then dashboards. Arrows and Ctrl+PageDown go from tab to tab, F2 renames. */
export function TabBar({ tabs, dashboards, controller, canEdit, onAddDashboard }: TabBarProps) {
  const [renamed, setRenamed] = useState<ShownTab>()
  const [removed, setRemoved] = useState<ShownTab>()
  const shown: ShownTab[] = [
    ...tabs.map(({ id, tab_name }) => ({ id, name: tab_name || 'Table', kind: 'table' as const })),
    ...dashboards.map(({ id, name }) => ({ id, name, kind: 'dashboard' as const })),
  ]
  const current =
    controller.activeTabType === 'dashboard' ? controller.activeTabId : controller.activeTab?.id
  const rename = () => {
    setRenamed(undefined)
    const name = renamed?.name.trim()
    if (!renamed || !name || name === shown.find(({ id }) => id === renamed.id)?.name) return
    if (renamed.kind === 'table') void controller.handleRenameTab(renamed.id, name)
    else void controller.handleRenameDashboard(renamed.id, name)
  }
  const follow = (event: KeyboardEvent, tab: ShownTab, index: number) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    if (event.key === 'F2' && canEdit) setRenamed(tab)
    const next = step && shown[index + step]
    if (!next) return
    event.preventDefault()
    controller.handleTabChange(next.id, next.kind)
    document.getElementById(`sheet-tab-${next.id}`)?.focus()
  }
  const step = useRef<(by: number) => boolean>(() => false)
  step.current = (by) => {
    const next = shown[shown.findIndex(({ id }) => id === current) + by]
    if (next) controller.handleTabChange(next.id, next.kind)
    return next !== undefined
  }
  useEffect(() => {
    const followPages = (event: globalThis.KeyboardEvent) => {
      const by = { PageUp: -1, PageDown: 1 }[event.key]
      if (!by || !(event.ctrlKey || event.metaKey) || event.defaultPrevented) return
      if (!document.querySelector('[role=dialog]') && step.current(by)) event.preventDefault()
    }
    window.addEventListener('keydown', followPages)
    return () => window.removeEventListener('keydown', followPages)
  }, [])
  return (
    <div className="flex h-9 shrink-0 items-center gap-1 border-t bg-muted px-2">
      <div
        role="tablist"
        aria-label="Tabs"
        className="flex min-w-0 items-center gap-0.5 overflow-x-auto"
      >
        {shown.map((tab, index) => {
          const isCurrent = tab.id === current
          const Icon = tab.kind === 'table' ? Table2 : LayoutDashboard
          if (renamed?.id === tab.id) {
            return (
              <input
                key={tab.id}
                // biome-ignore lint/a11y/noAutofocus: it stands in for the tab that was just chosen.
                autoFocus
                aria-label="Name of the tab"
                value={renamed.name}
                onFocus={({ target }) => target.select()}
                onChange={({ target }) => setRenamed({ ...renamed, name: target.value })}
                onBlur={rename}
                onKeyDown={({ key }) => {
                  if (key === 'Enter') rename()
                  if (key === 'Escape') setRenamed(undefined)
                }}
                className="h-7 w-32 rounded-md bg-field px-2 outline-none ring-2 ring-ring"
              />
            )
          }
          return (
            <div
              key={tab.id}
              className={cn(
                'flex h-7 shrink-0 items-center rounded-md',
                isCurrent
                  ? 'bg-card font-medium shadow-xs'
                  : 'text-muted-foreground hover:bg-accent',
              )}
            >
              <button
                id={`sheet-tab-${tab.id}`}
                type="button"
                role="tab"
                aria-selected={isCurrent}
                tabIndex={isCurrent ? 0 : -1}
                onClick={() => controller.handleTabChange(tab.id, tab.kind)}
                onDoubleClick={() => canEdit && setRenamed(tab)}
                onKeyDown={(event) => follow(event, tab, index)}
                className="flex h-full items-center gap-1.5 rounded-md px-2.5"
              >
                <Icon aria-hidden className="size-3.5" />
                <span className="max-w-40 truncate">{tab.name}</span>
              </button>
              {isCurrent && canEdit && (
                <DropdownMenu
                  side="top"
                  trigger={
                    <button
                      type="button"
                      aria-label={`More for ${tab.name}`}
                      className="mr-0.5 grid size-6 place-items-center rounded-sm hover:bg-accent"
                    >
                      <ChevronDown aria-hidden className="size-3.5" />
                    </button>
                  }
                >
                  <MenuItem icon={PencilLine} shortcut="F2" onClick={() => setRenamed(tab)}>
                    Rename
                  </MenuItem>
                  <MenuItem icon={Trash2} destructive onClick={() => setRemoved(tab)}>
                    Delete
                  </MenuItem>
                </DropdownMenu>
              )}
            </div>
          )
        })}
      </div>
      {canEdit &&
        (onAddDashboard ? (
          <DropdownMenu
            side="top"
            trigger={<IconButton icon={Plus} label="Add a tab" size="icon-sm" />}
          >
            <MenuItem icon={Table2} onClick={() => void controller.handleAddTable()}>
              Table
            </MenuItem>
            <MenuItem icon={LayoutDashboard} onClick={onAddDashboard}>
              Dashboard
            </MenuItem>
          </DropdownMenu>
        ) : (
          <IconButton
            icon={Plus}
            label="Add table"
            size="icon-sm"
            onClick={controller.handleAddTable}
          />
        ))}
      <ConfirmDeleteDialog
        pending={
          removed && {
            title: `Delete “${removed.name}”?`,
            description:
              removed.kind === 'table'
                ? 'Its rows, views and charts go with it. This can’t be undone.'
                : 'Its widgets go with it. The tables stay. This can’t be undone.',
            confirmLabel: 'Delete',
            onConfirm: () =>
              removed.kind === 'table'
                ? controller.handleRemoveTab(removed.id)
                : controller.handleRemoveDashboard(removed.id),
          }
        }
        onDismiss={() => setRemoved(undefined)}
      />
    </div>
  )
}
