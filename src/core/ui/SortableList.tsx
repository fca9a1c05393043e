import { DndContext } from '@dnd-kit/core'
import { SortableContext, useSortable, verticalListSortingStrategy } from '@dnd-kit/sortable'
import { GripVertical } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from './cn.ts'
import { verticalAxisModifier } from './dragAxis.ts'
import { dragWords } from './dragWords.ts'
import { useReorder } from './useReorder.ts'

interface SortableListProps<Item> {
  items: readonly Item[]
  itemId: (item: Item) => string
  /** Names an item for screen readers. */
  itemName: (item: Item) => string
  onReorder: (items: Item[]) => void
  className?: string
  /** Draws an item around its handle, the grip that moves it. */
  children: (item: Item, handle: ReactNode) => ReactNode
}

/** A list whose order the user sets, by pointer or with Space and the arrows. */
export function SortableList<Item>({
  items,
  itemId,
  itemName,
  onReorder,
  className,
  children,
}: SortableListProps<Item>) {
  const ids = items.map(itemId)
  const reorder = useReorder(items, itemId, onReorder)
  return (
    <DndContext
      {...reorder}
      modifiers={[verticalAxisModifier]}
      accessibility={dragWords(ids, (id) => {
        const item = items.find((each) => itemId(each) === id)
        return item ? itemName(item) : ''
      })}
    >
      <SortableContext items={ids} strategy={verticalListSortingStrategy}>
        <ul className={cn('flex flex-col', className)}>
          {items.map((item) => (
            <SortableItem key={itemId(item)} id={itemId(item)} name={itemName(item)}>
              {(handle) => children(item, handle)}
            </SortableItem>
          ))}
        </ul>
      </SortableContext>
    </DndContext>
  )
}

interface SortableItemProps {
  id: string
  name: string
  children: (handle: ReactNode) => ReactNode
}

function SortableItem({ id, name, children }: SortableItemProps) {
  const {
    setNodeRef,
    setActivatorNodeRef,
    attributes,
    listeners,
    transform,
    transition,
    isDragging,
  } = useSortable({ id })
  return (
    <li
      ref={setNodeRef}
      style={{ transform: transform ? `translateY(${transform.y}px)` : undefined, transition }}
      className={cn('relative', isDragging && 'z-10 rounded-md bg-popover shadow-popover')}
    >
      {children(
        <button
          type="button"
          ref={setActivatorNodeRef}
          {...attributes}
          {...listeners}
          aria-label={`Reorder ${name}`}
          className="flex size-6 shrink-0 cursor-grab touch-none items-center justify-center rounded-sm text-muted-foreground hover:bg-accent active:cursor-grabbing"
        >
          <GripVertical aria-hidden className="size-4" />
        </button>,
      )}
    </li>
  )
}
