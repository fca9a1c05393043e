import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { tableQuery } from '#core/data/queries.ts'
import { readPeople } from '#core/talk/usePeople.ts'

/** The names of users for the finance screens. */
export function useReviewerProfiles(ids: readonly (string | null | undefined)[]) {
  const wanted = [...new Set(ids.filter((id): id is string => Boolean(id)))].sort()
  const { data, isLoading } = useQuery(
    tableQuery({
      key: ['fiscora-reviewer-profiles', wanted.join(',')],
      tables: ['profiles'],
      enabled: wanted.length > 0,
      staleTime: 300_000,
      read: (signal) => readPeople(wanted, signal),
    }),
  )
  return useMemo(() => {
    const map = new Map(data?.map((profile) => [profile.user_id, profile]))
    return {
      map,
      isLoading,
      nameOf: (id: string | null | undefined): string => {
        if (!id) return 'Unassigned'
        const profile = map.get(id)
        return profile?.display_name?.trim() || profile?.email || `User ${id.slice(0, 8)}`
      },
    }
  }, [data, isLoading])
}
