import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { scrollNear } from '#core/ui/useDrag.tsx'
import { daysOf, type SpanPart } from './spans.ts'

interface DayDragOptions {
  /** The width of a day in pixels, read when the drag begins. */
  dayWidth: () => number
  onDone: (part: SpanPart, days: number) => void
  /** What scrolls along sideways. */
  scroller?: RefObject<HTMLElement | null>
}

interface DayDrag {
  part: SpanPart
  days: number
}

/** Moves a bar over days, or pulls at one of its ends. It snaps to whole days while it is held. */
export function useDayDrag(options: DayDragOptions) {
  const [drag, setDrag] = useState<DayDrag>()
  /** The click that ends a drag opens nothing. */
  const wasDragged = useRef(false)
  const latest = useRef(options)
  latest.current = options
  const giveUp = useRef<() => void>(undefined)
  useEffect(() => () => giveUp.current?.(), [])

  const press = (event: PointerEvent, part: SpanPart) => {
    const dayWidth = options.dayWidth()
    if (event.button !== 0 || dayWidth <= 0) return
    event.stopPropagation()
    const place = () => latest.current.scroller?.current?.scrollLeft ?? 0
    const from = event.clientX + place()
    let point = { x: event.clientX, y: event.clientY }
    let days = 0
    let frame = 0
    wasDragged.current = false
    const look = () => {
      const next = daysOf(point.x + place() - from, dayWidth)
      if (next === days) return
      days = next
      wasDragged.current = true
      setDrag({ part, days })
    }
    const scroll = () => {
      if (wasDragged.current && scrollNear(point, true)) look()
      frame = requestAnimationFrame(scroll)
    }
    const move = ({ clientX: x, clientY: y }: globalThis.PointerEvent) => {
      point = { x, y }
      look()
    }
    const end = (isDone: boolean) => {
      cancelAnimationFrame(frame)
      removeEventListener('pointermove', move)
      removeEventListener('pointerup', drop)
      removeEventListener('pointercancel', cancel)
      removeEventListener('keydown', giveUpByKey, true)
      giveUp.current = undefined
      setDrag(undefined)
      // The click comes right after the release.
      setTimeout(() => {
        wasDragged.current = false
      })
      if (isDone && days !== 0) latest.current.onDone(part, days)
    }
    const drop = () => end(true)
    const cancel = () => end(false)
    const giveUpByKey = (key: KeyboardEvent) => {
      if (key.key !== 'Escape') return
      key.stopPropagation()
      cancel()
    }
    giveUp.current?.()
    giveUp.current = cancel
    if (latest.current.scroller) frame = requestAnimationFrame(scroll)
    addEventListener('pointermove', move)
    addEventListener('pointerup', drop)
    addEventListener('pointercancel', cancel)
    addEventListener('keydown', giveUpByKey, true)
  }
  return { drag, press, wasDragged }
}
