import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { inParts } from '#core/data/inParts.ts'
import { tableQuery } from '#core/data/queries.ts'

export interface Person {
  name: string
  avatarUrl: string | null
}

/** Profiles of colleagues, and the names that are kept of those who left. */
export async function readPeople(ids: string[], signal: AbortSignal) {
  const profiles = await inParts(ids, (part) =>
    supabase
      .from('profiles')
      .select('user_id, display_name, email, avatar_url')
      .in('user_id', part)
      .abortSignal(signal),
  )
  const missing = ids.filter((id) => !profiles.some(({ user_id }) => user_id === id))
  if (missing.length === 0) return profiles
  const former = await inParts(missing, (part) =>
    supabase
      .from('former_colleagues')
      .select('user_id, display_name:name')
      .in('user_id', part)
      .abortSignal(signal),
  )
  return [...profiles, ...former.map((row) => ({ ...row, email: null, avatar_url: null }))]
}

/**
 * Names and pictures of colleagues by their user ids, also of former ones. Someone who can't be read is
 * known by the beginning of the id.
 */
export function usePeople(ids: readonly (string | null | undefined)[]) {
  const wanted = [...new Set(ids.filter((id) => id != null))].sort()
  const { data, isLoading } = useQuery(
    tableQuery({
      key: ['people', ...wanted],
      tables: ['profiles'],
      enabled: wanted.length > 0,
      staleTime: 5 * 60_000,
      read: (signal) => readPeople(wanted, signal),
    }),
  )
  return useMemo(() => {
    const known = new Map(data?.map((profile) => [profile.user_id, profile]))
    return (id: string | null | undefined): Person => {
      const profile = known.get(id ?? '')
      return {
        name:
          profile?.display_name ||
          profile?.email?.split('@')[0] ||
          // Nobody is called by their id for the moment that it takes.
          (isLoading ? '' : id ? id.slice(0, 8) : 'Someone who has left'),
        avatarUrl: profile?.avatar_url ?? null,
      }
    }
  }, [data, isLoading])
}
