import { type RefObject, useLayoutEffect, useRef } from 'react'
import { queryClient } from '#core/data/queries.ts'

/** As long as a placeholder waits before it is seen. */
const patience = 150
/** After this, people would rather see what there is. */
const longest = 1000

/** Whether something on screen is being read for the first time. */
const isReading = () =>
  queryClient
    .getQueryCache()
    .getAll()
    .some(
      ({ state, observers }) =>
        state.status === 'pending' && state.fetchStatus === 'fetching' && observers.length > 0,
    )

/**
 * Lets a screen arrive without jumps. Most read several things at once, and would grow piece by piece before people's eyes:
 * nothing is shown until the first answers are there, or for a moment. After that, what stands below a placeholder waits for
 * it (`data-arriving` in the styles).
 */
export function useArrival<Box extends HTMLElement>(place: string): RefObject<Box | null> {
  const box = useRef<Box>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: some frames show each place in the same box
  useLayoutEffect(() => {
    const { style, dataset } = box.current!
    // The screen's own code may still be on its way.
    const isWaiting = () => isReading() || box.current?.querySelector('.animate-shimmer')
    const start = performance.now()
    let calm = 0
    // Not "hidden": what is focused at once has to take the focus.
    style.opacity = '0'
    dataset.arriving = ''
    const end = () => {
      clearInterval(look)
      style.opacity = ''
      delete dataset.arriving
    }
    const look = setInterval(() => {
      const time = performance.now() - start
      // One answer often asks for the next.
      calm = isWaiting() ? 0 : calm + 1
      if (calm > 1 || time > longest) end()
      else if (time > patience) style.opacity = ''
    }, 10)
    return end
  }, [place])
  return box
}
