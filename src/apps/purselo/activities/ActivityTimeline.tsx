import { CalendarClock, History } from 'lucide-react'
import { useState } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { useNotation, writeFigure } from '#core/ui/notation.ts'
import { dayIn } from '#lib/zone.ts'
import { useDesk } from '../frame/desk.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundActivity } from '../records/records.ts'
import { activityStyle, activityTypeLabel, isNoted } from './activityTypes.ts'
import { LinkedChip } from './LinkedChip.tsx'
import { useZone } from './useZone.ts'

const atOnce = 50

/** What happened, the latest first. */
export function ActivityTimeline({ activities }: { activities: readonly FundActivity[] }) {
  const [shown, setShown] = useState(atOnce)
  const { date } = useNotation()
  const { activityRowOf } = useDealFlowState()
  const rows = activities.slice(0, shown)
  const authorOf = (id: string) => activityRowOf(id)?.created_by
  const personOf = usePeople(rows.map(({ id }) => authorOf(id)))
  if (activities.length === 0) {
    return (
      <EmptyHint
        icon={History}
        title="Nothing logged yet"
        hint="Calls, meetings and moves between stages stand here."
      />
    )
  }
  return (
    <div className="flex flex-col items-start gap-2">
      <ol className="flex w-full flex-col">
        {rows.map((activity, i) => {
          const day = date(activity.scheduledAt ?? '')
          const isFirst = i === 0 || date(rows[i - 1]!.scheduledAt ?? '') !== day
          return (
            <li key={activity.id}>
              {isFirst && (
                <h3 className="pt-3 pb-1 font-medium text-muted-foreground text-xs">{day}</h3>
              )}
              <ActivityTimelineItem
                activity={activity}
                author={authorOf(activity.id) && personOf(authorOf(activity.id)).name}
              />
            </li>
          )
        })}
      </ol>
      {activities.length > shown && (
        <Button size="sm" variant="outline" onClick={() => setShown(shown + 4 * atOnce)}>
          Show earlier ones ({writeFigure(activities.length - shown)})
        </Button>
      )}
    </div>
  )
}

interface ActivityTimelineItemProps {
  activity: FundActivity
  /** Who logged it. */
  author: string | null | undefined
}

function ActivityTimelineItem({ activity, author }: ActivityTimelineItemProps) {
  const { dealOf, personOf, handleDealClick, canEdit, opened, activityRowOf } = useDealFlowState()
  const { time, shortDay } = useNotation()
  const zone = useZone()
  const { ask } = useDesk()
  const { type, title, description, scheduledAt, followUpAt, isCompleted } = activity
  const { icon: Icon, className } = activityStyle(type)
  const deal = dealOf(activity.dealId)
  const person = personOf(activity.personId)
  const isLate = followUpAt && !isCompleted && Date.parse(followUpAt) < Date.now()
  // In the deal's own panel, a press leads to what was logged.
  const isInPanel = opened?.id === deal?.id
  const press =
    deal && !isInPanel
      ? () => handleDealClick(deal.id)
      : canEdit && !isNoted(activityRowOf(activity.id))
        ? () => ask({ kind: 'activity', id: activity.id })
        : undefined
  return (
    <div className="relative -mx-2 flex min-w-0 items-start gap-3 rounded-md px-2 py-1.5 hover:bg-accent/60">
      <span
        className={cn(
          'mt-0.5 flex size-7 shrink-0 items-center justify-center rounded-md',
          className,
        )}
      >
        <Icon aria-hidden className="size-3.5" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2 gap-y-0.5">
          {press ? (
            <button
              type="button"
              className="wrap-anywhere text-left after:absolute after:inset-0 after:rounded-md"
              onClick={press}
            >
              {title}
            </button>
          ) : (
            <span className="wrap-anywhere">{title}</span>
          )}
          {deal && !isInPanel && <LinkedChip kind="deal">{deal.companyName}</LinkedChip>}
          {person && <LinkedChip kind="person">{person.name}</LinkedChip>}
        </p>
        {description && <p className="line-clamp-2 text-muted-foreground text-xs">{description}</p>}
        <p className="flex flex-wrap items-center gap-x-1.5 text-muted-foreground text-xs tabular-nums">
          {activityTypeLabel(type)} · {scheduledAt && time(scheduledAt)}
          {author && ` · ${author}`}
          {followUpAt && (
            <span className={cn('inline-flex items-center gap-1', isLate && 'text-destructive')}>
              <CalendarClock aria-hidden className="size-3" />
              Follow-up {shortDay(dayIn(zone, followUpAt))}
            </span>
          )}
        </p>
      </div>
    </div>
  )
}
