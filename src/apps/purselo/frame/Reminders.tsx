/*
 * Shows the number of follow-ups that are overdue or due today on a button, and lists them in a
 * popover, the overdue ones first. The last button there switches to the activities view.
 */
import { AlarmClock } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { FollowUpItem } from '../activities/FollowUpItem.tsx'
import { useFollowUps } from '../activities/useFollowUps.ts'
import { useDealFlowState } from '../records/dealFlow.ts'

/**
 * Holds for each of the two groups, so the popover lists up to 40 items.
 */
const most = 20

/** What should have been done, and what is due today, from any view. */
export function Reminders() {
  const { setActiveView } = useDealFlowState()
  const { overdue, today: dueToday } = useFollowUps()
  // Counts the full lists, not the shortened ones: with 25 overdue and 3 due today the button says
  // 28, while 23 items are listed. A single overdue one is enough to turn the number from the
  // warning color to the destructive one.
  const count = overdue.length + dueToday.length
  return (
    <Popover
      align="end"
      trigger={
        // A phone has no room for it beside the title; its home view begins with the same.
        <Button
          variant="ghost"
          size="sm"
          aria-label={`Follow-ups due: ${count}`}
          className="max-sm:hidden"
        >
          <AlarmClock aria-hidden />
          {count > 0 && (
            <span className={overdue.length > 0 ? 'text-destructive' : 'text-warning'}>
              {count}
            </span>
          )}
        </Button>
      }
    >
      <div className="flex max-h-[60dvh] w-80 max-w-full flex-col gap-2 overflow-y-auto p-2">
        {count === 0 && <p className="px-1 text-muted-foreground">Nothing is due today.</p>}
        {overdue.slice(0, most).map((activity) => (
          <FollowUpItem key={activity.id} activity={activity} group="overdue" />
        ))}
        {dueToday.slice(0, most).map((activity) => (
          <FollowUpItem key={activity.id} activity={activity} group="today" />
        ))}
        <Button size="sm" variant="ghost" onClick={() => setActiveView('activities')}>
          All follow-ups
        </Button>
      </div>
    </Popover>
  )
}
