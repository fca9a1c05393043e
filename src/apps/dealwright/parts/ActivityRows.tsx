/*
 * Lists activities with a button that marks them done or not done, a link to their deal and the
 * moment they are scheduled for. Activities come in from the caller, while deals, the right to
 * edit and the change itself come from useCrm, and useDesk opens a deal. Nothing is held as state
 * here, so a row changes its look when its activity arrives with another completedAt.
 */
import { Check } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { writeDay, writeTime } from '#core/ui/notation.ts'
import { dayOf } from '#lib/day.ts'
import type { Activity, Deal } from '#lib/deals/deal.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { useCrm } from '../records/crm.ts'
import { useDesk } from './desk.ts'
import { activityLooks } from './looks.ts'

interface ActivityRowsProps {
  activities: readonly Activity[]
  empty: string
  /** With the day, where they are of several. */
  hasDays?: boolean
  /** Makes room for the deal. */
  onOpen?: () => void
}

/**
 * A Map lets a row find its deal by id without searching the whole list again. It lives outside
 * the component, so what it remembers is shared by the lists on a page and has to depend on
 * nothing but the deals passed in.
 */
const byId = rememberLast((deals: readonly Deal[]) => new Map(deals.map((deal) => [deal.id, deal])))

/** Some activities below each other. Their sign marks them as done, their deal opens. */
export function ActivityRows({ activities, empty, hasDays = true, onOpen }: ActivityRowsProps) {
  const { deals, canEdit, completeActivity } = useCrm()
  const { openDeal } = useDesk()
  if (activities.length === 0) return <p className="text-muted-foreground">{empty}</p>
  // Taken once per render, so the rows are measured against the same moment. It isn't a timer: a
  // row turns late at the next render after its time has passed.
  const now = new Date().toISOString()
  return (
    <ul className="flex flex-col">
      {activities.map((activity) => {
        // The sign hands completeActivity the opposite of the present state, so a second press
        // takes the first one back. It is disabled for stage_change and for those who may not
        // edit.
        const { id, type, title, description, completedAt, scheduledAt, dealId } = activity
        const { icon: Icon, color } = activityLooks[type]
        // Stays undefined for an activity without a deal, or with one that isn't among the loaded
        // deals; the row then has no link.
        const deal = byId(deals).get(dealId)
        // Compares ISO texts, which sort by time as long as both are in UTC and written alike:
        // 2024-05-01T09:00:00.000Z is before 2024-05-01T10:00:00.000Z. What is completed is never
        // late, however old it is.
        const isLate = !completedAt && scheduledAt < now
        return (
          <li key={id} className="flex min-h-11 items-start gap-2.5 py-1.5">
            <button
              type="button"
              disabled={!canEdit || type === 'stage_change'}
              aria-label={`Mark "${title}" ${completedAt ? 'incomplete' : 'complete'}`}
              onClick={() => completeActivity(id, !completedAt)}
              className="finger-room mt-0.5 flex size-6 shrink-0 items-center justify-center rounded-md hover:ring-2 hover:ring-ring disabled:hover:ring-0"
              style={{ color, background: `color-mix(in oklab, ${color} 14%, var(--card))` }}
            >
              {completedAt ? (
                <Check aria-hidden className="size-3.5" />
              ) : (
                <Icon aria-hidden className="size-3.5" />
              )}
            </button>
            <div className="min-w-0 flex-1">
              <p className={cn('truncate', completedAt && 'text-muted-foreground line-through')}>
                {title}
              </p>
              {description && (
                <p className="line-clamp-2 whitespace-pre-line text-muted-foreground text-xs">
                  {description}
                </p>
              )}
              {deal && (
                <button
                  type="button"
                  onClick={() => {
                    // Runs before the deal opens, so that whatever covers the desk can be gone by
                    // then.
                    onOpen?.()
                    openDeal(deal.id)
                  }}
                  className="min-h-6 max-w-full truncate text-muted-foreground text-xs hover:text-foreground hover:underline"
                >
                  {deal.title}
                </button>
              )}
            </div>
            <span
              className={cn(
                'shrink-0 text-right text-muted-foreground text-xs',
                isLate && 'font-medium text-destructive',
              )}
            >
              {hasDays && `${writeDay(dayOf(new Date(scheduledAt)))}, `}
              {writeTime(scheduledAt)}
            </span>
          </li>
        )
      })}
    </ul>
  )
}
