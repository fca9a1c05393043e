/*
 * Shows the deck as a grid of cards, on which a slide can be opened, dragged to another place or,
 * in batch mode, ticked together with others to be duplicated or deleted. Slides and rights come
 * from the deck control and changes go back to it; only the mode, the ticks and the drag under way
 * are kept here. Whole grid rows are virtualized, so the box's width decides the number of columns
 * and with it the number of rows. A click can follow the release of a drag, and `wasDragged`
 * carries the news from the pointer handlers to the click handler.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { Copy, ListChecks, Trash2, X } from 'lucide-react'
import { memo, useEffect, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { counted } from '#core/ui/notation.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import { ScaledSlide } from '../elements/SlideDrawing.tsx'
import { StaticSlide } from '../elements/StaticSlideElement.tsx'
import type { Slide } from '../records/slides.ts'
import { useDeck } from './deckControl.ts'

interface SorterCardProps {
  slide: Slide
  index: number
  isCurrent: boolean
  batchMode: boolean
  isSelected: boolean
  isDragSource: boolean
  isDropTarget: boolean
  slideCount: number
  canEdit: boolean
  /**
   * Takes both because the position opens a slide, while the id ticks it in batch mode.
   */
  onPress: (index: number, id: string) => void
  onDuplicate: (id: string) => void
  onDelete: (id: string) => void
}

/** A slide among all others, to be opened, chosen or moved. */
export const SorterCard = memo(function SorterCard(props: SorterCardProps) {
  // `data-sorter-index` on the outer element is what a drag looks up to learn which card lies
  // under the pointer, so it must hold the position in the whole deck. `aria-pressed` is left out
  // outside batch mode, where the card is a plain button and no toggle.
  const { slide, index, batchMode, isSelected, slideCount, canEdit } = props
  return (
    <div
      data-sorter-index={index}
      className={cn('group relative', props.isDragSource && 'opacity-50')}
    >
      <button
        type="button"
        aria-pressed={batchMode ? isSelected : undefined}
        aria-label={`Slide ${index + 1}`}
        onClick={() => props.onPress(index, slide.id)}
        className="block w-full text-left"
      >
        <span
          className={cn(
            'block overflow-hidden rounded-lg border-2',
            props.isCurrent && !batchMode ? 'border-primary' : 'border-border',
            (isSelected || props.isDropTarget) && 'ring-2 ring-ring',
          )}
        >
          <ScaledSlide>
            <StaticSlide slide={slide} />
          </ScaledSlide>
        </span>
        <span className="mt-1.5 flex items-center gap-1.5 text-muted-foreground text-xs">
          {batchMode && (
            <span className="grid size-4 place-items-center rounded border bg-field text-2xs text-primary">
              {isSelected && '✓'}
            </span>
          )}
          Slide {index + 1}
        </span>
      </button>
      {!batchMode && canEdit && (
        <span className="absolute top-2 right-2 flex gap-0.5 rounded-md bg-popover not-group-hover:out-of-sight shadow-raised">
          <IconButton
            icon={Copy}
            size="icon-sm"
            label={`Duplicate slide ${index + 1}`}
            onClick={() => props.onDuplicate(slide.id)}
          />
          {slideCount > 1 && (
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label={`Delete slide ${index + 1}`}
              onClick={() => props.onDelete(slide.id)}
            />
          )}
        </span>
      )}
    </div>
  )
})

/** The whole deck at once. */
export function SlideSorter({ onClose }: { onClose: () => void }) {
  const deck = useDeck()
  const { slides, canEdit } = deck.lists()
  // Kept in state and not in a ref, so that mounting the box renders again and `useWidth` and the
  // virtualizer get the element.
  const [box, setBox] = useState<HTMLDivElement | null>(null)
  const [batchMode, setBatchMode] = useState(false)
  // Ids and not positions, so that a tick stays with its slide when the order changes.
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  // `over` is undefined while the pointer is on no card.
  const [drag, setDrag] = useState<{ from: number; over?: number }>()
  // A ref, because the pointer listeners and the click that follows must see the change at once,
  // without a render in between.
  const wasDragged = useRef(false)
  const width = useWidth(box)
  // The limits themselves belong to the smaller count: a width of 1000 gives 3 columns, 640 gives
  // 2.
  const across = width > 1000 ? 4 : width > 640 ? 3 : 2
  // Takes off 32 for the padding and 16 for each gap, shares the rest among the columns, makes it
  // 16:9 and adds a fixed 44. A width of 1072 gives 4 columns of (1072 - 32 - 48) / 4 = 248, so
  // 139.5 + 44 = 183.5.
  const high = ((width - 32 - 16 * (across - 1)) / across) * (9 / 16) + 44
  const rows = useVirtualizer({
    count: Math.ceil(slides.length / across),
    getScrollElement: () => box,
    // The floor of 120 matters for a very small width: 0 would give 30.5, and far too many rows
    // would seem to fit. Sizes are cached, so the effect below calls `measure` when `high`
    // changes; otherwise rows would keep the places of the old width.
    estimateSize: () => Math.max(120, high),
    overscan: 2,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are as high as they are wide
  useEffect(() => rows.measure(), [high])

  const press = (event: React.PointerEvent) => {
    const indexOf = (target: EventTarget | null) => {
      // Climbs from whatever was hit to its card. Gaps between cards, and the null that
      // `elementFromPoint` gives outside the window, end as undefined.
      const card = (target as Element | null)?.closest?.('[data-sorter-index]')
      return card ? Number((card as HTMLElement).dataset.sorterIndex) : undefined
    }
    const from = indexOf(event.target)
    // Reset before the early return, so that an earlier drag does not swallow the click of this
    // press, even where no drag can start.
    wasDragged.current = false
    if (from === undefined || !canEdit || batchMode || event.button !== 0) return
    const start = { x: event.clientX, y: event.clientY }
    // A local variable beside the state, because `end` belongs to the render of the press and
    // would not see a later `drag`.
    let over: number | undefined
    const move = (now: PointerEvent) => {
      // Up to 5 pixels the press still counts as a click: 3 across and 4 down is exactly 5 and
      // starts nothing. Once a drag has begun it goes on, even back near its start.
      const isFar = Math.hypot(now.clientX - start.x, now.clientY - start.y) > 5
      if (!isFar && !wasDragged.current) return
      wasDragged.current = true
      // Looked up by place, since the events of a touch keep the element first pressed as their
      // target.
      over = indexOf(document.elementFromPoint(now.clientX, now.clientY))
      setDrag({ from, over })
    }
    const end = () => {
      // Whichever event ends the press, all three listeners go, so that none is left over for the
      // next one.
      removeEventListener('pointermove', move)
      removeEventListener('pointerup', end)
      removeEventListener('pointercancel', end)
      setDrag(undefined)
      if (wasDragged.current && over !== undefined) deck.moveSlide(from, over)
    }
    // On the window, so that the drag is followed beyond the grid as well.
    addEventListener('pointermove', move)
    addEventListener('pointerup', end)
    addEventListener('pointercancel', end)
  }
  const open = (index: number, id: string) => {
    // The click after a drag must neither open nor tick the card; the flag stands until the next
    // press.
    if (wasDragged.current) return
    if (batchMode) {
      // A copy, because React would take the same set, changed in place, for no change.
      const next = new Set(selected)
      // `delete` answers false if the id was not there, and then it is added, so one press ticks
      // and the next unticks.
      if (!next.delete(id)) next.add(id)
      setSelected(next)
      return
    }
    deck.goTo(index)
    onClose()
  }
  return (
    <section aria-label="All slides" className="flex min-w-0 flex-1 flex-col">
      <header className="flex h-11 shrink-0 items-center gap-2 border-b px-4">
        <h2 className="flex-1 font-medium">
          {batchMode ? `${selected.size} selected` : counted(slides.length, 'slide')}
        </h2>
        {batchMode && (
          <>
            <Button
              variant="outline"
              size="sm"
              disabled={!selected.size}
              onClick={() => {
                // Filtering the slides keeps the copies in deck order, whatever the order of
                // ticking. They go in after the last one chosen: ticks at 1 and 3 insert at 4.
                const chosen = slides.filter(({ id }) => selected.has(id))
                deck.addSlides(chosen, slides.indexOf(chosen.at(-1)!) + 1)
              }}
            >
              <Copy aria-hidden /> Duplicate
            </Button>
            <Button
              variant="outline"
              size="sm"
              disabled={!selected.size || selected.size === slides.length}
              onClick={() => {
                // The button is off while as many are ticked as there are slides, so that the deck
                // is not emptied. The ticks are cleared afterwards because their slides are gone.
                deck.removeSlides([...selected])
                setSelected(new Set())
              }}
            >
              <Trash2 aria-hidden /> Delete
            </Button>
          </>
        )}
        {canEdit && (
          <Button
            variant="ghost"
            size="sm"
            aria-pressed={batchMode}
            onClick={() => {
              // Ticks are dropped on the way in and on the way out, so each round starts with
              // none.
              setBatchMode(!batchMode)
              setSelected(new Set())
            }}
          >
            <ListChecks aria-hidden /> {batchMode ? 'Done' : 'Select'}
          </Button>
        )}
        <IconButton icon={X} label="Close" size="icon-sm" onClick={onClose} />
      </header>
      <div
        ref={setBox}
        className="min-h-0 flex-1 select-none overflow-y-auto p-4"
        onPointerDown={press}
      >
        <div className="relative" style={{ height: rows.getTotalSize() }}>
          {rows.getVirtualItems().map(({ index: row, start }) => (
            <div
              key={row}
              className="absolute inset-x-0 top-0 grid gap-4 pb-4"
              style={{
                transform: `translateY(${start}px)`,
                gridTemplateColumns: `repeat(${across}, minmax(0, 1fr))`,
              }}
            >
              {slides.slice(row * across, (row + 1) * across).map((slide, i) => {
                // Back from row and column to the place in the deck: column 1 of row 2 with 4
                // across is 2 * 4 + 1 = 9.
                const index = row * across + i
                return (
                  <SorterCard
                    key={slide.id}
                    slide={slide}
                    index={index}
                    isCurrent={index === deck.index()}
                    batchMode={batchMode}
                    isSelected={selected.has(slide.id)}
                    isDragSource={drag?.from === index}
                    isDropTarget={drag?.over === index && drag.from !== index}
                    slideCount={slides.length}
                    canEdit={canEdit}
                    onPress={open}
                    onDuplicate={deck.copySlide}
                    onDelete={(id) => deck.removeSlides([id])}
                  />
                )
              })}
            </div>
          ))}
        </div>
      </div>
    </section>
  )
}
