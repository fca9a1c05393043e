import { DndContext } from '@dnd-kit/core'
import { rectSortingStrategy, SortableContext, useSortable } from '@dnd-kit/sortable'
import type { ReactNode } from 'react'
import { cn } from './cn.ts'
import { useReorder } from './useReorder.ts'

interface SortableGridProps {
  /** Each tile's own name. */
  items: readonly string[]
  /** The place that a tile left, and the one that it took. */
  onReorder: (from: number, to: number) => void
  className?: string
  children: (item: string) => ReactNode
}

/** Tiles in an order that the user sets, by pointer or with Space and the arrows. A press stays a press. */
export function SortableGrid({ items, onReorder, className, children }: SortableGridProps) {
  const { onDragEnd: _, ...reorder } = useReorder(
    items,
    (item) => item,
    () => {},
    8,
  )
  return (
    <DndContext
      {...reorder}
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
              {children(item)}
            </SortableTile>
          ))}
        </ul>
      </SortableContext>
    </DndContext>
  )
}

function SortableTile({ id, children }: { id: string; children: ReactNode }) {
  const { setNodeRef, listeners, transform, transition, isDragging } = useSortable({ id })
  return (
    <li
      ref={setNodeRef}
      {...listeners}
      style={{
        transform: transform ? `translate(${transform.x}px, ${transform.y}px)` : undefined,
        transition,
      }}
      className={cn('touch-manipulation', isDragging && 'relative z-10 opacity-80')}
    >
      {children}
    </li>
  )
}
