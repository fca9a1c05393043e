/*
 * Shows a host's public page to a guest: without a slug the list of event types, with one the
 * booking of that type. SharedView loads the page data and hands it down. The booking moves from
 * length to time to form, and the chosen hour lives in the browser's history entry, not in
 * component state, so the back button closes the form. After a booking the guest is taken to the
 * page of that booking.
 */
import { ArrowLeft, ChevronRight, Clock, MapPin } from 'lucide-react'
import { useCallback, useState } from 'react'
import { useLocation, useNavigate, useParams } from 'react-router'
import { SharedView } from '#core/outside/SharedView.tsx'
import { takeLostFocus } from '#core/outside/takeLostFocus.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import type { FreeDays, GuestType, HostPage } from '#lib/booking/guestPage.ts'
import { isOfferedIn, writeMeetingTime } from '#lib/booking/meetingTime.ts'
import { placeNames } from '#lib/booking/places.ts'
import type { Day } from '#lib/day.ts'
import { readNumber, readObject, readText } from '#lib/read.ts'
import { BookingForm } from './BookingForm.tsx'
import { callBooking } from './callBooking.ts'
import { GuestFrame } from './GuestFrame.tsx'
import { TimeChoice } from './TimeChoice.tsx'

/** A host's page, or one event type of it, for whoever has the link. */
export default function BookingPage() {
  const { name = '', slug } = useParams()
  // The key makes React build the view anew when the slug changes, so nothing of the list page
  // carries over to the page of one type.
  return (
    <SharedView<HostPage>
      key={slug}
      from="daymark-page"
      link={{ action: 'open', name, slug }}
      noun="page"
      titleOf={(page) => (page ? `Book with ${page.name}` : 'Book')}
    >
      {(page) => <ReadyPage page={page} name={name} slug={slug} />}
    </SharedView>
  )
}

function ReadyPage({ page, name, slug }: { page: HostPage; name: string; slug?: string }) {
  const { branding, types } = page
  // With a slug, the first type is taken as the one asked for. If the list came back empty,
  // TypeList says that there is nothing to book.
  const [type] = types
  return (
    <GuestFrame
      title={slug && type ? `${type.title} with ${page.name}` : `Book with ${page.name}`}
      branding={branding}
    >
      <header className="mb-8 text-center">
        {page.avatar_url && (
          <img
            src={page.avatar_url}
            alt=""
            className="mx-auto mb-3 size-16 rounded-full object-cover"
          />
        )}
        <h1 dir="auto" className="text-balance font-semibold text-2xl">
          {page.name}
        </h1>
        {!slug && branding?.custom_welcome_text && (
          <p
            dir="auto"
            className="mx-auto mt-2 max-w-xl whitespace-pre-wrap text-pretty text-lg text-muted-foreground"
          >
            {branding.custom_welcome_text}
          </p>
        )}
      </header>
      {slug && type ? <BookType name={name} type={type} /> : <TypeList name={name} types={types} />}
    </GuestFrame>
  )
}

function TypeList({ name, types }: { name: string; types: GuestType[] }) {
  const navigate = useNavigate()
  if (types.length === 0) {
    return (
      <p className="text-center text-lg text-muted-foreground">
        There is nothing to book here at the moment.
      </p>
    )
  }
  // Opening a type keeps the query string of the address, so what the link carried isn't lost on
  // the way.
  return (
    <ul className="mx-auto flex max-w-xl flex-col gap-3">
      {types.map((type) => (
        <li key={type.id}>
          <button
            type="button"
            onClick={() => navigate(`/book/${name}/${type.slug}${location.search}`)}
            className="flex w-full items-center gap-4 rounded-xl border bg-card p-4 text-left hover:border-primary"
          >
            <span
              aria-hidden
              style={{ background: type.color }}
              className="h-10 w-1.5 shrink-0 rounded-full"
            />
            <span className="min-w-0 flex-1">
              <span dir="auto" className="block font-medium text-lg">
                {type.title}
              </span>
              <Facts type={type} minutes={type.duration_minutes} />
            </span>
            <ChevronRight aria-hidden className="size-5 text-muted-foreground" />
          </button>
        </li>
      ))}
    </ul>
  )
}

/**
 * The minutes come separately from the type, because BookType shows the length that the guest has
 * picked, not always the usual one. Missing or empty location details give way to the general name
 * of the place type.
 */
const Facts = ({ type, minutes }: { type: GuestType; minutes: number }) => (
  <span className="flex flex-wrap gap-x-4 gap-y-1 text-muted-foreground">
    <span className="flex items-center gap-1.5">
      <Clock aria-hidden className="size-4" /> {minutes} min
    </span>
    <span className="flex items-center gap-1.5">
      <MapPin aria-hidden className="size-4" />{' '}
      {type.location_details || placeNames[type.location_type]}
    </span>
  </span>
)

/**
 * Holds both stages of booking one type. Choosing a time pushes a history entry with startsAt and
 * minutes, which opens the form; going back pops it and shows the times again. A successful
 * booking replaces that entry, so the back button doesn't return to a form that has already been
 * sent.
 */
function BookType({ name, type }: { name: string; type: GuestType }) {
  const navigate = useNavigate()
  /** The hour whose form is open. It stands in the window's history, for the way back and for a reload. */
  const chosen = readObject(useLocation().state)
  // The usual length joins the others without repeats: 30 with [60, 15, 30] gives 15, 30, 60. The
  // comparator is needed because sort compares as text by default and would put 120 before 15.
  const lengths = [...new Set([type.duration_minutes, ...(type.available_durations ?? [])])].sort(
    (a, b) => a - b,
  )
  // Starts from the length in the history entry, so a reload with the form open keeps, say, 60
  // minutes instead of falling back to the usual 30.
  const [minutes, setMinutes] = useState(() => {
    const before = readNumber(chosen.minutes, type.duration_minutes)
    // Its host may have changed the lengths since.
    return lengths.includes(before) ? before : type.duration_minutes
  })
  // An empty list means the same as none: no limit on time zones.
  const zones = type.allowed_timezones?.length ? type.allowed_timezones : null
  const [ownZone] = useState(() => Intl.DateTimeFormat().resolvedOptions().timeZone)
  const isOffered = isOfferedIn(ownZone, zones)
  // The first allowed zone stands in when the guest's own isn't offered. The assertions rest on
  // isOfferedIn accepting any zone when zones is null, so that this branch is reached only with a
  // list.
  const [zone, setZone] = useState(isOffered ? ownZone : zones![0]!)
  // Without an hour in the history entry this is empty, and the times are shown.
  const startsAt = readText(chosen.startsAt, '')
  const isChoosing = !startsAt
  // Serves as the key of TimeChoice. Raising it discards that component with the times it holds.
  const [takenAway, setTakenAway] = useState(0)
  const { slug } = type
  const { inWords } = useNotation()
  // Keeps its identity until the name, slug or length changes, and a new length needs new times.
  // The zone is an argument, so changing it leaves the function as it is.
  const load = useCallback(
    async (from: Day, to: Day, timezone: string) =>
      (
        await callBooking<{ slots: FreeDays }>({
          action: 'times',
          name,
          slug,
          from,
          to,
          timezone,
          minutes,
        })
      ).slots,
    [name, slug, minutes],
  )
  // Adds the length in milliseconds: 09:00Z and 30 minutes give 09:30Z. The start has to be a
  // valid time, since toISOString throws otherwise.
  const end = startsAt && new Date(Date.parse(startsAt) + minutes * 60_000).toISOString()
  return (
    <div>
      <div className="mb-6 border-b pb-6">
        <h2 dir="auto" className="font-semibold text-xl">
          {type.title}
        </h2>
        <Facts type={type} minutes={minutes} />
        {type.description && (
          <p dir="auto" className="mt-2 max-w-2xl whitespace-pre-wrap text-pretty">
            {type.description}
          </p>
        )}
        {isChoosing && lengths.length > 1 && (
          <fieldset aria-label="How long?" className="mt-4 flex flex-wrap gap-2">
            {lengths.map((length) => (
              <button
                key={length}
                type="button"
                aria-pressed={length === minutes}
                onClick={() => setMinutes(length)}
                className="min-h-10 rounded-full border px-4 aria-pressed:border-primary aria-pressed:bg-primary-tint aria-pressed:text-primary"
              >
                {length} min
              </button>
            ))}
          </fieldset>
        )}
      </div>
      {!isOffered && isChoosing && (
        <Notice className="mb-6">
          This meeting isn’t offered in your time zone, {ownZone.replaceAll('_', ' ')}. If you will
          be in one of {zones!.map((each) => each.replaceAll('_', ' ')).join(', ')}, choose by the
          clocks there.
        </Notice>
      )}
      {/* Stays while the form is open, so that whoever goes back finds the same day. Others may take hours away. */}
      <div hidden={!isChoosing}>
        <TimeChoice
          key={takenAway}
          zone={zone}
          onZone={setZone}
          zones={zones}
          load={load}
          onChoose={(startsAt) => {
            // No path is given, so the guest stays on this page, but the query string must be
            // passed along or it would be dropped. The minutes go with the hour, as the form needs
            // both after a reload.
            navigate({ search: location.search }, { state: { startsAt, minutes } })
            // The page itself doesn't change, so the scroll position would otherwise stay down
            // among the times.
            scrollTo(0, 0)
          }}
        />
      </div>
      {startsAt && end && (
        <div>
          <button
            type="button"
            className="finger-room flex items-center gap-1.5 text-muted-foreground hover:text-foreground"
            onClick={() => navigate(-1)}
          >
            <ArrowLeft aria-hidden className="size-4" /> Another time
          </button>
          <p ref={takeLostFocus} tabIndex={-1} className="mt-3 font-medium text-lg outline-none">
            {writeMeetingTime(startsAt, end, zone, inWords)}
          </p>
          <BookingForm
            name={name}
            type={type}
            startsAt={startsAt}
            minutes={minutes}
            zone={zone}
            onBooked={(token) => navigate(`/booking/${token}?new=1`, { replace: true })}
            onTaken={() => {
              // Going back closes the form, and the new key makes TimeChoice start over, so the
              // hour that was just refused isn't offered from the old list.
              navigate(-1)
              setTakenAway(takenAway + 1)
            }}
          />
        </div>
      )}
    </div>
  )
}
