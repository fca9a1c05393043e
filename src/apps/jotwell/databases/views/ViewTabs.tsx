import { DndContext } from '@dnd-kit/core'
import { horizontalListSortingStrategy, SortableContext, useSortable } from '@dnd-kit/sortable'
import { ArrowLeft, ArrowRight, Check, Copy, Ellipsis, Pencil, Plus, Trash2, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { horizontalAxisModifier } from '#core/ui/dragAxis.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuGroup, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { useReorder } from '#core/ui/useReorder.ts'
import { type DatabaseView, type ViewType, viewTypeNames, viewTypes } from './databaseView.ts'

interface ViewTabsProps {
  views: readonly DatabaseView[]
  activeId: string
  canEdit: boolean
  onSelect: (id: string) => void
  onAdd: (type: ViewType) => void
  onRename: (id: string, name: string) => void
  onDuplicate: (id: string) => void
  onDelete: (id: string) => void
  onReorder: (views: readonly DatabaseView[]) => void
}

/** The views of a table, each a tab. */
export function ViewTabs({ views, activeId, canEdit, onSelect, onAdd, ...on }: ViewTabsProps) {
  const [renaming, setRenaming] = useState<string>()
  const reorder = useReorder(views, ({ id }) => id, on.onReorder)
  const move = (index: number, by: number) =>
    on.onReorder(views.toSpliced(index, 1).toSpliced(index + by, 0, views[index]!))
  return (
    <div className="flex min-w-0 flex-1 items-center gap-0.5 overflow-x-auto [scrollbar-width:none]">
      <DndContext {...reorder} modifiers={[horizontalAxisModifier]}>
        <SortableContext items={views.map(({ id }) => id)} strategy={horizontalListSortingStrategy}>
          <div role="tablist" aria-label="Views" className="flex gap-0.5">
            {views.map((view, index) =>
              view.id === renaming ? (
                <ViewNameField
                  key={view.id}
                  name={view.name}
                  onDone={(name) => {
                    setRenaming(undefined)
                    if (name) on.onRename(view.id, name)
                  }}
                />
              ) : (
                <ViewTab
                  key={view.id}
                  view={view}
                  isActive={view.id === activeId}
                  canEdit={canEdit}
                  onSelect={() => onSelect(view.id)}
                  onRename={() => setRenaming(view.id)}
                >
                  <MenuGroup label={view.name}>
                    <MenuItem icon={Pencil} onClick={() => setRenaming(view.id)}>
                      Rename
                    </MenuItem>
                    <MenuItem icon={Copy} onClick={() => on.onDuplicate(view.id)}>
                      Duplicate
                    </MenuItem>
                    {index > 0 && (
                      <MenuItem icon={ArrowLeft} onClick={() => move(index, -1)}>
                        Move left
                      </MenuItem>
                    )}
                    {index < views.length - 1 && (
                      <MenuItem icon={ArrowRight} onClick={() => move(index, 1)}>
                        Move right
                      </MenuItem>
                    )}
                  </MenuGroup>
                  <MenuSeparator />
                  <MenuItem
                    icon={Trash2}
                    destructive
                    disabled={views.length === 1}
                    onClick={() => on.onDelete(view.id)}
                  >
                    Delete
                  </MenuItem>
                </ViewTab>
              ),
            )}
          </div>
        </SortableContext>
      </DndContext>
      {canEdit && (
        <DropdownMenu
          trigger={
            <Button variant="ghost" size="icon-sm" aria-label="Add view" title="Add view">
              <Plus aria-hidden />
            </Button>
          }
        >
          <MenuGroup label="Add view">
            {viewTypeNames.map((type) => (
              <MenuItem key={type} icon={viewTypes[type].icon} onClick={() => onAdd(type)}>
                {viewTypes[type].label}
              </MenuItem>
            ))}
          </MenuGroup>
        </DropdownMenu>
      )}
    </div>
  )
}

interface ViewTabProps {
  view: DatabaseView
  isActive: boolean
  canEdit: boolean
  onSelect: () => void
  onRename: () => void
  /** The entries of its menu. */
  children: React.ReactNode
}

function ViewTab({ view, isActive, canEdit, onSelect, onRename, children }: ViewTabProps) {
  const { setNodeRef, listeners, transform, transition, isDragging } = useSortable({
    id: view.id,
    disabled: !canEdit,
  })
  const Icon = viewTypes[view.type].icon
  const tab = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    const box = tab.current?.parentElement
    // The first is in sight when a table opens, and to ask would have the page laid out once more.
    if (isActive && box?.previousElementSibling) {
      box.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    }
  }, [isActive])
  return (
    <div
      ref={setNodeRef}
      style={{ transform: transform ? `translateX(${transform.x}px)` : undefined, transition }}
      className={cn(
        'group/tab relative flex h-7 shrink-0 items-center rounded-md text-muted-foreground hover:bg-accent hover:text-foreground',
        isActive && 'bg-accent text-foreground',
        isDragging && 'z-10 bg-popover shadow-popover',
      )}
    >
      <button
        ref={tab}
        type="button"
        role="tab"
        aria-selected={isActive}
        // Only the pointer drags: Space selects a tab.
        onPointerDown={listeners?.onPointerDown as React.PointerEventHandler | undefined}
        onClick={onSelect}
        onDoubleClick={canEdit ? onRename : undefined}
        className={cn(
          'flex h-full items-center gap-1.5 rounded-md pl-2 focus-visible:-outline-offset-2',
          canEdit && isActive ? 'pr-1' : 'pr-2',
          isActive && 'font-medium',
        )}
      >
        <Icon aria-hidden className="size-4 shrink-0" />
        <span className="max-w-40 truncate">{view.name}</span>
      </button>
      {canEdit && (
        <DropdownMenu
          trigger={
            <button
              type="button"
              aria-label="View options"
              className={cn(
                'grid size-5 place-items-center rounded-sm hover:bg-border focus-visible:opacity-100 group-hover/tab:opacity-100 data-popup-open:opacity-100',
                // The others have no room of their own for it.
                isActive
                  ? 'mr-1 opacity-50'
                  : 'absolute right-1 bg-accent not-group-hover/tab:out-of-sight pointer-coarse:hidden',
              )}
            >
              <Ellipsis aria-hidden className="size-3.5" />
            </button>
          }
        >
          {children}
        </DropdownMenu>
      )}
    </div>
  )
}

/** Answers with the new name, or nothing when it was given up or is blank. */
function ViewNameField({ name, onDone }: { name: string; onDone: (name?: string) => void }) {
  const [text, setText] = useState(name)
  const confirm = () => onDone(text.trim() || undefined)
  return (
    <div className="flex items-center">
      <Input
        autoFocus
        aria-label="View name"
        value={text}
        onValueChange={setText}
        onFocus={({ target }) => (target as HTMLInputElement).select()}
        onKeyDown={(event) => {
          event.stopPropagation()
          if (event.key === 'Enter') confirm()
          if (event.key === 'Escape') onDone()
        }}
        className="h-7 w-36"
      />
      <IconButton icon={Check} size="icon-sm" label="Confirm" onClick={confirm} />
      <IconButton icon={X} size="icon-sm" label="Cancel" onClick={() => onDone()} />
    </div>
  )
}
