/*
 * Draws one conflict with both parties, the reason, its severity and its dates. The look comes
 * from severityOf, and the card holds no state: a click hands the conflict to onOpen. The button's
 * after layer is stretched over the card, which must stay relative for that, so the whole card can
 * be clicked while the keyboard meets a single button.
 */
import { ArrowRight, ChevronRight, Clock } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import type { Conflict } from '../records/conflicts.ts'
import { severityOf } from './conflictSeverities.ts'

interface JurivaConflictCardProps {
  conflict: Conflict
  onOpen: (conflict: Conflict) => void
}

/** Two parties that may not both be served, and what became of it. */
export function JurivaConflictCard({ conflict, onOpen }: JurivaConflictCardProps) {
  // Waiver and resolution each have their own date, and neither hides the other: a conflict that
  // was waived and then resolved shows both.
  const { entity_a, entity_b, reason, severity, waived_at, detected_at } = conflict
  // Icon needs its capital, since JSX takes a lower-case name for an HTML tag.
  const { label, icon: Icon, tone, tile, border } = severityOf(severity)
  const { date } = useNotation()
  return (
    <Card interactive className={cn('relative flex items-start gap-3 p-3', border)}>
      <span className={cn('grid size-8 shrink-0 place-items-center rounded-md', tile)}>
        <Icon aria-hidden className="size-4" />
      </span>
      <div className="min-w-0 flex-1">
        <button
          type="button"
          onClick={() => onOpen(conflict)}
          className="flex max-w-full items-center gap-1.5 text-left font-medium after:absolute after:inset-0 after:rounded-lg"
        >
          <span className="truncate">{entity_a}</span>
          <ArrowRight aria-label="and" className="size-3.5 shrink-0 text-muted-foreground" />
          <span className="truncate">{entity_b}</span>
        </button>
        <p className="line-clamp-2 text-muted-foreground">{reason}</p>
        <div className="mt-1.5 flex flex-wrap items-center gap-x-3 gap-y-1 text-muted-foreground text-xs">
          <Badge tone={tone}>{label}</Badge>
          {waived_at && <Badge tone="primary">Waiver Granted</Badge>}
          <span className="flex items-center gap-1">
            <Clock aria-hidden className="size-3" /> {date(detected_at)}
          </span>
          {conflict.resolved_at && (
            <span className="text-success">Resolved by {conflict.resolved_by_name}</span>
          )}
        </div>
      </div>
      <ChevronRight aria-hidden className="mt-2 size-4 shrink-0 text-muted-foreground" />
    </Card>
  )
}
