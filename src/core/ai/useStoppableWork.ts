import { useCallback, useEffect, useRef } from 'react'

/**
 * For work with a model that is more than one call: a signal to hand on to each of them. It stops by `stopWork`,
 * and when its screen is left, so that nobody pays for answers that nobody sees.
 */
export function useStoppableWork() {
  const running = useRef(new Set<AbortController>())
  const stopWork = useCallback(() => {
    for (const work of running.current) work.abort()
    running.current.clear()
  }, [])
  useEffect(() => stopWork, [stopWork])
  const beginWork = useCallback((): AbortSignal => {
    const own = new AbortController()
    running.current.add(own)
    return own.signal
  }, [])
  return { beginWork, stopWork }
}
