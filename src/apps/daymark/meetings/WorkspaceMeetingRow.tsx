/*
 * Draws one occurrence of a meeting as a row with its day, times, place and link, and a menu to
 * copy, edit or delete. The callbacks given and the presence of a link decide which entries the
 * menu has. Editing opens `ScheduleMeetingDialog` filled from this occurrence, and both callbacks
 * get the meeting's id, not a date. The row's own state is only whether the dialog is open and
 * whether a deletion is under way.
 */
import { Copy, Ellipsis, Link2, MapPin, Pencil, Repeat, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { addDays, dayOf, localToday } from '#lib/day.ts'
import type { MeetingOccurrence } from '../records/meetings.ts'
import type { MeetingForm } from './meetingForm.ts'
import { ScheduleMeetingDialog } from './ScheduleMeetingDialog.tsx'

interface WorkspaceMeetingRowProps {
  /**
   * Also passed to `onUpdate` as `shown`, beside the form: whoever stores the change needs it to
   * tell what was edited from what was merely on display.
   */
  meeting: MeetingOccurrence
  /** Without these, it can only be read. */
  onUpdate?: (id: string, form: MeetingForm, shown: MeetingOccurrence) => Promise<unknown>
  /**
   * May return a promise or not; the row awaits it either way.
   */
  onDelete?: (id: string) => unknown
}

/**
 * 'none' has no entry, so the lookup gives undefined and the row writes no rhythm.
 */
const words: Record<string, string> = { daily: 'Daily', weekly: 'Weekly', monthly: 'Monthly' }

/** One time at which a meeting takes place. What is changed here is changed for the whole series. */
export function WorkspaceMeetingRow({ meeting, onUpdate, onDelete }: WorkspaceMeetingRowProps) {
  const { time, inWords } = useNotation()
  const [isEditing, setEditing] = useState(false)
  const [isBusy, setBusy] = useState(false)
  const { occurrenceDate, isRecurring, meeting_link: link, location } = meeting
  const day = dayOf(occurrenceDate)
  const today = localToday()
  // Compares calendar days, not spans of 24 hours: at 23:00 a meeting at 01:00 is two hours away
  // and reads 'Tomorrow'. Past days, and those after tomorrow, get weekday and date.
  const dayName =
    day === today
      ? 'Today'
      : day === addDays(today, 1)
        ? 'Tomorrow'
        : inWords(occurrenceDate, { weekday: 'short', day: 'numeric', month: 'short' })
  // The empty text only satisfies the type: both places that call this are drawn only when there
  // is a link.
  const copy = () => copyText(link ?? '', 'Meeting link copied')
  // Brings its own leading space, so the entries read 'Edit series' and 'Delete series', or just
  // 'Edit' and 'Delete' for a single meeting.
  const series = isRecurring ? ' series' : ''
  const remove = async () => {
    // Disables the delete entry until the callback has settled, so that a second click does not
    // start another deletion.
    setBusy(true)
    try {
      // Awaited, so the row stays busy for as long as the callback takes, including any question
      // it asks first.
      await onDelete?.(meeting.id)
    } finally {
      // The row may well remain, when the deletion fails or is called off, and its entry must work
      // again then. An error still passes on.
      setBusy(false)
    }
  }
  // A row without callbacks and link gets no menu, as it would be empty. The dialog is mounted
  // only while editing, so each opening fills its form afresh from the occurrence.
  return (
    <div className="group/row flex items-start gap-3 px-4 py-3">
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-1.5 font-medium">
          <span className="truncate">{meeting.title}</span>
          {isRecurring && (
            <Repeat aria-label="Repeats" className="size-3.5 shrink-0 text-muted-foreground" />
          )}
        </p>
        <p className="text-muted-foreground">
          {dayName} · {time(meeting.starts_at)} - {time(meeting.ends_at)}
          {words[meeting.recurrence_type] && (
            <span className="text-primary"> · {words[meeting.recurrence_type]}</span>
          )}
        </p>
        {(location || link) && (
          <p className="flex items-center gap-2">
            {location && (
              <span className="flex min-w-0 items-center gap-1 text-muted-foreground">
                <MapPin aria-hidden className="size-3.5 shrink-0" />
                <span className="max-w-48 truncate">{location}</span>
              </span>
            )}
            {link && (
              <Button variant="link" size="sm" className="px-0" onClick={copy}>
                <Link2 aria-hidden /> Join link
              </Button>
            )}
          </p>
        )}
      </div>
      {(onUpdate || onDelete || link) && (
        <DropdownMenu
          align="end"
          trigger={<IconButton icon={Ellipsis} label={`Actions for ${meeting.title}`} />}
        >
          {link && (
            <MenuItem icon={Copy} onClick={copy}>
              Copy link
            </MenuItem>
          )}
          {onUpdate && (
            <MenuItem icon={Pencil} onClick={() => setEditing(true)}>
              Edit{series}
            </MenuItem>
          )}
          {onDelete && (
            <MenuItem icon={Trash2} destructive disabled={isBusy} onClick={remove}>
              Delete{series}
            </MenuItem>
          )}
        </DropdownMenu>
      )}
      {isEditing && onUpdate && (
        <ScheduleMeetingDialog
          meeting={meeting}
          onSubmit={(form) => onUpdate(meeting.id, form, meeting)}
          onClose={() => setEditing(false)}
        />
      )}
    </div>
  )
}
