import { useEffect, useRef, useState } from 'react'

/** Typed text that saves itself after a pause, on leaving the field, and when its screen goes away. */
export function useDraft(stored: string, save: (text: string) => void) {
  const [text, setText] = useState<string>()
  const latest = useRef({ text, stored, save })
  latest.current = { text, stored, save }
  const flush = () => {
    const { text: typed, stored: before, save: write } = latest.current
    if (typed !== undefined && typed !== before) write(typed)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is newest counts when the time has come
  useEffect(() => {
    if (text === undefined) return
    const timer = setTimeout(flush, 800)
    return () => clearTimeout(timer)
  }, [text])
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, on leaving
  useEffect(() => flush, [])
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
