/*
 * Shows each milestone of a project as a card with its status, due date, progress and linked
 * tasks. Milestones come from their own records and tasks from the project; the two are joined
 * here by `milestone_id`. A single piece of state decides whether the dialog is open and whether
 * it adds or updates, and changes of status go straight to the records without it.
 */
import { Flag } from 'lucide-react'
import { useState } from 'react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { MenuChoice, MenuSeparator } from '#core/ui/Menu.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { localToday } from '#lib/day.ts'
import { share } from '#lib/tasks/share.ts'
import { useConfetti } from '../parts/confetti.tsx'
import { PlanMenu } from '../parts/PlanMenu.tsx'
import { PlanTasks } from '../parts/PlanTasks.tsx'
import { PlanView } from '../parts/PlanView.tsx'
import { shortDay } from '../parts/TaskBits.tsx'
import { useProject } from '../project/projectTasks.ts'
import { milestoneRecords, type WorkstepMilestone } from '../records/lists.ts'
import { MilestoneDialog } from './MilestoneDialog.tsx'

/**
 * Keyed by the stored status. The order of the entries is also the order of the choices in the
 * status menu.
 */
const milestoneStatusConfig: Record<string, { label: string; tone: Tone }> = {
  upcoming: { label: 'Upcoming', tone: 'primary' },
  in_progress: { label: 'In Progress', tone: 'warning' },
  completed: { label: 'Completed', tone: 'success' },
  missed: { label: 'Missed', tone: 'destructive' },
}

/** The dated goals of a project, with the tasks that lead there. */
export default function WorkstepMilestonesView() {
  const { projectId, canEdit, tasks } = useProject()
  const { rows: milestones, query } = milestoneRecords.useList(projectId)
  // Undefined while the dialog is closed, 'new' while a milestone is being created, otherwise the
  // one being edited. Closing unmounts the dialog, so its fields start afresh next time.
  const [edited, setEdited] = useState<WorkstepMilestone | 'new'>()
  const { fire } = useConfetti()
  // Compared with due dates by `===` and `<`, so both have to be in the same sortable form.
  const today = localToday()
  // Tasks without a milestone, offered for linking in every card. One that already belongs to
  // another milestone is not among them.
  const free = tasks.filter(({ milestone_id }) => !milestone_id)

  // The time of completion is written along with the status, and any other status sets it back to
  // null, so a reopened milestone keeps no old time.
  const setStatus = async (id: string, status: string) => {
    const completed_at = status === 'completed' ? new Date().toISOString() : null
    await milestoneRecords.update({ id, status, completed_at })
    // Comes after the await, so a failed update brings no confetti.
    if (status === 'completed') fire()
  }
  // A new milestone goes to the end: its position is one above the highest, so 0, 1 and 4 give 5.
  // The -1 in Math.max makes the first one 0 and keeps an empty list from yielding -Infinity.
  return (
    <>
      <PlanView
        noun="milestone"
        icon={Flag}
        purpose="Name what has to be reached by when, and put the tasks there that lead to it."
        query={query}
        onCreate={() => setEdited('new')}
      >
        {() =>
          milestones.map((milestone) => {
            const { id, name, description, due_date, color, status } = milestone
            // Progress counts these alone: with 2 of 5 completed the label reads "2 of 5 tasks".
            // Without any, the bar is left out.
            const own = tasks.filter(({ milestone_id }) => milestone_id === id)
            const done = own.filter(({ is_completed }) => is_completed).length
            // Due today is not late yet, only from the day after. A completed milestone is never
            // late, and neither is one without a date; a missed one is once its day has passed.
            const isLate = status !== 'completed' && due_date !== null && due_date < today
            // Undefined for a status that is not in the table; the badge then shows the raw value
            // without a tone.
            const config = milestoneStatusConfig[status]
            return (
              <section
                key={id}
                aria-label={name}
                style={{ borderLeftColor: color }}
                className="rounded-lg border border-l-4 bg-card"
              >
                <header className="flex flex-wrap items-center gap-2 px-4 py-3">
                  <h3 className="min-w-0 truncate font-medium">{name}</h3>
                  <Badge tone={config?.tone}>{config?.label ?? status}</Badge>
                  {due_date && (
                    <span
                      className={cn(
                        'text-muted-foreground text-xs tabular-nums',
                        isLate && 'font-semibold text-destructive',
                      )}
                    >
                      {due_date === today ? 'Today' : shortDay(due_date)}
                    </span>
                  )}
                  {canEdit && (
                    <span className="ml-auto">
                      <PlanMenu
                        noun="milestone"
                        name={name}
                        onEdit={() => setEdited(milestone)}
                        onRemove={() => milestoneRecords.remove(id)}
                      >
                        <MenuSeparator />
                        <MenuChoice
                          label="Status"
                          value={status}
                          onValueChange={(next) => void setStatus(id, next)}
                          options={Object.entries(milestoneStatusConfig).map(
                            ([value, { label }]) => ({ value, label }),
                          )}
                        />
                      </PlanMenu>
                    </span>
                  )}
                  {description && (
                    <p className="w-full whitespace-pre-wrap text-muted-foreground">
                      {description}
                    </p>
                  )}
                  {own.length > 0 && (
                    <Progress
                      label={`${done} of ${own.length} tasks`}
                      value={share(done, own.length)}
                      valueText={`${share(done, own.length)}%`}
                      className="w-full"
                    />
                  )}
                </header>
                <div className="border-t">
                  <PlanTasks
                    planId={id}
                    column="milestone_id"
                    tasks={own}
                    free={free}
                    removeLabel={(title) => `Unlink ${title}`}
                  />
                </div>
              </section>
            )
          })
        }
      </PlanView>
      {edited && (
        <MilestoneDialog
          milestone={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
          onSave={(values) =>
            edited === 'new'
              ? milestoneRecords.add({
                  ...values,
                  project_id: projectId,
                  position: Math.max(-1, ...milestones.map(({ position }) => position)) + 1,
                } as never)
              : milestoneRecords.update({ id: edited.id, ...values })
          }
        />
      )}
    </>
  )
}
