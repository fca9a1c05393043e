import { useQuery } from '@tanstack/react-query'
import { Copy, Plus, X } from 'lucide-react'
import { type MouseEvent, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { AvailabilitySlot } from '#lib/booking/freeTimes.ts'
import { writeTimeAs } from '#lib/notation.ts'
import { useDaymark } from '../parts/useDaymark.ts'
import { hoursOf, saveHours, type WeekHours } from '../records/ownHours.ts'
import { AvailabilitySlotBar } from './AvailabilitySlotBar.tsx'
import { DaySlotEditor } from './DaySlotEditor.tsx'
import { addSlot, dayWindow, mergeSlots, minutesOf } from './slots.ts'

export const dayNames = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
]

const officeHours: AvailabilitySlot[] = [{ start: '09:00', end: '17:00' }]

export const hourPresets: { key: string; label: string; week: WeekHours }[] = [
  { key: 'office', label: 'Monday to Friday, 9 to 5', week: weekOf([1, 2, 3, 4, 5], officeHours) },
  {
    key: 'mornings',
    label: 'Weekday mornings',
    week: weekOf([1, 2, 3, 4, 5], [{ start: '08:00', end: '12:00' }]),
  },
  {
    key: 'afternoons',
    label: 'Weekday afternoons',
    week: weekOf([1, 2, 3, 4, 5], [{ start: '13:00', end: '18:00' }]),
  },
  { key: 'all', label: 'Every day, 9 to 5', week: weekOf([0, 1, 2, 3, 4, 5, 6], officeHours) },
]

function weekOf(days: readonly number[], slots: AvailabilitySlot[]): WeekHours {
  return Object.fromEntries(dayNames.map((_, day) => [day, days.includes(day) ? slots : []]))
}

interface WeeklyAvailabilityEditorProps {
  /** The hours of one calendar; without, those that hold for all others. */
  calendarId?: string
  /** For use in a dialog. */
  compact?: boolean
}

/** The hours in which somebody can be booked. Each change is saved at once. */
export function WeeklyAvailabilityEditor({ calendarId, compact }: WeeklyAvailabilityEditorProps) {
  const { userId } = useDaymark()
  const { weekStart } = useNotation()
  const query = useQuery(hoursOf(userId, calendarId ?? null))
  const [changed, save] = useSaving((days) => saveHours(days, calendarId ?? null))
  return (
    <QueryView query={query} failure="Your hours could not be loaded.">
      {(stored) => {
        const week = stored || changed ? { ...stored, ...changed } : null
        return week === null ? (
          <Notice
            title={
              calendarId ? 'This calendar goes by your general hours' : 'You can’t be booked yet'
            }
          >
            <p>
              {calendarId
                ? 'Choose hours of its own to change that.'
                : 'Nobody is offered your time before you say when you have some. Begin with one of these:'}
            </p>
            <div className="mt-2 flex flex-wrap gap-2">
              {hourPresets.map(({ key, label, week: preset }) => (
                <Button key={key} variant="outline" size="sm" onClick={() => save(preset)}>
                  {label}
                </Button>
              ))}
            </div>
          </Notice>
        ) : (
          <ul className="flex flex-col divide-y rounded-lg border bg-card">
            {dayNames.map((_, i) => {
              const day = (i + weekStart) % 7
              return (
                <DayRow
                  key={day}
                  day={day}
                  slots={week[day] ?? []}
                  compact={compact}
                  onChange={(slots) => save({ [day]: mergeSlots(slots) })}
                  onCopy={(days) =>
                    save(Object.fromEntries(days.map((each) => [each, week[day] ?? []])))
                  }
                />
              )
            })}
          </ul>
        )
      }}
    </QueryView>
  )
}

/**
 * What was changed and isn't read back yet, and what saves more of it. The next change goes on from what is on screen, and
 * is sent once the one before has arrived: over a slow line, an older one would come last.
 */
function useSaving(send: (days: WeekHours) => Promise<unknown>) {
  const [changed, setChanged] = useState<WeekHours>()
  const waiting = useRef<WeekHours>(undefined)
  const isSending = useRef(false)
  const save = async (days: WeekHours) => {
    setChanged((now) => ({ ...now, ...days }))
    waiting.current = { ...waiting.current, ...days }
    if (isSending.current) return
    isSending.current = true
    while (waiting.current) {
      const next = waiting.current
      waiting.current = undefined
      // Said already. What is stored shows again.
      await send(next).catch(() => {})
    }
    isSending.current = false
    setChanged(undefined)
  }
  return [changed, save] as const
}

interface DayRowProps {
  day: number
  slots: AvailabilitySlot[]
  compact?: boolean
  onChange: (slots: AvailabilitySlot[]) => void
  onCopy: (days: number[]) => void
}

function DayRow({ day, slots, compact, onChange, onCopy }: DayRowProps) {
  const { notation } = useNotation()
  const row = useRef<HTMLDivElement>(null)
  const write = (time: string) => {
    const minutes = minutesOf(time)
    return writeTimeAs([Math.floor(minutes / 60) % 24, minutes % 60], notation.time_format)
  }
  const replace = (i: number, slot: AvailabilitySlot) =>
    onChange(slots.map((each, n) => (n === i ? slot : each)))
  const remove = (i: number) => onChange(slots.filter((_, n) => n !== i))
  const addAt = ({ clientX }: MouseEvent) => {
    const box = row.current?.getBoundingClientRect()
    if (!box) return
    const minute =
      dayWindow.start + ((clientX - box.left) / box.width) * (dayWindow.end - dayWindow.start)
    const next = addSlot(slots, minute)
    if (next) onChange(next)
  }
  const name = dayNames[day]!
  return (
    <li className="flex min-h-12 flex-wrap items-center gap-x-3 gap-y-1 px-3 py-1.5">
      <Switch
        aria-label={`Bookable on ${name}s`}
        checked={slots.length > 0}
        onCheckedChange={(isOn) => onChange(isOn ? officeHours : [])}
      />
      <span className={compact ? 'w-10' : 'w-24'}>{compact ? name.slice(0, 3) : name}</span>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button beside it does the same by keyboard. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above. */}
      <div
        ref={row}
        onClick={addAt}
        className="relative h-9 min-w-40 flex-1 cursor-copy rounded-md bg-muted"
        style={{
          backgroundImage: 'linear-gradient(to right, var(--border) 1px, transparent 1px)',
          backgroundSize: `${(60 / (dayWindow.end - dayWindow.start)) * 100 * 2}% 100%`,
        }}
      >
        {slots.map((slot, i) => (
          <AvailabilitySlotBar
            // biome-ignore lint/suspicious/noArrayIndexKey: hours that are moved stay in hand.
            key={i}
            slot={slot}
            containerRef={row}
            write={write}
            onUpdate={(next) => replace(i, next)}
            onRemove={() => remove(i)}
          />
        ))}
      </div>
      <Popover
        title={`${name}’s hours`}
        className="w-84"
        trigger={
          <Button variant="ghost" size="sm" aria-label={`Type the hours of ${name}`}>
            Edit
          </Button>
        }
      >
        <DaySlotEditor slots={slots} onSlotsChange={onChange} write={write} />
        <ExactHours key={JSON.stringify(slots)} slots={slots} onChange={onChange} />
        <Button variant="ghost" size="sm" className="mt-2" onClick={() => onCopy([1, 2, 3, 4, 5])}>
          <Copy aria-hidden /> Copy to Monday to Friday
        </Button>
      </Popover>
    </li>
  )
}

interface ExactHoursProps {
  slots: AvailabilitySlot[]
  onChange: (slots: AvailabilitySlot[]) => void
}

/** Hours to the minute. They are saved together, since half a change would be another time. */
function ExactHours({ slots, onChange }: ExactHoursProps) {
  const [typed, setTyped] = useState(slots.length > 0 ? slots : officeHours)
  const isFine = typed.every(({ start, end }) => start && end && end > start)
  const set = (i: number, change: Partial<AvailabilitySlot>) =>
    setTyped(typed.map((slot, n) => (n === i ? { ...slot, ...change } : slot)))
  return (
    <div className="flex flex-col gap-2">
      {typed.map((slot, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place while it is typed.
        <div key={i} className="flex items-center gap-1.5">
          <Input
            type="time"
            aria-label="From"
            value={slot.start}
            onValueChange={(start) => set(i, { start })}
          />
          –
          <Input
            type="time"
            aria-label="To"
            value={slot.end === '24:00' ? '00:00' : slot.end}
            // Midnight ends the day.
            onValueChange={(end) => set(i, { end: end === '00:00' ? '24:00' : end })}
          />
          <IconButton
            icon={X}
            label="Remove"
            onClick={() => setTyped(typed.filter((_, n) => n !== i))}
          />
        </div>
      ))}
      <div className="flex justify-between">
        <Button
          variant="ghost"
          size="sm"
          onClick={() => setTyped([...typed, { start: '13:00', end: '17:00' }])}
        >
          <Plus aria-hidden /> Add hours
        </Button>
        <Button size="sm" disabled={!isFine} onClick={() => onChange(typed)}>
          Save
        </Button>
      </div>
    </div>
  )
}
