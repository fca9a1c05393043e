/*
 * Looks up the names of candidates in the database and hands them back as a map, which is empty
 * until the data is there.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { inParts } from '#core/data/inParts.ts'
import { tableQuery } from '#core/data/queries.ts'

/** What candidates are called, by their ids. */
export function useCandidateNames(ids: readonly string[]): ReadonlyMap<string, string> {
  // Without duplicates and sorted, the same people give the same query key in whatever order the
  // ids come, so they share one cached result.
  const wanted = [...new Set(ids)].sort()
  const { data } = useQuery(
    tableQuery({
      key: ['examora-candidate-names', wanted],
      tables: ['examora_candidates'],
      enabled: wanted.length > 0,
      read: () =>
        inParts(wanted, (part) =>
          supabase.from('examora_candidates').select('id, name').in('id', part),
        ),
    }),
  )
  // The map stays the same object while the data does, so it can stand in dependency lists.
  return useMemo(() => new Map(data?.map(({ id, name }) => [id, name])), [data])
}
