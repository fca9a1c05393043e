import { useLayoutEffect, useState } from 'react'

/** How many columns of a least width fit into an element beside each other. */
export function useColumns(element: HTMLElement | null, leastWidth: number, gap: number): number {
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    if (!element) return
    setWidth(element.clientWidth)
    const observer = new ResizeObserver(() => setWidth(element.clientWidth))
    observer.observe(element)
    return () => observer.disconnect()
  }, [element])
  return Math.max(1, Math.floor((width + gap) / (leastWidth + gap)))
}
