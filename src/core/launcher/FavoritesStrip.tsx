import { DndContext, DragOverlay } from '@dnd-kit/core'
import { horizontalListSortingStrategy, SortableContext, useSortable } from '@dnd-kit/sortable'
import { GripVertical } from 'lucide-react'
import { memo, type ReactNode, useState } from 'react'
import { createPortal } from 'react-dom'
import { cn } from '#core/ui/cn.ts'
import { horizontalAxisModifier } from '#core/ui/dragAxis.ts'
import { useReorder } from '#core/ui/useReorder.ts'
import type { LauncherApp } from './launcherApps.ts'

type RenderAppIcon = (app: LauncherApp, sizeClass: string) => ReactNode

interface ChipProps {
  app: LauncherApp
  compact: boolean
  renderAppIcon: RenderAppIcon
  onSelect: (appId: string) => void
}

const chipClass = 'flex items-center gap-1.5 rounded-full border bg-card pr-3 pl-2 text-sm'
const heightOf = (compact: boolean) => (compact ? 'h-7' : 'h-8')
const iconSizeOf = (compact: boolean) => (compact ? 'size-4' : 'size-5')

export const FavoriteChip = memo(function FavoriteChip({
  app,
  compact,
  renderAppIcon,
  onSelect,
}: ChipProps) {
  const {
    attributes,
    listeners,
    setNodeRef,
    setActivatorNodeRef,
    transform,
    transition,
    isDragging,
  } = useSortable({ id: app.id })
  return (
    <li
      ref={setNodeRef}
      style={{ transform: transform ? `translateX(${transform.x}px)` : undefined, transition }}
      className={cn('group relative shrink-0', isDragging && 'z-10 opacity-40')}
    >
      <button
        type="button"
        onClick={() => onSelect(app.id)}
        className={cn(chipClass, heightOf(compact), 'transition-colors hover:bg-accent')}
      >
        {renderAppIcon(app, iconSizeOf(compact))}
        <span className="max-w-40 truncate">{app.name}</span>
      </button>
      <button
        {...attributes}
        {...listeners}
        ref={setActivatorNodeRef}
        type="button"
        aria-label={`Reorder ${app.name}`}
        className="absolute inset-y-0 -left-2 pointer-coarse:-left-4 flex w-4 cursor-grab touch-none items-center justify-center rounded-sm text-muted-foreground not-group-hover:out-of-sight"
      >
        <GripVertical aria-hidden className="size-3.5" />
      </button>
    </li>
  )
})

interface FavoritesStripProps {
  favorites: LauncherApp[]
  onSelect: (appId: string) => void
  /** The ids in their new order. */
  onReorder: (appIds: string[]) => void
  renderAppIcon: RenderAppIcon
  compact?: boolean
}

/** The favourite apps in the user's own order, which is changed by dragging a chip by its handle. */
export function FavoritesStrip({
  favorites,
  onSelect,
  onReorder,
  renderAppIcon,
  compact = false,
}: FavoritesStripProps) {
  const [draggedId, setDraggedId] = useState<string>()
  const ids = favorites.map(({ id }) => id)
  const reorder = useReorder(ids, String, onReorder)
  const dragged = favorites.find(({ id }) => id === draggedId)

  return (
    <DndContext
      {...reorder}
      modifiers={[horizontalAxisModifier]}
      onDragStart={({ active }) => setDraggedId(String(active.id))}
      onDragCancel={() => setDraggedId(undefined)}
      onDragEnd={(event) => {
        setDraggedId(undefined)
        reorder.onDragEnd(event)
      }}
    >
      <SortableContext items={ids} strategy={horizontalListSortingStrategy}>
        <ul
          aria-label="Favorites"
          className="-mx-2 flex gap-2 overflow-x-auto px-2 py-1 pointer-coarse:gap-4 pointer-coarse:pl-4"
        >
          {favorites.map((app) => (
            <FavoriteChip
              key={app.id}
              app={app}
              compact={compact}
              renderAppIcon={renderAppIcon}
              onSelect={onSelect}
            />
          ))}
        </ul>
      </SortableContext>
      {createPortal(
        <DragOverlay className="z-60">
          {dragged && (
            <div
              className={cn(
                chipClass,
                heightOf(compact),
                'w-fit rotate-2 scale-105 shadow-popover',
              )}
            >
              {renderAppIcon(dragged, iconSizeOf(compact))}
              <span className="max-w-40 truncate">{dragged.name}</span>
            </div>
          )}
        </DragOverlay>,
        document.body,
      )}
    </DndContext>
  )
}
