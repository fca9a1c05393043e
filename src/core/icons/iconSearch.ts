import { useCallback, useEffect, useMemo, useState } from 'react'
import { useSettled } from '#core/ui/useSettled.ts'
import { readIconNames } from './catalogue.ts'
import { splitIconName } from './iconNames.ts'

export const styleFilters = ['all', 'outline', 'solid', 'duotone'] as const
export type StyleFilter = (typeof styleFilters)[number]

/** Offered before anything is searched. */
export const POPULAR_ICONS = [
  'heroicons:home',
  'heroicons:user',
  'heroicons:cog-6-tooth',
  'heroicons:magnifying-glass',
  'heroicons:bell',
  'heroicons:document-text',
  'heroicons:folder',
  'heroicons:star',
  'lucide:settings',
  'lucide:search',
  'lucide:file',
  'lucide:folder',
  'mdi:account',
  'mdi:home',
  'mdi:settings',
  'ph:house',
  'ph:gear',
  'ph:user',
  'tabler:home',
  'tabler:settings',
]

const isDuotone = (name: string) => /-(duotone|twotone|two-tone)$/.test(name)
/** Where a bare name is the filled icon. */
const filledByName = /^(mdi|material-symbols):/
const endsOutlined =
  /-(outline|outline-rounded|outline-sharp|line|linear|broken|light|thin|regular)$/
const endsSolid = /-(solid|filled|fill|bold|16-solid|20-solid)$/

export function matchesStyle(name: string, filter: StyleFilter): boolean {
  if (filter === 'all') return true
  if (isDuotone(name)) return filter === 'duotone'
  if (filter === 'duotone') return false
  const isSolid = filledByName.test(name) ? !endsOutlined.test(name) : endsSolid.test(name)
  return isSolid === (filter === 'solid')
}

/** The names that contain the text, what is called so first. */
export function findIcons(names: Iterable<string>, query: string): string[] {
  const sought = query.trim().toLowerCase().replace(/\s+/g, '-')
  if (!sought) return [...names]
  const ranks: string[][] = [[], [], [], [], []]
  for (const name of names) {
    const at = name.indexOf(sought, name.indexOf(':') + 1)
    if (at < 0) {
      if (name.includes(sought)) ranks[4]!.push(name)
      continue
    }
    const before = name[at - 1]
    if (before === ':') ranks[at + sought.length === name.length ? 0 : 1]!.push(name)
    else ranks[before === '-' ? 2 : 3]!.push(name)
  }
  return ranks.flat()
}

interface IconSearchOptions {
  collection?: string
  /** So many at once; `loadMore` gives the next. */
  limit?: number
  debounceMs?: number
  /** Searched in place of everything that comes along. */
  cachedIcons?: readonly string[]
  styleFilter?: StyleFilter
}

export function useIconSearch({
  collection,
  limit = 256,
  debounceMs = 300,
  cachedIcons,
  styleFilter = 'all',
}: IconSearchOptions = {}) {
  const [query, setQuery] = useState('')
  const settled = useSettled(query.trim(), debounceMs)
  const [names, setNames] = useState<ReadonlyMap<string, readonly string[]>>()
  const [error, setError] = useState<string>()
  const isOwnList = Boolean(cachedIcons?.length)
  const needsNames = !isOwnList && (settled !== '' || collection !== undefined)
  useEffect(() => {
    if (!needsNames || names) return
    let isWanted = true
    setError(undefined)
    readIconNames().then(
      (read) => isWanted && setNames(read),
      (reason: Error) => isWanted && setError(reason.message),
    )
    return () => {
      isWanted = false
    }
  }, [needsNames, names])

  const found = useMemo(() => {
    const all = isOwnList
      ? cachedIcons!
      : collection !== undefined
        ? (names?.get(collection) ?? [])
        : settled
          ? [...(names?.values() ?? [])].flat()
          : POPULAR_ICONS
    return findIcons(all, settled).filter((name) => matchesStyle(name, styleFilter))
  }, [isOwnList, cachedIcons, collection, names, settled, styleFilter])

  /** How many are shown of which list; another list begins anew. */
  const [shown, setShown] = useState({ of: found, count: limit })
  const count = shown.of === found ? shown.count : limit
  const icons = useMemo(() => found.slice(0, count), [found, count])
  const isLoading = needsNames && !names && !error
  const hasMore = icons.length < found.length
  const loadMore = useCallback(
    () => setShown({ of: found, count: count + limit }),
    [found, count, limit],
  )
  const reset = useCallback(() => {
    setQuery('')
    setError(undefined)
  }, [])
  return {
    query,
    setQuery,
    icons,
    isLoading,
    error,
    hasMore,
    loadMore,
    totalCount: found.length,
    reset,
  }
}

/** What an icon is called within its collection. */
export const ownName = (icon: string): string => splitIconName(icon)[1]
