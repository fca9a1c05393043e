/*
 * Holds the small marks that task rows and cards are put together from: completion, priority,
 * status, due date, labels and assignee. They take plain values and look up wording and colours in
 * the shared configs, so a priority or status reads the same in each view. Most draw nothing when
 * their value is missing, and a list that must line up therefore has to reserve the space itself,
 * as TaskFacts does.
 */
import { Circle, CircleCheck, Repeat } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { cn } from '#core/ui/cn.ts'
import { formatDay } from '#core/views/spans.ts'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { isOverdue, type WorkstepTask } from '#lib/tasks/task.ts'
import { priorityOf, statusOf } from '../records/configs.ts'
import type { WorkstepLabel } from '../records/lists.ts'

/** "Mar 4", and with its year where that is another one. */
export const shortDay = (day: string): string =>
  formatDay(day.slice(0, 10), {
    month: 'short',
    day: 'numeric',
    ...(day.slice(0, 4) !== localToday().slice(0, 4) && { year: 'numeric' }),
  })

interface CompletionMarkProps {
  task: Pick<WorkstepTask, 'title' | 'is_completed'>
  /**
   * Without it the mark is only an icon, which can then stand inside another button.
   */
  onToggle?: () => void
  className?: string
}

/** The circle that finishes a task, or only shows whether it is. */
export function CompletionMark({ task, onToggle, className }: CompletionMarkProps) {
  const Icon = task.is_completed ? CircleCheck : Circle
  const look = cn('size-4', task.is_completed ? 'text-success' : 'text-muted-foreground', className)
  if (!onToggle) return <Icon aria-hidden className={cn('shrink-0', look)} />
  return (
    <button
      type="button"
      data-no-drag
      aria-pressed={task.is_completed}
      aria-label={`${task.is_completed ? 'Reopen' : 'Complete'} ${task.title}`}
      onClick={(event) => {
        // The mark can sit in a row that opens the task on click; without this, ticking would open
        // it as well.
        event.stopPropagation()
        onToggle()
      }}
      className="grid size-6 shrink-0 place-items-center rounded-full hover:bg-accent"
    >
      <Icon aria-hidden className={cn(look, !task.is_completed && 'hover:text-success')} />
    </button>
  )
}

export function PriorityDot({ priority }: { priority: string }) {
  const config = priorityOf(priority)
  // "none" has a meaning but no dot, and a priority unknown to the configs is treated likewise.
  if (!config || priority === 'none') return null
  return (
    <span
      role="img"
      aria-label={`Priority: ${config.label}`}
      title={config.label}
      className={cn('size-2 shrink-0 rounded-full', config.dotColor)}
    />
  )
}

export function StatusPill({ status, className }: { status: string; className?: string }) {
  const config = statusOf(status)
  // A status that the configs don't know leaves no pill, not an empty one.
  if (!config) return null
  return (
    <span
      className={cn(
        'inline-flex h-5 shrink-0 items-center whitespace-nowrap rounded-full px-2 text-xs',
        config.color,
        config.bgColor,
        className,
      )}
    >
      {config.label}
    </span>
  )
}

/**
 * Keyed by the day itself, so that a lookup replaces comparisons. With today at 2025-03-10 it
 * holds 03-10 and 03-11; 03-12 finds undefined, and DueLabel falls back to the short date.
 */
const nearDays = (today: Day): Record<Day, string | undefined> => ({
  [today]: 'Today',
  [addDays(today, 1)]: 'Tomorrow',
})

interface DueLabelProps {
  task: Pick<WorkstepTask, 'due_date' | 'is_completed' | 'is_recurring'>
  className?: string
}

export function DueLabel({ task, className }: DueLabelProps) {
  if (!task.due_date) return null
  const today = localToday()
  // Lateness shows as colour and weight, and is also spoken through a hidden word, since a screen
  // reader conveys neither.
  const isLate = isOverdue(task, today)
  return (
    <span
      // The short form leaves out the year.
      title={formatDay(task.due_date, { dateStyle: 'full' })}
      className={cn(
        'flex shrink-0 items-center gap-1 text-muted-foreground text-xs tabular-nums',
        isLate && 'font-semibold text-destructive',
        className,
      )}
    >
      {task.is_recurring && <Repeat aria-label="Repeats" className="size-3" />}
      {isLate && <span className="sr-only">Overdue:</span>}
      {nearDays(today)[task.due_date] ?? shortDay(task.due_date)}
    </span>
  )
}

interface TaskFactsProps {
  task: DueLabelProps['task'] & Pick<WorkstepTask, 'priority'>
  className?: string
}

/** What a row ends with: each in a place of its own, so that the rows of a list line up. */
export const TaskFacts = ({ task, className }: TaskFactsProps) => (
  <span className={cn('flex shrink-0 items-center gap-2.5', className)}>
    <span className="flex sm:w-2">
      <PriorityDot priority={task.priority} />
    </span>
    <span className="flex justify-end sm:w-18">
      <DueLabel task={task} />
    </span>
  </span>
)

/**
 * The two digits added to the colour are its opacity in hexadecimal, so it must be written with
 * six digits: "#3366cc" becomes "#3366cc20" for the background, about 13 percent, and "#3366cc40"
 * for the border, about 25. The name mixes 55 percent of the colour with the foreground, and so
 * follows the theme.
 */
export const LabelBadge = ({ label }: { label: Pick<WorkstepLabel, 'name' | 'color'> }) => (
  <span
    style={{ background: `${label.color}20`, borderColor: `${label.color}40` }}
    className="inline-flex h-5 min-w-0 items-center gap-1 rounded-full border px-1.5 text-xs"
  >
    <span
      aria-hidden
      className="size-1.5 shrink-0 rounded-full"
      style={{ background: label.color }}
    />
    <span
      style={{ '--ink': label.color } as React.CSSProperties}
      className="truncate text-[color-mix(in_oklab,var(--ink)_55%,var(--foreground))]"
    >
      {label.name}
    </span>
  </span>
)

interface TaskLabelsProps {
  ids: readonly string[]
  labels: readonly WorkstepLabel[]
  max?: number
}

/** A task's labels in the order of the workspace's list. */
export function TaskLabels({ ids, labels, max = 3 }: TaskLabelsProps) {
  // Going through labels instead of ids is what keeps the workspace's order; an id without a label
  // there drops out. With five matches and a max of 3, three badges and "+2" appear.
  const own = ids.length ? labels.filter(({ id }) => ids.includes(id)) : []
  if (own.length === 0) return null
  return (
    <span className="flex min-w-0 items-center gap-1 overflow-hidden">
      {own.slice(0, max).map((label) => (
        <LabelBadge key={label.id} label={label} />
      ))}
      {own.length > max && (
        <span className="text-muted-foreground text-xs">+{own.length - max}</span>
      )}
    </span>
  )
}

interface AssigneeProps {
  person: { name: string; avatarUrl: string | null } | undefined
}

/**
 * The name is there twice: as a title for the pointer and as hidden text for screen readers.
 * Without a person nothing is drawn.
 */
export const AssigneeFace = ({ person }: AssigneeProps) =>
  person ? (
    <span title={person.name} className="flex shrink-0">
      <Avatar name={person.name} src={person.avatarUrl} className="size-5" />
      <span className="sr-only">Assigned to {person.name}</span>
    </span>
  ) : null
