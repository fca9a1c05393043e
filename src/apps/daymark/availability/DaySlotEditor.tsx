import { Plus, X } from 'lucide-react'
import type { MouseEvent } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { AvailabilitySlot } from '#lib/booking/freeTimes.ts'
import { addSlot, dayWindow, shareOf, timeOf } from './slots.ts'

interface DaySlotEditorProps {
  slots: readonly AvailabilitySlot[]
  onSlotsChange: (slots: AvailabilitySlot[]) => void
  write: (time: string) => string
}

const hourHeight = 18
const hours = Array.from(
  { length: (dayWindow.end - dayWindow.start) / 60 + 1 },
  (_, i) => dayWindow.start + i * 60,
)

/** A day from its first hour to its last: a press adds an hour, and a cross takes hours away. */
export function DaySlotEditor({ slots, onSlotsChange, write }: DaySlotEditorProps) {
  const add = ({ clientY, currentTarget }: MouseEvent) => {
    const { top, height } = currentTarget.getBoundingClientRect()
    const share = (clientY - top) / height
    const next = addSlot(slots, dayWindow.start + share * (dayWindow.end - dayWindow.start))
    if (!next) return
    navigator.vibrate?.(20)
    onSlotsChange(next)
  }
  return (
    <div className="flex gap-2 pt-2 pb-4">
      <div aria-hidden className="relative w-14 shrink-0 text-muted-foreground text-xs">
        {hours
          .filter((_, i) => i % 2 === 0)
          .map((minute) => (
            <span
              key={minute}
              className="absolute right-0 -translate-y-1/2 whitespace-nowrap tabular-nums"
              style={{ top: ((minute - dayWindow.start) / 60) * hourHeight }}
            >
              {write(timeOf(minute))}
            </span>
          ))}
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the fields below do the same by keyboard. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above. */}
      <div
        onClick={add}
        className="relative flex-1 cursor-crosshair rounded-md border bg-muted"
        style={{ height: (hours.length - 1) * hourHeight }}
      >
        {hours.slice(0, -1).map((minute, i) => (
          <span
            key={minute}
            aria-hidden
            className="pointer-events-none absolute inset-x-0"
            style={{ top: i * hourHeight, height: hourHeight }}
          >
            {i > 0 && (
              <span
                className={cn(
                  'absolute inset-x-0 top-0 border-t',
                  minute === 12 * 60 && 'border-muted-foreground',
                )}
              />
            )}
            <span className="absolute inset-x-0 top-1/2 border-t border-dashed opacity-50" />
          </span>
        ))}
        {slots.length === 0 && (
          <p className="pointer-events-none absolute inset-0 flex items-center justify-center gap-1.5 text-muted-foreground text-xs">
            <Plus aria-hidden className="size-3.5" /> Click to add a time slot
          </p>
        )}
        {slots.map((slot, i) => (
          <div
            key={`${slot.start} ${slot.end}`}
            className="absolute inset-x-1 flex items-start justify-between overflow-hidden rounded-sm bg-primary-fill px-2 text-white text-xs leading-[18px]"
            style={{ top: `${shareOf(slot.start)}%`, bottom: `${100 - shareOf(slot.end)}%` }}
          >
            {write(slot.start)} – {write(slot.end)}
            {slots.length > 1 && (
              <button
                type="button"
                aria-label={`Remove ${write(slot.start)} – ${write(slot.end)}`}
                onClick={(event) => {
                  event.stopPropagation()
                  onSlotsChange(slots.filter((_, n) => n !== i))
                }}
              >
                <X aria-hidden className="size-[18px] p-0.5" />
              </button>
            )}
          </div>
        ))}
      </div>
    </div>
  )
}
