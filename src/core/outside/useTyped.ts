import { useCallback, useState } from 'react'
import { isObject } from '#lib/read.ts'
import { readEntry, removeEntries, writeEntry } from './visitStorage.ts'

/**
 * What somebody types on a page by link. It outlives a reload: phones drop a page while its reader looks something up
 * elsewhere. Once it was sent, `forget` leaves nothing behind.
 */
export function useTyped<T>(link: string, name: string, start: T) {
  const [typed, setTyped] = useState<T>(() => {
    const kept = readEntry(link, `typed ${name}`)
    if (isObject(start) && isObject(kept)) return { ...start, ...kept }
    return typeof kept === typeof start && kept !== null ? (kept as T) : start
  })
  const type = useCallback(
    (next: T) => {
      setTyped(next)
      writeEntry(link, `typed ${name}`, next)
    },
    [link, name],
  )
  const forget = useCallback(() => removeEntries(link, `typed ${name}`), [link, name])
  return [typed, type, forget] as const
}
