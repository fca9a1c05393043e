/*
 * Draws the slides as a column of small pictures, in which one can be picked, duplicated, deleted
 * or dragged to another place. Only rows in or near the visible part are mounted; each is placed
 * absolutely in a box as high as all rows together. The list keeps no order of its own: actions go
 * out through the callbacks in the props, and the changed deck comes back as `slides`. Ids tell
 * rows apart for sorting and as keys, while picking and moving are reported by position.
 */
import { DndContext, type DragEndEvent } from '@dnd-kit/core'
import { SortableContext, useSortable, verticalListSortingStrategy } from '@dnd-kit/sortable'
import { useVirtualizer } from '@tanstack/react-virtual'
import { Copy, GripVertical, Trash2 } from 'lucide-react'
import { memo, useEffect, useRef } from 'react'
import { cn } from '#core/ui/cn.ts'
import { verticalAxisModifier } from '#core/ui/dragAxis.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useReorder } from '#core/ui/useReorder.ts'
import { ScaledSlide } from '../elements/SlideDrawing.tsx'
import { StaticSlide } from '../elements/StaticSlideElement.tsx'
import type { SlideLayout } from '../model/layouts.ts'
import type { Slide } from '../records/slides.ts'
import { LayoutSuggestionPopover } from './LayoutPickers.tsx'

interface SlideThumbnailProps {
  slide: Slide
  index: number
  isCurrent: boolean
  /**
   * With one slide left no delete button is drawn, so the list offers no way to empty the deck.
   */
  totalSlides: number
  canEdit: boolean
  /**
   * `memo` compares props by identity, so a callback made anew on each render would draw each
   * mounted thumbnail again. The list therefore passes its own callbacks on as they are.
   */
  onSelect: (index: number) => void
  onDuplicate: (id: string) => void
  onDelete: (id: string) => void
}

/** A slide as a small picture, with its number. */
export const SlideThumbnail = memo(function SlideThumbnail(props: SlideThumbnailProps) {
  const { slide, index, isCurrent, totalSlides, canEdit, onSelect, onDuplicate, onDelete } = props
  const { id } = slide
  // The drag listeners are spread on the number whatever the rights are, so `disabled` is what
  // keeps a reader from dragging.
  const sortable = useSortable({ id, disabled: !canEdit })
  // Only the vertical part of `transform` is used below, which keeps a moving row in its column.
  const { transform, transition, isDragging } = sortable
  const number = index + 1
  return (
    <div
      ref={sortable.setNodeRef}
      role="option"
      aria-selected={isCurrent}
      aria-label={`Slide ${number}`}
      tabIndex={-1}
      className={cn('group relative flex gap-1.5', isDragging && 'z-50 opacity-50')}
      style={{ transform: transform ? `translateY(${transform.y}px)` : undefined, transition }}
    >
      <span
        ref={sortable.setActivatorNodeRef}
        {...sortable.listeners}
        className="flex w-4 shrink-0 touch-none flex-col items-center pt-1 text-2xs text-muted-foreground tabular-nums"
      >
        {canEdit && (
          <GripVertical aria-hidden className="size-3.5 cursor-grab not-group-hover:out-of-sight" />
        )}
        {number}
      </span>
      <button
        type="button"
        aria-label={`Go to slide ${number}`}
        onClick={() => onSelect(index)}
        className={cn(
          'min-w-0 flex-1 overflow-hidden rounded-md border',
          isCurrent ? 'border-primary ring-1 ring-primary' : 'border-foreground/15',
        )}
      >
        <ScaledSlide>
          <StaticSlide slide={slide} />
        </ScaledSlide>
      </button>
      {canEdit && (
        // Fingers find them on the slide in front.
        <span
          className={cn(
            'absolute top-1 right-1 flex gap-0.5 rounded-md bg-popover not-group-hover:out-of-sight shadow-raised max-sm:hidden',
            !isCurrent && 'pointer-coarse:hidden',
          )}
        >
          <IconButton
            icon={Copy}
            size="icon-sm"
            label={`Duplicate slide ${number}`}
            onClick={(event) => {
              // The buttons lie inside the row, so without this the click would bubble on to the
              // row and whatever holds it.
              event.stopPropagation()
              onDuplicate(id)
            }}
          />
          {totalSlides > 1 && (
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label={`Delete slide ${number}`}
              onClick={(event) => {
                event.stopPropagation()
                onDelete(id)
              }}
            />
          )}
        </span>
      )}
    </div>
  )
})

interface SlideListProps {
  slides: readonly Slide[]
  currentIndex: number
  canEdit: boolean
  onSelectSlide: (index: number) => void
  /**
   * `index` is the position of the current slide, handed over without adding one.
   */
  onAddSlideWithLayout: (layout: SlideLayout, index: number) => void
  onDeleteSlide: (id: string) => void
  onDuplicateSlide: (id: string) => void
  /**
   * Both are positions in `slides` as it stands before the move.
   */
  onReorderSlide: (from: number, to: number) => void
}

/**
 * Height of a row in pixels, used for the virtualizer's estimate and for the drawn box alike. Rows
 * are not measured, so the two must agree: the row at index 3 starts at 3 * 108 = 324.
 */
const rowHeight = 108

/** All slides of the deck, of which those in view are drawn. */
export function SlideList(props: SlideListProps) {
  const { slides, currentIndex, canEdit, onSelectSlide, onReorderSlide } = props
  const box = useRef<HTMLDivElement>(null)
  const rows = useVirtualizer({
    count: slides.length,
    getScrollElement: () => box.current,
    estimateSize: () => rowHeight,
    // With ids as keys a row keeps its identity when slides change places. The position stands in
    // where there is no slide.
    getItemKey: (i) => slides[i]?.id ?? i,
    overscan: 3,
  })
  // Also where keys or a colleague's mark led.
  useEffect(() => {
    // A negative index scrolls nowhere. The virtualizer stays the same object between renders, so
    // this runs when the index changes and does not pull the list back while somebody scrolls.
    if (currentIndex >= 0) rows.scrollToIndex(currentIndex)
  }, [currentIndex, rows])
  // Gives -1 for an id that is not in the list, and also for the undefined id of a drop that hit
  // no row.
  const placeOf = (id: unknown) => slides.findIndex((slide) => slide.id === id)
  // The hook's settings are spread first, so that the `onDragEnd` below takes the place of one
  // they may bring. The hook's own callback is empty because the move is reported from here.
  const reorder = {
    ...useReorder(
      slides,
      ({ id }) => id,
      () => {},
    ),
    onDragEnd({ active, over }: DragEndEvent) {
      const [from, to] = [placeOf(active.id), placeOf(over?.id)]
      // Dropping the slide at 4 on the one at 1 reports (4, 1). A drop on itself or beside the
      // rows reports nothing.
      if (from >= 0 && to >= 0 && from !== to) onReorderSlide(from, to)
    },
  }
  // The sortable context gets the ids of all slides although only some rows are mounted, so that
  // its order matches positions in the whole deck.
  return (
    <aside className="flex w-24 shrink-0 flex-col border-r sm:w-40 md:w-52">
      <header className="flex h-10 shrink-0 items-center justify-between border-b pr-1.5 pl-3">
        <h2 className="font-medium">Slides</h2>
        {canEdit && (
          <LayoutSuggestionPopover
            slides={slides}
            onAddSlideWithLayout={(layout) => props.onAddSlideWithLayout(layout, currentIndex)}
          />
        )}
      </header>
      <div
        ref={box}
        role="listbox"
        aria-label="Slide list"
        tabIndex={-1}
        className="min-h-0 flex-1 overflow-y-auto"
      >
        <DndContext {...reorder} modifiers={[verticalAxisModifier]}>
          <SortableContext
            items={slides.map(({ id }) => id)}
            strategy={verticalListSortingStrategy}
          >
            <div className="relative" style={{ height: rows.getTotalSize() }}>
              {rows.getVirtualItems().map(({ index, start, key }) => {
                const slide = slides[index]
                return slide ? (
                  <div
                    key={key}
                    className="absolute inset-x-0 py-1 pr-2.5 pl-1"
                    style={{ top: start, height: rowHeight }}
                  >
                    <SlideThumbnail
                      slide={slide}
                      index={index}
                      isCurrent={index === currentIndex}
                      totalSlides={slides.length}
                      canEdit={canEdit}
                      onSelect={onSelectSlide}
                      onDuplicate={props.onDuplicateSlide}
                      onDelete={props.onDeleteSlide}
                    />
                  </div>
                ) : null
              })}
            </div>
          </SortableContext>
        </DndContext>
      </div>
    </aside>
  )
}
