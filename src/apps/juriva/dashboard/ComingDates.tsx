/*
 * Lists up to seven coming dates across all matters, each opening its calendar entry.
 * `useComingDates` reads them from the database for a real scope and derives them from the samples
 * otherwise, and returns a shape that `QueryView` takes in both cases. Matter names come from a
 * separate list and are joined while drawing.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarClock } from 'lucide-react'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { EventRow } from '../calendar/EventRow.tsx'
import { useMatterNames } from '../parts/MatterInput.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import type { PracticeEvent } from '../records/events.ts'
import { isSample, useSampleList } from '../records/sampled.ts'
import { sampleEvents } from '../records/samples/events.ts'

/**
 * Seven days of 86,400,000 ms back from now, as a UTC text. Such ISO texts sort in order of time
 * as long as both sides have the same form.
 */
const weekAgo = () => new Date(Date.now() - 7 * 86_400_000).toISOString()
/**
 * Limits the database call and the sample list alike.
 */
const atMost = 7

/** The next dates of all matters, with what has been late for less than a week. */
function useComingDates(scopeId: string | undefined) {
  const samples = useSampleList(sampleEvents)
  // Called for samples too, since hooks must run in the same order on each render; `enabled` keeps
  // it from reading then.
  const query = useQuery(
    tableQuery<PracticeEvent[]>({
      key: ['juriva-coming-dates', scopeId ?? null],
      tables: ['juriva_events', 'juriva_matters'],
      enabled: Boolean(scopeId) && !isSample(scopeId),
      read: () =>
        callDatabase('juriva_coming_dates', { p_workspace_id: scopeId ?? '', p_limit: atMost }),
    }),
  )
  // Drops what is done, has no due date or is over a week late, then sorts the earliest first. The
  // cut comes last, so the seven kept are the earliest ones.
  const made = useMemo(
    () =>
      samples
        .filter(({ done_at, due_at }) => !done_at && due_at && due_at >= weekAgo())
        .toSorted((a, b) => (a.due_at! < b.due_at! ? -1 : 1))
        .slice(0, atMost),
    [samples],
  )
  // The samples are dressed as a finished query, with no error and a refetch that does nothing.
  return isSample(scopeId) ? { data: made, error: null, refetch: () => undefined } : query
}

export function ComingDates() {
  const { scopeId } = useJuriva()
  const { open } = useFrame()
  // Pairs of id and name. An event whose matter is not among them is drawn with an undefined
  // matter.
  const names = useMatterNames()
  const query = useComingDates(scopeId)
  return (
    <QueryView
      query={query}
      failure="The dates could not be loaded."
      empty={
        <EmptyHint
          icon={CalendarClock}
          title="Nothing is due"
          hint="Court dates and deadlines will stand here."
        />
      }
    >
      {(events) => (
        <ul className="divide-y rounded-lg border bg-card">
          {events.map((event) => (
            <EventRow
              key={event.id}
              event={event}
              matter={names.find(([id]) => id === event.matter_id)?.[1]}
              onOpen={() => open(`calendar/${event.id}`)}
            />
          ))}
        </ul>
      )}
    </QueryView>
  )
}
