/*
 * Lists the subtasks of a task with their progress and lets editors add, tick off, reorder and
 * delete them. The subtasks and the actions on them come from the project context, and this
 * component keeps no list of its own. New ones arrive in two ways, typed in the line at the bottom
 * or proposed by the AI, and both end in addSubtasks. Reordering needs a translation, because the
 * sortable list reports a whole new order while moveSubtask takes one task and its position.
 */
import { X } from 'lucide-react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { counted } from '#core/ui/notation.ts'
import { SortableList } from '#core/ui/SortableList.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { type AskedTask, useWorkstepAi } from '../ai/useWorkstepAi.ts'
import { AddTaskLine } from '../list/AddTaskLine.tsx'
import { AssigneeFace, CompletionMark, DueLabel } from '../parts/TaskBits.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { knownDescription } from '../records/descriptions.ts'

/** The steps of a task, in their order. */
export function Subtasks({ task }: { task: WorkstepTask }) {
  const { openTask } = useWorkstepApp()
  // Kept whole as well as taken apart, since moveSubtask and deleteTasks are called on it further
  // down.
  const open = useProject()
  const { projectId, canEdit, subtasksOf, addSubtasks, toggleComplete, personOf } = open
  const parts = subtasksOf(task.id)
  const done = parts.filter(({ is_completed }) => is_completed).length
  // The steps go to the task that was asked about, handed back as asked, and not to the one shown
  // when the answer comes, which may be another by then. A step without an estimate gets null.
  const breakingDown = useWorkstepAi('decomposeTask', (steps, asked: WorkstepTask & AskedTask) => {
    if (steps.length === 0) return
    addSubtasks(
      asked,
      steps.map(({ title, estimated_hours = null }) => ({ title, estimated_hours })),
    )
    toast.success(`Added ${counted(steps.length, 'subtask')}`)
  })
  // With nothing to read and no right to add, the section is left out. This has to stay below the
  // hooks, which must run on every render.
  if (parts.length === 0 && !canEdit) return null
  return (
    <section aria-label="Subtasks" className="flex flex-col">
      <header className="flex min-h-7 items-center gap-2">
        <h3 className="font-medium">Subtasks</h3>
        {parts.length > 0 && (
          <span className="text-muted-foreground text-xs tabular-nums">
            {done}/{parts.length}
          </span>
        )}
        {canEdit && (
          <AiButton
            size="sm"
            variant="ghost"
            className="ml-auto"
            call={breakingDown}
            onClick={() => breakingDown.run({ ...task, description: knownDescription(task.id) })}
          >
            Break down
          </AiButton>
        )}
      </header>
      <AiNotice call={breakingDown} />
      <SortableList
        items={parts}
        itemId={({ id }) => id}
        itemName={({ title }) => title}
        onReorder={(ordered) => {
          // From A B C D, dragging A down gives B C A D: the first difference is at 0, where B,
          // the old neighbour, has moved up, so A is the one that moved, to 2. Dragging D up gives
          // A D B C: the first difference is at 1 and D itself stands there.
          const at = ordered.findIndex(({ id }, i) => id !== parts[i]?.id)
          // Dropped where it was, so there is nothing to save.
          if (at < 0) return
          // The one that moved is either the first that differs, or the one that took its place.
          const isDown = ordered[at]!.id === parts[at + 1]?.id
          // When two neighbours change places both readings fit, and the upper one is said to have
          // moved down; the resulting order is the same.
          const moved = isDown ? parts[at]! : ordered[at]!
          // The position is the one in the finished order. indexOf compares objects, not ids, so
          // the list must hand back the same objects it was given.
          open.moveSubtask(moved.id, ordered.indexOf(moved))
        }}
      >
        {(part, handle) => (
          <div className="group/part flex min-h-8 items-center gap-1 border-b">
            {canEdit && handle}
            <CompletionMark
              task={part}
              onToggle={canEdit ? () => toggleComplete(part.id) : undefined}
            />
            <button
              type="button"
              onClick={() => openTask({ id: part.id, projectId })}
              className={cn(
                'min-w-0 flex-1 truncate py-0.5 text-left hover:underline',
                part.is_completed && 'text-muted-foreground line-through',
              )}
            >
              {part.title}
            </button>
            {part.estimated_hours !== null && (
              <span className="text-muted-foreground text-xs tabular-nums">
                {part.estimated_hours}h
              </span>
            )}
            <DueLabel task={part} />
            <AssigneeFace person={personOf(part.assignee_id)} />
            {canEdit && (
              <IconButton
                icon={X}
                size="icon-sm"
                label={`Delete ${part.title}`}
                className="not-group-hover/part:out-of-sight"
                onClick={() => open.deleteTasks([part.id])}
              />
            )}
          </div>
        )}
      </SortableList>
      {canEdit && (
        <AddTaskLine
          label="Add subtask"
          placeholder="Subtask name..."
          onAdd={(added) => addSubtasks(task, added)}
        />
      )}
    </section>
  )
}
