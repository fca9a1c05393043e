import { useState } from 'react'

/** What a form holds as it is typed, and a way to change some of it. */
export function useFields<Fields extends object>(initial: Fields | (() => Fields)) {
  const [fields, setFields] = useState(initial)
  const set = (change: Partial<Fields>) => setFields((before) => ({ ...before, ...change }))
  return [fields, set] as const
}
