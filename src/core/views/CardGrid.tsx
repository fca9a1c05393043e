/*
 * Draws a long list as lines of cards, of which only those near the view exist in the page. The
 * width decides how many cards share a line, and that number runs through the virtual lines, the
 * arrow keys and the index of each card. Dragging and keys both end in `onReorder` with an item
 * and its new index, and the owner passes the list back in its new order. A card that should get
 * the focus is remembered until it has been drawn.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { Ellipsis, GripVertical } from 'lucide-react'
import { type KeyboardEvent, memo, type ReactNode, useEffect, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { useAnnounce } from '#core/ui/LiveRegionAnnouncer.tsx'
import { DragGhost, useDrag } from '#core/ui/useDrag.tsx'
import { useWidth } from '#core/ui/useWidth.ts'
import type { ClickKeys, MenuAnchor } from './Board.tsx'
import { pointOf } from './BoardColumnView.tsx'
import { TabStopContext } from './CardTitle.tsx'
import { cardFocusClass, cardWithKeys, focusCard } from './cardFocus.ts'

interface CardGridProps<Item> {
  label: string
  items: readonly Item[]
  itemId: (item: Item) => string
  itemName: (item: Item) => string
  renderItem: (item: Item) => ReactNode
  /** The least width of a card; as many as fit stand side by side. Without it, each has a line of its own. */
  minWidth?: number
  /** A guess, until a card is drawn. */
  itemHeight: number
  onOpen: (item: Item, keys?: ClickKeys) => void
  onMenu?: (item: Item, anchor: MenuAnchor) => void
  /** An item takes the place that another one has now. Without it, they stay where they are. */
  onReorder?: (item: Item, index: number) => void
  itemClass?: string
  className?: string
}

/** Scrolling draws only what is new. */
const Face = memo(function Face<Item>({
  item,
  render,
}: {
  item: Item
  render: (item: Item) => ReactNode
}) {
  // Runs again only when `item` or `render` is another object than before. An item changed in
  // place would keep its old face, and a `renderItem` made anew by the owner draws all visible
  // cards again.
  return render(item)
}) as <Item>(props: { item: Item; render: (item: Item) => ReactNode }) => ReactNode

/**
 * Cards side by side, or lines below each other, in an order that people set: by dragging, or with Ctrl or
 * ⌘ and the arrows. Only those in view are drawn.
 */
export function CardGrid<Item>({
  label,
  items,
  itemId,
  itemName,
  renderItem,
  minWidth,
  itemHeight,
  onOpen,
  onMenu,
  onReorder,
  itemClass,
  className,
}: CardGridProps<Item>) {
  const gap = minWidth ? 12 : 0
  // State and not a ref, so that the grid renders again once the element is there to be measured
  // and scrolled.
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const width = useWidth(scroller)
  // The last card has no gap after it, so one is added to the width before dividing. At 600 pixels
  // with a `minWidth` of 180, 612 / 192 gives 3 cards. A line holds at least one, however narrow
  // the grid is.
  const perLine = minWidth ? Math.max(1, Math.floor((width + gap) / (minWidth + gap))) : 1
  const [active, setActive] = useState<string>()
  const wanted = useRef<string>(undefined)
  const announce = useAnnounce()
  // Counts lines and not items: 10 items at 3 to a line make 4. Heights start from the guess and
  // are corrected by `measureElement` as lines are drawn.
  const virtualizer = useVirtualizer({
    count: Math.ceil(items.length / perLine),
    getScrollElement: () => scroller,
    estimateSize: () => itemHeight,
    gap,
    overscan: minWidth ? 2 : 8,
  })
  const indexOf = (id: string | undefined) => items.findIndex((item) => itemId(item) === id)

  // Only cards that are drawn can be hit; between two of them, or over the dragged card itself,
  // there is no place to drop. Items are compared as objects, so the list must hold the same one
  // during a drag.
  const { drag, press, ghost, pointer } = useDrag<Item, number>({
    placeAt: ({ x, y }, item) => {
      for (const each of scroller?.querySelectorAll<HTMLElement>('[data-nav-index]') ?? []) {
        const { left, right, top, bottom } = each.getBoundingClientRect()
        if (x < left || x > right || y < top || y > bottom) continue
        const index = Number(each.dataset.navIndex)
        return items[index] === item ? undefined : index
      }
    },
    onDrop: (item, index) => onReorder?.(item, index),
  })

  // Runs after each render, as a card far away is drawn only after the scrolling has reached it.
  // Until then the wish is kept; once met it is cleared, or every later render would take the
  // focus again.
  useEffect(() => {
    if (!wanted.current) return
    const card = scroller?.querySelector(`[data-card="${wanted.current}"]`)
    if (!card) return
    wanted.current = undefined
    focusCard(card)
  })
  const followKeys = (event: KeyboardEvent) => {
    // Where the keys belong to no card, the index is -1, there is no item, and the key keeps its
    // usual effect.
    const index = indexOf(cardWithKeys(event.target))
    const item = items[index]
    if (!item) return
    if (event.key === 'Enter' || event.key === ' ') {
      // Without this, the space bar would scroll the grid as well.
      event.preventDefault()
      return onOpen(item)
    }
    // Made for each key press, as the steps depend on the card and on how many share a line. Home
    // on the first card gives a step of zero, which is why the check below asks for undefined and
    // not for any falsy value.
    const steps: Record<string, number> = {
      ArrowLeft: -1,
      ArrowRight: 1,
      ArrowUp: -perLine,
      ArrowDown: perLine,
      Home: -index,
      End: items.length - 1 - index,
    }
    const step = steps[event.key]
    if (step === undefined) return
    event.preventDefault()
    // Stops at the ends: with 10 items at 3 to a line, down from index 8 would be 11 and becomes
    // 9.
    const next = Math.max(0, Math.min(items.length - 1, index + step))
    const isMove = event.ctrlKey || event.metaKey
    if (next === index || (isMove && !onReorder)) return
    // A move keeps the focus on the same item at its new place; a plain arrow hands it to the
    // neighbour.
    wanted.current = itemId(isMove ? item : items[next]!)
    setActive(wanted.current)
    virtualizer.scrollToIndex(Math.floor(next / perLine))
    if (!isMove) return
    onReorder?.(item, next)
    announce?.(`${itemName(item)}: ${next + 1} of ${items.length}`)
  }

  // The dragged item's place now. Moving forward, it lands behind the target, since taking it out
  // shifts the target back by one: in A B C D, A dropped on C gives B C A D. The mark is therefore
  // drawn after the target there, and before it when moving back.
  const from = drag ? items.indexOf(drag.item) : -1
  // One card takes the Tab key, the last one that had the focus. If there is none yet, or it has
  // left the list, the first card steps in.
  const tabStop = indexOf(active) < 0 ? items[0] && itemId(items[0]) : active
  return (
    <section
      ref={setScroller}
      aria-label={label}
      data-drag-scroll
      onKeyDown={followKeys}
      className={cn('relative select-none max-h-[min(36rem,70vh)] overflow-y-auto', className)}
    >
      <div style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index: line, start }) => (
          <div
            key={line}
            ref={virtualizer.measureElement}
            data-index={line}
            style={{
              transform: `translateY(${start}px)`,
              gridTemplateColumns: `repeat(${perLine}, minmax(0, 1fr))`,
              columnGap: gap,
            }}
            className="absolute inset-x-0 top-0 grid [contain:layout_style]"
          >
            {items.slice(line * perLine, (line + 1) * perLine).map((item, offset) => {
              const id = itemId(item)
              const index = line * perLine + offset
              const isTarget = drag?.place === index
              return (
                // biome-ignore lint/a11y/noStaticElementInteractions: its title is the button.
                // biome-ignore lint/a11y/useKeyWithClickEvents: the grid has the keys of all cards.
                <div
                  key={id}
                  data-card={id}
                  data-nav-index={index}
                  onFocus={() => setActive(id)}
                  onPointerDown={(event) => onReorder && press(event, item)}
                  onClick={(event) => {
                    // Focused before it opens, so that the arrow keys go on from the card that was
                    // clicked.
                    focusCard(event.currentTarget)
                    onOpen(item, event)
                  }}
                  onContextMenu={(event) => {
                    // Without a menu of its own, the card leaves the browser's menu alone.
                    if (!onMenu) return
                    event.preventDefault()
                    onMenu(item, pointOf(event))
                  }}
                  className={cn(
                    'group/item relative min-w-0 cursor-default select-none -outline-offset-2',
                    cardFocusClass,
                    itemClass,
                    item === drag?.item && 'opacity-40',
                    isTarget &&
                      'after:pointer-events-none after:absolute after:rounded-full after:bg-primary',
                    isTarget &&
                      (minWidth
                        ? 'after:inset-y-0 after:w-0.75'
                        : 'after:inset-x-0 after:h-0.75 after:z-10'),
                    isTarget &&
                      (minWidth
                        ? index > from
                          ? 'after:-right-2'
                          : 'after:-left-2'
                        : index > from
                          ? 'after:-bottom-0.5'
                          : 'after:-top-0.5'),
                  )}
                >
                  <TabStopContext value={id === tabStop}>
                    <Face item={item} render={renderItem} />
                  </TabStopContext>
                  {onReorder && !minWidth && (
                    <GripVertical
                      aria-hidden
                      className="absolute top-1/2 left-0 size-3.5 -translate-y-1/2 cursor-grab text-muted-foreground opacity-0 group-hover/item:opacity-100"
                    />
                  )}
                  {onMenu && (
                    <button
                      type="button"
                      data-no-drag
                      tabIndex={-1}
                      aria-label={`Actions for ${itemName(item)}`}
                      onClick={(event) => {
                        // The click would otherwise reach the card around the button and open the
                        // item too.
                        event.stopPropagation()
                        onMenu(item, event.currentTarget)
                      }}
                      className="absolute top-1.5 right-1.5 grid size-6 place-items-center rounded-sm border bg-card text-muted-foreground not-group-hover/item:out-of-sight hover:bg-accent hover:text-foreground"
                    >
                      <Ellipsis aria-hidden className="size-4" />
                    </button>
                  )}
                </div>
              )
            })}
          </div>
        ))}
      </div>
      {drag && (
        <DragGhost ghost={ghost} pointer={pointer} width={minWidth ?? 320}>
          <div className="truncate px-3 py-2 font-medium">{itemName(drag.item)}</div>
        </DragGhost>
      )}
    </section>
  )
}
