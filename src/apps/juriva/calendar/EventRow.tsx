/*
 * Draws one date as a list row with a checkbox to tick it off and a button that opens it. The
 * second line joins lateness, day, hours, matter and place, leaving out whatever is missing.
 * Ticking writes through setDone with the current user, and the row shows the new state once the
 * event it is given has changed.
 */
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { useJuriva } from '../parts/useJuriva.ts'
import { isLate, type PracticeEvent, setDone } from '../records/events.ts'
import { hoursOf } from './eventTime.ts'
import { typeOf } from './eventTypes.ts'

interface EventRowProps {
  event: PracticeEvent
  /** Beside the date: whose it is, where several matters are listed. */
  matter?: string
  /** Nobody has to see to it any more, though nobody did it. */
  isSettled?: boolean
  /**
   * Without it the button is disabled and the row is just for reading and ticking.
   */
  onOpen?: () => void
}

/** A date that can be ticked off. */
export function EventRow({ event, matter, isSettled, onOpen }: EventRowProps) {
  // canEdit guards the checkbox alone; opening the row does not depend on it.
  const { canEdit, userId } = useJuriva()
  const write = useNotation()
  const { title, event_type, starts_on, done_at, location, is_urgent } = event
  const { icon: Icon, color } = typeOf(event_type)
  // A settled date is not marked late, whatever isLate would say, so a closed matter's old dates
  // need not show in red.
  const late = !isSettled && isLate(event)
  // hoursOf gives an empty string where there is no start time, and the filter below drops it, so
  // no stray dot is left between day and matter.
  const when = [starts_on ? write.day(starts_on) : 'No day yet', hoursOf(event, write)]
  return (
    <li className="flex items-center gap-3 px-3 py-2">
      <Checkbox
        aria-label={`${title} is done`}
        checked={done_at !== null}
        disabled={!canEdit}
        onCheckedChange={(isDone) => void setDone(event, isDone, userId)}
      />
      <button
        type="button"
        disabled={!onOpen}
        onClick={onOpen}
        className="flex min-w-0 flex-1 items-center gap-3 rounded-sm text-left"
      >
        <Icon aria-hidden className="size-4 shrink-0" style={{ color }} />
        <span className="min-w-0 flex-1">
          <span
            className={cn(
              'block truncate',
              done_at ? 'text-muted-foreground line-through' : 'font-medium',
            )}
          >
            {title}
          </span>
          <span
            className={cn(
              'block truncate text-muted-foreground text-xs',
              late && 'text-destructive',
            )}
          >
            {[late && 'Late', ...when, matter, location].filter(Boolean).join(' · ')}
          </span>
        </span>
        {is_urgent && !done_at && <span className="text-destructive text-xs">Urgent</span>}
      </button>
    </li>
  )
}
