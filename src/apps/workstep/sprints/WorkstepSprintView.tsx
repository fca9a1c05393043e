/*
 * Lists a project's sprints with their tasks, and moves each sprint from planned to active to
 * completed and back. Sprints come from their own records while tasks come from the project,
 * joined here by `sprint_id`. Completing a sprint sends its unfinished tasks on, and reopening
 * fetches them back from the list kept in `ended_with`. In both cases the sprint's status is
 * written before the tasks are touched. One dialog serves creating and editing, steered by the
 * `edited` state.
 */
import { Play, RotateCcw, SquareCheck, Timer } from 'lucide-react'
import { useState } from 'react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { MenuItem } from '#core/ui/Menu.tsx'
import { counted } from '#core/ui/notation.ts'
import { readList, readNumber, readObject, readText } from '#lib/read.ts'
import { useConfetti } from '../parts/confetti.tsx'
import { PlanMenu } from '../parts/PlanMenu.tsx'
import { PlanTasks } from '../parts/PlanTasks.tsx'
import { PlanView } from '../parts/PlanView.tsx'
import { shortDay } from '../parts/TaskBits.tsx'
import { useProject } from '../project/projectTasks.ts'
import { sprintRecords, type WorkstepSprint } from '../records/lists.ts'
import { ActiveSprintCard } from './ActiveSprintCard.tsx'
import { SprintDialog } from './SprintDialog.tsx'

/**
 * Keyed by the stored status text. A status not listed here gives undefined, and the badge then
 * shows the raw text without a tone.
 */
const sprintStatusConfig: Record<string, { label: string; tone: Tone } | undefined> = {
  planned: { label: 'Planned', tone: 'primary' },
  active: { label: 'Active', tone: 'success' },
  completed: { label: 'Completed', tone: 'neutral' },
}

/** What stood in a sprint when it ended. */
function endOf({ ended_with }: WorkstepSprint) {
  const { total, completed, left } = readObject(ended_with)
  return {
    total: readNumber(total, 0),
    completed: readNumber(completed, 0),
    left: readList(left).map((task) => {
      const { id, title } = readObject(task)
      return { id: readText(id, ''), title: readText(title, '') }
    }),
  }
}

/** Work in boxes of time, and how the one that runs goes on. */
export default function WorkstepSprintView() {
  const { projectId, canEdit, tasks, taskOf, updateTasks } = useProject()
  const { rows: sprints, query } = sprintRecords.useList(projectId)
  // Undefined keeps the dialog closed, 'new' opens it empty, and a sprint opens it for editing
  // that one.
  const [edited, setEdited] = useState<WorkstepSprint | 'new'>()
  const { fire } = useConfetti()
  // Start and Reopen are offered only while this is undefined, which keeps a second sprint from
  // being started from this view while one runs.
  const active = sprints.find(({ status }) => status === 'active')
  const tasksOf = (id: string) => tasks.filter(({ sprint_id }) => sprint_id === id)
  // Tasks that can still be planned: in no sprint and not done. Completed sprints don't get this
  // list, so nothing is offered for adding to them.
  const free = tasks.filter(({ sprint_id, is_completed }) => !sprint_id && !is_completed)

  const complete = async (sprint: WorkstepSprint) => {
    // Worked out before the first wait, so the question, the message and the move all speak of the
    // same tasks, even if the project changes while the dialog is open.
    const left = tasksOf(sprint.id).filter(({ is_completed }) => !is_completed)
    // The last planned sprint in list order takes the leftovers. Without one, `sprint_id` becomes
    // null and they belong to no sprint.
    const next = sprints.findLast(({ status }) => status === 'planned')
    if (left.length > 0) {
      const isSure = await confirm({
        title: `Complete “${sprint.name}”?`,
        description: `${counted(left.length, 'task')} not done yet: ${next ? `they move to “${next.name}”.` : 'they leave the sprint.'}`,
        confirmLabel: 'Complete sprint',
      })
      // Declining leaves both the sprint and its tasks as they were. A sprint with nothing left
      // skips the question.
      if (!isSure) return
    } else fire()
    // What stands in it now is kept with it, so it ends first.
    await sprintRecords.update({ id: sprint.id, status: 'completed' })
    // Runs after the awaited update. If that update rejects, this is never reached and the tasks
    // stay in their sprint.
    if (left.length > 0) {
      updateTasks(
        left.map(({ id }) => id),
        `Moved ${counted(left.length, 'task')} on`,
        { sprint_id: next?.id ?? null },
      )
    }
  }
  /** What moved on when it ended comes back, unless it is done by now. */
  const reopen = async (sprint: WorkstepSprint) => {
    // Keeps the ids worth moving: the task must still be known, not done, and not in this sprint
    // already. If 3 were left, and since then one was finished and one deleted, a single id
    // remains. Where the task has gone in the meantime doesn't matter; it is taken out of another
    // sprint as well.
    const ids = endOf(sprint).left.flatMap(({ id }) => {
      const task = taskOf(id)
      return task && !task.is_completed && task.sprint_id !== sprint.id ? [id] : []
    })
    // The sprint runs again before its tasks return, mirroring the order in `complete`.
    await sprintRecords.update({ id: sprint.id, status: 'active' })
    if (ids.length > 0) {
      updateTasks(ids, `Brought back ${counted(ids.length, 'task')}`, { sprint_id: sprint.id })
    }
  }

  // Buttons for one sprint, chosen by its status. The caller renders them only for people who can
  // edit, so there is no check of that here.
  const actionsOf = (sprint: WorkstepSprint) => {
    const { id, name, status } = sprint
    return (
      <>
        {status === 'planned' && !active && (
          <Button
            size="sm"
            variant="outline"
            onClick={() => sprintRecords.update({ id, status: 'active' })}
          >
            <Play aria-hidden /> Start
          </Button>
        )}
        {status === 'active' && (
          <Button size="sm" variant="outline" onClick={() => complete(sprint)}>
            <SquareCheck aria-hidden /> Complete
          </Button>
        )}
        <PlanMenu
          noun="sprint"
          name={name}
          onEdit={() => setEdited(sprint)}
          onRemove={() => sprintRecords.remove(id)}
        >
          {status === 'completed' && !active && (
            <MenuItem icon={RotateCcw} onClick={() => void reopen(sprint)}>
              Reopen
            </MenuItem>
          )}
        </PlanMenu>
      </>
    )
  }

  return (
    <>
      <PlanView
        noun="sprint"
        icon={Timer}
        purpose="Take the tasks of the next weeks together, and see each day whether you get there."
        query={query}
        onCreate={() => setEdited('new')}
      >
        {() => (
          <>
            {active && <ActiveSprintCard sprint={active} tasks={tasksOf(active.id)} />}
            {sprints.map((sprint) => {
              const { id, name, status, start_date, end_date } = sprint
              const own = tasksOf(id)
              const config = sprintStatusConfig[status]
              // An unset day turns into an empty array and vanishes in the flattening. Two days
              // give a range, one gives a lone label without a dash, and none gives an empty
              // string that is filtered out of the title.
              const days = [start_date, end_date].flatMap((day) => day ?? []).map(shortDay)
              const done = own.filter(({ is_completed }) => is_completed).length
              const end = endOf(sprint)
              // Unfinished tasks leave a sprint when it ends, so counting what it holds now would
              // flatter it. With 8 tasks at the end, 5 of them done, the 3 others move on: the
              // recorded figures show 5/8, where the present ones would show 5/5. Without a
              // recorded total the present tasks are counted.
              const [made, planned] = end.total ? [end.completed, end.total] : [done, own.length]
              return (
                <section key={id} aria-label={name}>
                  <Collapsible
                    defaultOpen={status !== 'completed'}
                    title={
                      <span className="flex min-w-0 flex-wrap items-center gap-x-2">
                        <span className="max-w-full truncate font-medium">{name}</span>
                        <Badge tone={config?.tone}>{config?.label ?? status}</Badge>
                        <span className="whitespace-nowrap font-normal text-muted-foreground text-xs">
                          {[days.join(' – '), planned > 0 && `${made}/${planned}`]
                            .filter(Boolean)
                            .join(' · ')}
                        </span>
                      </span>
                    }
                    actions={canEdit && actionsOf(sprint)}
                  >
                    <div className="rounded-lg border bg-card">
                      <PlanTasks
                        planId={id}
                        column="sprint_id"
                        tasks={own}
                        free={status === 'completed' ? undefined : free}
                        others={sprints.filter(
                          (each) => each !== sprint && each.status !== 'completed',
                        )}
                        removeLabel={(title) => `Take ${title} out of the sprint`}
                      />
                      {end.left.length > 0 && (
                        <p className="border-t px-3 py-2 text-muted-foreground text-xs">
                          Not done when it ended: {end.left.map(({ title }) => title).join(', ')}
                        </p>
                      )}
                    </div>
                  </Collapsible>
                </section>
              )
            })}
          </>
        )}
      </PlanView>
      {edited && (
        <SprintDialog
          sprint={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
          onSave={(values) =>
            edited === 'new'
              ? sprintRecords.add({ ...values, project_id: projectId } as never)
              : sprintRecords.update({ id: edited.id, ...values })
          }
        />
      )}
    </>
  )
}
