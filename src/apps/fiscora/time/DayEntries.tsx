import { format, parseISO } from 'date-fns'
import { Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Section } from '#core/ui/Page.tsx'
import type { Day } from '#lib/day.ts'
import { isLocked } from '#lib/projects/timeEntries.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useProjects } from '../projects/projects.ts'
import { entryStatus } from './entryStatus.ts'
import { TimeEntryDialog } from './TimeEntryDialog.tsx'
import { TimesheetStatus } from './TimesheetStatus.tsx'
import { useTaskNames } from './taskNames.ts'
import { deleteEntry, type StoredEntry, updateEntry } from './timeEntries.ts'

interface DayEntriesProps {
  day: Day
  entries: readonly StoredEntry[]
}

/** One day's entries, each with what was done. */
export function DayEntries({ day, entries }: DayEntriesProps) {
  const { projects } = useProjects()
  const taskName = useTaskNames()
  const { figure } = useFinanceFormats()
  const [edited, setEdited] = useState<StoredEntry | 'new'>()
  return (
    <Section
      title={format(parseISO(day), 'EEEE, d MMMM')}
      actions={
        <Button size="sm" variant="outline" onClick={() => setEdited('new')}>
          <Plus aria-hidden /> Log hours
        </Button>
      }
    >
      {entries.length === 0 ? (
        <p className="rounded-lg border border-dashed px-4 py-3 text-muted-foreground">
          Nothing logged on this day yet.
        </p>
      ) : (
        <ul className="divide-y rounded-lg border bg-card">
          {entries.map((entry) => {
            const isClosed = isLocked(entry)
            const project = projects.find(({ id }) => id === entry.project_id)?.name ?? 'Unknown'
            const name = [project, taskName(entry.task_id)].filter(Boolean).join(' · ')
            return (
              <li key={entry.id} className="flex h-10 items-center gap-3 pr-1 pl-4">
                <span title={name} className="w-52 shrink-0 truncate font-medium">
                  {name}
                </span>
                {isClosed ? (
                  <span className="min-w-0 flex-1 truncate">{entry.description}</span>
                ) : (
                  <Description key={entry.description} entry={entry} name={name} />
                )}
                {!entry.is_billable && <Badge>Not billable</Badge>}
                {entryStatus(entry) !== 'unsubmitted' && (
                  <TimesheetStatus status={entryStatus(entry)} />
                )}
                <span className="w-14 shrink-0 text-right font-medium tabular-nums">
                  {entry.timer_started_at ? '' : `${figure(entry.hours)} h`}
                </span>
                <span className="flex w-17 shrink-0 justify-end">
                  {!isClosed && !entry.timer_started_at && (
                    <>
                      <IconButton
                        icon={Pencil}
                        size="icon-sm"
                        label={`Edit ${name}`}
                        onClick={() => setEdited(entry)}
                      />
                      <IconButton
                        icon={Trash2}
                        size="icon-sm"
                        label={`Delete ${name}`}
                        onClick={() => deleteEntry(entry.id)}
                      />
                    </>
                  )}
                </span>
              </li>
            )
          })}
        </ul>
      )}
      {edited && (
        <TimeEntryDialog
          entry={edited === 'new' ? undefined : edited}
          start={{ date: day }}
          onClose={() => setEdited(undefined)}
        />
      )}
    </Section>
  )
}

/** Saved on leaving the field. */
function Description({ entry, name }: { entry: StoredEntry; name: string }) {
  const stored = entry.description ?? ''
  const [typed, setTyped] = useState(stored)
  const save = () => {
    const description = typed.trim()
    if (description !== stored) void updateEntry({ id: entry.id, description }, true)
  }
  return (
    <input
      aria-label={`What was done for ${name}`}
      placeholder="What was done?"
      maxLength={1000}
      value={typed}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={save}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      className="h-7 min-w-0 flex-1 rounded-sm bg-transparent px-1.5 outline-none placeholder:text-muted-foreground hover:bg-accent focus:bg-field focus:ring-1 focus:ring-ring"
    />
  )
}
