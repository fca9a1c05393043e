import { useCallback, useRef } from 'react'
import type { CheckIssue } from '#lib/writing/issues.ts'

const nameOf = ({ type, original, correction }: CheckIssue) =>
  JSON.stringify([type, original, correction])

/** Remembers what a writer doesn't want to be told again while a text is open. */
export function useIgnored() {
  const names = useRef(new Set<string>())
  const ignore = useCallback((issue: CheckIssue) => names.current.add(nameOf(issue)), [])
  const isIgnored = useCallback((issue: CheckIssue) => names.current.has(nameOf(issue)), [])
  return { ignore, isIgnored }
}
