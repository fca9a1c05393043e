/*
 * Shows a button whose popover has three faces: the running snooze with a way to end it, the
 * presets, or a calendar. Which one appears follows from snoozedUntil and from isPicking. A choice
 * from presets or calendar goes through choose, which closes the popover and then calls onSnooze.
 * The component stores nothing about the ticket; the button changes once the parent passes a new
 * snoozedUntil.
 */
import { AlarmClock, ArrowLeft, CalendarDays } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Calendar } from '#core/ui/Calendar.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { addDays, localToday } from '#lib/day.ts'
import { momentAt, snoozePresets } from '#lib/support/moments.ts'
import { MomentPresets } from './MomentPresets.tsx'
import { writeWholeMoment } from './writeWholeMoment.ts'

interface SnoozePickerProps {
  /**
   * A time that Date.parse can read, or null for a ticket that was not put off.
   */
  snoozedUntil: string | null
  onSnooze: (moment: Date) => void
  onUnsnooze: () => void
  disabled?: boolean
}

/** Puts a ticket off until a time at which it comes back by itself. */
export function SnoozePicker({ snoozedUntil, onSnooze, onUnsnooze, disabled }: SnoozePickerProps) {
  const [isOpen, setOpen] = useState(false)
  const [isPicking, setPicking] = useState(false)
  // A time that has passed counts as no snooze, even while the ticket still carries it. At 10:00 a
  // value of 09:00 today shows "Snooze" and the presets, one of 11:00 shows "Snoozed". This is
  // worked out at each render, not by a timer of its own.
  const isSnoozed = snoozedUntil !== null && Date.parse(snoozedUntil) > Date.now()
  // Also leaves the calendar, so the next opening begins with the presets. Each way of closing
  // goes through here; a bare setOpen(false) would bring the calendar back.
  const close = () => {
    setOpen(false)
    setPicking(false)
  }
  // The calendar gives a day, to which 09:00 is added. It begins with tomorrow, so that hour still
  // lies ahead for the earliest day. Should momentAt give undefined, the popover stays open and
  // nothing is snoozed.
  const choose = (moment: Date | undefined) => {
    if (!moment) return
    close()
    onSnooze(moment)
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => (open ? setOpen(true) : close())}
      align="end"
      className="w-64"
      trigger={
        <Button variant={isSnoozed ? 'secondary' : 'outline'} size="sm" disabled={disabled}>
          <AlarmClock aria-hidden className={isSnoozed ? 'text-primary' : undefined} />
          {isSnoozed ? 'Snoozed' : 'Snooze'}
        </Button>
      }
    >
      {isSnoozed && snoozedUntil ? (
        <div className="flex flex-col gap-2">
          <p className="font-medium">Snoozed</p>
          <p className="text-muted-foreground">Until {writeWholeMoment(snoozedUntil)}</p>
          <Button
            variant="outline"
            size="sm"
            onClick={() => {
              // Closed first, since the parent's answer to onUnsnooze will swap this face for the
              // presets.
              close()
              onUnsnooze()
            }}
          >
            Remove snooze
          </Button>
        </div>
      ) : isPicking ? (
        <>
          <p className="mb-2 flex items-center gap-1 font-medium">
            <IconButton
              icon={ArrowLeft}
              label="Back"
              variant="ghost"
              size="icon-sm"
              onClick={() => setPicking(false)}
            />
            Pick a date
          </p>
          <Calendar
            min={addDays(localToday(), 1)}
            onSelect={(day) => choose(momentAt(day, '09:00', new Date()))}
          />
        </>
      ) : (
        <>
          <p className="mb-1 font-medium">Snooze until</p>
          <div className="-mx-1 flex flex-col">
            <MomentPresets presets={snoozePresets} onChoose={choose} />
            <Button
              variant="ghost"
              className="justify-start px-2 font-normal"
              onClick={() => setPicking(true)}
            >
              <CalendarDays aria-hidden />
              Pick a date...
            </Button>
          </div>
        </>
      )}
    </Popover>
  )
}
