/*
 * Gives the acts of a practice in one shape, from its kept history or from samples. Rows of the
 * history go through `readAct` both for the screen and for the whole reading.
 */
import { useMemo } from 'react'
import { readHistory, useHistory } from '#core/history/history.ts'
import { type LegalAct, readAct } from '../audit/legalActs.ts'
import { isSample } from './sampled.ts'

interface Acts {
  query: { data: LegalAct[] | undefined; error: Error | null; refetch: () => unknown }
  /**
   * Missing for samples, which are there all at once.
   */
  readOn?: () => unknown
  /** Also what isn't on the screen yet. */
  readWhole: () => Promise<LegalAct[]>
}

/** What happened in a practice, the latest first: its own history, or the samples given. */
export function useActs(scopeId: string | undefined, samples: () => LegalAct[]): Acts {
  const isMade = isSample(scopeId)
  const own = isMade ? '' : (scopeId ?? '')
  // Called for samples too, because React needs the same hooks on each render; the result is then
  // ignored.
  const { query, readOn } = useHistory({ workspaceId: own, app: 'juriva' })
  const { data } = query
  // `samples` should be a stable function, as a new one makes the acts anew.
  const made = useMemo(() => (isMade ? samples() : undefined), [isMade, samples])
  const read = useMemo(() => data?.map(readAct), [data])
  if (made) {
    return {
      query: { data: made, error: null, refetch: () => undefined },
      readWhole: async () => made,
    }
  }
  return {
    query: { ...query, data: scopeId ? read : undefined },
    readOn,
    readWhole: async () => (await readHistory({ workspaceId: own, app: 'juriva' })).map(readAct),
  }
}
