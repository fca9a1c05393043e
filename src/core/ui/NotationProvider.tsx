import { type ReactNode, useMemo } from 'react'
import { readNotation } from '#lib/notation.ts'
import { browserNotation, NotationContext, setPageWriters, writersOf } from './notation.ts'

interface NotationProviderProps {
  /** As it is stored; none where nobody said. */
  notation: unknown
  children: ReactNode
}

/** Everything below reads and writes figures and days in one way. */
export function NotationProvider({ notation, children }: NotationProviderProps) {
  const writers = useMemo(
    () => writersOf(notation ? readNotation(notation) : browserNotation()),
    [notation],
  )
  // Before what stands below is drawn.
  setPageWriters(writers)
  return <NotationContext value={writers}>{children}</NotationContext>
}
