/*
 * Lists bookings under controls for time, search, dates and filters, and holds the detail sheet
 * and the dialogs that move or end a booking. The states of the controls are joined into one
 * `wish`, from which the rows are read. Row commands and the sheet share `steps`, which only put a
 * booking into state; the matching dialog is then rendered from it. Which booking is open comes
 * from the frame's `detail`, so opening and closing go through `open`.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarCheck, Download, Filter, SearchX, X } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { HighlightMatch } from '#core/ui/HighlightMatch.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { addDays, dayOf, localToday } from '#lib/day.ts'
import { bookingLink, useBookingName, useDaymark } from '../parts/useDaymark.ts'
import {
  attendeesOf,
  type Booking,
  type BookingWish,
  bookingChoices,
  readBookings,
  useBookings,
} from '../records/bookings.ts'
import { BookingDetail } from './BookingDetail.tsx'
import { BookingStatusBadge } from './BookingStatusBadge.tsx'
import { bookingCommands } from './bookingCommands.ts'
import { bookingStatuses, isOpen } from './bookingStatus.ts'
import { DateRangePresetPicker } from './DateRangePresetPicker.tsx'
import { type DateRange, momentsOf } from './datePresets.ts'
import { EndDialog, type Ending } from './EndDialog.tsx'
import { exportBookingsCsv } from './exportBookings.ts'
import { MoveDialog } from './MoveDialog.tsx'
import { MultiSelectFilter } from './MultiSelectFilter.tsx'

const times = [
  { value: 'upcoming' as const, label: 'Upcoming' },
  { value: 'past' as const, label: 'Past' },
  { value: 'all' as const, label: 'All' },
]
/**
 * Built from `bookingStatuses`, so a status added there can be filtered for without a change here.
 * The key goes into the wish; the label is only shown.
 */
const statusOptions = Object.entries(bookingStatuses).map(([value, { label }]) => ({
  value,
  label,
}))

/** What guests have booked with the reader. */
export default function Bookings() {
  const { workspaceId } = useDaymark()
  const { detail, open } = useFrame()
  const bookingName = useBookingName()
  const { shortMoment, time, inWords } = useNotation()
  const [when, setWhen] = useState<BookingWish['time']>('upcoming')
  const [search, setSearch] = useState('')
  const [statuses, setStatuses] = useState<string[]>([])
  const [typeIds, setTypeIds] = useState<string[]>([])
  const [emails, setEmails] = useState<string[]>([])
  const [preset, setPreset] = useState('all')
  const [range, setRange] = useState<DateRange>({})
  // Shows or hides the filter row and nothing more. Filters that were chosen still apply while it
  // is hidden, which is why the button carries their count.
  const [isFiltering, setFiltering] = useState(false)
  // A booking here, or an ending below, means that its dialog is open; setting it back to
  // undefined closes the dialog.
  const [moved, setMoved] = useState<Booking>()
  const [ending, setEnding] = useState<Ending>()
  const steps = { move: setMoved, end: setEnding }
  const { data: choices } = useQuery(bookingChoices(workspaceId))
  // The field is bound to `search`, while the wish, the highlighting and `isNarrowed` use the
  // settled text. Typing therefore shows at once, and the marked letters belong to the search that
  // was asked for.
  const settledSearch = useSettled(search, 300)
  // The export button passes this same object to `readBookings`, so the file follows the filters
  // on the screen. A new filter has to be added here to reach both.
  const wish: BookingWish = {
    workspaceId,
    time: when,
    search: settledSearch,
    statuses,
    typeIds,
    emails,
    ...momentsOf(preset, range),
  }
  // `readOn` is also the sign that there is more to read: the button below the table is drawn only
  // while it is set.
  const { query, readOn } = useBookings(wish)
  // Counts chosen values, not kinds of filter: two statuses and one email make 3. Search and dates
  // are left out, so "Clear all" can stand without a number.
  const filterCount = statuses.length + typeIds.length + emails.length
  // Decides which empty state is shown. The time control does not count, so an empty "Past"
  // invites to share the link and does not offer to clear filters. A search of nothing but spaces
  // does not count either.
  const isNarrowed = filterCount > 0 || settledSearch.trim() !== '' || preset !== 'all'
  // Resets all that `isNarrowed` looks at, and the range too, or dates chosen earlier would return
  // with the custom preset. The time control stays where it is.
  const clear = () => {
    setStatuses([])
    setTypeIds([])
    setEmails([])
    setSearch('')
    setPreset('all')
    setRange({})
  }
  // Names the day above a group, with the year only when it is not the current one. Seen on 31
  // December, the next day reads "Tomorrow", and 2 January is written out with its year. The
  // callback is memoised because `groups` depends on it.
  const dayName = useCallback(
    (moment: string) => {
      const day = dayOf(new Date(moment))
      if (day === localToday()) return 'Today'
      if (day === addDays(localToday(), 1)) return 'Tomorrow'
      const isThisYear = day.slice(0, 4) === localToday().slice(0, 4)
      const year = isThisYear ? {} : { year: 'numeric' as const }
      return inWords(moment, { weekday: 'long', day: 'numeric', month: 'long', ...year })
    },
    [inWords],
  )

  // The days stand in the order in which the bookings are read.
  const groups = useMemo(
    () => ({
      // Without the time of day, bookings of one day share one number. Upcoming days rise; for
      // "past" and "all" the sign is turned, so a later day gives the smaller number: 100 and 101
      // become -100 and -101.
      by: ({ starts_at }: Booking) => {
        const day = Date.parse(dayOf(new Date(starts_at)))
        return when === 'upcoming' ? day : -day
      },
      // A group without rows has no first booking, and so gets no heading.
      head: ([first]: readonly Booking[]) => first && dayName(first.starts_at),
    }),
    [when, dayName],
  )
  const columns: Column<Booking>[] = [
    {
      id: 'guest',
      header: 'Guest',
      minWidth: 140,
      cell: ({ guest_name, starts_at }) => (
        <>
          {/* A phone has no room for the next column. */}
          <span className="mr-2 text-muted-foreground tabular-nums @md/view:hidden">
            {time(starts_at)}
          </span>
          <HighlightMatch text={guest_name} query={settledSearch} isOnce />
        </>
      ),
    },
    {
      id: 'time',
      header: 'Time',
      width: 180,
      cell: ({ starts_at, ends_at }) => `${time(starts_at)} – ${time(ends_at)}`,
    },
    {
      id: 'type',
      header: 'Event type',
      minWidth: 120,
      spare: 2,
      // A booking can be without a meeting type, and its dot then takes the muted colour.
      cell: ({ title, meeting_type }) => (
        <span className="inline-flex max-w-full items-center gap-1.5">
          <span
            aria-hidden
            style={{ background: meeting_type?.color ?? 'var(--muted-foreground)' }}
            className="size-2 shrink-0 rounded-full"
          />
          <span className="truncate">
            <HighlightMatch text={title} query={settledSearch} isOnce />
          </span>
        </span>
      ),
    },
    {
      id: 'status',
      header: 'Status',
      width: 190,
      cell: (booking) => (
        <BookingStatusBadge
          status={booking.status}
          startsAt={booking.starts_at}
          seriesId={booking.series_id}
          attendeeCount={attendeesOf(booking).length}
        />
      ),
    },
    {
      id: 'booked',
      header: 'Booked',
      width: 140,
      spare: 1,
      cell: ({ created_at }) => shortMoment(created_at),
    },
  ]
  const selectionCommands = (rows: Booking[]): Command[] => [
    {
      id: 'daymark.bookings.export-selected',
      label: 'Export',
      icon: Download,
      // The chosen rows are already at hand and are exported as they are, whereas the toolbar's
      // button reads the bookings for the whole wish first.
      run: () => exportBookingsCsv(rows),
    },
    {
      id: 'daymark.bookings.cancel-selected',
      label: 'Cancel',
      icon: X,
      destructive: true,
      available: rows.some(isOpen),
      // The command is available as soon as one chosen booking is open, so a mixed selection has
      // to be filtered again here. Of three rows with one no longer open, two go to the dialog.
      run: () => setEnding({ bookings: rows.filter(isOpen), status: 'cancelled' }),
    },
  ]

  // The sheet and the two dialogs hang on separate states, so a dialog can be opened from the
  // sheet while the sheet's own state stays untouched.
  return (
    <>
      <Toolbar>
        <SegmentedControl label="Time" options={times} value={when} onValueChange={setWhen} />
        <SearchField
          label="Search guests"
          value={search}
          onValueChange={setSearch}
          className="w-64"
        />
        <DateRangePresetPicker
          preset={preset}
          dateRange={range}
          onPresetChange={setPreset}
          onDateRangeChange={(next) => {
            // Set together with the range, so that dates chosen by hand are never held under a
            // named preset.
            setPreset('custom')
            setRange(next)
          }}
        />
        <Button
          variant="outline"
          aria-expanded={isFiltering}
          onClick={() => setFiltering(!isFiltering)}
        >
          <Filter aria-hidden /> Filters {filterCount > 0 && <Badge>{String(filterCount)}</Badge>}
        </Button>
        <Button
          variant="outline"
          className="ml-auto"
          disabled={!query.data?.length}
          onClick={async () => exportBookingsCsv(await readBookings(wish))}
        >
          <Download aria-hidden /> Export
        </Button>
      </Toolbar>
      {isFiltering && (
        <div role="toolbar" aria-label="Booking filters" className="flex shrink-0 flex-wrap gap-2">
          <MultiSelectFilter
            label="Status"
            options={statusOptions}
            selected={statuses}
            onChange={setStatuses}
          />
          {choices && choices.types.length > 0 && (
            <MultiSelectFilter
              label="Event Type"
              options={choices.types.map(({ id, title, color }) => ({
                value: id,
                label: title,
                color,
              }))}
              selected={typeIds}
              onChange={setTypeIds}
            />
          )}
          {choices && choices.emails.length > 1 && (
            <MultiSelectFilter
              label="Invitee Email"
              searchable
              options={choices.emails.map((email) => ({ value: email, label: email }))}
              selected={emails}
              onChange={setEmails}
            />
          )}
          {isNarrowed && (
            <Button variant="ghost" size="sm" onClick={clear}>
              Clear all {filterCount > 0 && `(${filterCount})`}
            </Button>
          )}
        </div>
      )}
      <DataTable
        label="Bookings"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        groups={groups}
        onOpen={({ id }) => open(`bookings/${id}`)}
        rowCommands={(booking) => bookingCommands(booking, steps)}
        selectionCommands={selectionCommands}
        fill
        empty={
          isNarrowed ? (
            <EmptyState
              icon={SearchX}
              title="No bookings match"
              description="Try fewer filters, or another time."
              actionLabel="Clear All Filters"
              onAction={clear}
            />
          ) : (
            <EmptyState
              icon={CalendarCheck}
              title={when === 'past' ? 'Nothing has taken place yet' : 'No bookings yet'}
              description="Send people your link, and they take an hour that suits you both."
              {...(bookingName && {
                actionLabel: 'Share Your Link',
                // Only offered when there is a booking name, since the link is made from it.
                onAction: () => copyLink(bookingLink(bookingName)),
              })}
            />
          )
        }
      />
      {readOn && (
        <Button variant="ghost" className="shrink-0" onClick={readOn}>
          Show more
        </Button>
      )}
      {detail && <BookingDetail id={detail} steps={steps} onClose={() => open('bookings')} />}
      {moved && <MoveDialog booking={moved} onClose={() => setMoved(undefined)} />}
      {ending && <EndDialog ending={ending} onClose={() => setEnding(undefined)} />}
    </>
  )
}
