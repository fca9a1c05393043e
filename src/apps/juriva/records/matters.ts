/*
 * Gives the app its matters and their parties: record definitions for both tables, a live hook for
 * a single matter, and the way a new matter is opened. Each kind of record is paired with samples,
 * and `useMatter` picks the source by the id it is given. Opening writes the matter and its people
 * in one database call, then starts the search for conflicts without waiting for it.
 */
import { useQuery } from '@tanstack/react-query'
import { type NewRow, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { isSample, sampled, useSampleList } from './sampled.ts'
import { sampleMatters, sampleParties } from './samples/matters.ts'

export type Matter = Row<'juriva_matters'>
export type Party = Row<'juriva_parties'>
export type PartyDraft = Pick<Party, 'name' | 'role' | 'company' | 'email'>

export const matters = sampled(
  defineRecords({
    table: 'juriva_matters',
    key: 'juriva-matters',
    scope: 'workspace_id',
    order: [['updated_at', 'desc']],
    messages: { removed: 'Matter deleted', refused: 'The matter wasn’t saved' },
    alsoChanges: ['juriva_parties', 'juriva_events', 'juriva_documents', 'history'],
  }),
  sampleMatters,
)

/**
 * Parties that share a position are told apart by when they were entered.
 */
export const parties = sampled(
  defineRecords({
    table: 'juriva_parties',
    key: 'juriva-parties',
    scope: 'matter_id',
    order: [
      ['position', 'asc'],
      ['created_at', 'asc'],
    ],
    messages: { refused: 'The party wasn’t saved' },
    alsoChanges: ['juriva_matters', 'juriva_conflicts', 'juriva_client_links'],
  }),
  sampleParties,
)

/** One matter; null where there is none that the reader may see. */
export function useMatter(id: string | undefined) {
  // All hooks run for a sample as well, to keep their order between renders; an undefined `ownId`
  // then leaves the query disabled.
  const samples = useSampleList(sampleMatters)
  const ownId = isSample(id) ? undefined : id
  useLiveRows(['juriva_matters'], 'id', ownId)
  const query = useQuery(
    tableQuery<Matter | null>({
      key: ['juriva-matter', ownId ?? null],
      tables: ['juriva_matters'],
      enabled: Boolean(ownId),
      read: async (signal) => {
        const found = supabase
          .from('juriva_matters')
          .select()
          .eq('id', ownId ?? '')
        // `maybeSingle` gives null instead of an error when no row comes back, which is how an
        // absent or hidden matter becomes null.
        return dataOf(await found.abortSignal(signal).maybeSingle())
      },
    }),
  )
  if (!isSample(id)) return query
  // `find` gives undefined for an unknown id; null keeps the answer the same as the query's.
  const data = samples.find((matter) => matter.id === id) ?? null
  return { data, error: null, refetch: () => undefined }
}

/** Opens a matter with everybody in it. Conflicts are looked for at once, and show in its file as they are found. */
export async function openMatter(
  matter: Partial<NewRow<'juriva_matters'>> & { workspace_id: string },
  people: readonly PartyDraft[],
) {
  const opened = await write({
    run: () =>
      callDatabase('juriva_open_matter', {
        p_matter: matter as never,
        p_parties: people as never,
      }),
    changes: ['juriva_matters', 'juriva_parties', 'history'],
  })
  // Not awaited, so the caller gets the matter without waiting for the search. `checkParties`
  // catches its own failures, so none is left unhandled here.
  void checkParties(matter.workspace_id)
  return opened
}

/** Looks for the parties whose names are new. What fails here the server does by itself a little later. */
export const checkParties = (workspaceId: string) =>
  write({
    run: () => callFunction('juriva-check-conflicts', { workspaceId }),
    changes: ['juriva_conflicts', 'juriva_parties'],
    failure: false,
  }).catch(() => undefined)
