import { useEffect, useEffectEvent, useState } from 'react'

/**
 * For a search that is asked once typing pauses. Whoever types and presses Enter at once is faster than its answer: the
 * function that this gives remembers the press, and `take` follows when the answer is there, unless somebody types on.
 */
export function useEarlyEnter(typed: string, isLooking: boolean, take: () => void): () => void {
  const [awaited, setAwaited] = useState<string>()
  const follow = useEffectEvent(() => {
    if (awaited === typed) take()
    setAwaited(undefined)
  })
  useEffect(() => {
    if (!isLooking) follow()
  }, [isLooking])
  return () => setAwaited(typed)
}
