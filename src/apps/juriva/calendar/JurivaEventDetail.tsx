/*
 * Shows one date in a small dialog: kind, day, hours, place, matter, notes and urgency, each only
 * where there is something to show. It holds no state and changes nothing itself; edit, delete,
 * close and the way to the matter are all handed to the caller. Optional handlers double as
 * permissions, since a button without its handler is not drawn.
 */
import { CalendarDays, Clock, FileText, MapPin, Pencil, Trash2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import type { PracticeEvent } from '../records/events.ts'
import { hoursOf } from './eventTime.ts'
import { typeOf } from './eventTypes.ts'

interface JurivaEventDetailProps {
  event: PracticeEvent
  /** The name of its matter. */
  matter?: string
  /**
   * Reached through the matter's name, so it cannot be called when matter is missing.
   */
  onMatter: () => void
  /**
   * Left out by the calendar for people who may not edit, as is onDelete.
   */
  onEdit?: () => void
  /**
   * Called at once on the click, with no question asked here first; a caller who wants one has to
   * ask it.
   */
  onDelete?: (id: string) => void
  /**
   * Has to make the caller stop rendering this dialog, because open is fixed to true and the
   * dialog cannot close on its own.
   */
  onClose: () => void
}

/** Everything about one date. */
export function JurivaEventDetail(props: JurivaEventDetailProps) {
  const { event, matter, onMatter, onEdit, onDelete, onClose } = props
  const write = useNotation()
  const { label, icon: Icon, tone, color } = typeOf(event.event_type)
  // Already names the city where the event's clock is not the reader's. A start of 09:30, an end
  // of 11:00 and the zone America/New_York, read in Berlin, give '09:30 — 11:00 in New York' in
  // 24-hour notation.
  const hours = hoursOf(event, write)
  // Pairs of icon and text, drawn in this order; a pair whose text is null or empty is skipped, so
  // a milestone without a day has no calendar line. as const keeps each pair a tuple, without
  // which the icon and text types would blur into one when taken apart below.
  const lines = [
    [CalendarDays, event.starts_on && write.day(event.starts_on)],
    [Clock, hours],
    [MapPin, event.location],
  ] as const
  return (
    <Dialog
      open
      onOpenChange={onClose}
      size="sm"
      title={
        <span className="flex items-center gap-3">
          <span className="grid size-10 shrink-0 place-items-center rounded-md border">
            <Icon aria-hidden className="size-5" style={{ color }} />
          </span>
          <span className="min-w-0">
            {event.title} <Badge tone={tone}>{label}</Badge>
          </span>
        </span>
      }
    >
      <DialogBody className="flex flex-col gap-3">
        {lines.map(
          ([LineIcon, text]) =>
            text && (
              <p key={text} className="flex items-center gap-2">
                <LineIcon aria-hidden className="size-4 text-muted-foreground" /> {text}
              </p>
            ),
        )}
        {matter && (
          <button
            type="button"
            onClick={onMatter}
            className="flex items-center gap-2 self-start rounded-sm text-left hover:underline"
          >
            <FileText aria-hidden className="size-4 text-muted-foreground" /> {matter}
          </button>
        )}
        {event.description && (
          <p className="wrap-anywhere whitespace-pre-wrap rounded-md bg-muted p-3">
            {event.description}
          </p>
        )}
        {event.is_urgent && (
          <Badge tone="destructive" className="self-start">
            Urgent Deadline
          </Badge>
        )}
      </DialogBody>
      <DialogFooter>
        {onDelete && (
          <Button
            variant="outline"
            className="mr-auto text-destructive"
            onClick={() => onDelete(event.id)}
          >
            <Trash2 aria-hidden /> Delete
          </Button>
        )}
        {onEdit && (
          <Button variant="outline" onClick={onEdit}>
            <Pencil aria-hidden /> Edit
          </Button>
        )}
        <DialogClose>Close</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
