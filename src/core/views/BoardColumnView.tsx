/*
 * Draws one column of a board as a scrolling list in which just the cards near the visible part
 * exist as elements. The virtualizer says which cards to draw and where, and a gap opens when a
 * dragged card would land here. Presses that may start a drag go up through callbacks, and the
 * drag comes back down as props. Keyboard focus works through the shared ref wanted: the column
 * scrolls to the wanted card, which takes the focus once it is drawn and empties the ref.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { ChevronsLeftRight, ChevronsRightLeft, Ellipsis, Plus } from 'lucide-react'
import {
  memo,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import type { BoardColumn, BoardProps } from './Board.tsx'
import { TabStopContext } from './CardTitle.tsx'
import { cardFocusClass, focusCard } from './cardFocus.ts'

/**
 * Pixels that the cards from the slot on move down. The box drawn there is 6 less, 38, so the
 * usual gap of 6 remains below it. With three cards of 68 the starts are 0, 74 and 148; slot 1
 * puts the box at 74 to 112 and the later cards at 118 and 192.
 */
const slotHeight = 44

interface BoardColumnViewProps<Card> {
  column: BoardColumn<Card>
  /**
   * In pixels, and used while the column is expanded; the collapsed strip has a fixed width of its
   * own.
   */
  width: number
  /** The board's own properties, which may be new functions at every render. */
  latest: RefObject<BoardProps<Card>>
  renderCard: (card: Card) => ReactNode
  /**
   * Index in cards before which the dragged card would land, or undefined when it isn't over this
   * column. It may equal cards.length, which means after the last card.
   */
  slot: number | undefined
  draggedId: string | undefined
  isDragged: boolean
  /** Another column would take its place. */
  isTarget: boolean
  /**
   * Id of the card that counts as the tab stop; it can belong to another column, and then no card
   * here matches.
   */
  tabStop: string | undefined
  /**
   * Id of the card that should take the focus as soon as it is drawn. It is a ref shared with the
   * cards, so emptying it renders nothing.
   */
  wanted: RefObject<string | undefined>
  onFocus: (cardId: string) => void
  onPressCard: (event: PointerEvent, held: { card: Card; columnId: string }) => void
  onPressName: (event: PointerEvent, column: BoardColumn<Card>) => void
}

export function BoardColumnView<Card>({
  column,
  width,
  latest,
  slot,
  draggedId,
  isDragged,
  isTarget,
  ...look
}: BoardColumnViewProps<Card>) {
  const { renderCard, tabStop, wanted, onFocus, onPressCard, onPressName } = look
  const { id, name, cards, isFixed } = column
  // Read while rendering, so what is drawn uses the functions of this render. The handlers below
  // that go through latest.current read it again at the event, and so call the newest function
  // even if the card wasn't rendered since.
  const { cardId, cardName, renderName, renderTools, renderSummary, ...board } = latest.current
  const { renderAdd, onAdd, onMenu, onMoveColumn, emptyText = 'No items', renderEmpty } = board
  const [isCollapsed, setCollapsed] = useState(false)
  // State rather than a ref, because the virtualizer needs another render once the element exists.
  // Collapsing removes the element and expanding makes a new one, and both pass through here.
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const virtualizer = useVirtualizer({
    count: cards.length,
    getScrollElement: () => scroller,
    // Measured heights are kept by card id, so they follow a card when the order changes instead
    // of staying with the index.
    getItemKey: (index) => cardId(cards[index]!),
    // A first guess in pixels, replaced by the real height once measureElement has seen the card.
    estimateSize: () => 68,
    gap: 6,
    overscan: 5,
  })
  // Compared with undefined because slot 0, above the first card, is a valid place.
  const isOver = slot !== undefined

  // A card that the keyboard went to may be out of view, and then isn't there yet.
  useEffect(() => {
    // Without the check of wanted, a change of cards would scroll back to the tab stop while
    // someone reads elsewhere. Effects of children run first, so a card that is already drawn has
    // taken the focus and emptied the ref by now, and nothing scrolls.
    if (tabStop === undefined || wanted.current !== tabStop) return
    const index = cards.findIndex((card) => cardId(card) === tabStop)
    // The index is -1 when the card is in another column. Otherwise scrolling makes the
    // virtualizer draw the card, whose own effect then focuses it.
    if (index >= 0) virtualizer.scrollToIndex(index)
  }, [tabStop, cards, cardId, virtualizer, wanted])

  // This return has to stay below all hooks, which must run in the same order whether or not the
  // column is collapsed. The strip keeps data-column and the highlight of a drop, but shows no
  // slot.
  if (isCollapsed) {
    return (
      <section
        data-column={id}
        aria-label={name}
        className={cn(
          'flex w-11 shrink-0 flex-col items-center gap-2 rounded-lg border border-transparent bg-muted py-1.5',
          isOver && 'border-primary border-dashed bg-primary-tint',
        )}
      >
        <IconButton
          icon={ChevronsLeftRight}
          size="icon-sm"
          label="Expand column"
          onClick={() => setCollapsed(false)}
        />
        <span className="text-muted-foreground text-xs tabular-nums">{cards.length}</span>
        <span title={name} className="max-h-40 truncate font-medium [writing-mode:vertical-rl]">
          {name}
        </span>
      </section>
    )
  }
  // Without this the name gets no press handler and no grab cursor, so a fixed column can't be
  // picked up.
  const canMove = !isFixed && onMoveColumn !== undefined
  return (
    <section
      data-column={id}
      aria-label={name}
      style={{ width }}
      className={cn(
        'group/column flex shrink-0 flex-col rounded-lg border border-transparent bg-muted transition-colors',
        isOver && 'border-primary border-dashed',
        isDragged && 'opacity-50',
        isTarget && 'ring-2 ring-primary ring-inset',
      )}
    >
      <header className="flex h-10 shrink-0 items-center gap-2 pr-1 pl-2.5">
        <div
          onPointerDown={canMove ? (event) => onPressName(event, column) : undefined}
          className={cn('flex min-w-0', canMove && 'cursor-grab')}
        >
          {renderName?.(column) ?? (
            <span className="truncate rounded-sm bg-accent px-1.5 font-medium text-xs leading-5.5">
              {name}
            </span>
          )}
        </div>
        <span className="text-muted-foreground text-xs tabular-nums">
          {writeFigure(cards.length)}
        </span>
        <span className="ml-auto flex shrink-0">
          {renderTools?.(column)}
          <IconButton
            icon={ChevronsRightLeft}
            size="icon-sm"
            label="Collapse column"
            onClick={() => setCollapsed(true)}
            className="text-muted-foreground not-group-hover/column:out-of-sight"
          />
        </span>
      </header>
      {renderSummary && (
        <div className="-mt-1 shrink-0 px-2.5 pb-2 text-muted-foreground text-xs">
          {renderSummary(column)}
        </div>
      )}
      <div
        ref={setScroller}
        data-drag-scroll
        className="relative min-h-50 flex-1 overflow-y-auto overflow-x-hidden px-2"
      >
        <div style={{ height: virtualizer.getTotalSize() + (isOver ? slotHeight : 0) }}>
          {virtualizer.getVirtualItems().map(({ index, start }) => {
            // The index is in range because the virtualizer counts cards.length. A slot after the
            // last card has no measurement, so its box goes 6 below the total: for three cards of
            // 68 that is 216 + 6 = 222, ending at 260, just the height of the enlarged list.
            const card = cards[index]!
            const ownId = cardId(card)
            return (
              <BoardCard
                key={ownId}
                id={ownId}
                name={cardName(card)}
                card={card}
                index={index}
                top={start + (isOver && index >= slot ? slotHeight : 0)}
                columnId={id}
                renderCard={renderCard}
                latest={latest}
                measure={virtualizer.measureElement}
                isDragged={ownId === draggedId}
                isTabStop={ownId === tabStop}
                hasMenu={onMenu !== undefined}
                wanted={wanted}
                onFocus={onFocus}
                onPress={onPressCard}
              />
            )
          })}
        </div>
        {isOver && (
          <div
            style={{
              top: virtualizer.measurementsCache[slot]?.start ?? virtualizer.getTotalSize() + 6,
              height: slotHeight - 6,
            }}
            className="absolute inset-x-2 grid place-items-center rounded-md border border-primary border-dashed bg-primary-tint text-primary text-xs"
          >
            Drop here
          </div>
        )}
        {cards.length === 0 && !isOver && (
          <div className="absolute inset-x-0 top-6 text-center text-muted-foreground text-xs">
            {renderEmpty?.(id) ?? emptyText}
          </div>
        )}
      </div>
      {renderAdd?.(id)}
      {onAdd && (
        <Button
          variant="ghost"
          size="sm"
          aria-label={`New in ${name}`}
          onClick={() => latest.current.onAdd?.(id)}
          className="m-1 justify-start text-muted-foreground"
        >
          <Plus aria-hidden /> New
        </Button>
      )}
    </section>
  )
}

interface BoardCardProps<Card> {
  id: string
  name: string
  card: Card
  /**
   * Also written to data-index, from which measureElement learns which item it measures.
   */
  index: number
  /**
   * Pixels from the top of the list, with the shift for an open slot already added.
   */
  top: number
  columnId: string
  renderCard: (card: Card) => ReactNode
  /**
   * Passed as the ref itself, which stays the same object, so new functions on the board don't
   * defeat memo.
   */
  latest: RefObject<BoardProps<Card>>
  measure: (element: Element | null) => void
  isDragged: boolean
  isTabStop: boolean
  /**
   * A boolean in place of onMenu itself, for the same reason: the function may be new at each
   * render, this value rarely changes.
   */
  hasMenu: boolean
  wanted: RefObject<string | undefined>
  onFocus: (cardId: string) => void
  onPress: (event: PointerEvent, held: { card: Card; columnId: string }) => void
}

/**
 * The memo spares cards whose props are unchanged when the column renders for scrolling or
 * dragging, so a prop made anew at each render would undo it. The cast at the end gives back the
 * type parameter that memo loses.
 */
const BoardCard = memo(function BoardCard<Card>({
  id,
  name,
  card,
  index,
  top,
  columnId,
  renderCard,
  latest,
  measure,
  isDragged,
  isTabStop,
  hasMenu,
  wanted,
  onFocus,
  onPress,
}: BoardCardProps<Card>) {
  // The inner element, which takes the focus; the outer one is placed and measured.
  const box = useRef<HTMLDivElement>(null)
  // After every render: a moved card is drawn anew, in another column or another place.
  useEffect(() => {
    // The effect has no dependency list, so this comparison is what keeps it cheap and quiet. The
    // ref is emptied before focusing, so later renders don't pull the focus back.
    if (wanted.current !== id) return
    wanted.current = undefined
    focusCard(box.current)
  })
  return (
    <div
      ref={measure}
      data-index={index}
      style={{ transform: `translateY(${top}px)` }}
      className="absolute inset-x-2 top-0 [contain:layout_style]"
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its title is the button. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the board has the keys of all cards. */}
      <div
        ref={box}
        data-card={id}
        onFocus={() => onFocus(id)}
        onPointerDown={(event) => latest.current.onMoveCard && onPress(event, { card, columnId })}
        onClick={(event) => {
          // Focus moves before onOpen runs, so a focus that onOpen sets elsewhere isn't taken
          // back.
          focusCard(event.currentTarget)
          latest.current.onOpen(card, event)
        }}
        onContextMenu={(event) => {
          // Leaves the browser's own menu in place when the board has none.
          if (!hasMenu) return
          event.preventDefault()
          latest.current.onMenu?.(card, pointOf(event))
        }}
        className={cn(
          'group/card relative select-none rounded-md border bg-card transition-[border-color,opacity] hover:border-input -outline-offset-1',
          cardFocusClass,
          isDragged && 'opacity-40',
        )}
      >
        <TabStopContext value={isTabStop}>{renderCard(card)}</TabStopContext>
        {hasMenu && (
          <button
            type="button"
            data-no-drag
            tabIndex={-1}
            aria-label={`Actions for ${name}`}
            onClick={(event) => {
              // The button lies inside the card, whose click handler would otherwise open the card
              // as well.
              event.stopPropagation()
              latest.current.onMenu?.(card, event.currentTarget)
            }}
            className="absolute top-1.5 right-1.5 flex size-6 items-center justify-center rounded-sm border bg-card text-muted-foreground not-group-hover/card:out-of-sight hover:bg-accent hover:text-foreground"
          >
            <Ellipsis aria-hidden className="size-4" />
          </button>
        )}
      </div>
    </div>
  )
}) as <Card>(props: BoardCardProps<Card>) => ReactNode

/** The place of a right click, for the menu that opens there. */
export function pointOf({ clientX, clientY }: { clientX: number; clientY: number }) {
  // Stands in for an element where a menu needs just a rectangle to anchor to. It has no size and
  // keeps the window coordinates of the press, so it doesn't move when the page scrolls.
  return { getBoundingClientRect: () => new DOMRect(clientX, clientY, 0, 0) }
}
