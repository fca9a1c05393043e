import { useCallback, useRef, useState } from 'react'

/** A database query is no Promise, but can be waited for like one. */
export const isWork = (result: unknown): result is PromiseLike<unknown> =>
  typeof (result as PromiseLike<unknown> | undefined)?.then === 'function'

/**
 * Runs one piece of work at a time: `busy` is true while it lasts, and a second call meanwhile does
 * nothing. Telling the user about a failure is the work's own job, since it knows the words; here it
 * is only logged, so that it never leaves a control locked.
 */
export function useBusy(): [boolean, (work: () => unknown) => void] {
  const running = useRef(false)
  const [busy, setBusy] = useState(false)

  const run = useCallback((work: () => unknown) => {
    if (running.current) return
    const result = work()
    if (!isWork(result)) return
    running.current = true
    setBusy(true)
    Promise.resolve(result)
      .catch(console.error)
      .finally(() => {
        running.current = false
        setBusy(false)
      })
  }, [])

  return [busy, run]
}
