import {
  closestCenter,
  DndContext,
  KeyboardSensor,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import {
  rectSortingStrategy,
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
} from '@dnd-kit/sortable'
import type { HTMLAttributes, ReactNode } from 'react'
import { cn } from './cn.ts'

/** For the part of a tile that has the focus: there it is picked up. */
export type TileHandle = HTMLAttributes<HTMLElement> & {
  ref: (element: HTMLElement | null) => void
}

interface SortableGridProps {
  /** Each tile's own name. */
  items: readonly string[]
  /** The place that a tile left, and the one that it took. */
  onReorder: (from: number, to: number) => void
  className?: string
  children: (item: string, handle: TileHandle) => ReactNode
}

/** Tiles in an order that the user sets, by pointer or with Space and the arrows. A press stays a press. */
export function SortableGrid({ items, onReorder, className, children }: SortableGridProps) {
  const sensors = useSensors(
    useSensor(PointerSensor, { activationConstraint: { distance: 8 } }),
    useSensor(KeyboardSensor, {
      coordinateGetter: sortableKeyboardCoordinates,
      // Enter chooses a tile.
      keyboardCodes: { start: ['Space'], cancel: ['Escape'], end: ['Space', 'Enter', 'Tab'] },
    }),
  )
  return (
    <DndContext
      sensors={sensors}
      collisionDetection={closestCenter}
      onDragEnd={({ active, over }) => {
        if (over && over.id !== active.id) {
          onReorder(items.indexOf(String(active.id)), items.indexOf(String(over.id)))
        }
      }}
    >
      <SortableContext items={[...items]} strategy={rectSortingStrategy}>
        <ul className={className}>
          {items.map((item) => (
            <SortableTile key={item} id={item}>
              {(handle) => children(item, handle)}
            </SortableTile>
          ))}
        </ul>
      </SortableContext>
    </DndContext>
  )
}

interface SortableTileProps {
  id: string
  children: (handle: TileHandle) => ReactNode
}

function SortableTile({ id, children }: SortableTileProps) {
  const sortable = useSortable({ id })
  const { setNodeRef, setActivatorNodeRef, attributes, listeners, transform, transition } = sortable
  return (
    <li
      ref={setNodeRef}
      style={{
        transform: transform ? `translate(${transform.x}px, ${transform.y}px)` : undefined,
        transition,
      }}
      className={cn('touch-manipulation', sortable.isDragging && 'relative z-10 opacity-80')}
    >
      {children({ ref: setActivatorNodeRef, ...attributes, ...listeners })}
    </li>
  )
}
