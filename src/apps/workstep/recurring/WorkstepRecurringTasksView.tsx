/*
 * Lists a project's repeating tasks, soonest due first, and lets an editor pause, change or remove
 * the rule of each. The view takes the tasks and updateTask from useProject, filters and sorts
 * them as it renders, and gives each card callbacks bound to its task's id. A card holds no state
 * of its own: a change goes out through onUpdate, and the card shows it when the task comes back
 * changed. Without the right to edit, onUpdate is left out and the card can only open its task.
 */
import { Pause, Play, Repeat, X } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { formatDay } from '#core/views/spans.ts'
import { localToday, readDay } from '#lib/day.ts'
import { describeRecurrence, nextDueDate } from '#lib/tasks/recurrence.ts'
import { isOverdue, type WorkstepTask } from '#lib/tasks/task.ts'
import { shortDay } from '../parts/TaskBits.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { priorityOf } from '../records/configs.ts'
import { RecurrenceEditor } from '../task/RecurrenceEditor.tsx'

/** The tasks that come again, and when. */
export default function WorkstepRecurringTasksView() {
  const { openTask } = useWorkstepApp()
  const { projectId, canEdit, allTasks, updateTask } = useProject()
  // A task needs both the flag and a rule to be listed, and the cards rely on that. The filter
  // makes a new array, so the sort leaves allTasks in its order. Days are compared as text, and a
  // task without one counts as '9999': '2025-03-01' comes before it, so undated tasks stand last.
  const repeating = allTasks
    .filter(({ is_recurring, recurrence_rule }) => is_recurring && recurrence_rule)
    .sort((a, b) => ((a.due_date ?? '9999') < (b.due_date ?? '9999') ? -1 : 1))
  if (repeating.length === 0) {
    return (
      <EmptyState
        icon={Repeat}
        title="No recurring tasks"
        description="Open a task and let it repeat: once it is done, the next one is there."
      />
    )
  }
  return (
    <div className="mx-auto flex w-full max-w-3xl flex-col gap-2">
      {repeating.map((task) => (
        <RecurringTaskCard
          key={task.id}
          task={task}
          onOpen={() => openTask({ id: task.id, projectId })}
          onUpdate={canEdit ? (fields) => updateTask(task.id, fields) : undefined}
        />
      ))}
    </div>
  )
}

interface RecurringTaskCardProps {
  task: WorkstepTask
  onOpen: () => void
  onUpdate?: (fields: Partial<WorkstepTask>) => void
}

function RecurringTaskCard({ task, onOpen, onUpdate }: RecurringTaskCardProps) {
  // One day serves both the next date and the overdue mark, so the two can't disagree around
  // midnight.
  const today = localToday()
  // Holds only because the view lists no task without a rule; a card used elsewhere would need the
  // same check.
  const rule = task.recurrence_rule!
  const next = nextDueDate(task, today)
  const end = readDay(rule.end_date)
  const isLate = isOverdue(task, today)
  const priority = priorityOf(task.priority)
  // Pausing writes the whole rule back with only paused turned round, so its end date and the rest
  // stay. Removing clears both fields that the view filters by, so the card leaves the list while
  // the task remains.
  return (
    <article
      className={cn(
        'flex animate-rise items-center gap-2 rounded-lg border bg-card pr-3 max-sm:flex-wrap max-sm:justify-end max-sm:pb-3',
        rule.paused && 'opacity-60',
        isLate && 'border-destructive',
      )}
    >
      <button
        type="button"
        onClick={onOpen}
        className="flex min-w-0 flex-1 items-center gap-3 px-4 py-3 text-left max-sm:basis-full max-sm:pb-0"
      >
        <Repeat aria-hidden className="size-4 shrink-0 text-primary" />
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-2">
            <span className={cn('truncate font-medium', task.is_completed && 'line-through')}>
              {task.title}
            </span>
            {rule.paused && <Badge>Paused</Badge>}
            {isLate && <Badge tone="destructive">Overdue</Badge>}
          </span>
          <span className="flex flex-wrap items-center gap-x-3 text-muted-foreground text-xs leading-5">
            <span>{describeRecurrence(rule)}</span>
            {task.due_date && <span>Due {shortDay(task.due_date)}</span>}
            {next && <span>Next: {shortDay(next)}</span>}
            {priority && (
              <span className={cn('flex items-center gap-1', priority.color)}>
                <span aria-hidden className={cn('size-1.5 rounded-full', priority.dotColor)} />
                {priority.label}
              </span>
            )}
            {end && (
              <span>
                Until {formatDay(end, { month: 'short', day: 'numeric', year: 'numeric' })}
              </span>
            )}
          </span>
        </span>
      </button>
      {onUpdate && (
        <>
          <IconButton
            icon={rule.paused ? Play : Pause}
            size="icon-sm"
            label={rule.paused ? 'Resume' : 'Pause'}
            onClick={() => onUpdate({ recurrence_rule: { ...rule, paused: !rule.paused } })}
          />
          <RecurrenceEditor isRecurring recurrenceRule={rule} onUpdate={onUpdate} />
          <IconButton
            icon={X}
            size="icon-sm"
            label="Remove recurrence (keep task)"
            onClick={() => onUpdate({ is_recurring: false, recurrence_rule: null })}
          />
        </>
      )}
    </article>
  )
}
