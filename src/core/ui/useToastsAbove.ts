import { type RefObject, useLayoutEffect } from 'react'

/** Keeps toasts off what stands at the window's lower edge and is pressed again and again, such as "Send". */
export function useToastsAbove(element: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const { current } = element
    if (!current || !globalThis.ResizeObserver) return
    const { style } = document.documentElement
    const observer = new ResizeObserver(() => {
      const { top, height } = current.getBoundingClientRect()
      const room = `${Math.round(window.innerHeight - top) + 8}px`
      // A narrow window hides it behind something else at times.
      style.setProperty('--toasts-from-below', height > 0 ? room : '')
    })
    observer.observe(current)
    return () => {
      observer.disconnect()
      style.removeProperty('--toasts-from-below')
    }
  }, [element])
}
