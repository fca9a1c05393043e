/*
 * Lists tasks under a heading, each as a button that hands its id to onOpen. The caller picks and
 * orders the tasks; this only decides which date a row shows and whether its title is struck
 * through.
 */
import type { LucideIcon } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { dayOf } from '#lib/day.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { shortDay } from '../parts/TaskBits.tsx'
import { priorityOf } from '../records/configs.ts'

interface DashboardTaskListProps {
  tasks: readonly WorkstepTask[]
  icon: LucideIcon
  title: string
  showDate?: boolean
  /**
   * Does more than draw a line: it also makes the row show the day of completion, and it wins over
   * showDate when both are set.
   */
  strikethrough?: boolean
  onOpen: (taskId: string) => void
}

export function DashboardTaskList({
  tasks,
  icon: Icon,
  title,
  showDate,
  strikethrough,
  onOpen,
}: DashboardTaskListProps) {
  return (
    <>
      <h3 className="mb-1 flex items-center gap-2 font-medium">
        <Icon aria-hidden className="size-4 text-muted-foreground" /> {title}
      </h3>
      {tasks.length === 0 && <p className="text-muted-foreground">None</p>}
      {tasks.map((task) => {
        // A list with neither flag gets null, and its rows have no date; so does a task whose
        // chosen field is empty. The two fields differ in kind: completed_at is read as a moment
        // and must go through dayOf before shortDay, while due_date is handed to shortDay as it
        // stands.
        const day = strikethrough ? task.completed_at : showDate ? task.due_date : null
        return (
          <button
            key={task.id}
            type="button"
            onClick={() => onOpen(task.id)}
            className="-mx-1.5 flex h-7 items-center gap-2 rounded-sm px-1.5 text-left hover:bg-accent"
          >
            <span
              aria-hidden
              className={cn(
                'size-2 shrink-0 rounded-full',
                priorityOf(task.priority)?.dotColor ?? 'bg-muted-foreground',
              )}
            />
            <span
              className={cn(
                'min-w-0 flex-1 truncate',
                strikethrough && 'text-muted-foreground line-through',
              )}
            >
              {task.title}
            </span>
            {day && (
              <span className="text-muted-foreground text-xs tabular-nums">
                {shortDay(strikethrough ? dayOf(new Date(day)) : day)}
              </span>
            )}
          </button>
        )
      })}
    </>
  )
}
