/*
 * Lets a guest pick a day and then one of its free times, in a zone they can change. For each new
 * `load` or `zone` it searches from today for the first day with something free, and turning the
 * calendar to a month not read yet adds that month's days. What was read lives in one record,
 * where an empty list means a day with nothing free and a missing key means a day not read yet.
 * The switched-off days, the spinner and the "nothing is free" text all rest on that difference.
 */
import { Globe } from 'lucide-react'
import { lazy, Suspense, useCallback, useEffect, useState } from 'react'
import { Calendar } from '#core/ui/Calendar.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import type { FreeDays } from '#lib/booking/guestPage.ts'
import { addDays, addMonths, type Day, localToday } from '#lib/day.ts'
import { writeTimeAs } from '#lib/notation.ts'
import { plural } from '#lib/text.ts'

/** Few choose another zone, and what finds one weighs more than the calendar. */
const TimezonePicker = lazy(async () => ({
  default: (await import('#core/ui/TimezonePicker.tsx')).TimezonePicker,
}))

interface TimeChoiceProps {
  /**
   * Held by the parent; a new one comes back as a prop and starts the search again.
   */
  zone: string
  onZone: (zone: string) => void
  /** To choose among these alone. */
  zones?: readonly string[] | null
  /** The free times of some days. */
  load: (from: Day, to: Day, zone: string) => Promise<FreeDays>
  /**
   * Gets the slot's start in UTC, not the local time written on the button.
   */
  onChoose: (startsAt: string) => void
}

/** So many days are asked for at once: all that a calendar shows of a month. */
const span = 42

/** A day, and then one of its free times. It begins with the first day that has any. */
export function TimeChoice({ zone, onZone, zones, load, onChoose }: TimeChoiceProps) {
  const { notation, inWords } = useNotation()
  const [day, setDay] = useState<Day>()
  // Serves as the calendar's key, so React builds the calendar anew when another first free day is
  // found.
  const [first, setFirst] = useState<Day>()
  // Kept together with the `ask` that read them, which tells whether a late answer still belongs
  // to the present zone.
  const [known, setKnown] = useState<{ ask: unknown; days: FreeDays }>()
  const [failure, setFailure] = useState<string>()
  const [isChoosingZone, setChoosingZone] = useState(false)
  const today = localToday()

  /** The days from one on, those with nothing free too. */
  const ask = useCallback(
    async (from: Day) => {
      // Both ends are included: the first day and 41 more make 42.
      const free = await load(from, addDays(from, span - 1), zone)
      const days = Array.from({ length: span }, (_, i) => addDays(from, i))
      // Days missing from the answer get an empty list, which marks them as read.
      return Object.fromEntries(days.map((one) => [one, free[one] ?? []]))
    },
    [load, zone],
  )
  useEffect(() => {
    // Cleared when the zone changes or the component goes, so that an outdated search sets
    // nothing.
    let isHere = true
    const begin = async () => {
      // Gathers the days of all turns. If the first 42 days are full and day 50 has a time, the
      // second turn ends the search with 84 days known; after three turns, 126 days, it gives up.
      let days: FreeDays = {}
      // Many have nothing free for some weeks.
      for (let from = localToday(), tries = 0; tries < 3; from = addDays(from, span), tries += 1) {
        days = { ...days, ...(await ask(from)) }
        if (!isHere) return
        // The keys stand in the order they were added, which is by date, so the first match is the
        // earliest free day.
        const free = Object.keys(days).find((one) => days[one]?.length)
        // The last turn goes on without a free day, or `known` would stay unset and the spinner
        // would never end.
        if (!free && tries < 2) continue
        setKnown({ ask, days })
        setFirst(free)
        // A day picked before the zone changed is kept if it still has free times. Otherwise the
        // first free day is chosen, or today if there is none.
        setDay((chosen) => (chosen && days[chosen]?.length ? chosen : (free ?? localToday())))
        return
      }
    }
    // Forgets the times of the former zone at once, so the spinner shows instead of hours that no
    // longer apply.
    setKnown(undefined)
    setFailure(undefined)
    begin().catch((error: Error) => isHere && setFailure(error.message))
    return () => {
      isHere = false
    }
  }, [ask])

  // Skips months that are wholly over, and those whose last day is known already: for 1 March, a
  // month on and a day back is 31 March. Before the first search has ended it does nothing.
  const readMonth = (month: Day) => {
    if (!known || addMonths(month, 1) <= today || known.days[addDays(addMonths(month, 1), -1)])
      return
    setFailure(undefined)
    // The current month is read from today on, not from its first day.
    ask(month < today ? today : month).then(
      // Another time zone may have been chosen meanwhile.
      (days) =>
        setKnown((now) => (now?.ask === ask ? { ask, days: { ...now.days, ...days } } : now)),
      (error: Error) => setFailure(error.message),
    )
  }
  const times = day ? known?.days[day] : undefined
  return (
    <div className="grid gap-8 sm:grid-cols-[auto_1fr]">
      <div className="flex flex-col items-start gap-4">
        <Calendar
          key={first ?? 'none'}
          value={day}
          min={today}
          isOff={(one) => known?.days[one]?.length === 0}
          takesFocus={false}
          onMonth={readMonth}
          onSelect={setDay}
        />
        {isChoosingZone ? (
          <Suspense fallback={<Spinner />}>
            <TimezonePicker
              value={zone}
              only={zones}
              showDetectButton={!zones}
              onChange={(next) => {
                setChoosingZone(false)
                onZone(next)
              }}
            />
          </Suspense>
        ) : (
          <button
            type="button"
            className="finger-room flex items-center gap-1.5 text-muted-foreground hover:text-foreground"
            onClick={() => setChoosingZone(true)}
          >
            <Globe aria-hidden className="size-4" /> Times in {zone.replaceAll('_', ' ')}
          </button>
        )}
      </div>
      <div className="min-w-0">
        {day && (
          <h2 className="mb-3 font-medium text-lg">
            {inWords(`${day}T12:00:00`, { weekday: 'long', day: 'numeric', month: 'long' })}
          </h2>
        )}
        {failure && <Notice tone="destructive">{failure}</Notice>}
        {!times && !failure && <Spinner />}
        {times?.length === 0 && (
          <p className="text-muted-foreground">Nothing is free on this day. Try another one.</p>
        )}
        <div className="grid grid-cols-2 gap-2 lg:grid-cols-3">
          {times?.map(({ time, startsAtUtc, spotsLeft }) => {
            // "09:30" becomes 9 and 30, which are then written by the reader's own notation.
            const [hour = 0, minute = 0] = time.split(':').map(Number)
            return (
              <button
                key={startsAtUtc}
                type="button"
                onClick={() => onChoose(startsAtUtc)}
                className="min-h-12 rounded-xl border bg-card px-3 font-medium text-lg hover:border-primary hover:bg-accent"
              >
                {writeTimeAs([hour, minute], notation.time_format)}
                {spotsLeft !== undefined && (
                  <span className="block font-normal text-muted-foreground text-xs">
                    {plural(spotsLeft, 'place')} left
                  </span>
                )}
              </button>
            )
          })}
        </div>
      </div>
    </div>
  )
}
