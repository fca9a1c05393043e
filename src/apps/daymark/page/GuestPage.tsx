/*
 * Shows one booking to the guest who holds its token, and lets them move or cancel it. SharedView
 * opens the booking with the token from the route and hands it to ReadyBooking, which keeps its
 * own copy in state. Every change goes through `callBooking`, and the booking in the answer
 * replaces that copy, so that heading, text and buttons follow the new status. Moving takes two
 * steps, a time picked in TimeChoice and then a confirmation, while cancelling asks for a reason
 * that may stay out. With `new` in the address, Afterwards can also lead the guest on to a page of
 * the host's.
 */
import { CalendarX, CircleCheck, Hourglass } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { useNavigate, useParams } from 'react-router'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideArea } from '#core/outside/OutsideField.tsx'
import { SharedView } from '#core/outside/SharedView.tsx'
import { takeLostFocus } from '#core/outside/takeLostFocus.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import type { FreeDays, GuestBooking } from '#lib/booking/guestPage.ts'
import { writeMeetingTime } from '#lib/booking/meetingTime.ts'
import { placeForGuest } from '#lib/booking/places.ts'
import type { Day } from '#lib/day.ts'
import { callBooking } from './callBooking.ts'
import { GuestFrame } from './GuestFrame.tsx'
import { TimeChoice } from './TimeChoice.tsx'

/** A guest's own booking: where it is, and how it moves or ends. */
export default function GuestPage() {
  const { token = '' } = useParams()
  return (
    <SharedView<GuestBooking>
      from="daymark-page"
      link={{ action: 'booking', token }}
      noun="booking"
      titleOf={(booking) => booking?.title ?? 'Your booking'}
    >
      {(booking) => <ReadyBooking opened={booking} token={token} />}
    </SharedView>
  )
}

/**
 * Only the first host is named, or "Your host" if the list is empty. A status without a case of
 * its own is worded as cancelled.
 */
function headingOf({ status, hosts }: GuestBooking) {
  const [host = 'Your host'] = hosts
  switch (status) {
    case 'confirmed':
      return { icon: CircleCheck, ink: 'text-success', title: 'You are booked' }
    case 'pending':
      return { icon: Hourglass, ink: 'text-warning', title: `${host} will confirm this` }
    case 'rejected':
      return { icon: CalendarX, ink: 'text-muted-foreground', title: `${host} can’t meet you then` }
    case 'expired':
      return {
        icon: CalendarX,
        ink: 'text-muted-foreground',
        title: 'This request wasn’t answered in time',
      }
    default:
      return { icon: CalendarX, ink: 'text-muted-foreground', title: 'This booking was cancelled' }
  }
}

/**
 * Below the heading, `mode` decides what an open booking shows: the two buttons while it is unset,
 * the time choice, or the question for a reason. The end of a newly chosen time is worked out by
 * `endOf`: if the meeting ran from 10:00 to 10:30, choosing 14:00 shows 14:00 to 14:30 before
 * anything is sent.
 */
function ReadyBooking({ opened, token }: { opened: GuestBooking; token: string }) {
  const { inWords } = useNotation()
  // The prop is only the starting value; from then on only the answer to a change replaces the
  // booking.
  const [booking, setBooking] = useState(opened)
  const [mode, setMode] = useState<'moving' | 'cancelling'>()
  /** Another time, before everybody is told of it: on a phone, a finger soon touches the wrong one. */
  const [chosen, setChosen] = useState<string>()
  const [reason, setReason] = useState('')
  const [failure, setFailure] = useState<string>()
  const [busy, setBusy] = useState(false)
  // Read once, at the first render, so the words for a new booking stay even if the address
  // changes later.
  const [isNew] = useState(() => new URLSearchParams(location.search).has('new'))
  const ownZone = Intl.DateTimeFormat().resolvedOptions().timeZone
  // The zone stored with the booking goes before the browser's own. It is used for the time in the
  // heading as well as for the choice of another one.
  const [zone, setZone] = useState(booking.guest_timezone ?? ownZone)
  const { icon: Icon, ink, title } = headingOf(booking)
  const isOpen = ['confirmed', 'pending'].includes(booking.status)
  // A path within the app for booking afresh, offered only once this booking is no longer open.
  const { again } = booking
  const navigate = useNavigate()
  // Must keep its identity between renders: TimeChoice searches anew whenever `load` changes, so a
  // fresh function each time would start the search again with every render.
  const load = useCallback(
    async (from: Day, to: Day, timezone: string) =>
      (
        await callBooking<{ slots: FreeDays }>({
          action: 'booking-times',
          token,
          from,
          to,
          timezone,
        })
      ).slots,
    [token],
  )
  const change = async (asked: object) => {
    // A click while another change is under way is dropped, so the same move or cancellation is
    // not sent twice.
    if (busy) return
    setBusy(true)
    setFailure(undefined)
    try {
      // The token is spread in last, so nothing in `asked` can take its place.
      setBooking(await callBooking<GuestBooking>({ ...asked, token }))
      // Reached only on success. After a failure the mode stays as it was, and a typed reason is
      // still there beside the message.
      setMode(undefined)
    } catch (error) {
      setFailure((error as Error).message)
    } finally {
      // Runs after a failure too: a guest whose move was refused is back at the time choice, which
      // was only hidden and so still has its days loaded.
      setChosen(undefined)
      setBusy(false)
    }
  }
  return (
    <GuestFrame title={booking.title} branding={booking.branding}>
      <div className="mx-auto flex max-w-xl flex-col items-center text-center">
        <Icon aria-hidden className={`size-12 ${ink}`} />
        <h1
          // Named by what became of the booking: it is read out anew whenever that changes.
          key={title}
          ref={takeLostFocus}
          tabIndex={-1}
          className="mt-3 text-balance font-semibold text-2xl outline-none"
        >
          {title}
        </h1>
        <p dir="auto" className="mt-4 font-medium text-lg">
          {booking.title} with {booking.hosts.join(', ')}
        </p>
        <p className="text-lg">
          {writeMeetingTime(booking.starts_at, booking.ends_at, zone, inWords)}
        </p>
        {isOpen && (
          <p className="wrap-anywhere mt-2 text-muted-foreground">
            {booking.meeting_url ? (
              <a href={booking.meeting_url}>{booking.meeting_url}</a>
            ) : (
              placeForGuest(booking, booking.hosts[0] ?? 'Your host')
            )}
          </p>
        )}
        {booking.cancellation_reason && !isOpen && (
          <p dir="auto" className="mt-3 text-muted-foreground">
            “{booking.cancellation_reason}”
          </p>
        )}
        {isOpen && isNew && (
          <p className="mt-4 text-pretty text-muted-foreground">
            {booking.is_mailed && `A letter to ${booking.guest_email} has the details. `}
            {isFramed ? (
              <a href={location.pathname} target="_blank" rel="noopener">
                Move or cancel on a page of its own
              </a>
            ) : (
              'Keep this page’s address: here you can move or cancel.'
            )}
          </p>
        )}
        {isNew && <Afterwards booking={booking} />}
      </div>
      {failure && (
        <Notice tone="destructive" className="mx-auto mt-6 max-w-xl">
          {failure}
        </Notice>
      )}
      {!isOpen && again && (
        <div className="mt-8 flex justify-center">
          <OutsideButton variant="secondary" onClick={() => navigate(again)}>
            Choose another time
          </OutsideButton>
        </div>
      )}
      {isOpen && !mode && (
        <div className="mt-8 flex justify-center gap-3">
          {booking.can_move && (
            <OutsideButton variant="secondary" onClick={() => setMode('moving')}>
              Move
            </OutsideButton>
          )}
          <OutsideButton variant="plain" onClick={() => setMode('cancelling')}>
            Cancel
          </OutsideButton>
        </div>
      )}
      {mode === 'moving' && (
        <section aria-label="Another time" className="mt-8 border-t pt-8">
          <div hidden={chosen !== undefined}>
            <TimeChoice zone={zone} onZone={setZone} load={load} onChoose={setChosen} />
            <OutsideButton variant="plain" className="mt-6" onClick={() => setMode(undefined)}>
              Keep the time
            </OutsideButton>
          </div>
          {chosen && (
            <div className="flex flex-col items-center gap-5 text-center">
              <p className="font-medium text-lg">
                {writeMeetingTime(chosen, endOf(booking, chosen), zone, inWords)}
              </p>
              <div className="flex flex-wrap justify-center gap-3">
                <OutsideButton
                  busy={busy}
                  onClick={() => change({ action: 'move', startsAt: chosen })}
                >
                  Move it there
                </OutsideButton>
                <OutsideButton variant="plain" onClick={() => setChosen(undefined)}>
                  Another time
                </OutsideButton>
              </div>
            </div>
          )}
        </section>
      )}
      {mode === 'cancelling' && (
        <section aria-label="Cancel" className="mx-auto mt-6 max-w-xl">
          <OutsideArea
            label="Why? (optional)"
            maxLength={2000}
            value={reason}
            onChange={({ target }) => setReason(target.value)}
          />
          <div className="mt-5 flex gap-3">
            <OutsideButton busy={busy} onClick={() => change({ action: 'cancel', reason })}>
              Cancel the booking
            </OutsideButton>
            <OutsideButton variant="plain" onClick={() => setMode(undefined)}>
              Keep it
            </OutsideButton>
          </div>
        </section>
      )}
    </GuestFrame>
  )
}

/** Within another website, this page has no address that anybody could keep. */
const isFramed = window.parent !== window

/** A moved meeting keeps its length. */
const endOf = ({ starts_at, ends_at }: GuestBooking, startsAt: string) =>
  new Date(Date.parse(startsAt) + Date.parse(ends_at) - Date.parse(starts_at)).toISOString()

/** Only ordinary addresses: a host wrote them, and a guest's browser follows. */
const addressOf = (value: unknown) =>
  typeof value === 'string' && /^https?:$/.test(URL.parse(value)?.protocol ?? '')
    ? value
    : undefined

/** Where the host leads those who have just booked. */
function Afterwards({ booking }: { booking: GuestBooking }) {
  // Only the first entry of each type counts. The two are independent: a host may have the guest
  // led on by itself, offer a link, or do both.
  const redirect = booking.after.find(({ type }) => type === 'auto_redirect')?.config
  const link = booking.after.find(({ type }) => type === 'confirmation_redirect')?.config
  // Without a readable http or https address this is undefined, and then neither the notice nor
  // the timer appears. A `mailto:` address, for example, is left out.
  const next = addressOf(redirect?.url)
  const offered = addressOf(link?.redirect_url)
  // Three seconds unless the host set a number; a delay of 0 is kept, since only null and
  // undefined fall back.
  const delay = Number(redirect?.delay_seconds ?? 3)
  // Depends on the address and the delay, both plain values, so a new booking object with the same
  // ones does not start the wait again. Leaving the page clears the timer, or the guest would be
  // taken away from wherever they went.
  useEffect(() => {
    if (!next) return
    const timer = setTimeout(() => location.assign(next), delay * 1000)
    return () => clearTimeout(timer)
  }, [next, delay])
  return (
    <>
      {next && (
        <p className="mt-4 text-muted-foreground">You are led on to {new URL(next).host} …</p>
      )}
      {offered && (
        <a
          href={offered}
          className="mt-5 font-medium"
          {...(link?.open_in_new_tab !== false && { target: '_blank', rel: 'noopener' })}
        >
          What comes next
        </a>
      )}
    </>
  )
}
