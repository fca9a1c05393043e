/*
 * Shows the time that went into one task: the total beside the estimate, a form for hours written
 * down by hand, and the entries themselves. Total and list come from the same query, so they speak
 * of the same entries. The form holds its own text and saves through addManualEntry, while a row
 * is removed through deleteEntry. Whether the form appears depends on the project that useProject
 * finds.
 */
import { Clock, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { type Day, localToday } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { formatMinutes, readMinutes } from '#lib/tasks/clock.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { addManualEntry, deleteEntry, useTaskEntries } from '../hours/timeEntries.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'

/** The hours that went into a task, and a way to write down some. */
export function TaskHours({ task }: { task: WorkstepTask }) {
  // Only userId decides on the delete button, which stands on one's own entries. canEdit governs
  // the form.
  const { userId } = useWorkstepApp()
  const { canEdit } = useProject()
  const query = useTaskEntries(task.id)
  // Until the query has data, and when it fails, this is an empty list. The total is drawn outside
  // QueryView and so needs something to add up in those states too.
  const entries = query.data ?? []
  const nameOf = usePeople(entries.map(({ user_id }) => user_id))
  // Minutes are added up before they are formatted: entries of 90 and 45 reach formatMinutes as a
  // single 135.
  const total = sum(entries.map(({ duration_minutes }) => duration_minutes))
  return (
    <div className="flex flex-col gap-3">
      <p className="flex items-baseline gap-2">
        <span className="font-semibold text-lg tabular-nums">{formatMinutes(total)}</span>
        {task.estimated_hours !== null && (
          <span className="text-muted-foreground text-xs">
            of {task.estimated_hours}h estimated
          </span>
        )}
      </p>
      {canEdit && <ManualEntry taskId={task.id} />}
      <QueryView
        query={query}
        failure="The hours could not be loaded."
        empty={
          <EmptyHint
            icon={Clock}
            title="No hours yet"
            hint="Start the timer, or write them down."
          />
        }
      >
        {(found) => (
          <ul>
            {found.map(({ id, user_id, day, duration_minutes, description }) => (
              <li key={id} className="flex min-h-9 items-center gap-2 border-b">
                <span className="min-w-0 flex-1">
                  <span className="block truncate">{nameOf(user_id).name}</span>
                  {description && (
                    <span className="block truncate text-muted-foreground text-xs">
                      {description}
                    </span>
                  )}
                </span>
                <span className="text-muted-foreground text-xs">{writeDay(day)}</span>
                <span className="w-14 text-right tabular-nums">
                  {formatMinutes(duration_minutes)}
                </span>
                {user_id === userId && (
                  <IconButton
                    icon={Trash2}
                    size="icon-sm"
                    label="Delete entry"
                    onClick={() => deleteEntry(id)}
                  />
                )}
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </div>
  )
}

/**
 * The length stays in state as the text that was typed and is read again on each render, so the
 * button and the submit go by the same number.
 */
function ManualEntry({ taskId }: { taskId: string }) {
  const [minutes, setMinutes] = useState('')
  // The function itself is passed, so React calls it once, on mount. The chosen day then stays put
  // past midnight, while the picker's max is worked out anew on each render.
  const [day, setDay] = useState<Day>(localToday)
  const [note, setNote] = useState('')
  const [busy, run] = useBusy()
  // Text that cannot be read counts as 0, which the lower bound below turns away.
  const length = readMinutes(minutes) ?? 0
  // One minute at least, one whole day at most: 90 passes, 0 and 1441 do not.
  const canAdd = length >= 1 && length <= 1440
  const add = () =>
    run(async () => {
      // The rule is checked here as well, so that saving does not lean on the button being
      // disabled.
      if (!canAdd) return
      await addManualEntry({
        task_id: taskId,
        duration_minutes: length,
        day,
        description: note.trim() || null,
      })
      // Reached once the entry is saved. If saving throws, the text stays in the fields for
      // another try. The day is kept either way, which helps when writing down several entries for
      // it.
      setMinutes('')
      setNote('')
    })
  return (
    <form
      className="grid grid-cols-2 gap-2"
      onSubmit={(event) => {
        // Without this the browser would send the form itself and reload the page.
        event.preventDefault()
        void add()
      }}
    >
      <Input
        aria-label="How long"
        placeholder="1h 30m, 1:30 or 90"
        value={minutes}
        onValueChange={setMinutes}
      />
      <DatePicker
        aria-label="Day"
        value={day}
        max={localToday()}
        onValueChange={(next) => next && setDay(next)}
      />
      <Input
        aria-label="Note"
        placeholder="What was it?"
        value={note}
        maxLength={5000}
        onChange={(event) => setNote(event.target.value)}
      />
      <Button type="submit" variant="outline" busy={busy} disabled={!canAdd}>
        Add hours
      </Button>
    </form>
  )
}
