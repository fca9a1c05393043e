import { type RefObject, useLayoutEffect } from 'react'

/** Keeps toasts off what stands at the window's lower edge and is pressed again and again, such as "Send". */
export function useToastsAbove(element: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const { current } = element
    if (!current || !globalThis.ResizeObserver) return
    const { style } = document.documentElement
    const observer = new ResizeObserver(() => {
      const room = window.innerHeight - current.getBoundingClientRect().top
      style.setProperty('--toasts-from-below', `${Math.round(room) + 8}px`)
    })
    observer.observe(current)
    return () => {
      observer.disconnect()
      style.removeProperty('--toasts-from-below')
    }
  }, [element])
}
