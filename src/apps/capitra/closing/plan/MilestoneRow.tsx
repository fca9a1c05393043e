/*
 * Draws one milestone as a line of the plan: a dot to press, the name with its description, the
 * day and a menu. The dot writes the opposite of isDone to the milestones register and keeps no
 * state of its own, so the row changes once it is given the updated milestone. Which row is
 * current is for the parent to say, since a row doesn't know the others.
 */
import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { type CloseMilestone, milestones } from './plan.ts'

interface MilestoneRowProps {
  milestone: CloseMilestone
  /** The first that isn't reached. */
  isCurrent: boolean
  /**
   * Made by the parent's entry editor and merely placed at the end of the row.
   */
  menu: ReactNode
}

/** One day of the plan. A press on its dot says that it is reached. */
export function MilestoneRow({ milestone, isCurrent, menu }: MilestoneRowProps) {
  const { canEdit, today } = useFundraiseState()
  const { shortDay } = useNotation()
  const { id, name, targetDate, isDone, description } = milestone
  // Reached is tested first, so a finished milestone keeps the success colour whatever isCurrent
  // says.
  const color = isDone ? 'text-success' : isCurrent ? 'text-foreground' : 'text-muted-foreground'
  // The day borrows that colour unless the milestone is late, meaning not reached and dated before
  // today; one due today isn't late. Pressing the dot of a reached milestone takes it back.
  return (
    <li
      className={cn(
        'relative flex items-start gap-2 rounded-md py-1.5 pr-1 pl-5',
        isCurrent && 'bg-success-tint',
      )}
    >
      <button
        type="button"
        disabled={!canEdit}
        aria-pressed={isDone}
        aria-label={`${name} is reached`}
        className={cn(
          'finger-room absolute top-2.5 left-0 flex size-4 -translate-x-1/2 items-center justify-center rounded-full border bg-card',
          isDone && 'border-success bg-success text-white',
          isCurrent && 'border-success bg-success ring-4 ring-success/20',
        )}
        onClick={() => void milestones.records.update({ id, isDone: !isDone } as never)}
      >
        {isDone && <Check aria-hidden className="size-3" />}
      </button>
      <div className="min-w-0 flex-1">
        <p className={cn('flex items-center gap-2 font-medium', color)}>
          <span className="truncate">{name}</span>
          {isCurrent && <Badge tone="success">CURRENT</Badge>}
        </p>
        <p className="text-muted-foreground text-xs">{description}</p>
      </div>
      <span
        className={cn(
          'pt-0.5 text-xs tabular-nums',
          !isDone && targetDate < today ? 'text-destructive' : color,
        )}
      >
        {shortDay(targetDate)}
      </span>
      {menu}
    </li>
  )
}
