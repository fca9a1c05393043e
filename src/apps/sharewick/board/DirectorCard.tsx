import { format, parseISO } from 'date-fns'
import { Trash2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { localToday } from '#lib/day.ts'
import { boardTerm } from '#lib/equity/board.ts'
import { initials } from '#lib/text.ts'
import type { BoardSeat } from '../records/boardSeats.ts'
import { roleOf } from './boardRoles.ts'

export function DirectorCard({ seat, onRemove }: { seat: BoardSeat; onRemove?: () => void }) {
  const role = roleOf(seat.role)
  const term = boardTerm(seat.term_end_date, localToday())
  return (
    <article className="group flex h-full gap-3 rounded-lg border bg-card p-4">
      <Badge tone={role.tone} className="size-9 justify-center rounded-md">
        <span aria-hidden>{initials(seat.director_name)}</span>
      </Badge>
      <div className="min-w-0 flex-1">
        <h2 className="flex items-center gap-2 font-medium">
          <span className="truncate">{seat.director_name}</span>
          {seat.is_independent && <Badge tone="success">Independent</Badge>}
        </h2>
        <p className="text-muted-foreground">
          {role.label}
          {seat.committee && `, ${seat.committee}`}
        </p>
        <div className="mt-2 text-muted-foreground text-xs">
          {seat.appointed_by && <p>Appointed by: {seat.appointed_by}</p>}
          {seat.appointed_date && <p>Since: {format(parseISO(seat.appointed_date), 'MMM yyyy')}</p>}
          {seat.term_end_date && (
            <p
              className={cn(
                term?.state === 'expired' && 'text-destructive',
                term?.state === 'ending' && 'text-warning',
              )}
            >
              Term ends: {format(parseISO(seat.term_end_date), 'MMM d, yyyy')}
              {term?.state === 'expired' && ' (expired)'}
              {term?.state === 'ending' && ` (${term.daysLeft}d left)`}
            </p>
          )}
        </div>
      </div>
      {onRemove && (
        <IconButton
          icon={Trash2}
          label={`Remove ${seat.director_name}`}
          size="icon-sm"
          className="-mt-1 -mr-1 not-group-hover:out-of-sight"
          onClick={onRemove}
        />
      )}
    </article>
  )
}
