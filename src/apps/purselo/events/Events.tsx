/*
 * Lists the fund's events in a register view, sorted by how near they are. The register takes its
 * records from eventEntries but swaps the list hook for one that sorts the rows, so everything
 * else about the entries works as it is.
 */
import { CalendarDays } from 'lucide-react'
import { useMemo } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { type Day, localToday } from '#lib/day.ts'
import { CompanyChoice } from '../parts/CompanyChoice.tsx'
import { optionsOf } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import { type EventEntry, eventEntries } from '../records/entries.ts'

const kinds = ['Demo Day', 'Conference', 'Dinner', 'Pitch Event', 'Annual Meeting', 'Other']

/** The next one first, and below those to come what is over, the latest first. */
function byTheirDay(events: readonly EventEntry[], today: Day): EventEntry[] {
  // An event of today isn't over yet, as only an earlier day counts.
  const isOver = ({ date }: EventEntry) => date < today
  // Without a time the text ends after the day, so such an event sorts before the timed ones of
  // that day.
  const momentOf = ({ date, time }: EventEntry) => `${date} ${time ?? ''}`
  return events.toSorted((a, b) => {
    if (isOver(a) !== isOver(b)) return isOver(a) ? 1 : -1
    const order = momentOf(a).localeCompare(momentOf(b))
    // Both are on the same side here. On the 10th, events of the 12th and 15th keep that order,
    // while those of the 3rd and 8th are turned round to 8th, 3rd.
    return isOver(a) ? -order : order
  })
}

function useEvents(workspaceId: string | null | undefined) {
  const { rows: all, query, ...list } = eventEntries.useList(workspaceId)
  const today = localToday()
  // Today is a dependency, so a render after midnight sorts anew.
  const rows = useMemo(() => byTheirDay(all, today), [all, today])
  // Data stays empty until the query has some; then it holds the same sorted rows.
  return { ...list, rows, query: { ...query, data: query.data && rows } }
}

/** Where the fund meets founders and other investors. */
const events = defineRegister<EventEntry>({
  id: 'purselo-event',
  noun: 'event',
  icon: CalendarDays,
  hint: 'Demo days, conferences and dinners: where you meet founders before others do.',
  records: { ...eventEntries, useList: useEvents },
  isReadable: true,
  fields: [
    { key: 'title', label: 'Event', required: true, isWide: true },
    {
      key: 'kind_of',
      label: 'Kind',
      kind: 'choice',
      choices: optionsOf(kinds),
      initial: 'Demo Day',
      isKept: true,
      width: 140,
    },
    { key: 'date', label: 'Day', kind: 'day', required: true, initial: localToday, width: 120 },
    { key: 'time', label: 'Time', kind: 'time', width: 90 },
    { key: 'place', label: 'Place' },
    { key: 'company_id', label: 'Company', list: false, input: CompanyChoice },
    { key: 'notes', label: 'Notes', kind: 'long', list: false },
  ],
})

export default function Events() {
  const { workspaceId, canEdit } = useDealFlowState()
  return <RegisterView register={events} scopeId={workspaceId} canEdit={canEdit} />
}
