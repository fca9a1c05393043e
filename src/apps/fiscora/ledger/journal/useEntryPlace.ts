import { useCallback } from 'react'
import { useSearchParams } from 'react-router'

/** Where an entry is shown, for every figure that is traced to it. */
export const entryAddress = (id: string): string => `/fiscora/journal-entries?entry=${id}`

/** The entry that the address names: an id, or "new" for one that is being written. */
export function useEntryPlace(): [string | null, (id: string | null) => void] {
  const [params, setParams] = useSearchParams()
  const open = useCallback((id: string | null) => setParams(id ? { entry: id } : {}), [setParams])
  return [params.get('entry'), open]
}
