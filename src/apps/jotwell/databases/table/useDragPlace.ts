import { type PointerEvent as ReactPointerEvent, useState } from 'react'

interface DragPlace {
  /** The gap between two items at a point of the window, counted from 0 before the first. */
  gapAt: (point: { x: number; y: number }) => number
  onDrop: (id: string, gap: number) => void
  /** Moves on when the pointer comes near its edges. */
  scroller: HTMLElement | null
}

/** A click that trembles is no drag. */
const slack = 5
const edge = 32

/** Lets a row or column be dragged to another place. A line shows where it would go. */
export function useDragPlace({ gapAt, onDrop, scroller }: DragPlace) {
  const [drag, setDrag] = useState<{ id: string; gap: number }>()

  const begin = (event: ReactPointerEvent, id: string) => {
    if (event.button !== 0) return
    const start = { x: event.clientX, y: event.clientY }
    let now = start
    let gap: number | undefined
    let timer: ReturnType<typeof setInterval> | undefined

    const show = () => {
      gap = gapAt(now)
      setDrag({ id, gap })
    }
    const scroll = () => {
      const box = scroller?.getBoundingClientRect()
      if (!box) return
      const pull = (at: number, from: number, to: number) =>
        at < from + edge ? -10 : at > to - edge ? 10 : 0
      scroller!.scrollBy(pull(now.x, box.left, box.right), pull(now.y, box.top, box.bottom))
      show()
    }
    const move = ({ clientX, clientY }: PointerEvent) => {
      now = { x: clientX, y: clientY }
      if (gap === undefined && Math.hypot(now.x - start.x, now.y - start.y) < slack) return
      timer ??= setInterval(scroll, 16)
      show()
    }
    const end = () => {
      clearInterval(timer)
      listeners.abort()
      setDrag(undefined)
      if (gap === undefined) return
      // What was dragged was pressed as well, and is not to open.
      const stop = (click: MouseEvent) => click.stopPropagation()
      window.addEventListener('click', stop, { capture: true, once: true })
      setTimeout(() => window.removeEventListener('click', stop, { capture: true }))
    }
    const listeners = new AbortController()
    const { signal } = listeners
    window.addEventListener('pointermove', move, { signal })
    window.addEventListener('pointercancel', end, { signal })
    window.addEventListener(
      'pointerup',
      () => {
        end()
        if (gap !== undefined) onDrop(id, gap)
      },
      { signal },
    )
    window.addEventListener(
      'keydown',
      (press) => {
        if (press.key !== 'Escape' || gap === undefined) return
        press.stopPropagation()
        end()
      },
      { signal, capture: true },
    )
  }
  return { drag, begin }
}
