/*
 * Reads and saves what one person in one workspace wants to be mailed. preferencesOf describes the
 * query, usePreferences runs it and returns it together with save. Saving fills up a partial
 * change to a whole row and names the same query key, so the expected result lands where the
 * screen reads from. Somebody without a row gets the usual preferences.
 */
import { useQuery } from '@tanstack/react-query'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { readObject, readOneOf } from '#lib/read.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * The keys are what is stored, the texts what is shown. The Digest type, the choices in the
 * settings and the values accepted when reading all follow from this object, so a new digest is
 * added here.
 */
export const digests = {
  realtime: 'Real-time',
  daily: 'Daily',
  weekly: 'Weekly',
  off: 'Off',
} as const
export type Digest = keyof typeof digests

interface Preferences {
  digest: Digest
  /** Of each event: whether it is mailed. What isn't there, is. */
  events: Record<string, { email?: boolean } | undefined>
}

/**
 * Used when no row exists, and as the base of a save made before the query has data.
 */
const usual: Preferences = { digest: 'daily', events: {} }

/**
 * Workspace and user are both part of the key, so one person's choices in two workspaces are
 * cached apart. The query stays disabled until the workspace is known.
 */
const preferencesOf = (workspaceId: string | undefined, userId: string) =>
  tableQuery<Preferences>({
    key: ['capitra-preferences', workspaceId ?? null, userId],
    tables: ['capitra_preferences'],
    enabled: workspaceId !== undefined,
    read: async (signal) => {
      const row = dataOf(
        await supabase
          .from('capitra_preferences')
          .select('digest, events')
          .match({ workspace_id: workspaceId ?? '', user_id: userId })
          .abortSignal(signal)
          .maybeSingle(),
      )
      // maybeSingle gives null for no row instead of an error, so somebody who never chose is an
      // ordinary case.
      if (!row) return usual
      // A stored digest is checked against the known keys, with 'daily' to fall back on. Of the
      // events only the outer object is read; the cast does not check the entries in it.
      return {
        digest: readOneOf(row.digest, Object.keys(digests) as Digest[], 'daily'),
        events: readObject(row.events) as Preferences['events'],
      }
    },
  })

/** What somebody wants to be written about; theirs alone. */
export function usePreferences() {
  const { workspaceId, userId } = useFundraiseState()
  const wanted = preferencesOf(workspaceId, userId)
  const query = useQuery(wanted)
  const save = (change: Partial<Preferences>) => {
    // The merge is shallow. { digest: 'off' } keeps the events, but { events } replaces all of
    // them, so a caller has to pass the ones that should stay. The whole result is upserted, and
    // it is also what the cache is told to expect.
    const next = { ...(query.data ?? usual), ...change }
    return write({
      run: async () => {
        const { error } = await supabase.from('capitra_preferences').upsert({
          workspace_id: workspaceId ?? '',
          user_id: userId,
          digest: next.digest,
          events: next.events as Json,
        })
        // Supabase returns an error instead of throwing it; without this line a refused save would
        // look to write like a successful one.
        if (error) throw error
      },
      changes: ['capitra_preferences'],
      expect: { key: wanted.queryKey, update: () => next },
      failure: 'This was not saved',
    })
  }
  return { query, save }
}
