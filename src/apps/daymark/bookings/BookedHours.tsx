/*
 * Shows a short list of the bookings between two instants, which come in as epoch milliseconds and
 * go to the query as ISO strings. Each row leads to that booking's own address. Until the first
 * read succeeds the list counts as empty, so the section is absent then, just as when nothing is
 * booked.
 */
import { useQuery } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { bookingsBetween } from '../records/bookings.ts'
import { BookingStatusBadge } from './BookingStatusBadge.tsx'

/**
 * Limits the rows that are drawn, not what the query reads. With 51 bookings, 50 rows appear and
 * the description says so; with exactly 50 there is no such note.
 */
const mostShown = 50

interface BookedHoursProps {
  workspaceId: string | undefined
  from: number
  until: number
}

/** The hours that guests have booked with the reader, in short. Nothing where there are none. */
export function BookedHours({ workspaceId, from, until }: BookedHoursProps) {
  const { shortMoment } = useNotation()
  const navigate = useNavigate()
  // `toISOString` throws on an invalid date, so both bounds have to be finite numbers.
  const [first, last] = [new Date(from).toISOString(), new Date(until).toISOString()]
  const { data: bookings = [] } = useQuery(bookingsBetween(workspaceId, first, last))
  if (bookings.length === 0) return null
  return (
    <Section
      title="Booked with you"
      description={bookings.length > mostShown && `The first ${mostShown}. All are in Daymark.`}
    >
      <ul className="divide-y rounded-lg border bg-card">
        {bookings
          .slice(0, mostShown)
          .map(({ id, title, guest_name, starts_at, status, series_id }) => (
            <li key={id}>
              <button
                type="button"
                onClick={() => void navigate(`/daymark/bookings/${id}`)}
                className="flex w-full items-center gap-3 px-4 py-3 text-left hover:bg-accent"
              >
                <span className="min-w-0 flex-1">
                  <span dir="auto" className="block truncate font-medium">
                    {title} · {guest_name}
                  </span>
                  <span className="text-muted-foreground">{shortMoment(starts_at)}</span>
                </span>
                <BookingStatusBadge status={status} startsAt={starts_at} seriesId={series_id} />
              </button>
            </li>
          ))}
      </ul>
    </Section>
  )
}
