import { useEffect, useRef } from 'react'
import { callPage } from './callPage.ts'

const every = 15

/** Counts for how long each section is in front, while somebody has the page open and moves now and then. */
export function useReadingTime(token: string, view: string | null) {
  const page = useRef<HTMLElement>(null)
  useEffect(() => {
    if (!view) return
    const seconds: Record<string, number> = {}
    let untold = 0
    let idle = 0
    const tell = () => {
      if (untold === 0) return
      untold = 0
      callPage({ token, view, seconds })
    }
    const count = () => {
      // Whoever left the desk isn't reading.
      if (document.hidden || ++idle > 120) return
      const id = inFront(page.current)
      if (!id) return
      seconds[id] = (seconds[id] ?? 0) + 1
      if (++untold >= every) tell()
    }
    const stir = () => {
      idle = 0
    }
    const hide = () => document.hidden && tell()
    const timer = setInterval(count, 1000)
    const signs = ['scroll', 'pointermove', 'keydown', 'touchstart'] as const
    for (const sign of signs) addEventListener(sign, stir, { passive: true })
    document.addEventListener('visibilitychange', hide)
    addEventListener('pagehide', tell)
    return () => {
      clearInterval(timer)
      for (const sign of signs) removeEventListener(sign, stir)
      document.removeEventListener('visibilitychange', hide)
      removeEventListener('pagehide', tell)
      tell()
    }
  }, [token, view])
  return page
}

/** The section that takes the most room of the window. */
function inFront(page: HTMLElement | null): string | undefined {
  let most = 0
  let found: string | undefined
  for (const section of page?.querySelectorAll('[data-section]') ?? []) {
    const { top, bottom } = section.getBoundingClientRect()
    const height = Math.min(bottom, innerHeight) - Math.max(top, 0)
    if (height <= most) continue
    most = height
    found = section.id
  }
  return found
}
