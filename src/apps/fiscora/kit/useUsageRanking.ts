import { useCallback, useEffect, useMemo, useState } from 'react'
import { readStored } from '#core/frame/useStoredValue.ts'
import { readNumber, readObject } from '#lib/read.ts'

interface Usage {
  id: string
  count: number
  last: number
}

const read = (key: string): Usage[] =>
  Object.entries(readObject(readStored(key))).map(([id, usage]) => {
    const { count, last } = readObject(usage)
    return { id, count: readNumber(count, 0), last: readNumber(last, 0) }
  })

const byLast = (a: Usage, b: Usage) => b.last - a.last
const top = (usages: Usage[], order: (a: Usage, b: Usage) => number, n: number) =>
  usages
    .toSorted(order)
    .slice(0, n)
    .map(({ id }) => id)

/** What the user picks again and again on this device, under a key of the caller's. */
export function useUsageRanking(storageKey: string) {
  const [usages, setUsages] = useState(() => read(storageKey))

  useEffect(() => {
    const follow = ({ key }: StorageEvent) => key === storageKey && setUsages(read(storageKey))
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [storageKey])

  const record = useCallback(
    (id: string) => {
      if (!id) return
      const before = read(storageKey)
      const count = (before.find((usage) => usage.id === id)?.count ?? 0) + 1
      const next = [...before.filter((usage) => usage.id !== id), { id, count, last: Date.now() }]
      setUsages(next)
      try {
        const stored = Object.fromEntries(next.map(({ id: key, ...usage }) => [key, usage]))
        localStorage.setItem(storageKey, JSON.stringify(stored))
      } catch {
        // Without storage the ranking lasts as long as the page.
      }
    },
    [storageKey],
  )

  return useMemo(
    () => ({
      record,
      recentIds: (n = 5) => top(usages, byLast, n),
      frequentIds: (n = 5) => top(usages, (a, b) => b.count - a.count || byLast(a, b), n),
    }),
    [record, usages],
  )
}
