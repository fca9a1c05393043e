/*
 * Shows bookings, workspace meetings and outside events in one calendar. The month in front
 * decides the period that is fetched; the answers are brought into one shape, Entry, sorted by
 * start, and turned into items that span days for the month and into one piece per day for the
 * hour view. A press on either finds its entry by id and runs that entry's open, which leads to a
 * booking's page or to the dialog here. People who can edit also get handlers for planning,
 * changing and deleting meetings.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { CalendarDayView, type DayEvent } from '#core/views/CalendarDayView.tsx'
import type { CalendarItem } from '#core/views/CalendarEventCard.tsx'
import { CalendarView } from '#core/views/CalendarView.tsx'
import { addDays, addMonths, type Day, dayOf, daysBetween, localToday } from '#lib/day.ts'
import type { MeetingForm } from '../meetings/meetingForm.ts'
import { ScheduleMeetingDialog } from '../meetings/ScheduleMeetingDialog.tsx'
import { changeMeeting, planMeeting, removeMeeting, useMeetings } from '../meetings/useMeetings.ts'
import { WorkspaceMeetingRow } from '../meetings/WorkspaceMeetingRow.tsx'
import { useDaymark } from '../parts/useDaymark.ts'
import { bookingsBetween } from '../records/bookings.ts'
import type { MeetingOccurrence } from '../records/meetings.ts'
import { type ExternalCalendarEvent, eventDescriptionToText } from './outsideEvents.ts'
import { useOutsideEvents } from './useOutsideEvents.ts'

interface Entry {
  /**
   * Must be unique among the entries, as a press is traced back by id alone.
   */
  id: string
  title: string
  starts_at: string
  ends_at: string
  color: string
  isAllDay?: boolean
  /** A press opens what it is. */
  open: () => void
}

/** The first and the last day of an entry. Whole days stand at noon, and end with the noon after them. */
function daysOf({ starts_at, ends_at, isAllDay }: Entry): [first: Day, last: Day] {
  const first = dayOf(new Date(starts_at))
  // A millisecond is taken off a timed end, so a meeting from 22:00 to midnight stays on one day.
  // A whole day from noon on the 4th to noon on the 5th has its end moved back a day and covers
  // the 4th.
  const end = isAllDay
    ? addDays(dayOf(new Date(ends_at)), -1)
    : dayOf(new Date(Date.parse(ends_at) - 1))
  // An entry that starts and ends at midnight would get the day before as its last, a distance of
  // -1; the floor of 0 keeps it on its first day.
  return [first, addDays(first, Math.max(0, daysBetween(first, end)))]
}

/** The month around a day, with the weeks that stick out of it. */
function periodOf(day: Day) {
  // The first eight characters are the year and month with their dashes, so any day of a month
  // gives the same period.
  const first = `${day.slice(0, 8)}01`
  // Without an offset the text is read as local midnight, then written in UTC for the queries.
  const at = (each: Day) => new Date(`${each}T00:00:00`).toISOString()
  // Seven days are added on both sides: for May the period runs from 24 April to the start of 8
  // June.
  return { from: at(addDays(first, -7)), until: at(addDays(addMonths(first, 1), 7)) }
}

/** The reader's bookings, the workspace's meetings and what stands in calendars elsewhere. */
export default function Schedule() {
  const { workspaceId, canEdit } = useDaymark()
  const { open } = useFrame()
  const { time } = useNotation()
  // Just the year and month are kept. Moving within a month sets the same text again, so the
  // period and the query keys built from it stay as they are.
  const [shownMonth, setShownMonth] = useState(() => localToday().slice(0, 7))
  const onShow = useCallback((day: Day) => setShownMonth(day.slice(0, 7)), [])
  const { from, until } = useMemo(() => periodOf(`${shownMonth}-01`), [shownMonth])
  const bookings = useQuery(bookingsBetween(workspaceId, from, until))
  const { occurrences, query } = useMeetings(workspaceId, Date.parse(from), Date.parse(until))
  const google = useOutsideEvents('google', from, until)
  const microsoft = useOutsideEvents('microsoft', from, until)
  // Holds the values the planning dialog starts with; undefined means it is closed.
  const [planned, setPlanned] = useState<Partial<MeetingForm>>()
  const [shown, setShown] = useState<MeetingOccurrence | ExternalCalendarEvent>()
  const add: Command = {
    id: 'daymark.meeting.add',
    label: 'Plan a meeting',
    icon: Plus,
    available: canEdit && Boolean(workspaceId),
    run: () => setPlanned({ date: localToday() }),
  }
  useCommands([add])

  // Bookings that are still loading count as none, so the other sources can already be seen.
  const entries = useMemo(
    (): Entry[] =>
      [
        ...(bookings.data ?? []).map(
          (booking): Entry => ({
            id: `booking ${booking.id}`,
            title: `${booking.guest_name}: ${booking.title}`,
            starts_at: booking.starts_at,
            ends_at: booking.ends_at,
            color: booking.meeting_type?.color ?? '#6366f1',
            open: () => open(`bookings/${booking.id}`),
          }),
        ),
        ...occurrences.map(
          (meeting): Entry => ({
            id: `${meeting.id} ${meeting.starts_at}`,
            title: meeting.title,
            starts_at: meeting.starts_at,
            ends_at: meeting.ends_at,
            color: '#0d9488',
            // The occurrence itself is kept, since a later change needs to know which one was
            // pressed.
            open: () => setShown(meeting),
          }),
        ),
        ...[...google, ...microsoft].map(
          (event): Entry => ({
            id: event.id,
            title: event.title,
            starts_at: event.starts_at,
            ends_at: event.ends_at,
            color: event.googleCalendarColor ?? event.microsoftCalendarColor ?? '#64748b',
            isAllDay: event.isAllDay,
            open: () => setShown(event),
          }),
        ),
      ].sort((a, b) => Date.parse(a.starts_at) - Date.parse(b.starts_at)),
    [bookings.data, occurrences, google, microsoft, open],
  )
  const items = useMemo(
    () =>
      entries.map((entry): CalendarItem => {
        // The item spans its first to last day inclusive, and a timed one carries its start time
        // in the title.
        const [first, last] = daysOf(entry)
        return {
          id: entry.id,
          title: entry.isAllDay ? entry.title : `${time(entry.starts_at)} ${entry.title}`,
          color: entry.color,
          start: first,
          end: last,
          isFilled: true,
        }
      }),
    [entries, time],
  )
  const events = useMemo(
    () =>
      entries.flatMap((entry): DayEvent[] => {
        const [first, last] = daysOf(entry)
        // The pieces of one entry share its id, so a press on any of them opens the same thing.
        const shown = { id: entry.id, color: entry.color, isFilled: true }
        // One piece for each day touched, both ends included. The cap of 62 on the distance means
        // that at most 63 pieces are made, however long the entry is.
        return Array.from({ length: Math.min(daysBetween(first, last), 62) + 1 }, (_, i) => {
          const day = addDays(first, i)
          // A whole day has no minutes, unlike the timed pieces below.
          if (entry.isAllDay) return { ...shown, title: entry.title, day, minute: 0 }
          // What goes on through the night begins anew with each day.
          const [midnight, next] = [day, addDays(day, 1)].map((each) =>
            new Date(`${each}T00:00:00`).getTime(),
          )
          // The piece is cut to its day. An entry from Monday 22:00 to Tuesday 02:00 gives Monday
          // minute 1320 with 120 minutes, and Tuesday minute 0 with 120 minutes. Both midnights
          // are local dates, not 24 hours apart by sum, so days on which the clock changes are cut
          // correctly.
          const start = Math.max(Date.parse(entry.starts_at), midnight!)
          const end = Math.min(Date.parse(entry.ends_at), next!)
          const at = new Date(start)
          // The title keeps the true start, so the Tuesday piece of that example still says 22:00.
          return {
            ...shown,
            title: `${time(entry.starts_at)} ${entry.title}`,
            day,
            minute: at.getHours() * 60 + at.getMinutes(),
            minutes: (end - start) / 60_000,
          }
        })
      }),
    [entries, time],
  )
  const openEntry = (id: string) => entries.find((entry) => entry.id === id)?.open()
  // The first error found is shown, and its retry reloads that query. Outside calendars take no
  // part, since their hook hands over events and no error.
  const failed = [bookings, query].find(({ error }) => error)
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Your bookings, your workspace’s meetings and your calendars elsewhere.
        </p>
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      {failed?.error && (
        <LoadFailure
          title="Not everything could be loaded"
          error={failed.error}
          onRetry={failed.refetch}
        />
      )}
      <CalendarView
        label="Calendar"
        items={items}
        onOpen={openEntry}
        onShow={onShow}
        hours={{
          isForWeeks: true,
          render: (days) => (
            <CalendarDayView
              days={days}
              events={events}
              onRowClick={openEntry}
              {...(canEdit && {
                // The handler is passed only to those who can edit; for others the property is
                // absent.
                onAddEvent: (date: Day, hour: number) => {
                  // Hour 9 gives 09:00 to 10:00. The cap at 23 keeps 24:00 from being written, and
                  // a press on hour 23 therefore ends at 23:30, or start and end would be the
                  // same.
                  const at = (each: number) => `${String(Math.min(each, 23)).padStart(2, '0')}:00`
                  setPlanned({
                    date,
                    startTime: at(hour),
                    endTime: hour === 23 ? '23:30' : at(hour + 1),
                  })
                },
              })}
            />
          ),
        }}
        {...(canEdit && {
          renderAdd: (date: Day, close: () => void) => (
            <Button
              onClick={() => {
                close()
                setPlanned({ date })
              }}
            >
              Plan a meeting
            </Button>
          ),
        })}
      />
      {planned && workspaceId && (
        <ScheduleMeetingDialog
          initial={planned}
          onSubmit={(form) => planMeeting(workspaceId, form)}
          onClose={() => setPlanned(undefined)}
        />
      )}
      {shown && (
        <Dialog open size="sm" onOpenChange={() => setShown(undefined)} title={shown.title}>
          <DialogBody className="px-1">
            <WorkspaceMeetingRow
              meeting={shown}
              {...(canEdit &&
                !('source' in shown) && {
                  // Outside events have a source and workspace meetings don't, so only the latter
                  // get these handlers.
                  onUpdate: async (id: string, form: MeetingForm) => {
                    await changeMeeting(id, form, shown)
                    // Reached only if the change went through; when changeMeeting rejects, the
                    // dialog stays open.
                    setShown(undefined)
                  },
                  onDelete: async (id: string) => {
                    // The dialog closes only on a truthy answer, so a removal that didn't take
                    // place leaves the meeting in view.
                    if (await removeMeeting(id)) setShown(undefined)
                  },
                })}
            />
            <p dir="auto" className="wrap-anywhere whitespace-pre-wrap px-4">
              {'source' in shown
                ? eventDescriptionToText(shown.description, shown.source)
                : shown.description}
            </p>
          </DialogBody>
          <div className="h-5" />
        </Dialog>
      )}
    </>
  )
}
