import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { isOverlayOpen } from '#core/ui/keyboardScope.ts'
import { useAnnounce } from '#core/ui/LiveRegionAnnouncer.tsx'
import { DragGhost, useDrag } from '#core/ui/useDrag.tsx'
import { BoardColumnView } from './BoardColumnView.tsx'
import { cardWithKeys, focusCard } from './cardFocus.ts'

export interface BoardColumn<Card> {
  id: string
  name: string
  cards: readonly Card[]
  /** Keeps its place among the columns. */
  isFixed?: boolean
  /** False while something else, such as a sort, says in which order its cards stand. */
  isOrdered?: boolean
}

/** Whether keys were held during a click, for views in which that selects. */
export type ClickKeys = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

/** What a menu opens beside. */
export type MenuAnchor = Element | { getBoundingClientRect: () => DOMRect }

export interface BoardProps<Card> {
  label: string
  columns: readonly BoardColumn<Card>[]
  cardId: (card: Card) => string
  cardName: (card: Card) => string
  /** Pass the same function until something in the look of all cards changes. */
  renderCard: (card: Card) => ReactNode
  /** A column's name in its head. */
  renderName?: (column: BoardColumn<Card>) => ReactNode
  /** At the other end of a column's head. */
  renderTools?: (column: BoardColumn<Card>) => ReactNode
  /** A line between a column's head and its cards, such as what they come to. */
  renderSummary?: (column: BoardColumn<Card>) => ReactNode
  onOpen: (card: Card, keys?: ClickKeys) => void
  onMenu?: (card: Card, anchor: MenuAnchor) => void
  /** The index counts the column's other cards. Without it, cards stay where they are. */
  onMoveCard?: (card: Card, columnId: string, index: number) => void
  onMoveColumn?: (columnId: string, index: number) => void
  /** Space on a card. Without it, Space opens the card as Enter does. */
  onToggle?: (card: Card) => void
  /** Delete or Backspace on a card. Once it is gone, the focus is on the next one. */
  onRemove?: (card: Card) => Promise<boolean>
  /** Escape on a card lets go of it. */
  onEscape?: () => void
  /** Arrows lead to the first card from anywhere on the page where nothing else has the focus. */
  hasPageKeys?: boolean
  onAdd?: (columnId: string) => void
  /** What adds a card at a column's foot, where more than a press is needed. */
  renderAdd?: (columnId: string) => ReactNode
  /** In a column without cards. */
  emptyText?: string
  /** There, where a text isn't enough. */
  renderEmpty?: (columnId: string) => ReactNode
  /** Of each column, in pixels. */
  columnWidth?: number
  /** Behind the last column. */
  end?: ReactNode
  className?: string
}

interface Held<Card> {
  card: Card
  columnId: string
}

/** Where a card would land: before the card that has this index now. */
interface Slot {
  columnId: string
  index: number
}

const directions: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/**
 * Cards by column. Arrows walk, with Ctrl or ⌘ they take the card along, Enter opens it. Only cards in
 * view are drawn, so that columns may hold thousands.
 */
export function Board<Card>(props: BoardProps<Card>) {
  const { label, columns, cardId, cardName, renderCard, onMoveCard, end, className } = props
  const { columnWidth = 280 } = props
  const board = useRef<HTMLDivElement>(null)
  const latest = useRef(props)
  latest.current = props
  const announce = useAnnounce()
  const [active, setActive] = useState<string>()
  /** The card that takes the focus once it is drawn. */
  const wanted = useRef<string>(undefined)

  const cards = useDrag<Held<Card>, Slot>({
    placeAt: ({ x, y }, held) => {
      const box = board.current!.getBoundingClientRect()
      if (y < box.top - 40 || y > box.bottom + 40) return undefined
      const element = [...board.current!.querySelectorAll<HTMLElement>('[data-column]')].find(
        (each) => {
          const { left, right } = each.getBoundingClientRect()
          return x >= left - 6 && x < right + 6
        },
      )
      const columnId = element?.dataset.column
      if (!element || columnId === undefined) return undefined
      const isOwn = columnId === held.columnId
      if (columnOf(columnId).isOrdered === false) return isOwn ? undefined : { columnId, index: 0 }
      let index = 0
      for (const each of element.querySelectorAll<HTMLElement>('[data-index]')) {
        const { top, height } = each.getBoundingClientRect()
        index = Number(each.dataset.index)
        if (y < top + height / 2) break
        index += 1
      }
      const own = isOwn ? indexOf(columnId, cardId(held.card)) : -2
      return index === own || index === own + 1 ? undefined : { columnId, index }
    },
    onDrop: ({ card, columnId: from }, { columnId, index }) => {
      const own = from === columnId ? indexOf(columnId, cardId(card)) : index
      onMoveCard?.(card, columnId, own < index ? index - 1 : index)
    },
  })
  const columnOf = (columnId: string) => columns.find((each) => each.id === columnId)!
  const indexOf = (columnId: string, id: string) =>
    columnOf(columnId).cards.findIndex((card) => cardId(card) === id)

  const heads = useDrag<BoardColumn<Card>, number>({
    placeAt: ({ x }, column) => {
      const elements = [...board.current!.querySelectorAll('[data-column]')]
      const to = elements.findIndex((each) => x < each.getBoundingClientRect().right)
      const index = to < 0 ? elements.length - 1 : to
      return columns[index]!.isFixed || columns[index] === column ? undefined : index
    },
    onDrop: (column, index) => props.onMoveColumn?.(column.id, index),
  })

  const goTo = (card: Card) => {
    wanted.current = cardId(card)
    setActive(wanted.current)
  }
  const removeCard = async (card: Card, next: Card | undefined) => {
    if ((await props.onRemove?.(card)) && next) goTo(next)
  }
  const { hasPageKeys } = props
  useEffect(() => {
    if (!hasPageKeys) return
    const follow = (event: globalThis.KeyboardEvent) => {
      const isFree = event.target === document.body || (event.target as Element).tagName === 'MAIN'
      if (!isFree || !['ArrowDown', 'ArrowRight'].includes(event.key) || isOverlayOpen()) return
      const first = latest.current.columns.find(({ cards }) => cards.length > 0)?.cards[0]
      if (!first) return
      event.preventDefault()
      const id = latest.current.cardId(first)
      setActive(id)
      focusCard(board.current?.querySelector(`[data-card="${id}"]`))
    }
    document.addEventListener('keydown', follow)
    return () => document.removeEventListener('keydown', follow)
  }, [hasPageKeys])

  const followKeys = (event: KeyboardEvent) => {
    const id = cardWithKeys(event.target)
    if (id === undefined) return
    const at = columns.findIndex((column) => column.cards.some((card) => cardId(card) === id))
    const column = columns[at]
    if (!column) return
    const index = column.cards.findIndex((card) => cardId(card) === id)
    const card = column.cards[index]!
    if (event.key === 'Enter' || event.key === ' ') {
      event.preventDefault()
      return event.key === ' ' && props.onToggle ? props.onToggle(card) : props.onOpen(card)
    }
    if (event.key === 'Escape' && props.onEscape) {
      event.preventDefault()
      ;(document.activeElement as HTMLElement | null)?.blur()
      return props.onEscape()
    }
    const isModified = event.ctrlKey || event.metaKey
    if ((event.key === 'Delete' || event.key === 'Backspace') && props.onRemove && !isModified) {
      event.preventDefault()
      return void removeCard(card, column.cards[index + 1] ?? column.cards[index - 1])
    }
    const direction = directions[event.key]
    if (!direction) return
    event.preventDefault()
    const [right, down] = direction
    if (event.ctrlKey || event.metaKey) {
      const to = columns[at + right]
      const last = (to?.cards.length ?? 0) - (right ? 0 : 1)
      const next = Math.min(index + down, last)
      if (!to || !onMoveCard || next < 0 || (down && (to.isOrdered === false || next === index)))
        return
      wanted.current = id
      setActive(id)
      onMoveCard(card, to.id, next)
      return announce?.(`${cardName(card)}: ${to.name}, ${next + 1} of ${last + 1}`)
    }
    let next = at + right
    // A column without cards has nothing to stand on.
    while (right && columns[next]?.cards.length === 0) next += right
    const near = columns[next]?.cards
    const goal = near?.[Math.min(index + down, near.length - 1)]
    if (goal) goTo(goal)
  }

  const first = columns.find((column) => column.cards.length > 0)?.cards[0]
  const isShown = columns.some((column) => column.cards.some((card) => cardId(card) === active))
  const tabStop = isShown ? active : first && cardId(first)
  const slot = cards.drag?.place
  return (
    <section
      ref={board}
      aria-label={label}
      data-drag-scroll
      onKeyDown={followKeys}
      className={cn(
        'relative flex select-none max-h-[min(38rem,72vh)] items-stretch gap-3 overflow-x-auto pb-2',
        className,
      )}
    >
      {columns.map((column, index) => (
        <BoardColumnView
          key={column.id}
          column={column}
          width={columnWidth}
          latest={latest}
          renderCard={renderCard}
          slot={slot?.columnId === column.id ? slot.index : undefined}
          draggedId={
            cards.drag?.item.columnId === column.id ? cardId(cards.drag.item.card) : undefined
          }
          isDragged={heads.drag?.item.id === column.id}
          isTarget={heads.drag?.place === index}
          tabStop={tabStop}
          wanted={wanted}
          onFocus={setActive}
          onPressCard={cards.press}
          onPressName={heads.press}
        />
      ))}
      {end}
      {cards.drag && (
        <DragGhost {...cards} width={columnWidth - 24}>
          {renderCard(cards.drag.item.card)}
        </DragGhost>
      )}
      {heads.drag && (
        <DragGhost {...heads} width={160}>
          <div className="truncate px-3 py-2 font-medium">{heads.drag.item.name}</div>
        </DragGhost>
      )}
    </section>
  )
}
