/*
 * Draws a task as a line that opens it when clicked, with buttons at its end to move it elsewhere
 * or take it out. Which of these appear depends on the callbacks given: PlanTasks passes them only
 * to those who can edit, so for others the row is just a way to open the task.
 */
import { ArrowRightLeft, X } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { CompletionMark, PriorityDot, StatusPill, shortDay } from './TaskBits.tsx'

interface PlannedTaskRowProps {
  task: WorkstepTask
  onClick: () => void
  /** The other sprints or milestones that it could go to. */
  others?: readonly { id: string; name: string }[]
  /**
   * Called with the id of the chosen sprint or milestone. The move menu needs both this and at
   * least one entry in others, as it would otherwise open empty.
   */
  onAssign?: (id: string) => void
  onRemove?: () => void
  removeLabel: string
}

/** One task below its sprint or its milestone. */
export function PlannedTaskRow({
  task,
  onClick,
  others = [],
  onAssign,
  onRemove,
  removeLabel,
}: PlannedTaskRowProps) {
  // The move and remove buttons stand beside the wide button, not within it: buttons can't be
  // nested in HTML, and this way their clicks don't also open the task. For the same reason
  // CompletionMark gets no onToggle here, which makes it a plain icon. Priority, status and date
  // sit in fixed widths, so a row that lacks one still lines up with its neighbours.
  return (
    <div className="group/row flex min-h-9 items-center gap-1 border-b last:border-b-0 hover:bg-accent/50">
      <button
        type="button"
        onClick={onClick}
        className="flex min-w-0 flex-1 items-center gap-2 px-2 py-1.5 text-left"
      >
        <CompletionMark task={task} />
        <span
          className={cn(
            'min-w-0 flex-1 truncate',
            task.is_completed && 'text-muted-foreground line-through',
          )}
        >
          {task.title}
        </span>
        <span className="flex w-2">
          <PriorityDot priority={task.priority} />
        </span>
        <span className="flex w-20">
          <StatusPill status={task.status} />
        </span>
        <span className="w-12 text-right text-muted-foreground text-xs tabular-nums">
          {task.due_date && shortDay(task.due_date)}
        </span>
      </button>
      {onAssign && others.length > 0 && (
        <DropdownMenu
          align="end"
          trigger={
            <IconButton
              icon={ArrowRightLeft}
              size="icon-sm"
              label={`Move ${task.title}`}
              className="not-group-hover/row:out-of-sight"
            />
          }
        >
          {others.map(({ id, name }) => (
            <MenuItem key={id} onClick={() => onAssign(id)}>
              {name}
            </MenuItem>
          ))}
        </DropdownMenu>
      )}
      {onRemove && (
        <IconButton
          icon={X}
          size="icon-sm"
          label={removeLabel}
          className="mr-1 not-group-hover/row:out-of-sight"
          onClick={onRemove}
        />
      )}
    </div>
  )
}
