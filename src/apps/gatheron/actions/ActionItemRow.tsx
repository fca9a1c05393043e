/*
 * Draws one action item as a list row and offers what can be done with it. It stores no change
 * itself: a press calls a callback with just the field that changes, and the row looks different
 * once the parent passes a changed item. The callbacks given decide what is on offer, while
 * copying the text is there without any of them. Editing opens a dialog that saves through the
 * same `onUpdate` as the quick changes.
 */
import {
  CalendarDays,
  Check,
  Circle,
  CircleDot,
  Copy,
  Ellipsis,
  ListTodo,
  Pencil,
  Trash2,
  User,
} from 'lucide-react'
import { useState } from 'react'
import type { RowChange } from '#core/data/client.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { copyText } from '#core/ui/copyText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { localToday } from '#lib/day.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import type { ActionItem } from '../records/actionItems.ts'
import { ActionItemDialog } from './ActionItemDialog.tsx'
import { nextPriority, nextStatus, priorityOf } from './priorities.ts'

interface ActionItemRowProps {
  item: ActionItem
  /** Where it was said. */
  source?: { title: string; onOpen: () => void }
  /** Without these, it can only be read. */
  onUpdate?: (updates: RowChange<'gatheron_action_items'>) => unknown
  /**
   * Without it, the menu leaves out Delete together with the separator above it.
   */
  onDelete?: () => unknown
  /**
   * Receives the whole item, since a task is made from its text, assignee, due date and recording.
   * Callers pass on what `useMakeTask` returns, and where that is undefined the menu entry is left
   * out.
   */
  onMakeTask?: (item: ActionItem) => unknown
}

/**
 * There are two ways to change the status: the circle goes round with `nextStatus`, from to do to
 * in progress to done and back, while the menu sets any of the three directly. The circle's label
 * names the step that comes next, "Mark done" for an item in progress, so it has to be kept in
 * agreement with `nextStatus`.
 */
export function ActionItemRow({
  item,
  source,
  onUpdate,
  onDelete,
  onMakeTask,
}: ActionItemRowProps) {
  const { shortDay } = useNotation()
  // The dialog is mounted only while this is true, so each opening starts from the item as it is
  // then. It also needs `onUpdate`, and goes away if that is withdrawn.
  const [isEditing, setEditing] = useState(false)
  // `completed_at` is shown only together with the status `done`, so a time left on a reopened
  // item would not appear.
  const { text, status, priority, assignee_name, due_date, completed_at } = item
  // A status other than `done` and `in_progress` is drawn as an empty circle, and `nextStatus`
  // treats it the same way: the next press makes it `in_progress`.
  const isDone = status === 'done'
  const today = localToday()
  // Days are compared with `<` as they stand, which relies on a year-first, zero-padded form:
  // `2025-03-09` comes before `2025-03-10`. An item that is done or has no due date is never
  // overdue.
  const isOverdue = !isDone && due_date !== null && due_date < today
  // Cannot be true together with `isOverdue`, as a day is either before today or equal to it. The
  // badge therefore carries at most one of the two remarks.
  const isToday = !isDone && due_date === today
  // An unknown priority is shown as Medium, and a press counts from there too, to `high`. From
  // `urgent`, the last of four, the count wraps: (3 + 1) % 4 is 0, which is `low`.
  const { label, tone } = priorityOf(priority)
  return (
    <li className="flex items-start gap-3 px-4 py-3">
      <button
        type="button"
        disabled={!onUpdate}
        aria-label={
          isDone ? 'Mark to do' : status === 'in_progress' ? 'Mark done' : 'Mark in progress'
        }
        onClick={() => onUpdate?.({ status: nextStatus(status) })}
        className={cn(
          'finger-room mt-0.5 grid size-5 shrink-0 place-items-center rounded-full border-2',
          isDone && 'border-success bg-success text-white',
          status === 'in_progress' && 'border-primary',
          !isDone && status !== 'in_progress' && 'border-input hover:border-primary',
        )}
      >
        {isDone && <Check className="size-3" />}
        {status === 'in_progress' && <span className="size-2 rounded-full bg-primary" />}
      </button>
      <div className="min-w-0 flex-1">
        <p
          dir="auto"
          className={cn('wrap-anywhere', isDone && 'text-muted-foreground line-through')}
        >
          {text}
        </p>
        <div className="mt-1 flex flex-wrap items-center gap-1.5">
          <button
            type="button"
            disabled={!onUpdate}
            title="Change the priority"
            onClick={() => onUpdate?.({ priority: nextPriority(priority) })}
          >
            <Badge tone={tone}>{label}</Badge>
          </button>
          {assignee_name && (
            <Badge tone="outline">
              <User aria-hidden className="size-3" /> {assignee_name}
            </Badge>
          )}
          {due_date && (
            <Badge tone={isOverdue ? 'destructive' : isToday ? 'warning' : 'outline'}>
              <CalendarDays aria-hidden className="size-3" /> {shortDay(due_date)}
              {isOverdue && ' (overdue)'}
              {isToday && ' (today)'}
            </Badge>
          )}
          <Badge tone="outline">{item.source === 'ai' ? 'AI' : 'Manual'}</Badge>
          {source && (
            <button
              type="button"
              className="min-w-0 truncate text-muted-foreground text-xs hover:text-primary"
              onClick={source.onOpen}
            >
              {source.title}
            </button>
          )}
          {isDone && completed_at && (
            <span className="text-muted-foreground text-xs">
              Done {timeAgo(completed_at, new Date())}
            </span>
          )}
        </div>
      </div>
      <DropdownMenu align="end" trigger={<IconButton icon={Ellipsis} label="Actions" />}>
        {onUpdate && (
          <>
            <MenuItem icon={Circle} onClick={() => onUpdate({ status: 'pending' })}>
              Mark To Do
            </MenuItem>
            <MenuItem icon={CircleDot} onClick={() => onUpdate({ status: 'in_progress' })}>
              Mark In Progress
            </MenuItem>
            <MenuItem icon={Check} onClick={() => onUpdate({ status: 'done' })}>
              Mark Done
            </MenuItem>
            <MenuSeparator />
            <MenuItem icon={Pencil} onClick={() => setEditing(true)}>
              Edit
            </MenuItem>
          </>
        )}
        {onMakeTask && (
          <MenuItem icon={ListTodo} onClick={() => onMakeTask(item)}>
            Make a task in Workstep
          </MenuItem>
        )}
        <MenuItem icon={Copy} onClick={() => void copyText(text, 'Copied to clipboard')}>
          Copy Text
        </MenuItem>
        {onDelete && (
          <>
            <MenuSeparator />
            <MenuItem icon={Trash2} destructive onClick={onDelete}>
              Delete
            </MenuItem>
          </>
        )}
      </DropdownMenu>
      {isEditing && onUpdate && (
        <ActionItemDialog item={item} onSave={onUpdate} onClose={() => setEditing(false)} />
      )}
    </li>
  )
}
