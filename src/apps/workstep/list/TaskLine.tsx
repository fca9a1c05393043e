/*
 * Draws one task as a row and turns pointer actions on it into calls that carry the task's id. It
 * keeps no state: selection, tab stop, drop edge and drag state all come in as props. Because the
 * callbacks take the id as an argument, a parent can hand the same functions to all rows, and
 * `memo` can then skip those whose props are unchanged. Arrow keys and the like are left to the
 * list around it.
 */
import { Ellipsis, ListTree, Lock } from 'lucide-react'
import { memo, type PointerEvent } from 'react'
import type { Person } from '#core/talk/usePeople.ts'
import { cn } from '#core/ui/cn.ts'
import type { MenuAnchor } from '#core/views/Board.tsx'
import { pointOf } from '#core/views/BoardColumnView.tsx'
import { CardTitle, TabStopContext } from '#core/views/CardTitle.tsx'
import { cardFocusClass, focusCard } from '#core/views/cardFocus.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import {
  AssigneeFace,
  CompletionMark,
  StatusPill,
  TaskFacts,
  TaskLabels,
} from '../parts/TaskBits.tsx'
import type { WorkstepLabel } from '../records/lists.ts'

interface TaskLineProps {
  task: WorkstepTask
  labels: readonly WorkstepLabel[]
  person: Person | undefined
  /** How many of its subtasks are done, as in "2/5". */
  parts: string | undefined
  isBlocked: boolean
  isSelected: boolean
  /**
   * True for the one line that Tab should reach. It goes down through TabStopContext to the title,
   * while the actions button stays out of the Tab order with a tabIndex of -1.
   */
  isTabStop: boolean
  /** Where a dragged task would land. */
  edge: 'above' | 'below' | undefined
  isDragged: boolean
  showsStatus: boolean
  onOpen: (id: string, keys: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean }) => void
  /**
   * Left out when the viewer may not edit; CompletionMark then gets undefined in place of a
   * handler.
   */
  onToggle?: (id: string) => void
  onMenu: (id: string, anchor: MenuAnchor) => void
  /**
   * React focus events bubble, so this also hears focus that lands on something inside the line,
   * such as its title.
   */
  onFocus: (id: string) => void
  onPress?: (event: PointerEvent, id: string) => void
}

export const TaskLine = memo(function TaskLine({
  task,
  labels,
  person,
  parts,
  isBlocked,
  isSelected,
  isTabStop,
  edge,
  isDragged,
  showsStatus,
  onOpen,
  onToggle,
  onMenu,
  onFocus,
  onPress,
}: TaskLineProps) {
  // A finished task is struck through and shows no lock, even while isBlocked is still true.
  const { id, title, is_completed } = task
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its title is the button.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the list has the keys of all lines.
    <div
      data-card={id}
      onFocus={() => onFocus(id)}
      onPointerDown={onPress && ((event) => onPress(event, id))}
      onClick={(event) => {
        focusCard(event.currentTarget)
        // The mouse event itself serves as `keys`, since it carries the three modifier flags the
        // parent tells a selection from an opening by.
        onOpen(id, event)
      }}
      onContextMenu={(event) => {
        // Keeps the browser's own context menu from covering this one.
        event.preventDefault()
        onMenu(id, pointOf(event))
      }}
      className={cn(
        'group/line relative flex h-full cursor-default select-none items-center gap-2 rounded-md border-b px-1.5 hover:bg-accent/60 -outline-offset-1',
        cardFocusClass,
        isSelected && 'bg-primary-tint',
        isDragged && 'opacity-40',
      )}
    >
      {edge && (
        <span
          aria-hidden
          className={cn(
            'pointer-events-none absolute inset-x-0 h-0.5 rounded-full bg-primary',
            edge === 'above' ? '-top-px' : '-bottom-px',
          )}
        />
      )}
      <CompletionMark task={task} onToggle={onToggle && (() => onToggle(id))} />
      <TabStopContext value={isTabStop}>
        <CardTitle
          className={cn(
            'min-w-0 shrink truncate',
            is_completed && 'text-muted-foreground line-through',
          )}
        >
          {title}
        </CardTitle>
      </TabStopContext>
      {isBlocked && !is_completed && (
        <Lock aria-label="Waits for another task" className="size-3.5 shrink-0 text-warning" />
      )}
      {parts && (
        <span className="flex shrink-0 items-center gap-1 text-muted-foreground text-xs tabular-nums">
          <ListTree aria-label="Subtasks" className="size-3.5" /> {parts}
        </span>
      )}
      <span className="ml-auto flex min-w-0 shrink-0 items-center gap-2.5">
        <span className="max-md:hidden">
          <TaskLabels ids={task.label_ids} labels={labels} />
        </span>
        {showsStatus && <StatusPill status={task.status} className="max-sm:hidden" />}
        <TaskFacts task={task} />
        <span className="flex sm:w-5">
          <AssigneeFace person={person} />
        </span>
        <button
          type="button"
          data-no-drag
          tabIndex={-1}
          aria-label={`Actions for ${title}`}
          onClick={(event) => {
            // Without this the click would bubble to the line and open the task along with its
            // menu.
            event.stopPropagation()
            // Anchored to the button here, but to the pointer's position on a right click.
            onMenu(id, event.currentTarget)
          }}
          className="grid size-6 place-items-center rounded-sm text-muted-foreground not-group-hover/line:out-of-sight hover:bg-accent hover:text-foreground"
        >
          <Ellipsis aria-hidden className="size-4" />
        </button>
      </span>
    </div>
  )
})
