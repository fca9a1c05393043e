import { useCallback, useEffect, useRef } from 'react'

/**
 * For work with a model that is more than one call: a signal to hand on to each of them. It stops by `stopWork`,
 * and when its screen is left, so that nobody pays for answers that nobody sees.
 */
export function useStoppableWork() {
  const running = useRef(new Set<AbortController>())
  const hasLeft = useRef(false)
  const stopWork = useCallback(() => {
    for (const work of running.current) work.abort()
    running.current.clear()
  }, [])
  useEffect(() => {
    hasLeft.current = false
    return () => {
      hasLeft.current = true
      stopWork()
    }
  }, [stopWork])
  const beginWork = useCallback((): AbortSignal => {
    const own = new AbortController()
    // The next of several calls would go out after all.
    if (hasLeft.current) own.abort()
    running.current.add(own)
    return own.signal
  }, [])
  return { beginWork, stopWork }
}
