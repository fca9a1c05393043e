import { ArrowDownUp, ArrowLeft, Ellipsis, ListFilter, Search } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { useCommands } from '#core/ui/commands.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { DropdownMenu, MenuChoice, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { type SheetTool, sheetParts } from '../../workbook/sheetParts.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { FormulaBar } from './FormulaBar.tsx'
import { PresenceAvatars } from './PresenceAvatars.tsx'
import { SavedViewsMenu } from './SavedViewsMenu.tsx'
import { SheetFilterBar, withFilter } from './SheetFilterBar.tsx'
import { UndoRedoControl } from './UndoRedoControl.tsx'
import { ViewTypePicker } from './ViewTypePicker.tsx'

interface ToolbarCountButtonProps {
  icon: Icon
  label: string
  count: number
  isActive?: boolean
  onClick: () => void
  tooltip?: string
}

export function ToolbarCountButton({
  icon: Icon,
  label,
  count,
  isActive,
  onClick,
  tooltip = label,
}: ToolbarCountButtonProps) {
  return (
    <Tooltip content={tooltip} side="bottom">
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={count ? `${label} (${count})` : label}
        aria-pressed={isActive}
        onClick={onClick}
        className={cn('relative', isActive && 'bg-accent')}
      >
        <Icon aria-hidden />
        {count > 0 && (
          <span className="absolute -top-0.5 -right-0.5 grid size-3.5 place-items-center rounded-full bg-primary-fill text-[9px] text-white">
            {count > 99 ? '99' : count}
          </span>
        )}
      </Button>
    </Tooltip>
  )
}

const none = () => 0

function Tool({ tool }: { tool: SheetTool }) {
  const { panels } = useSheet()
  const { key, label, icon, dialog = key, useCount = none } = tool
  const count = useCount()
  return (
    <ToolbarCountButton
      icon={icon}
      label={label}
      count={count}
      isActive={panels.isOpen(dialog)}
      onClick={() => panels.toggle(dialog)}
    />
  )
}

function MoreTools({ tools }: { tools: readonly SheetTool[] }) {
  const { panels } = useSheet()
  if (tools.length === 0) return null
  return (
    <DropdownMenu
      align="end"
      trigger={<IconButton icon={Ellipsis} label="More tools" size="icon-sm" />}
    >
      {tools.map(({ key, label, icon, dialog = key }) => (
        <MenuItem key={key} icon={icon} onClick={() => panels.open(dialog)}>
          {label}
        </MenuItem>
      ))}
    </DropdownMenu>
  )
}

/** Everything above the rows: views, name, tools, sort, undo, filters and the formula bar. */
export function SheetToolbar({ onTabNameChange }: { onTabNameChange: (name: string) => void }) {
  const { tab, data, view, history, presence, findReplace, canEdit, grid } = useSheet()
  const { open } = useFrame()
  const { sort, filters } = view
  /** A new filter takes the keys from the menu in which it was chosen. */
  const isFiltering = useRef(false)
  const tools = sheetParts.tools.filter(({ isForEditors }) => canEdit || !isForEditors)
  useCommands([
    {
      id: 'gridmere.find',
      label: 'Find in this tab',
      icon: Search,
      shortcut: '⌘F',
      group: 'Spreadsheet',
      run: () => findReplace.open(),
    },
    {
      id: 'gridmere.replace',
      label: 'Find and replace',
      shortcut: '⌘H',
      group: 'Spreadsheet',
      available: canEdit,
      run: () => findReplace.open(true),
    },
  ])
  return (
    <div className="shrink-0">
      <div
        data-tour="toolbar"
        className="flex min-h-11 flex-wrap items-center gap-1 border-b px-2 py-1"
      >
        <IconButton
          icon={ArrowLeft}
          label="Back to sheets"
          size="icon-sm"
          onClick={() => open('workbooks')}
        />
        <TabName name={tab.tab_name || 'Table'} canEdit={canEdit} onChange={onTabNameChange} />
        <SavedViewsMenu />
        {sheetParts.views.length > 0 && (
          <ViewTypePicker
            compact
            value={view.activeViewType}
            onChange={(viewType) => view.updateViewSpecificConfig({ viewType })}
          />
        )}
        <div className="ml-auto flex flex-wrap items-center justify-end gap-1">
          {tools
            .filter(({ isRare }) => !isRare)
            .map((tool) => (
              <Tool key={tool.key} tool={tool} />
            ))}
          <MoreTools tools={tools.filter(({ isRare }) => isRare)} />
          <ToolbarCountButton
            icon={Search}
            label="Find and replace"
            count={0}
            isActive={findReplace.isOpen}
            onClick={() => (findReplace.isOpen ? findReplace.close() : findReplace.open())}
          />
          <DropdownMenu
            align="end"
            onOpenChange={(isOpen) => {
              if (isOpen) isFiltering.current = false
            }}
            returnsFocus={() => !isFiltering.current}
            trigger={
              <IconButton
                icon={ListFilter}
                label="Filter"
                size="icon-sm"
                className={cn(filters.length > 0 && 'text-primary')}
              />
            }
          >
            {data.properties.map(({ id, name }) => (
              <MenuItem
                key={id}
                onClick={() => {
                  isFiltering.current = true
                  view.setFilters(withFilter(filters, data.properties, id))
                }}
              >
                {name}
              </MenuItem>
            ))}
          </DropdownMenu>
          <DropdownMenu
            align="end"
            trigger={
              <IconButton
                icon={ArrowDownUp}
                label="Sort"
                size="icon-sm"
                className={cn(sort && 'text-primary')}
              />
            }
          >
            <MenuChoice
              label="Sort by"
              value={sort?.propertyId ?? ''}
              onValueChange={(propertyId) =>
                view.setSort(
                  propertyId ? { propertyId, direction: sort?.direction ?? 'asc' } : null,
                )
              }
              options={[
                { value: '', label: 'Nothing' },
                ...data.properties.map(({ id, name }) => ({ value: id, label: name })),
              ]}
            />
            {sort && (
              <>
                <MenuSeparator />
                <MenuChoice
                  value={sort.direction}
                  onValueChange={(direction) => view.setSort({ ...sort, direction })}
                  options={[
                    { value: 'asc', label: 'Ascending' },
                    { value: 'desc', label: 'Descending' },
                  ]}
                />
              </>
            )}
          </DropdownMenu>
          <PresenceAvatars users={presence.presenceUsers} />
          {canEdit && <UndoRedoControl history={history} />}
        </div>
      </div>
      <SheetFilterBar
        filters={filters}
        properties={data.properties}
        onFiltersChange={(next) => {
          view.setFilters(next)
          // The bar goes with its last filter.
          if (next.length === 0) grid.current?.focus()
        }}
      />
      {view.activeViewType === 'table' && <FormulaBar />}
    </div>
  )
}

interface TabNameProps {
  name: string
  canEdit: boolean
  onChange: (name: string) => void
}

function TabName({ name, canEdit, onChange }: TabNameProps) {
  const [typed, setTyped] = useState(name)
  useEffect(() => setTyped(name), [name])
  const finish = () => {
    const next = typed.trim()
    if (next && next !== name) onChange(next)
    else setTyped(name)
  }
  if (!canEdit) return <h1 className="truncate px-2 font-semibold">{name}</h1>
  return (
    <>
      <h1 className="sr-only">{name}</h1>
      <input
        aria-label="Name of the tab"
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={finish}
        onKeyDown={(event) => {
          if (event.key === 'Escape') setTyped(name)
          if (event.key === 'Enter') event.currentTarget.blur()
        }}
        className="field-sizing-content h-7 min-w-12 max-w-48 truncate rounded-md bg-transparent px-2 font-semibold hover:bg-accent"
      />
    </>
  )
}
