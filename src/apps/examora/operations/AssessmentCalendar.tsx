/*
 * Reads the invitations that have a moment in or near the shown month and draws them as one-day
 * items on a calendar. The month in state is part of the query key, so turning the page reads
 * another window, while the type chips filter rows that are already here. Rows pass through
 * deriveCalendarEvents, then the filter, then a mapping to what CalendarView takes. A click goes
 * the other way, from item id to row to candidate.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { CalendarView } from '#core/views/CalendarView.tsx'
import { addDays, addMonths, type Day, dayOf, localToday } from '#lib/day.ts'
import { FilterChips } from '../parts/FilterChips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { calendarTypes, deriveCalendarEvents } from './calendarEvents.ts'

/**
 * Columns that can bring an invitation into the window. They match the moments that
 * deriveCalendarEvents reads, so a new kind of event needs its column here and in the select.
 */
const moments = ['sent_at', 'started_at', 'completed_at', 'expires_at']

/** The invitations of which something happens around a month. */
const monthOf = (workspaceId: string, month: Day) =>
  tableQuery({
    key: ['examora-calendar', workspaceId, month],
    tables: ['examora_invitations'],
    enabled: Boolean(workspaceId),
    read: async () => {
      // A week is added on both sides, and the end is exclusive: for 2024-03-01 the window runs
      // from 2024-02-23 up to, but without, 2024-04-08.
      const [from, to] = [addDays(month, -7), addDays(addMonths(month, 1), 7)]
      // One `and(...)` per column, joined by commas inside `or`: a single moment in the window is
      // enough. The row then brings its other moments too, even those far outside the month.
      const within = moments.map((column) => `and(${column}.gte.${from},${column}.lt.${to})`)
      // The order by id keeps the ranges from overlapping or skipping rows between two reads.
      return readAll((start, end) =>
        supabase
          .from('examora_invitations')
          .select(
            'id, candidate_id, assessment_id, status, sent_at, started_at, completed_at, expires_at, candidate_name, assessment_title',
          )
          .eq('workspace_id', workspaceId)
          .or(within.join())
          .order('id')
          .range(start, end),
      )
    },
  })

const filters = [
  { value: 'all', label: 'All' },
  ...Object.entries(calendarTypes).map(([value, { label }]) => ({ value, label })),
]

/** When people were invited, when they took their tests, and when they have to. */
export default function AssessmentCalendar() {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { weekStart, time } = useNotation()
  // Held as the first day of the month, so "2024-05-17" becomes "2024-05-01" and all days of a
  // month share one query key.
  const [month, setMonth] = useState(`${localToday().slice(0, 7)}-01`)
  const [type, setType] = useState('all')
  const query = useQuery({
    ...monthOf(workspaceId, month),
    // The month before stays in view while the next one is read.
    placeholderData: (before) => before,
  })
  const rows = query.data
  const items = useMemo(() => {
    // The rows carry names and titles themselves, so both lists come from them. Repeated ids do no
    // harm, as they end up in a Map.
    const events = deriveCalendarEvents(
      rows ?? [],
      (rows ?? []).map((row) => ({ id: row.candidate_id, name: row.candidate_name })),
      (rows ?? []).map((row) => ({ id: row.assessment_id, title: row.assessment_title })),
    )
    return events
      .filter((event) => type === 'all' || event.type === type)
      .map((event) => {
        const day = dayOf(event.date)
        return {
          id: event.id,
          title: event.title,
          color: calendarTypes[event.type].color,
          time: time(event.date),
          start: day,
          end: day,
        }
      })
  }, [rows, type, time])
  return (
    <div className="flex h-full min-h-0 flex-col gap-5 px-6 pt-4 pb-6">
      <Toolbar>
        <FilterChips label="What" options={filters} value={type} onValueChange={setType} />
      </Toolbar>
      <QueryView query={query} isEmpty={() => false}>
        {() => (
          <CalendarView
            label="Assessments"
            items={items}
            weekStart={weekStart === 1 ? 'monday' : 'sunday'}
            onShow={(day) => setMonth(`${day.slice(0, 7)}-01`)}
            onOpen={(id) => {
              // Item ids are the type, a dash and the invitation's id, such as "sent-" before it,
              // so the ending finds the row whichever event was clicked.
              const row = rows?.find((each) => id.endsWith(each.id))
              if (row) open(`candidates/${row.candidate_id}`)
            }}
          />
        )}
      </QueryView>
    </div>
  )
}
