/*
 * Supplies a practice's figures and the hours of its colleagues. Database functions count them for
 * a real practice; for the samples, `countPractice` works on the lists in memory, and the workload
 * is a fixed list. Both hooks give `data`, `error` and `refetch` either way, so a screen needn't
 * know which it has.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { localToday } from '#lib/day.ts'
import { countPractice, type PracticeFigures } from '#lib/legal/figures.ts'
import { isSample, useSampleList } from './sampled.ts'
import { sampleConflicts } from './samples/conflicts.ts'
import { sampleEvents } from './samples/events.ts'
import { sampleMatters } from './samples/matters.ts'

/** A practice's figures, counted from its rows. */
export function useFigures(scopeId: string | undefined) {
  // Read for real practices too, since hooks can't depend on a condition; `made` is then computed
  // but not returned.
  const matters = useSampleList(sampleMatters)
  const events = useSampleList(sampleEvents)
  const conflicts = useSampleList(sampleConflicts)
  const own = isSample(scopeId) ? undefined : scopeId
  const query = useQuery(
    tableQuery<PracticeFigures>({
      key: ['juriva-figures', own ?? null],
      tables: ['juriva_matters', 'juriva_events', 'juriva_conflicts'],
      enabled: Boolean(own),
      // The double cast turns the compiler's check off, so the answer of `juriva_figures` and the
      // type `PracticeFigures` have to be kept alike by hand.
      read: async () =>
        (await callDatabase('juriva_figures', {
          p_workspace_id: own ?? '',
        })) as unknown as PracticeFigures,
    }),
  )
  const made = useMemo(() => {
    // Open means neither resolved nor waived: of three conflicts, one resolved and one waived, one
    // is counted.
    const open = conflicts.filter(({ resolved_at, waived_at }) => !resolved_at && !waived_at)
    return countPractice(matters, events, open.length, localToday())
  }, [matters, events, conflicts])
  return isSample(scopeId) ? { data: made, error: null, refetch: () => undefined } : query
}

export interface ColleagueLoad {
  user_id: string
  hours: number
  /** Open ones that they are responsible for. */
  matters: number
}

const sampleLoad: ColleagueLoad[] = [
  { user_id: 'sample-mara', hours: 46, matters: 2 },
  { user_id: 'sample-jonah', hours: 38, matters: 1 },
  { user_id: 'sample-priya', hours: 34, matters: 1 },
  { user_id: 'sample-tomas', hours: 21, matters: 2 },
]

/** What each colleague worked since Monday. */
export function useWorkload(scopeId: string | undefined) {
  // The key holds a sample's id as well, but `enabled` keeps the query from running for it.
  const query = useQuery(
    tableQuery<ColleagueLoad[]>({
      key: ['juriva-workload', scopeId ?? null],
      tables: ['ledgra_time_entries', 'juriva_matters'],
      enabled: Boolean(scopeId) && !isSample(scopeId),
      read: () => callDatabase('juriva_workload', { p_workspace_id: scopeId ?? '' }),
    }),
  )
  return isSample(scopeId) ? { data: sampleLoad, error: null, refetch: () => undefined } : query
}
