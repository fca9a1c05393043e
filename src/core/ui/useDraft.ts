import { useEffect, useRef, useState } from 'react'

/**
 * Typed text that saves itself after a pause, on leaving the field, and when its screen goes away. Where a colleague
 * wrote in the same place meanwhile, `save` also hears what stood there before, so that nobody's words are lost.
 * Whoever types on without a pause has it saved only where `within` says after how many milliseconds at the latest.
 */
export function useDraft(
  stored: string,
  save: (text: string, seen?: string) => void,
  { within = Number.POSITIVE_INFINITY } = {},
) {
  const [text, setText] = useState<string>()
  /** What its author has seen there; what they saved themselves counts as seen. */
  const seen = useRef<string>(undefined)
  if (text === undefined) seen.current = undefined
  else seen.current ??= stored
  const latest = useRef({ text, stored, save })
  latest.current = { text, stored, save }
  const waitsSince = useRef<number>(undefined)
  const flush = () => {
    waitsSince.current = undefined
    const { text: typed, stored: now, save: write } = latest.current
    if (typed === undefined || typed === now) return
    const before = seen.current
    seen.current = undefined
    write(typed, before === now ? undefined : before)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is newest counts when the time has come
  useEffect(() => {
    if (text === undefined) return
    waitsSince.current ??= Date.now()
    const timer = setTimeout(flush, Math.min(800, waitsSince.current + within - Date.now()))
    return () => clearTimeout(timer)
  }, [text])
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, on leaving
  useEffect(() => {
    // A window that is closed or loaded anew tells no component.
    addEventListener('pagehide', flush)
    return () => {
      removeEventListener('pagehide', flush)
      flush()
    }
  }, [])
  return {
    value: text ?? stored,
    onChange: ({ target }: { target: { value: string } }) => setText(target.value),
    onBlur: () => {
      flush()
      // From here on a colleague's words show again.
      setText(undefined)
    },
  }
}
