/*
 * Shows a titled group of tasks that can be folded, and nothing at all when it has none. The group
 * holds only what is open and how much is shown; completing and selecting a task are passed up to
 * the parent. Long groups start with a first portion, which keeps the number of rendered rows down
 * until the rest is asked for.
 */
import { ChevronDown, ChevronRight, type LucideIcon } from 'lucide-react'
import { useState } from 'react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { CompletionMark, TaskFacts } from '../parts/TaskBits.tsx'
import type { MyTask } from './myTasks.ts'

interface MyTasksGroupProps {
  title: string
  icon: LucideIcon
  tasks: readonly MyTask[]
  defaultOpen?: boolean
  /**
   * A class name for the icon, merged through `cn`, not a colour value.
   */
  accentColor: string
  onToggleComplete: (task: MyTask) => void
  onSelectTask: (task: MyTask) => void
}

/** More than so many are shown when somebody asks. Of very many, only the nearest come from the server. */
const firstShown = 100

/** What falls together by its day. */
export function MyTasksGroup({
  title,
  icon: Icon,
  tasks,
  defaultOpen = true,
  accentColor,
  onToggleComplete,
  onSelectTask,
}: MyTasksGroupProps) {
  // `defaultOpen` counts on the first render only; after that the user's choice stands.
  const [isOpen, setOpen] = useState(defaultOpen)
  // Goes from false to true and not back. It lives in the group, so folding and opening again
  // still shows all tasks.
  const [isWhole, setWhole] = useState(false)
  // Must come after the hooks, which have to run on each render, even for an empty group.
  if (tasks.length === 0) return null
  const Chevron = isOpen ? ChevronDown : ChevronRight
  // Of 130 tasks the first 100 are shown, the badge reads "100+" and the button "Show 30 more".
  // With exactly 100 the badge is the same, but there is no button, as nothing is held back.
  const shown = isWhole ? tasks : tasks.slice(0, firstShown)
  return (
    <section aria-label={title}>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="flex h-8 w-full items-center gap-2 rounded-md text-left hover:bg-accent"
      >
        <Chevron aria-hidden className="size-4 text-muted-foreground" />
        <Icon aria-hidden className={cn('size-4', accentColor)} />
        <span className="font-semibold">{title}</span>
        <Badge>{tasks.length < firstShown ? tasks.length : `${firstShown}+`}</Badge>
      </button>
      {isOpen && (
        <div className="animate-appear">
          {shown.map((task) => (
            <MyTaskRow
              key={task.id}
              task={task}
              onToggleComplete={onToggleComplete}
              onSelect={onSelectTask}
            />
          ))}
          {shown.length < tasks.length && (
            <button
              type="button"
              className="h-9 px-8 text-primary hover:underline"
              onClick={() => setWhole(true)}
            >
              Show {tasks.length - firstShown} more
            </button>
          )}
        </div>
      )}
    </section>
  )
}

interface MyTaskRowProps {
  task: MyTask
  onToggleComplete: (task: MyTask) => void
  onSelect: (task: MyTask) => void
}

/**
 * The completion mark stands beside the button and not within it, so completing a task does not
 * select it too, and no control is nested in another. Both handlers get the whole task, not just
 * its id.
 */
const MyTaskRow = ({ task, onToggleComplete, onSelect }: MyTaskRowProps) => (
  <div
    className={cn(
      'flex min-h-9 items-center gap-1 border-b hover:bg-accent/50',
      task.is_completed && 'opacity-50',
    )}
  >
    <CompletionMark task={task} onToggle={() => onToggleComplete(task)} />
    <button
      type="button"
      onClick={() => onSelect(task)}
      className="flex min-w-0 flex-1 items-center gap-2.5 self-stretch pr-2 text-left"
    >
      <span className={cn('min-w-0 truncate', task.is_completed && 'line-through')}>
        {task.title}
      </span>
      {task.parent_title && (
        <span className="min-w-0 shrink-2 truncate text-muted-foreground text-xs">
          in {task.parent_title}
        </span>
      )}
      <span className="ml-auto flex shrink-0 items-center gap-2.5">
        <span
          title={task.project_name}
          className="w-40 truncate text-muted-foreground text-xs max-sm:hidden"
        >
          <IconDisplay
            icon={task.project_icon}
            size="xs"
            className="mr-1 inline-grid align-middle"
          />
          {task.project_name}
        </span>
        <TaskFacts task={task} />
      </span>
    </button>
  </div>
)
