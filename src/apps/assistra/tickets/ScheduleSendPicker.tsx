/*
 * Lets somebody choose when a written message is to be sent, from presets or by day and time, and
 * gives that moment to onSchedule. Both ways end in choose, which closes the popover first. The
 * sending itself is left to the parent; here only the choice is made.
 */
import { CalendarClock } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { momentAt, schedulePresets } from '#lib/support/moments.ts'
import { MomentPresets } from './MomentPresets.tsx'

interface ScheduleSendPickerProps {
  disabled: boolean
  /**
   * Called once for each choice, with the popover already told to close.
   */
  onSchedule: (moment: Date) => void
}

/** Has what was written sent later. */
export function ScheduleSendPicker({ disabled, onSchedule }: ScheduleSendPickerProps) {
  const [isOpen, setOpen] = useState(false)
  // Null until a day is picked, and as long as it is null the Schedule button stays disabled. Day
  // and time live outside the popover, so closing it doesn't empty them.
  const [day, setDay] = useState<Day | null>(null)
  // A start value, so picking a day is enough: tomorrow with the time untouched goes to momentAt
  // as tomorrow and 09:00, with the present moment as third argument.
  const [time, setTime] = useState('09:00')
  // Presets bring a Date, while the result of momentAt may be undefined. In that case nothing is
  // scheduled and the popover stays open, so that another day or time can be chosen.
  const choose = (moment: Date | undefined) => {
    if (!moment) return
    setOpen(false)
    onSchedule(moment)
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      title="Schedule Send"
      side="top"
      align="end"
      className="w-72"
      trigger={
        <Button
          variant="ghost"
          size="icon"
          disabled={disabled}
          aria-label="Schedule send"
          title="Schedule send"
        >
          <CalendarClock aria-hidden />
        </Button>
      }
    >
      <div className="-mx-1 flex flex-col">
        <MomentPresets presets={schedulePresets} onChoose={choose} />
      </div>
      <fieldset className="mt-2 border-t pt-2">
        <legend className="sr-only">Custom date &amp; time</legend>
        <p aria-hidden className="mb-1.5 text-muted-foreground text-xs">
          Custom date &amp; time
        </p>
        <div className="flex gap-1.5">
          <DatePicker
            aria-label="Day"
            min={localToday()}
            value={day}
            onValueChange={setDay}
            className="min-w-0 flex-1"
          />
          <Input
            type="time"
            aria-label="Time"
            value={time}
            onValueChange={setTime}
            className="w-30"
          />
        </div>
        <Button
          size="sm"
          disabled={!day}
          className="mt-2 w-full"
          onClick={() => day && choose(momentAt(day, time, new Date()))}
        >
          Schedule
        </Button>
      </fieldset>
    </Popover>
  )
}
