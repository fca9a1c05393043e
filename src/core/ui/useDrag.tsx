import {
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'

interface Point {
  x: number
  y: number
}

interface DragOptions<Item, Place> {
  /** Where an item would land; nothing where it can't. Asked at every move, so it has to be quick. */
  placeAt: (point: Point, item: Item) => Place | undefined
  onDrop: (item: Item, place: Place) => void
}

export interface Dragged<Item, Place> {
  item: Item
  place: Place | undefined
}

/** A press that trembles is a click. */
const threshold = 8
/** From here to a scroller's edge it scrolls along. */
const edge = 44

/** Scrolls what is marked with `data-drag-scroll` under the pointer. Says whether anything moved. */
export function scrollNear({ x, y }: Point, onlySideways = false): boolean {
  let moved = false
  const speed = (from: number, to: number, at: number) => {
    if (at < from + edge) return -Math.min(edge, from + edge - at) / 3
    return at > to - edge ? Math.min(edge, at - to + edge) / 3 : 0
  }
  let scroller = document.elementFromPoint(x, y)?.closest('[data-drag-scroll]')
  while (scroller) {
    const { left, right, top, bottom } = scroller.getBoundingClientRect()
    const before = [scroller.scrollLeft, scroller.scrollTop]
    scroller.scrollBy(speed(left, right, x), onlySideways ? 0 : speed(top, bottom, y))
    moved ||= scroller.scrollLeft !== before[0] || scroller.scrollTop !== before[1]
    scroller = scroller.parentElement?.closest('[data-drag-scroll]')
  }
  return moved
}

/**
 * Drags things between places that may hold thousands: nothing is drawn while the pointer moves but the
 * piece below it, and the screen only when the place changes.
 */
export function useDrag<Item, Place>(options: DragOptions<Item, Place>) {
  const [drag, setDrag] = useState<Dragged<Item, Place>>()
  const latest = useRef(options)
  latest.current = options
  const pointer = useRef<Point>({ x: 0, y: 0 })
  const ghost = useRef<HTMLDivElement>(null)
  const giveUp = useRef<() => void>(undefined)
  useEffect(() => () => giveUp.current?.(), [])

  const press = (event: PointerEvent, item: Item) => {
    const target = event.target as Element
    if (event.button !== 0 || target.closest('[data-no-drag]')) return
    const from = { x: event.clientX, y: event.clientY }
    let place: Place | undefined
    let isDragging = false
    let frame = 0

    const look = () => {
      const next = latest.current.placeAt(pointer.current, item)
      if (JSON.stringify(next) === JSON.stringify(place)) return
      place = next
      setDrag({ item, place })
    }
    const scroll = () => {
      if (scrollNear(pointer.current)) look()
      frame = requestAnimationFrame(scroll)
    }
    const move = ({ clientX: x, clientY: y }: globalThis.PointerEvent) => {
      pointer.current = { x, y }
      if (!isDragging) {
        if (Math.hypot(x - from.x, y - from.y) < threshold) return
        isDragging = true
        getSelection()?.removeAllRanges()
        setDrag({ item, place })
        frame = requestAnimationFrame(scroll)
      }
      follow(ghost, pointer.current)
      look()
    }
    const end = (isDropped: boolean) => {
      cancelAnimationFrame(frame)
      removeEventListener('pointermove', move)
      removeEventListener('pointerup', drop)
      removeEventListener('pointercancel', cancel)
      removeEventListener('keydown', giveUpByKey, true)
      giveUp.current = undefined
      if (!isDragging) return
      // The release would open what was dragged.
      const swallow = (click: Event) => {
        click.stopPropagation()
        click.preventDefault()
      }
      addEventListener('click', swallow, { capture: true, once: true })
      setTimeout(() => removeEventListener('click', swallow, { capture: true }))
      setDrag(undefined)
      if (isDropped && place !== undefined) latest.current.onDrop(item, place)
    }
    const drop = () => end(true)
    const cancel = () => end(false)
    const giveUpByKey = (key: KeyboardEvent) => {
      if (key.key !== 'Escape' || !isDragging) return
      key.stopPropagation()
      key.preventDefault()
      cancel()
    }
    giveUp.current?.()
    giveUp.current = cancel
    addEventListener('pointermove', move)
    addEventListener('pointerup', drop)
    addEventListener('pointercancel', cancel)
    addEventListener('keydown', giveUpByKey, true)
  }
  return { drag, press, ghost, pointer }
}

const follow = (ghost: RefObject<HTMLDivElement | null>, { x, y }: Point) => {
  if (ghost.current)
    ghost.current.style.transform = `translate(${x + 6}px, ${y + 6}px) rotate(1.5deg)`
}

interface DragGhostProps {
  ghost: RefObject<HTMLDivElement | null>
  pointer: RefObject<Point>
  width: number
  children: ReactNode
}

/** What is dragged, under the pointer. Rendered while the drag lasts. */
export function DragGhost({ ghost, pointer, width, children }: DragGhostProps) {
  useLayoutEffect(() => follow(ghost, pointer.current), [ghost, pointer])
  return createPortal(
    <div
      ref={ghost}
      aria-hidden
      style={{ width }}
      className="pointer-events-none fixed top-0 left-0 z-50 max-h-48 overflow-hidden rounded-md border bg-card text-sm shadow-popover"
    >
      {children}
    </div>,
    document.body,
  )
}
