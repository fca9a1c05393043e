/*
 * Shows how an active sprint stands: the time left, its counts and a burndown chart. All figures
 * are worked out at render from the sprint and the tasks passed in, so the caller decides which
 * tasks count. The chart's code is a separate chunk, fetched as soon as this module loads.
 */
import { Suspense } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { burndown, sprintFigures, timeLeft } from '#lib/tasks/sprint.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { dayIn } from '#lib/zone.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import type { WorkstepSprint } from '../records/lists.ts'

const BurndownChart = lazyView(() => import('./BurndownChart.tsx'))
// Brought with this view, which may be opened on the train.
BurndownChart.preload()

interface ActiveSprintCardProps {
  sprint: WorkstepSprint
  tasks: readonly WorkstepTask[]
}

/** Whether the sprint will hold. */
export function ActiveSprintCard({ sprint, tasks }: ActiveSprintCardProps) {
  const { zone } = useWorkstepApp()
  // One day in the app's zone serves both the time left and the burndown, so they agree on where
  // the sprint stands.
  const today = dayIn(zone)
  const { completed, total, percent, inProgress, blocked } = sprintFigures(tasks)
  const left = timeLeft(sprint, today)
  const days = burndown(sprint, tasks, today, zone)
  // One labelled figure; the small detail beside it is left out when there is none.
  const tile = (label: string, value: string | number, detail?: string) => (
    <div className="flex-1 rounded-md bg-muted px-3 py-2">
      <div className="text-muted-foreground text-xs">{label}</div>
      <div className="font-semibold text-lg tabular-nums">
        {value} {detail && <small className="font-normal text-muted-foreground">{detail}</small>}
      </div>
    </div>
  )
  // Without days there is no chart at all. The box has a fixed height, so nothing jumps while the
  // chart loads, and its label says the same in words: 5 of 12 completed reads as '7 of 12 left'.
  return (
    <Card className="flex flex-col gap-3 p-4">
      <header className="flex flex-wrap items-center gap-2">
        <h2 className="font-semibold text-base">{sprint.name}</h2>
        <Badge tone="success">Active</Badge>
        {left && (
          <span
            className={cn(
              'ml-auto text-muted-foreground tabular-nums',
              left.isUrgent && 'font-medium text-destructive',
            )}
          >
            {left.text}
          </span>
        )}
        {sprint.goal && <p className="w-full text-muted-foreground">{sprint.goal}</p>}
      </header>
      <div className="flex gap-2 max-sm:flex-col">
        {tile('Completed', `${completed}/${total}`, `${percent}%`)}
        {tile('In Progress', inProgress)}
        {tile('Blocked', blocked)}
      </div>
      {days.length > 0 && (
        <div
          className="h-48"
          role="img"
          aria-label={`Burndown: ${total - completed} of ${total} left`}
        >
          <Suspense>
            <BurndownChart days={days} />
          </Suspense>
        </div>
      )}
      <Progress label="Sprint progress" value={percent} valueText={`${percent}%`} />
    </Card>
  )
}
