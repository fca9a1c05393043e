import { useEffect, useState } from 'react'

/** Columns this near are drawn already. */
const margin = 120

/**
 * The columns to draw, from the first to before the last, by the edges between them: a wide table in a
 * narrow page shows few of many.
 */
export function useColumnsInView(
  scroller: HTMLElement | null,
  edges: readonly number[],
): readonly [first: number, end: number] {
  const [range, setRange] = useState<readonly [number, number]>([0, 6])
  const key = edges.join()
  useEffect(() => {
    if (!scroller) return
    const places = key.split(',').map(Number)
    let width = scroller.clientWidth
    const look = () => {
      const left = scroller.scrollLeft - margin
      const right = scroller.scrollLeft + width + margin
      const first = Math.max(0, places.findIndex((edge) => edge > left) - 1)
      const end = places.findIndex((edge) => edge >= right)
      const next = [first, end < 0 ? places.length - 1 : end] as const
      setRange((before) => (before[0] === next[0] && before[1] === next[1] ? before : next))
    }
    const watcher = new ResizeObserver(([entry]) => {
      width = entry!.contentRect.width
      look()
    })
    watcher.observe(scroller)
    scroller.addEventListener('scroll', look, { passive: true })
    return () => {
      watcher.disconnect()
      scroller.removeEventListener('scroll', look)
    }
  }, [scroller, key])
  return range
}
