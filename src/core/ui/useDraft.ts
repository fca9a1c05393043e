import { useEffect, useRef, useState } from 'react'

/**
 * Typed text that saves itself after a pause, on leaving the field, and when its screen goes away. Where a colleague
 * wrote in the same place meanwhile, `save` also hears what stood there before, so that nobody's words are lost.
 */
export function useDraft(stored: string, save: (text: string, seen?: string) => void) {
  const [text, setText] = useState<string>()
  /** What its author has seen there; what they saved themselves counts as seen. */
  const seen = useRef<string>(undefined)
  if (text === undefined) seen.current = undefined
  else seen.current ??= stored
  const latest = useRef({ text, stored, save })
  latest.current = { text, stored, save }
  const flush = () => {
    const { text: typed, stored: now, save: write } = latest.current
    if (typed === undefined || typed === now) return
    const before = seen.current
    seen.current = undefined
    write(typed, before === now ? undefined : before)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is newest counts when the time has come
  useEffect(() => {
    if (text === undefined) return
    const timer = setTimeout(flush, 800)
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
