import { useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { readObject, readText } from '#lib/read.ts'

/** What a list is narrowed to: typed there, or chosen in the palette, which opens the list with it. */
export function useSoughtText() {
  const { state, key } = useLocation()
  const wished = readText(readObject(state).search, '')
  const [search, setSearch] = useState(wished)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same name may be chosen again after something else was typed.
  useEffect(() => {
    if (wished) setSearch(wished)
  }, [wished, key])
  return [search, setSearch] as const
}
