/*
 * Lets a list be sorted by dragging and reports the new order of ids once, at the drop. While an
 * item is held, the list keeps its order and merely shifts its items by transforms; a copy in the
 * overlay follows the pointer. The parent has to pass the choices back in the new order, or they
 * return to their old places.
 */
import {
  closestCenter,
  DndContext,
  DragOverlay,
  KeyboardSensor,
  MouseSensor,
  TouchSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import {
  arrayMove,
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
  verticalListSortingStrategy,
} from '@dnd-kit/sortable'
import { GripVertical } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { dragWords } from '#core/ui/dragWords.ts'
import { answerTileClass } from './answerClass.ts'
import type { Choice } from './choice.ts'

interface RankingListProps {
  label: string
  /** In the order that they have now. */
  choices: readonly Choice[]
  onReorder: (ids: string[]) => void
}

/** Answers to put into an order: by mouse, by a finger that rests on one first, or with Space and the arrows. */
export function RankingList({ label, choices, onReorder }: RankingListProps) {
  // The id of the item being dragged; undefined between drags.
  const [held, setHeld] = useState<string>()
  // A mouse has to move 5 pixels first, so a plain click starts no drag. A finger has to rest for
  // 150 milliseconds without straying over 5 pixels, so a swipe can still scroll the page.
  const sensors = useSensors(
    useSensor(MouseSensor, { activationConstraint: { distance: 5 } }),
    useSensor(TouchSensor, { activationConstraint: { delay: 150, tolerance: 5 } }),
    useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }),
  )
  const ids = choices.map(({ id }) => id)
  // Is -1 while nothing is held, and 0 for the first item, hence the check for >= 0 below.
  const heldAt = choices.findIndex(({ id }) => id === held)
  return (
    <DndContext
      sensors={sensors}
      accessibility={dragWords(
        ids,
        (id) => choices.find((choice) => choice.id === id)?.label ?? '',
      )}
      collisionDetection={closestCenter}
      onDragStart={({ active }) => setHeld(String(active.id))}
      onDragCancel={() => setHeld(undefined)}
      onDragEnd={({ active, over }) => {
        setHeld(undefined)
        if (!over || over.id === active.id) return
        // Moves one id and lets the others close up: with a, b, c, dropping a on c moves place 0
        // to 2 and gives b, c, a.
        onReorder(arrayMove(ids, ids.indexOf(String(active.id)), ids.indexOf(String(over.id))))
      }}
    >
      <SortableContext items={ids} strategy={verticalListSortingStrategy}>
        <ol aria-label={label} className="flex flex-col gap-2">
          {choices.map((choice, place) => (
            <RankedItem key={choice.id} choice={choice} place={place} />
          ))}
        </ol>
      </SortableContext>
      <DragOverlay>
        {heldAt >= 0 && (
          <Ranked choice={choices[heldAt]!} place={heldAt} className="shadow-popover" />
        )}
      </DragOverlay>
    </DndContext>
  )
}

/**
 * Stands apart because useSortable is a hook and has to be called once for each item.
 */
function RankedItem({ choice, place }: { choice: Choice; place: number }) {
  const sortable = useSortable({ id: choice.id })
  // Only the vertical part of the transform is used below, so items neither drift sideways nor
  // stretch when heights differ.
  const { setNodeRef, attributes, listeners, transform, transition, isDragging } = sortable
  return (
    <li
      ref={setNodeRef}
      style={{ transform: transform ? `translateY(${transform.y}px)` : undefined, transition }}
      className={cn(isDragging && 'opacity-40')}
    >
      <Ranked choice={choice} place={place} handle={{ ...attributes, ...listeners }} />
    </li>
  )
}

interface RankedProps {
  choice: Choice
  place: number
  /**
   * Goes to the grip button, so a touch on the words doesn't start a drag. The copy in the overlay
   * gets none.
   */
  handle?: ComponentProps<'button'>
  className?: string
}

const Ranked = ({ choice, place, handle, className }: RankedProps) => (
  <div
    className={cn(answerTileClass(false), 'flex min-h-12 items-center gap-2 ps-1 pe-4', className)}
  >
    <button
      type="button"
      aria-label={`Reorder ${choice.label}`}
      {...handle}
      className="grid size-11 shrink-0 cursor-grab place-items-center rounded-md text-muted-foreground active:cursor-grabbing"
    >
      <GripVertical aria-hidden className="size-5" />
    </button>
    <span className="text-muted-foreground tabular-nums">{place + 1}.</span>
    <bdi className="wrap-anywhere min-w-0 py-2">{choice.label}</bdi>
  </div>
)
