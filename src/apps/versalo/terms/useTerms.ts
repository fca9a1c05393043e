/*
 * Gives components the glossary terms of one workspace and language pair, in two ways. useTermsIn
 * asks the database about a single text, while useTermFinder loads the whole list once and hands
 * out a function that searches many texts without further requests. Where exactly a term stands is
 * worked out by findTerms.ts in both.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import type { LanguagesOf } from '../memory/useMatches.ts'
import { findGlossaryMatches, type Term, termFinder } from './findTerms.ts'

/** The terms that stand in one text. */
export function useTermsIn({ workspaceId, source, target }: LanguagesOf, text: string) {
  // The text is part of the key, so each text has an answer of its own. A blank text sends no
  // request.
  const { data } = useQuery(
    tableQuery({
      key: ['versalo-terms-in', workspaceId, source, target, text],
      tables: ['versalo_glossary_terms'],
      enabled: Boolean(text.trim()),
      read: async (): Promise<Term[]> =>
        callDatabase('versalo_find_terms', {
          p_workspace_id: workspaceId,
          p_from: source,
          p_to: target,
          p_text: text,
        }),
    }),
  )
  // The database returns terms without positions, so they are looked for again here. Until the
  // answer comes, the list is empty and nothing matches.
  return useMemo(() => findGlossaryMatches(text, data ?? []), [text, data])
}

/** Finds the terms in thousands of texts, for checks of a whole file. */
export function useTermFinder({ workspaceId, source, target }: LanguagesOf) {
  // No text is in this key: one list serves every text of the pair, and counts as fresh for five
  // minutes.
  const { data } = useQuery(
    tableQuery({
      key: ['versalo-terms-of', workspaceId, source, target],
      tables: ['versalo_glossary_terms'],
      staleTime: 5 * 60_000,
      // The list is read in ranges, and the order by id keeps rows from being repeated or skipped
      // between them.
      read: (signal) =>
        readAll<Term>((from, to) =>
          supabase
            .from('versalo_glossary_terms')
            .select()
            .match({ workspace_id: workspaceId, source_language: source, target_language: target })
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        ),
    }),
  )
  // Undefined until the terms are there, which differs from a finder that finds nothing. A finder
  // remembers its results by text, so new data needs a new one.
  return useMemo(() => data && termFinder(data), [data])
}
