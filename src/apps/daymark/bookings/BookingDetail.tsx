/*
 * Shows one booking in a side sheet: its facts, its history and the commands that apply to it. The
 * id drives a first query, and the facts are mounted only once that has brought a booking; the
 * recordings are then read by a second query. Moving and ending are not kept as state here, since
 * the caller's `steps` are handed on to the commands.
 */
import { useQuery } from '@tanstack/react-query'
import {
  AudioLines,
  CalendarDays,
  Check,
  Copy,
  Globe,
  Link2,
  type LucideIcon,
  Mail,
  MapPin,
  MessageSquare,
  Users,
} from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Link } from 'react-router'
import { History } from '#core/history/History.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { DialogBody, DialogFooter, Sheet } from '#core/ui/Dialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import {
  answersOf,
  attendeesOf,
  type Booking,
  bookingOf,
  recordingsOf,
} from '../records/bookings.ts'
import { BookingStatusBadge } from './BookingStatusBadge.tsx'
import { type BookingSteps, bookingCommands } from './bookingCommands.ts'

interface BookingDetailProps {
  id: string
  /**
   * In the bookings list these are state setters, so the dialogs for moving and ending are
   * rendered there and not inside this sheet.
   */
  steps: BookingSteps
  onClose: () => void
}

/** Everything about one booking, beside the list. */
export function BookingDetail({ id, steps, onClose }: BookingDetailProps) {
  // The data is undefined until it is read and null for a booking that is gone. The title falls
  // back to a plain word in both cases, while `isEmpty` tests for null alone, so that loading is
  // not taken for a missing booking.
  const query = useQuery(bookingOf(id))
  return (
    <Sheet
      open
      size="md"
      onOpenChange={onClose}
      title={query.data ? query.data.title : 'Booking'}
      description={query.data?.guest_name}
    >
      <QueryView
        query={query}
        failure="This booking could not be loaded."
        isEmpty={(booking) => booking === null}
        empty={<DialogBody>This booking isn’t there any more.</DialogBody>}
      >
        {(booking) => booking && <Facts booking={booking} steps={steps} />}
      </QueryView>
    </Sheet>
  )
}

/**
 * Mounted only with a booking at hand, so the hooks can read its fields without a check. In the
 * parent they would have to stand behind a condition, which React does not allow.
 */
function Facts({ booking, steps }: { booking: Booking; steps: BookingSteps }) {
  const { inWords, time, moment } = useNotation()
  // Gives a lookup by id, which is used only where a booking has two hosts or more.
  const person = usePeople(booking.host_ids)
  const attendees = attendeesOf(booking)
  // Recordings default to an empty list, so the rest of the sheet does not wait for them, and
  // their row stays out until there are some.
  const { data: recordings = [] } = useQuery(recordingsOf(booking.id))
  // The meeting link wins where a booking has both a link and a location. The icon and the copy
  // label below test `meeting_url` too, so they have to change together with this order.
  const place = booking.meeting_url ?? booking.location
  // Only an explicit false removes a command; one that leaves `available` undefined stays. When
  // none is left, the footer is not drawn at all.
  const commands = bookingCommands(booking, steps).filter(({ available }) => available !== false)
  return (
    <>
      <DialogBody>
        <BookingStatusBadge
          status={booking.status}
          startsAt={booking.starts_at}
          seriesId={booking.series_id}
        />
        <DetailRow icon={CalendarDays} label="When">
          {inWords(booking.starts_at, {
            weekday: 'long',
            day: 'numeric',
            month: 'long',
            year: 'numeric',
          })}
          <br />
          {time(booking.starts_at)} – {time(booking.ends_at)}
        </DetailRow>
        <DetailRow icon={Mail} label="Guest">
          <a href={`mailto:${booking.guest_email}`}>{booking.guest_email}</a>{' '}
          <CopyButton text={booking.guest_email} label="Email" />
        </DetailRow>
        {booking.guest_timezone && (
          <DetailRow icon={Globe} label="Their time">
            {inWords(booking.starts_at, {
              timeZone: booking.guest_timezone,
              weekday: 'short',
              hour: 'numeric',
              minute: '2-digit',
            })}{' '}
            ({booking.guest_timezone.replaceAll('_', ' ')})
          </DetailRow>
        )}
        {place && (
          <DetailRow icon={booking.meeting_url ? Link2 : MapPin} label="Where">
            <span className="wrap-anywhere">{place}</span>{' '}
            <CopyButton text={place} label={booking.meeting_url ? 'Meeting link' : 'Place'} />
          </DetailRow>
        )}
        {attendees.length > 0 && (
          <DetailRow icon={Users} label="Also invited">
            {attendees.map(({ name, email }) => name ?? email).join(', ')}
          </DetailRow>
        )}
        {booking.host_ids.length > 1 && (
          <DetailRow icon={Users} label="Hosts">
            {booking.host_ids.map((id) => person(id).name).join(', ')}
          </DetailRow>
        )}
        {answersOf(booking).map(({ id, label, answer }) => (
          <DetailRow key={id} icon={MessageSquare} label={label}>
            <span dir="auto" className="wrap-anywhere whitespace-pre-wrap">
              {answer}
            </span>
          </DetailRow>
        ))}
        {recordings.length > 0 && (
          <DetailRow icon={AudioLines} label="Recorded">
            {recordings.map(({ id, title }) => (
              <Link key={id} to={`/gatheron/library/${id}`} className="wrap-anywhere block">
                {title}
              </Link>
            ))}
          </DetailRow>
        )}
        {booking.cancellation_reason && (
          <DetailRow icon={MessageSquare} label="Reason">
            {booking.cancellation_reason}
          </DetailRow>
        )}
        <p className="text-muted-foreground text-xs">Booked {moment(booking.created_at)}</p>
        <History of={{ recordId: booking.id }} words={historyWords} />
      </DialogBody>
      {commands.length > 0 && (
        <DialogFooter>
          {commands.map((command) => (
            <CommandButton
              key={command.id}
              command={command}
              variant={command.destructive ? 'ghost' : 'outline'}
            />
          ))}
        </DialogFooter>
      )}
    </>
  )
}

/**
 * Wording for the history, keyed by event name. It stands below `Facts` but is read only when that
 * renders, after the module has been evaluated.
 */
const historyWords = {
  created: 'booked',
  requested: 'asked for',
  rescheduled: 'moved',
  handed_on: 'handed on',
  expired: 'let lapse',
  no_show: 'missed',
}

/** Copies a value, and says so for a moment. */
function CopyButton({ text, label }: { text: string; label: string }) {
  // Swaps the icon and the text together for two seconds. With the label "Meeting link" the button
  // reads "Copy meeting link", then "Copied!", then the first text again.
  const [isCopied, setCopied] = useState(false)
  const copy = async () => {
    // Stops when `copyText` reports no success, so the button never claims a copy that was not
    // made.
    if (!(await copyText(text, `${label} copied`))) return
    setCopied(true)
    setTimeout(() => setCopied(false), 2000)
  }
  return (
    <Button variant="link" size="sm" className="px-0" onClick={copy}>
      {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
      {isCopied ? 'Copied!' : `Copy ${label.toLowerCase()}`}
    </Button>
  )
}

interface DetailRowProps {
  icon: LucideIcon
  label: string
  children: ReactNode
}

/**
 * `icon` is renamed to `Icon` because JSX takes a lowercase tag for a plain HTML element. The icon
 * is hidden from screen readers, as the label already carries the meaning.
 */
export const DetailRow = ({ icon: Icon, label, children }: DetailRowProps) => (
  <div className="flex gap-3">
    <span className="grid size-8 shrink-0 place-items-center rounded-md bg-accent text-muted-foreground">
      <Icon aria-hidden className="size-4" />
    </span>
    <div className="min-w-0">
      <p className="text-muted-foreground text-xs">{label}</p>
      <div>{children}</div>
    </div>
  </div>
)
