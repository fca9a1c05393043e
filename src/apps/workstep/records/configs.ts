/*
 * Holds the labels, colours and order of priorities and statuses, and the preset icons and colours
 * for projects and labels. The two tables are keyed by the types from the task library, and the
 * lookups and option lists are derived from them, so a label is changed in one place.
 */
import { type Priority, priorities, type Status, statuses } from '#lib/tasks/task.ts'

interface PriorityConfig {
  label: string
  color: string
  dotColor: string
  /** For bars and charts, in both themes. */
  ink: string
  /**
   * Lower comes first: urgent is 0 and none is 4.
   */
  sort: number
}

interface StatusConfig {
  label: string
  color: string
  bgColor: string
  ink: string
}

/**
 * As a `Record` over `Priority`, the table fails to compile if a priority lacks its entry. The
 * class names are written out whole because Tailwind finds classes by scanning the source text.
 */
export const workstepPriorityConfig: Record<Priority, PriorityConfig> = {
  urgent: {
    label: 'Urgent',
    color: 'text-red-700 dark:text-red-400',
    dotColor: 'bg-red-500',
    ink: 'hsl(0, 84%, 60%)',
    sort: 0,
  },
  high: {
    label: 'High',
    color: 'text-orange-700 dark:text-orange-400',
    dotColor: 'bg-orange-500',
    ink: 'hsl(25, 95%, 53%)',
    sort: 1,
  },
  medium: {
    label: 'Medium',
    color: 'text-amber-700 dark:text-amber-400',
    dotColor: 'bg-amber-500',
    ink: 'hsl(45, 93%, 47%)',
    sort: 2,
  },
  low: {
    label: 'Low',
    color: 'text-blue-700 dark:text-blue-400',
    dotColor: 'bg-blue-500',
    ink: 'hsl(217, 91%, 60%)',
    sort: 3,
  },
  none: {
    label: 'None',
    color: 'text-muted-foreground',
    dotColor: 'bg-muted-foreground/50',
    ink: 'var(--muted-foreground)',
    sort: 4,
  },
}

export const workstepStatusConfig: Record<Status, StatusConfig> = {
  todo: {
    label: 'To Do',
    color: 'text-muted-foreground',
    bgColor: 'bg-accent',
    ink: 'var(--muted-foreground)',
  },
  in_progress: {
    label: 'In Progress',
    color: 'text-blue-700 dark:text-blue-300',
    bgColor: 'bg-blue-500/12',
    ink: 'hsl(217, 91%, 60%)',
  },
  in_review: {
    label: 'In Review',
    color: 'text-yellow-800 dark:text-yellow-300',
    bgColor: 'bg-yellow-500/15',
    ink: 'hsl(45, 93%, 47%)',
  },
  blocked: {
    label: 'Blocked',
    color: 'text-red-700 dark:text-red-300',
    bgColor: 'bg-red-500/12',
    ink: 'hsl(0, 84%, 60%)',
  },
  done: {
    label: 'Done',
    color: 'text-emerald-700 dark:text-emerald-300',
    bgColor: 'bg-emerald-500/12',
    ink: 'hsl(160, 84%, 39%)',
  },
}

/** Nothing for a key that the table doesn't know, as an older row may hold one. */
export const priorityOf = (key: unknown): PriorityConfig | undefined =>
  workstepPriorityConfig[key as Priority]
/**
 * The cast only satisfies the index type and checks nothing, so callers must handle undefined here
 * too.
 */
export const statusOf = (key: unknown): StatusConfig | undefined =>
  workstepStatusConfig[key as Status]

/**
 * The options follow the order of `priorities`, not the `sort` numbers above.
 */
export const priorityOptions = priorities.map((value) => ({
  value,
  label: workstepPriorityConfig[value].label,
}))
export const statusOptions = statuses.map((value) => ({
  value,
  label: workstepStatusConfig[value].label,
}))

/**
 * The first icon is also what `ProjectLook` falls back to, so the list mustn't be empty.
 */
export const projectIcons = [
  ...['📋', '🚀', '🎯', '💡', '🛠️', '🎨', '📈', '🧪', '📣', '🤝', '🏗️', '📦', '🔒', '🌱', '🧭', '🏁'],
]

/**
 * Both the order and the length matter: new labels take these in turn, starting over after the
 * tenth. They are also the presets of a project's palette. Changing the list leaves stored colours
 * alone, as records hold the colour itself and not its place here.
 */
export const workstepColors = [
  ...['#d946ef', '#8b5cf6', '#3b82f6', '#06b6d4', '#10b981'],
  ...['#f59e0b', '#ef4444', '#ec4899', '#6366f1', '#14b8a6'],
]
