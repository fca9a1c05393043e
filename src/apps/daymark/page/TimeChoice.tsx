import { Globe } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { Calendar } from '#core/ui/Calendar.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { TimezonePicker } from '#core/ui/TimezonePicker.tsx'
import type { FreeDays } from '#lib/booking/guestPage.ts'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { writeTimeAs } from '#lib/notation.ts'
import { plural } from '#lib/text.ts'

interface TimeChoiceProps {
  zone: string
  onZone: (zone: string) => void
  /** The free times of some days. */
  load: (from: Day, to: Day, zone: string) => Promise<FreeDays>
  onChoose: (startsAt: string) => void
}

/** So many days are asked for at once. */
const span = 14

/** A day, and then one of its free times. It begins with the first day that has any. */
export function TimeChoice({ zone, onZone, load, onChoose }: TimeChoiceProps) {
  const { notation, inWords } = useNotation()
  const [day, setDay] = useState<Day>()
  const [days, setDays] = useState<{ from: Day; to: Day; free: FreeDays }>()
  const [failure, setFailure] = useState<string>()
  const [isChoosingZone, setChoosingZone] = useState(false)
  const today = localToday()

  const read = useCallback(
    async (from: Day, isWanted: () => boolean) => {
      setFailure(undefined)
      try {
        // Many have nothing free for some weeks.
        for (let start = from, tries = 0; tries < 5; start = addDays(start, span), tries += 1) {
          const to = addDays(start, span - 1)
          const free = await load(start, to, zone)
          if (!isWanted()) return
          const [first] = Object.keys(free).sort()
          if (!first && tries < 4) continue
          setDays({ from: start, to, free })
          setDay((chosen) => (chosen && free[chosen] ? chosen : (first ?? from)))
          return
        }
      } catch (error) {
        if (isWanted()) setFailure((error as Error).message)
      }
    },
    [load, zone],
  )
  useEffect(() => {
    let isHere = true
    setDays(undefined)
    void read(localToday(), () => isHere)
    return () => {
      isHere = false
    }
  }, [read])

  const choose = (next: Day) => {
    setDay(next)
    if (days && next >= days.from && next <= days.to) return
    setDays(undefined)
    const isWanted = () => true
    void load(next, addDays(next, span - 1), zone).then(
      (free) => isWanted() && setDays({ from: next, to: addDays(next, span - 1), free }),
      (error: Error) => setFailure(error.message),
    )
  }
  const times = day ? days?.free[day] : undefined
  return (
    <div className="grid gap-8 sm:grid-cols-[auto_1fr]">
      <div className="flex flex-col items-start gap-4">
        <Calendar
          key={days?.from ?? 'none'}
          value={day}
          min={today}
          takesFocus={false}
          onSelect={choose}
        />
        {isChoosingZone ? (
          <TimezonePicker
            value={zone}
            onChange={(next) => {
              setChoosingZone(false)
              onZone(next)
            }}
          />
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
        {!days && !failure && <Spinner />}
        {days && !times?.length && (
          <p className="text-muted-foreground">Nothing is free on this day. Try another one.</p>
        )}
        <div className="grid grid-cols-2 gap-2 lg:grid-cols-3">
          {times?.map(({ time, startsAtUtc, spotsLeft }) => {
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
