/*
 * Looks up earlier translations of similar text through a cached query and ranks the result in the
 * browser. The place and the text make up the query key, while the project and the threshold go to
 * the ranking alone: changing those ranks the data at hand again without a new fetch.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { type MemoryUnit, rankTmMatches } from './matches.ts'

export interface LanguagesOf {
  workspaceId: string
  source: string
  target: string
}

const candidates = ({ workspaceId, source, target }: LanguagesOf, text: string) =>
  tableQuery({
    key: ['versalo-matches', workspaceId, source, target, text],
    tables: ['versalo_translation_memory', 'versalo_segments'],
    enabled: Boolean(text.trim()),
    staleTime: 10_000,
    read: async () =>
      (await callDatabase('versalo_find_matches', {
        p_workspace_id: workspaceId,
        p_from: source,
        p_to: target,
        p_text: text,
      })) as unknown as MemoryUnit[],
  })

/** How similar sentences were translated: the database finds them, and they are ranked here. */
export function useMatches(place: LanguagesOf, text: string, projectId: string, least: number) {
  const query = useQuery(candidates(place, text))
  // Until the query has data, an empty list is ranked, so callers can render the matches at once.
  const matches = useMemo(
    () =>
      rankTmMatches(text, query.data ?? [], {
        minMatch: least,
        maxResults: 9,
        preferSameProject: projectId,
      }),
    [query.data, text, least, projectId],
  )
  return { matches, query }
}

/**
 * A rejected call is logged and goes no further, so a lost count doesn't disturb the caller.
 */
export const countUse = (id: string) =>
  callDatabase('versalo_use_match', { p_id: id }).catch((error) =>
    console.error('Failed to count the use of a match:', error),
  )
