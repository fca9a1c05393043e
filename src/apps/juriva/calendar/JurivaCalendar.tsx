/*
 * Shows the practice's dates on a calendar, filtered by kind, with a detail dialog and an edit
 * dialog on top. The day on show picks the month to load; the loaded events become calendar items,
 * and moving an item writes its new day back. Which event is open is read from the address, so
 * opening and closing go through the frame, while editing is local state laid over it. The sample
 * practice takes the same path with events from memory instead of the database.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { CalendarView } from '#core/views/CalendarView.tsx'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { useMatterNames } from '../parts/MatterInput.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { type PracticeEvent, practiceEvents } from '../records/events.ts'
import { isSample, useSampleList } from '../records/sampled.ts'
import { sampleEvents } from '../records/samples/events.ts'
import { EventDialog } from './EventDialog.tsx'
import { clockTime } from './eventTime.ts'
import { eventTypes, typeOf } from './eventTypes.ts'
import { JurivaEventDetail } from './JurivaEventDetail.tsx'

/** The dates around one day: a month with the weeks at its edges. */
function useDatesAround(scopeId: string | undefined, day: Day) {
  // The month, not the day, goes into the query key, so moving about within one month reuses what
  // was loaded.
  const month = day.slice(0, 7)
  // Wide enough for the neighbouring weeks in a month grid: for 2027-03 it runs from 2027-02-15 to
  // 2027-04-15.
  const [from, to] = [addDays(`${month}-01`, -14), addDays(`${month}-01`, 45)]
  const samples = useSampleList(sampleEvents)
  // Undefined for the sample practice, which keeps the query below disabled. The hooks still run,
  // as their order may not change between renders.
  const own = isSample(scopeId) ? undefined : scopeId
  useLiveRows(['juriva_events'], 'workspace_id', own)
  const query = useQuery(
    tableQuery<PracticeEvent[]>({
      key: ['juriva-calendar', own ?? null, month],
      tables: ['juriva_events'],
      enabled: Boolean(own),
      // Reads page by page until all rows are in. The last ordering by id settles ties between
      // dates with the same day and time; without it a row could turn up on two pages or on none.
      read: (signal) =>
        readAll((first, last) =>
          supabase
            .from('juriva_events')
            .select()
            .eq('workspace_id', own ?? '')
            .gte('starts_on', from)
            .lte('starts_on', to)
            .order('starts_on')
            .order('start_time')
            .order('id')
            .range(first, last)
            .abortSignal(signal),
        ),
    }),
  )
  // Returns an object with the parts of a query that the view needs. Samples without a day are
  // dropped, as the range filter on starts_on does in the database.
  if (!isSample(scopeId)) return query
  return {
    data: samples.filter(({ starts_on }) => starts_on),
    error: null,
    // There is nothing to load again, but the same shape has to be offered.
    refetch: () => undefined,
  }
}

/** Court dates, deadlines and meetings, each on its day at the court. */
export default function JurivaCalendar() {
  const { scopeId, canEdit } = useJuriva()
  const { detail, open } = useFrame()
  const write = useNotation()
  // The function itself is passed, so today is worked out on the first render only.
  const [day, setDay] = useState(localToday)
  const [type, setType] = useState('')
  // Undefined while nothing is edited, 'new' for an empty form, or the event being changed.
  const [edited, setEdited] = useState<PracticeEvent | 'new'>()
  const query = useDatesAround(scopeId, day)
  const names = useMatterNames()
  const nameOf = (id: string | null) => names.find(([each]) => each === id)?.[1]
  // Filters by kind in memory, so changing the kind does not load again. Each event starts and
  // ends on the same day, and a time is added only where there is one.
  const items = useMemo(
    () =>
      (query.data ?? [])
        .filter((event) => !type || event.event_type === type)
        .map((event) => ({
          id: event.id,
          title: event.title,
          start: event.starts_on ?? '',
          end: event.starts_on ?? '',
          color: typeOf(event.event_type).color,
          ...(event.start_time && { time: clockTime(event.start_time, write) }),
        })),
    [query.data, type, write],
  )
  // Looks in the unfiltered list, so an open date stays open when the kind filter hides it from
  // the grid.
  const shown = useShownEvent(detail, query.data)
  // Goes to the address without an id, which is what takes the detail dialog away.
  const close = () => open('calendar')
  const add: Command = {
    id: 'event.add',
    label: 'New date',
    icon: Plus,
    available: canEdit && Boolean(scopeId),
    // Opens the form over any open detail, which is hidden while editing and returns afterwards if
    // the address still names it.
    run: () => setEdited('new'),
  }
  useCommands([add])
  // Shifts by a number of days: an event on 2027-03-30 moved by 3 lands on 2027-04-02. Only the
  // day is sent, so times and zone are not part of the change. An id that is not loaded, or an
  // event without a day, is ignored.
  const move = (id: string, days: number) => {
    const event = query.data?.find((each) => each.id === id)
    if (event?.starts_on) {
      void practiceEvents.update({ id, starts_on: addDays(event.starts_on, days) })
    }
  }
  return (
    <>
      <PracticeMark />
      <Toolbar>
        <Select
          aria-label="Kind"
          className="w-40"
          value={type}
          onValueChange={setType}
          options={[
            { value: '', label: 'All kinds' },
            ...Object.entries(eventTypes).map(([value, { label }]) => ({ value, label })),
          ]}
        />
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      <QueryView
        query={query}
        failure="The calendar could not be loaded."
        loading={<Skeleton className="h-130" />}
      >
        {() => (
          <CalendarView
            label="Court dates and deadlines"
            items={items}
            weekStart={write.weekStart === 1 ? 'monday' : 'sunday'}
            onShow={setDay}
            onOpen={(id) => open(`calendar/${id}`)}
            onMove={canEdit ? move : undefined}
          />
        )}
      </QueryView>
      {shown && !edited && (
        <JurivaEventDetail
          event={shown}
          matter={nameOf(shown.matter_id)}
          onMatter={() => open(`matter-detail/${shown.matter_id}/dates`)}
          onEdit={canEdit ? () => setEdited(shown) : undefined}
          onDelete={canEdit ? (id) => void practiceEvents.remove(id).then(close) : undefined}
          onClose={close}
        />
      )}
      {edited && (
        <EventDialog
          day={day}
          event={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

/** The date that the address names. One of another month, as a notice leads to, is read by itself. */
function useShownEvent(id: string, listed: readonly PracticeEvent[] | undefined) {
  // The loaded list is tried first, and the query below waits until that list is there, so a date
  // of the shown month costs no extra request.
  const known = listed?.find((event) => event.id === id)
  const { data } = useQuery(
    tableQuery<PracticeEvent | null>({
      key: ['juriva-event', id],
      tables: ['juriva_events'],
      enabled: Boolean(id && listed && !known && !isSample(id)),
      // maybeSingle gives null instead of an error when no row has the id, as after a deletion,
      // and no dialog opens then.
      read: async (signal) => {
        const found = supabase.from('juriva_events').select().eq('id', id)
        return (await found.abortSignal(signal).maybeSingle()).data
      },
    }),
  )
  // The last ?? turns null into undefined, so callers have one value for no event.
  return known ?? (id ? data : undefined) ?? undefined
}
