/*
 * Shows a popover with a list of ready times and, on a second page, a calendar for any later day.
 * The caller supplies the presets and their texts and gets a single Date back, whichever way it
 * was chosen. With `hasHour` a picked day is only remembered until the user confirms it with an
 * hour; without it the day is taken at once.
 */
import { ArrowLeft, CalendarDays, CalendarRange, Clock, Coffee, Sun, Sunrise } from 'lucide-react'
import { type ReactElement, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Calendar } from '#core/ui/Calendar.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { type MailText, useMailLocale } from '../texts/useMailLocale.tsx'

interface TimeMenuProps {
  trigger: ReactElement
  heading: string
  /**
   * Called with the present time whenever the list is drawn. The ids must differ, as they serve as
   * React keys, and one that is found in `signs` gets its own icon.
   */
  presets: (now: Date) => readonly { id: string; time: Date }[]
  labelOf: (id: string) => MailText
  /** Asks for the hour, too. */
  hasHour?: boolean
  onChoose: (time: Date) => void
}

/** What day or hour a usual time stands for. */
const signs: Partial<Record<string, typeof Clock>> = {
  tomorrow: Sun,
  tomorrowMorning: Sunrise,
  tomorrowAfternoon: Sun,
  thisWeekend: Coffee,
  nextWeek: CalendarRange,
  mondayMorning: CalendarRange,
}

/**
 * A date and time without a zone is read as local time, so '09:00' means nine o'clock where the
 * user is. `time` must have hours and minutes only, since the seconds are added here.
 */
const momentOf = (day: Day, time: string): Date => new Date(`${day}T${time}:00`)

/** Offers a few times that people mean most, and any other day. */
export function TimeMenu({ trigger, heading, presets, labelOf, hasHour, onChoose }: TimeMenuProps) {
  const { t, locale } = useMailLocale()
  const [isOpen, setOpen] = useState(false)
  // Which page shows: false for the presets, true for the calendar.
  const [picks, setPicks] = useState(false)
  // Used only with `hasHour`, and undefined until a day is picked, which keeps the confirm button
  // off.
  const [day, setDay] = useState<Day>()
  const [hour, setHour] = useState('09:00')
  // Presets, calendar and confirm button all end here. It goes back to the first page, so that the
  // next opening starts with the presets again.
  const choose = (time: Date) => {
    setOpen(false)
    setPicks(false)
    onChoose(time)
  }
  const written = (time: Date) =>
    time.toLocaleString(locale, {
      weekday: 'short',
      month: 'short',
      day: 'numeric',
      hour: 'numeric',
      minute: '2-digit',
    })
  // The calendar begins tomorrow, so a picked day lies ahead whatever its hour. An emptied time
  // input gives '', from which no valid Date can be made, so the button needs both day and hour.
  return (
    <Popover
      trigger={trigger}
      title={heading}
      open={isOpen}
      onOpenChange={setOpen}
      className="w-72"
    >
      {picks ? (
        <div className="grid gap-2">
          <Button variant="ghost" size="sm" className="w-fit" onClick={() => setPicks(false)}>
            <ArrowLeft aria-hidden className="rtl:rotate-180" />
            {t('time.back')}
          </Button>
          <Calendar
            value={day}
            min={addDays(localToday(), 1)}
            onSelect={(picked) => (hasHour ? setDay(picked) : choose(momentOf(picked, '09:00')))}
          />
          {hasHour && (
            <>
              <Field label={t('time.hour')}>
                <Input type="time" value={hour} onValueChange={setHour} />
              </Field>
              <Button disabled={!day || !hour} onClick={() => day && choose(momentOf(day, hour))}>
                {t('time.confirm')}
              </Button>
            </>
          )}
        </div>
      ) : (
        <div className="grid">
          {presets(new Date()).map(({ id, time }) => {
            // An id without a sign of its own gets the plain clock, so callers may bring other
            // presets.
            const Sign = signs[id] ?? Clock
            return (
              <Button
                key={id}
                variant="ghost"
                className="justify-start"
                onClick={() => choose(time)}
              >
                <Sign aria-hidden />
                {t(labelOf(id))}
                <span className="ms-auto text-muted-foreground text-xs">{written(time)}</span>
              </Button>
            )
          })}
          <Button variant="ghost" className="justify-start border-t" onClick={() => setPicks(true)}>
            <CalendarDays aria-hidden />
            {t('time.pickDate')}
          </Button>
        </div>
      )}
    </Popover>
  )
}
