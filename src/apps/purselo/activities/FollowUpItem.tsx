import { Check, Clock } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundActivity } from '../records/records.ts'
import { activityStyle } from './activityTypes.ts'
import type { FollowUpGroup } from './followUps.ts'
import { LinkedChip } from './LinkedChip.tsx'

interface FollowUpItemProps {
  activity: FundActivity
  group: FollowUpGroup
}

function dueText(group: FollowUpGroup, followUpAt: string) {
  if (group === 'today') return 'Due today'
  const distance = timeAgo(followUpAt, new Date())
  return group === 'overdue' ? `Overdue by ${distance.replace(/ ago$/, '')}` : distance
}

/** Something to come back to. The circle ends it, and brings it back. */
export function FollowUpItem({ activity, group }: FollowUpItemProps) {
  const { dealOf, handleDealClick, canEdit, changeActivity } = useDealFlowState()
  const { id, type, title, description, followUpAt = '' } = activity
  const { icon: Icon, className } = activityStyle(type)
  const deal = dealOf(activity.dealId)
  const isDone = group === 'completed'
  return (
    <article
      className={cn(
        'relative flex min-w-0 items-start gap-3 rounded-lg border bg-card px-3 py-2.5',
        group === 'overdue' && 'border-destructive/40',
        isDone && 'opacity-60',
      )}
    >
      <span
        className={cn('flex size-8 shrink-0 items-center justify-center rounded-md', className)}
      >
        <Icon aria-hidden className="size-4" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2 gap-y-0.5">
          {deal ? (
            <button
              type="button"
              onClick={() => handleDealClick(deal.id)}
              className={cn(
                'wrap-anywhere text-left font-medium after:absolute after:inset-0 after:rounded-lg',
                isDone && 'text-muted-foreground line-through',
              )}
            >
              {title}
            </button>
          ) : (
            <span
              className={cn(
                'wrap-anywhere font-medium',
                isDone && 'text-muted-foreground line-through',
              )}
            >
              {title}
            </span>
          )}
          {deal && <LinkedChip kind="deal">{deal.companyName}</LinkedChip>}
        </p>
        {description && <p className="truncate text-muted-foreground">{description}</p>}
        <p
          className={cn(
            'flex items-center gap-1 text-muted-foreground text-xs',
            group === 'overdue' && 'text-destructive',
            group === 'today' && 'text-warning',
          )}
        >
          <Clock aria-hidden className="size-3" /> {dueText(group, followUpAt)}
        </p>
      </div>
      <button
        type="button"
        disabled={!canEdit}
        aria-pressed={isDone}
        aria-label={isDone ? `Not done yet: ${title}` : `Done: ${title}`}
        title={isDone ? 'Not done yet' : 'Done'}
        onClick={() =>
          changeActivity(id, { completed_at: isDone ? null : new Date().toISOString() })
        }
        className={cn(
          'relative z-1 mt-1 flex size-6 shrink-0 items-center justify-center rounded-full border-2 enabled:hover:border-success',
          group === 'overdue' && 'border-destructive/60',
          isDone && 'border-success bg-success text-background',
        )}
      >
        {isDone && <Check aria-hidden className="size-3.5" />}
      </button>
    </article>
  )
}
