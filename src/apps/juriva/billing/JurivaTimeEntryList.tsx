/*
 * Lists time entries one per row, with matter, day, person, duration and, where billable, what the
 * entry is worth. The people's names are looked up for all rows at once, and the rows then ask the
 * returned function for each name. With no entries a short notice takes the list's place.
 */
import { Clock } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { type LegalTimeEntry, worthOf, writeDuration } from '#lib/legal/hours.ts'
import { usePracticePeople } from '../parts/usePracticePeople.ts'

interface JurivaTimeEntryListProps {
  /**
   * Drawn in the order given, with no sorting here, so the caller must pass the newest first.
   */
  entries: readonly LegalTimeEntry[]
  currency: string
}

/** Everything that was worked, newest first. */
export function JurivaTimeEntryList({ entries, currency }: JurivaTimeEntryListProps) {
  const { money, day } = useNotation()
  // Takes the user ids of the whole list, repeats included when somebody logged several entries.
  // It is called before the early return because a hook may not be skipped on some renders.
  const person = usePracticePeople(entries.map(({ user_id }) => user_id))
  // Without this an empty array would leave a bare, empty list on the page.
  if (entries.length === 0) return <EmptyState icon={Clock} title="No entries" />
  return (
    <ul className="flex flex-col gap-2">
      {entries.map((entry) => (
        <li
          key={entry.id}
          className="flex animate-rise items-center gap-3 rounded-lg border bg-card px-3 py-2"
        >
          <span
            className={cn(
              'grid size-8 shrink-0 place-items-center rounded-md',
              entry.billable ? 'bg-success-tint text-success' : 'bg-accent text-muted-foreground',
            )}
          >
            <Clock aria-hidden className="size-4" />
          </span>
          <div className="min-w-0 flex-1">
            <p className="truncate font-medium">{entry.description || 'No description'}</p>
            <p className="truncate text-muted-foreground text-xs">
              {entry.matter} · {day(entry.date)} · {person(entry.user_id)}
            </p>
          </div>
          <div className="shrink-0 text-right tabular-nums">
            <p>{writeDuration(entry.duration_minutes)}</p>
            {entry.billable && <p className="text-primary">{money(worthOf(entry), currency)}</p>}
          </div>
          <Badge tone={entry.billable ? 'success' : 'neutral'} className="max-sm:hidden">
            {entry.billable ? 'Billable' : 'Non-bill'}
          </Badge>
        </li>
      ))}
    </ul>
  )
}
