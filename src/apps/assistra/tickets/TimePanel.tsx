/*
 * Shows the time logged on a ticket, with its totals, and lets people add and delete entries.
 * Durations are seconds throughout: readDuration turns typed text into them, and durationText
 * writes them as hours and minutes. What the dialog reads goes through logTime of
 * useTicketTimeEntries, the hook that also gives the entries and both totals. The dialog is
 * mounted only while isAdding is true, so it starts with empty fields each time.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useHelpdeskAgents } from '../records/agents.ts'
import { useTicketTimeEntries } from '../records/aroundTicket.ts'
import { useHelpdesk } from '../records/desk.ts'

/** "1h 30m" */
const durationText = (seconds: number): string => {
  // Rounds to whole minutes before the hours are split off. 3599 seconds become 60 minutes and so
  // "1h"; rounding after the split would give "60m". As each value is rounded alone, two entries
  // of 90 seconds read "2m" each, but their total "3m".
  const minutes = Math.round(seconds / 60)
  const hours = Math.floor(minutes / 60)
  // Parts that are zero fall away: 5400 seconds give "1h 30m" and 3600 give "1h". Without hours
  // the minutes stay even at zero, so the text is never empty: 20 seconds give "0m".
  return [hours && `${hours}h`, (minutes % 60 || !hours) && `${minutes % 60}m`]
    .filter(Boolean)
    .join(' ')
}

/** Minutes, or hours and minutes as in "1:30", "1h 30m" and "1,5h". */
export function readDuration(text: string): number | undefined {
  // Hours with a decimal point or comma, where the "h" is required: "1,5h" is 1.5 × 3600 = 5400
  // seconds and ".5h" is 1800, while "1.5" alone is refused. Zero, as in "0,0h", becomes
  // undefined.
  const part = /^(\d{0,3})[.,](\d{1,2})\s*h$/i.exec(text.trim())
  if (part) return Math.round(Number(`${part[1]}.${part[2]}`) * 3600) || undefined
  // Both parts are optional, and a number alone counts as minutes: "90" and "1:30" both give 5400
  // seconds, "2h" gives 7200. Minutes may pass 59, so "1:90" is 9000 seconds.
  const [, hours, minutes] =
    /^(?:(\d{1,3})\s*(?:h|:)\s*)?(?:(\d{1,4})\s*m?(?:in)?)?$/i.exec(text.trim()) ?? []
  // Text that doesn't match leaves both parts undefined, and so does empty text, which does match.
  // Both come to 0 here and to undefined below, so callers have one case to handle.
  const seconds = Number(hours ?? 0) * 3600 + Number(minutes ?? 0) * 60
  return seconds > 0 ? seconds : undefined
}

/** How long people worked on a ticket, and how much of it is billed. */
export function TimePanel({ ticketId }: { ticketId: string }) {
  // canEdit allows logging time. Deleting goes by the entry: people may delete their own, and
  // canManage those of others, too.
  const { canEdit, canManage, userId } = useHelpdesk()
  const { entries, logTime, deleteEntry, totalSeconds, billableSeconds } =
    useTicketTimeEntries(ticketId)
  const { agentOf } = useHelpdeskAgents()
  const [isAdding, setAdding] = useState(false)
  return (
    <section aria-label="Time" className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h3 className="font-medium">Time</h3>
        {canEdit && (
          <IconButton
            icon={Plus}
            label="Log time"
            size="icon-sm"
            variant="ghost"
            onClick={() => setAdding(true)}
          />
        )}
      </div>
      {entries.length === 0 ? (
        <p className="text-muted-foreground text-xs">Nothing logged yet</p>
      ) : (
        <>
          <p className="tabular-nums">
            {durationText(totalSeconds)}
            {billableSeconds > 0 && (
              <span className="text-muted-foreground">
                , {durationText(billableSeconds)} billable
              </span>
            )}
          </p>
          <ul className="text-xs">
            {entries.map(({ id, user_id, duration_seconds, is_billable, description }) => (
              <li key={id} className="group flex min-h-7 items-center gap-2">
                <span className="w-14 shrink-0 tabular-nums">{durationText(duration_seconds)}</span>
                <span className="min-w-0 flex-1 truncate text-muted-foreground">
                  {agentOf(user_id)?.display_name ?? 'Someone who left'}
                  {description && `: ${description}`}
                  {is_billable && ' · billable'}
                </span>
                {(user_id === userId || canManage) && (
                  <IconButton
                    icon={Trash2}
                    label="Delete this entry"
                    size="icon-sm"
                    variant="ghost"
                    className="not-group-hover:out-of-sight"
                    onClick={() => deleteEntry(id)}
                  />
                )}
              </li>
            ))}
          </ul>
        </>
      )}
      {isAdding && <TimeDialog onLog={logTime} onClose={() => setAdding(false)} />}
    </section>
  )
}

interface TimeDialogProps {
  /**
   * Taken from the hook, so the dialog follows when logTime changes what it accepts.
   */
  onLog: ReturnType<typeof useTicketTimeEntries>['logTime']
  onClose: () => void
}

function TimeDialog({ onLog, onClose }: TimeDialogProps) {
  const [text, setText] = useState('')
  const [description, setDescription] = useState('')
  const [isBillable, setBillable] = useState(false)
  return (
    <FormDialog
      title="Log time"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        const duration_seconds = readDuration(text)
        // The key "time" is the name of the field below, which ties the message to it. Returning
        // here means that nothing is logged.
        if (!duration_seconds) return { time: 'Write minutes, or hours and minutes like 1:30.' }
        // A description of nothing but spaces is stored as null, not as empty text.
        await onLog({
          duration_seconds,
          is_billable: isBillable,
          description: description.trim() || null,
        })
      }}
    >
      <Field label="Time" name="time" help="Minutes, or hours and minutes like 1:30">
        <Input value={text} onValueChange={setText} />
      </Field>
      <Field label="For what" optional>
        <Input value={description} onValueChange={setDescription} />
      </Field>
      <Checkbox label="Billable" checked={isBillable} onCheckedChange={setBillable} />
    </FormDialog>
  )
}
