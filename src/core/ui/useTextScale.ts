import { useSyncExternalStore } from 'react'

const measure = () => parseFloat(getComputedStyle(document.documentElement).fontSize) / 16 || 1

let scale: number | undefined

function watch(changed: () => void) {
  if (!globalThis.ResizeObserver) return () => {}
  const ruler = document.createElement('div')
  ruler.style.cssText = 'position: absolute; width: 1rem; visibility: hidden'
  document.body.append(ruler)
  const observer = new ResizeObserver(() => {
    scale = measure()
    changed()
  })
  observer.observe(ruler)
  return () => {
    observer.disconnect()
    ruler.remove()
  }
}

/**
 * How much larger the reader has set all text: 1.5 at 150 %. For what is laid out by numbers, which
 * are meant for 1; all else is given in rem and grows by itself.
 */
export function useTextScale(): number {
  return useSyncExternalStore(watch, () => {
    scale ??= measure()
    return scale
  })
}

/** Pixels at the usual size of text, as a length that grows with it. */
export const rem = (pixels: number) => `${pixels / 16}rem`
