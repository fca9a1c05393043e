/*
 * Fetches the names for a list of user ids in one call and returns a function that finds the name
 * for an id.
 */
import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'

/** Names of people in all workspaces, for the lists of the console. */
export function useNames(ids: readonly (string | null | undefined)[]) {
  // Without doubles and in a fixed order, the same people make the same cache key, however the
  // rows are sorted.
  const wanted = [...new Set(ids.filter((id) => id != null))].sort()
  const { data } = useQuery(
    tableQuery({
      key: ['wardel-names', ...wanted],
      tables: ['profiles'],
      enabled: wanted.length > 0,
      staleTime: 5 * 60_000,
      read: () => callDatabase('wardel_names', { p_user_ids: wanted }),
    }),
  )
  return (id: string | null | undefined) => {
    const name = data?.find(({ user_id }) => user_id === id)?.name
    // A name that is not loaded or not known gives way to the first eight characters of the id. No
    // id at all reads as 'The system'.
    return name ?? (id ? id.slice(0, 8) : 'The system')
  }
}
