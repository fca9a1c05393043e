import { useLayoutEffect, useState } from 'react'

/** Tells of an element's size now, and each time it changes. Gives the way to end it. */
function followSize(element: HTMLElement, tell: () => void): (() => void) | undefined {
  tell()
  // It may stand in a window of its own, which alone knows of it in time.
  const { ResizeObserver } = (element.ownerDocument.defaultView ?? {}) as Partial<typeof globalThis>
  if (!ResizeObserver) return undefined
  const observer = new ResizeObserver(tell)
  observer.observe(element)
  return () => observer.disconnect()
}

/** The inner width of an element in pixels, kept up to date; 0 until it is there. */
export function useWidth(element: HTMLElement | null): number {
  const [width, setWidth] = useState(0)
  useLayoutEffect(
    () => (element ? followSize(element, () => setWidth(element.clientWidth)) : undefined),
    [element],
  )
  return width
}

/** The same of an element's height. */
export function useHeight(element: HTMLElement | null): number {
  const [height, setHeight] = useState(0)
  useLayoutEffect(
    () => (element ? followSize(element, () => setHeight(element.clientHeight)) : undefined),
    [element],
  )
  return height
}
