import { useEffect, useRef } from 'react'
import { type Box, meets } from '#lib/shapes/box.ts'
import type { Live } from './live.ts'
import type { StageView } from './stageView.ts'
import { seenBox, type View } from './view.ts'

/** Something that a canvas draws, in units of the board. */
export interface Drawn {
  box: Box
  /** `zoom` tells what is too small to be seen. */
  paint: (pen: CanvasRenderingContext2D, zoom: number) => void
}

interface StageCanvasProps {
  view: StageView
  drawn: readonly Drawn[]
  /** For what is dragged: it moves as a whole. */
  live?: Live
}

/** How long a frame may be painted, so that the next one comes in time. */
const share = 5
/** Room beside the view, which is seen before the next picture is ready. */
const margin = 0.15

/**
 * Thousands of elements as one picture. It follows the view as it is while the next one is painted behind it, some
 * milliseconds in each frame.
 */
export function StageCanvas({ view, drawn, live }: StageCanvasProps) {
  const box = useRef<HTMLDivElement>(null)
  const latest = useRef(drawn)
  const wake = useRef(() => {})
  useEffect(() => {
    const [one, other] = box.current!.querySelectorAll('canvas')
    let [front, back] = [one!, other!]
    let shown: { view: View; drawn: readonly Drawn[] } | undefined
    let job:
      | { view: View; drawn: readonly Drawn[]; todo: readonly Drawn[]; next: number }
      | undefined
    let frame = 0

    const place = () => {
      const by = live?.dragged().by ?? { x: 0, y: 0 }
      const now = view.get()
      if (!shown) return
      const scale = now.zoom / shown.view.zoom
      const { width, height } = view.size.get()
      const [left, top] = [shown.view.x + margin * width, shown.view.y + margin * height]
      const x = now.x + by.x * now.zoom - left * scale
      const y = now.y + by.y * now.zoom - top * scale
      front.style.transform = `translate(${x}px, ${y}px) scale(${scale})`
    }
    const begin = () => {
      const now = view.get()
      const size = view.size.get()
      const ratio = Math.min(2, devicePixelRatio || 1)
      const [width, height] = [size.width * (1 + 2 * margin), size.height * (1 + 2 * margin)]
      const [wide, high] = [Math.round(width * ratio), Math.round(height * ratio)]
      if (back.width !== wide || back.height !== high) {
        back.width = wide
        back.height = high
        back.style.width = `${width}px`
        back.style.height = `${height}px`
      }
      const origin = { ...now, x: now.x + margin * size.width, y: now.y + margin * size.height }
      const pen = back.getContext('2d')!
      pen.setTransform(1, 0, 0, 1, 0, 0)
      pen.clearRect(0, 0, wide, high)
      const scale = now.zoom * ratio
      pen.setTransform(scale, 0, 0, scale, origin.x * ratio, origin.y * ratio)
      const seen = seenBox(origin, { width, height })
      const todo = latest.current.filter((each) => meets(each.box, seen))
      job = { view: now, drawn: latest.current, todo, next: 0 }
    }
    const paint = (now: NonNullable<typeof job>) => {
      const pen = back.getContext('2d')!
      const end = performance.now() + share
      while (now.next < now.todo.length) {
        // A look at the clock takes longer than a small shape.
        for (
          const stop = Math.min(now.next + 20, now.todo.length);
          now.next < stop;
          now.next += 1
        ) {
          pen.save()
          now.todo[now.next]!.paint(pen, now.view.zoom)
          pen.restore()
        }
        if (performance.now() > end) return
      }
      shown = now
      job = undefined
      ;[front, back] = [back, front]
      front.style.visibility = 'visible'
      back.style.visibility = 'hidden'
    }
    const go = () => {
      frame = 0
      if (job && job.drawn !== latest.current) job = undefined
      if (!job && (shown?.view !== view.get() || shown.drawn !== latest.current)) begin()
      if (job) paint(job)
      place()
      if (job || shown?.view !== view.get()) wake.current()
    }
    wake.current = () => {
      frame ||= requestAnimationFrame(go)
    }
    wake.current()
    const repaint = () => {
      shown = undefined
      wake.current()
    }
    // A canvas keeps the colours in which it was painted when the theme changes.
    const themes = new MutationObserver(repaint)
    themes.observe(document.documentElement, { attributeFilter: ['class', 'style'] })
    const ends = [
      view.subscribe(() => {
        place()
        wake.current()
      }),
      view.size.subscribe(repaint),
      live?.subscribe(place),
    ]
    return () => {
      cancelAnimationFrame(frame)
      themes.disconnect()
      for (const end of ends) end?.()
    }
  }, [view, live])
  useEffect(() => {
    latest.current = drawn
    wake.current()
  }, [drawn])
  const look = 'pointer-events-none absolute top-0 left-0 origin-top-left'
  return (
    <div ref={box} aria-hidden>
      <canvas className={look} />
      <canvas className={look} />
    </div>
  )
}
