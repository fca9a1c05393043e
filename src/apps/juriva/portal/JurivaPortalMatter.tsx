/*
 * Draws one matter as a card whose header opens and closes the details. The card holds no state:
 * the parent says whether it is open, and a click reports the id that should be open next. The
 * details are rendered only while open, with progress, steps and dates taken from the matter as
 * given.
 */
import { BriefcaseBusiness, CalendarDays, ChevronRight, Clock } from 'lucide-react'
import { useId } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { matterStatuses, practiceLabel } from '#lib/legal/practice.ts'
import type { PortalMatter } from './portalMatter.ts'

/**
 * The parent keeps the open id, which lets it allow one open card among many.
 */
interface JurivaPortalMatterProps {
  matter: PortalMatter
  isOpen: boolean
  /** Sets the id of the open matter, or none. */
  onToggle: (id: string | undefined) => void
}

/** How a matter stands. The client's page and the house show the same. */
export function JurivaPortalMatter({ matter, isOpen, onToggle }: JurivaPortalMatterProps) {
  // The next deadline and the last update aren't taken out here; they are read from the matter
  // where they are shown.
  const { id, title, number, practice, attorney, status, description, progress, milestones } =
    matter
  // The deadline may be missing and then reads “none”, so day is called only when there is one.
  // The last update is formatted with date in every case.
  const { day, date } = useNotation()
  // Ties the button to its details for screen readers. Several cards stand on one page, so a fixed
  // id would occur more than once.
  const body = useId()
  // The cast doesn't guarantee a known status. For one without an entry this is undefined, and the
  // badge then shows the raw status without a tone.
  const look = matterStatuses[status as keyof typeof matterStatuses]
  // Progress is a percentage: 40 is printed as 40%, announced as 40 out of 100, and fills 40% of
  // the bar. Steps are numbered from their position, so the third shows 3 until it is done and a
  // tick afterwards. Those circles are hidden from screen readers, which is why a done step also
  // carries the unseen text “(done)”. A matter without steps gets no list at all. Clicking the
  // header of an open card reports undefined, which closes it.
  return (
    <Card className="p-0">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={body}
        onClick={() => onToggle(isOpen ? undefined : id)}
        className="flex w-full items-center gap-3 rounded-lg p-4 text-left"
      >
        <BriefcaseBusiness aria-hidden className="size-5 shrink-0 text-primary" />
        <span className="min-w-0 flex-1">
          <span className="wrap-anywhere block font-medium">
            {title} <span className="text-muted-foreground text-xs">({number})</span>
          </span>
          <span className="block truncate text-muted-foreground">
            {practiceLabel(practice)}
            {attorney && ` · Atty: ${attorney}`}
          </span>
        </span>
        <Badge tone={look?.tone}>{look?.label ?? status}</Badge>
        <ChevronRight
          aria-hidden
          className={cn('size-4 shrink-0 transition-transform', isOpen && 'rotate-90')}
        />
      </button>
      {isOpen && (
        <div id={body} className="flex animate-appear flex-col gap-4 px-4 pb-4">
          {description && <p className="wrap-anywhere whitespace-pre-wrap">{description}</p>}
          <div>
            <p className="flex justify-between">
              <span>Progress</span>
              <span className="tabular-nums">{progress}%</span>
            </p>
            <div
              role="progressbar"
              aria-label="Progress"
              aria-valuenow={progress}
              aria-valuemin={0}
              aria-valuemax={100}
              className="mt-1.5 h-2 overflow-hidden rounded-full bg-accent"
            >
              <div className="h-full rounded-full bg-primary" style={{ width: `${progress}%` }} />
            </div>
          </div>
          {milestones.length > 0 && (
            <ol className="flex flex-wrap items-center gap-x-2 gap-y-2">
              {milestones.map(({ label, done }, n) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two steps may be called the same.
                <li key={n} className="flex items-center gap-2">
                  {n > 0 && <span aria-hidden className="h-px w-4 bg-border" />}
                  <span
                    aria-hidden
                    className={cn(
                      'grid size-5 shrink-0 place-items-center rounded-full text-2xs',
                      done ? 'bg-success text-card' : 'bg-accent text-muted-foreground',
                    )}
                  >
                    {done ? '✓' : n + 1}
                  </span>
                  <span className={cn('text-xs', done && 'text-success')}>
                    {label}
                    {done && <span className="sr-only"> (done)</span>}
                  </span>
                </li>
              ))}
            </ol>
          )}
          <p className="flex flex-wrap gap-x-6 gap-y-1 text-muted-foreground text-xs">
            <span className="flex items-center gap-1.5">
              <CalendarDays aria-hidden className="size-3.5" /> Next deadline:{' '}
              {matter.nextDeadline ? day(matter.nextDeadline) : 'none'}
            </span>
            <span className="flex items-center gap-1.5">
              <Clock aria-hidden className="size-3.5" /> Updated: {date(matter.lastUpdate)}
            </span>
          </p>
        </div>
      )}
    </Card>
  )
}
