/*
 * Gives the matters list a lookup from matter id to its next date, late count and progress. Stored
 * matters are asked for in the database, while sample matters are worked out here from the sample
 * events. Both end in one map, so callers need not know which kind an id is.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { isLate, type PracticeEvent } from '../records/events.ts'
import { isSample, useSampleList } from '../records/sampled.ts'
import { sampleEvents } from '../records/samples/events.ts'

/** What stands behind a matter in the list: what is next, what is late, how far it came. */
export interface MatterState {
  matter_id: string
  next_title: string | null
  next_on: string | null
  late: number
  done: number
  steps: number
}

/** As many as the database answers for at once. */
const most = 500

/**
 * Works out for a sample matter the same fields that the database call returns for a stored one.
 */
function stateOf(matter_id: string, events: readonly PracticeEvent[]): MatterState {
  const own = events.filter((event) => event.matter_id === matter_id)
  // Late events are left out, so the next date is never one that already counts as late.
  const open = own.filter((event) => !event.done_at && event.due_at && !isLate(event))
  // Sorting in place is fine because filter made a new array, so the shared sample list keeps its
  // order.
  const [next] = open.sort((a, b) => (a.due_at! < b.due_at! ? -1 : 1))
  // Only milestones count as progress.
  const steps = own.filter(({ event_type }) => event_type === 'milestone')
  return {
    matter_id,
    next_title: next?.title ?? null,
    next_on: next?.starts_on ?? null,
    late: own.filter((event) => isLate(event)).length,
    done: steps.filter(({ done_at }) => done_at).length,
    steps: steps.length,
  }
}

export function useMatterStates(ids: readonly string[]) {
  const samples = useSampleList(sampleEvents)
  const own = ids.filter((id) => !isSample(id))
  const { data } = useQuery(
    tableQuery<MatterState[]>({
      key: ['juriva-matter-states', own],
      tables: ['juriva_events', 'juriva_matters'],
      enabled: own.length > 0,
      // Asks in slices, one after the other: 1200 ids go as 500, 500 and 200. If one slice fails,
      // the whole read fails.
      read: async () => {
        const states: MatterState[] = []
        for (let from = 0; from < own.length; from += most) {
          const p_ids = own.slice(from, from + most)
          states.push(...(await callDatabase('juriva_matter_states', { p_ids })))
        }
        return states
      },
    }),
  )
  // The lookup keeps its identity until ids, data or samples change. Until data arrives it gives
  // undefined for stored matters.
  return useMemo(() => {
    const made = ids.filter(isSample).map((id) => stateOf(id, samples))
    const known = new Map([...(data ?? []), ...made].map((state) => [state.matter_id, state]))
    return (id: string) => known.get(id)
  }, [data, ids, samples])
}
