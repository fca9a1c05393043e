/*
 * Shows the project's tasks as cards in columns and turns moves of cards and columns into changes
 * of tasks and sections. groupTasks makes the groups, columns is the form of them that Board
 * takes, and groupOf leads from a column's id back to the fields its group stands for. Those
 * fields are applied to a card that is moved there and to a task that is added there. Handlers
 * that change tasks are passed only with canEdit, and those for columns only when the columns are
 * sections.
 */
import { ListTree, Lock } from 'lucide-react'
import { useCallback, useMemo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Board, type BoardColumn, type ClickKeys } from '#core/views/Board.tsx'
import { CardTitle } from '#core/views/CardTitle.tsx'
import { useRowSelection } from '#core/views/useRowSelection.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { AddSection } from '../list/AddSection.tsx'
import { AddTaskLine } from '../list/AddTaskLine.tsx'
import {
  AssigneeFace,
  CompletionMark,
  DueLabel,
  StatusPill,
  TaskLabels,
} from '../parts/TaskBits.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { askToDelete } from '../project/askToDelete.ts'
import { BulkBar } from '../project/BulkBar.tsx'
import { groupTasks } from '../project/groupTasks.ts'
import { useProject } from '../project/projectTasks.ts'
import { useTaskMenu } from '../project/useTaskMenu.tsx'

/**
 * Both stand outside the component so that they remain the same functions between renders.
 */
const cardId = ({ id }: WorkstepTask) => id
const cardName = ({ title }: WorkstepTask) => title

/**
 * Class names are written out in full because Tailwind finds them by scanning the source. A
 * priority without an entry adds nothing and leaves the edge transparent.
 */
const edges: Record<string, string | undefined> = {
  urgent: 'border-l-red-500',
  high: 'border-l-orange-500',
  medium: 'border-l-amber-500',
  low: 'border-l-blue-500',
}

/** Tasks as cards, in a column for each section or each status. */
export default function WorkstepBoardView() {
  const { openTask, labels } = useWorkstepApp()
  const open = useProject()
  const { projectId, canEdit, shown, tasks, sections, settings, isPlaced, subtasksOf } = open
  const { personOf, isBlocked, toggleComplete, hasOwnStatus } = open
  const byStatus = settings.groupBy === 'status'
  const { selectedIds, handleSelect, clearSelection } = useRowSelection()
  const { openMenu, menu } = useTaskMenu(!byStatus)

  const groups = useMemo(
    () => groupTasks(shown, sections, settings.groupBy),
    [shown, sections, settings.groupBy],
  )
  // A column that is not a section cannot be moved. The place of a card within its column counts
  // only when tasks are placed by hand and the columns are sections.
  const columns = useMemo(
    () =>
      groups.map(
        ({ id, name, tasks, isSection }): BoardColumn<WorkstepTask> => ({
          id,
          name,
          cards: tasks,
          isFixed: !isSection,
          isOrdered: isPlaced && !byStatus,
        }),
      ),
    [groups, isPlaced, byStatus],
  )
  // Column ids are made from these same groups, so one is found. An id from anywhere else would
  // give undefined despite the mark.
  const groupOf = (columnId: string) => groups.find(({ id }) => id === columnId)!

  // Whatever a card reads from outside has to be in the list of dependencies; a value left out
  // would leave cards showing an old state, such as a selection that is gone.
  const renderCard = useCallback(
    (task: WorkstepTask) => {
      // Of five subtasks with two completed the card shows 2/5; without subtasks it shows no
      // count.
      const parts = subtasksOf(task.id)
      const done = parts.filter(({ is_completed }) => is_completed).length
      return (
        <div
          className={cn(
            'flex flex-col gap-1.5 rounded-md border-l-3 border-l-transparent px-2.5 py-2',
            edges[task.priority],
            selectedIds.has(task.id) && 'bg-primary-tint ring-2 ring-primary',
          )}
        >
          <div className="flex items-start gap-1">
            <CompletionMark
              task={task}
              onToggle={canEdit ? () => toggleComplete(task.id) : undefined}
            />
            <CardTitle
              className={cn(
                'line-clamp-3 min-w-0 flex-1 break-words pt-0.5 font-medium',
                task.is_completed && 'text-muted-foreground line-through',
              )}
            >
              {task.title}
            </CardTitle>
          </div>
          {task.label_ids.length > 0 && <TaskLabels ids={task.label_ids} labels={labels} />}
          <div className="flex min-h-5 items-center gap-2">
            {!byStatus && hasOwnStatus(task) && <StatusPill status={task.status} />}
            {isBlocked(task.id) && !task.is_completed && (
              <Lock aria-label="Waits for another task" className="size-3.5 text-warning" />
            )}
            {parts.length > 0 && (
              <span className="flex items-center gap-1 text-muted-foreground text-xs tabular-nums">
                <ListTree aria-label="Subtasks" className="size-3.5" /> {done}/{parts.length}
              </span>
            )}
            <span className="ml-auto flex items-center gap-2">
              <DueLabel task={task} />
              <AssigneeFace person={personOf(task.assignee_id)} />
            </span>
          </div>
        </div>
      )
    },
    [
      subtasksOf,
      selectedIds,
      canEdit,
      toggleComplete,
      labels,
      byStatus,
      isBlocked,
      personOf,
      hasOwnStatus,
    ],
  )

  // A click with Shift, Ctrl or Meta selects; anything else, also a call without keys, opens the
  // task.
  const show = (task: WorkstepTask, keys?: ClickKeys) => {
    // Lines up the cards column after column, so columns [A, B] and [C] give A, B, C as the order
    // for selecting.
    const order = columns.flatMap(({ cards }) => cards.map(cardId))
    if (keys?.shiftKey || keys?.ctrlKey || keys?.metaKey) handleSelect(task.id, order, keys)
    else openTask({ id: task.id, projectId })
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <Board<WorkstepTask>
        label="Tasks"
        columns={columns}
        cardId={cardId}
        cardName={cardName}
        renderCard={renderCard}
        onOpen={show}
        onMenu={(task, anchor) => openMenu(task.id, anchor)}
        hasPageKeys
        onEscape={clearSelection}
        {...(canEdit && {
          onToggle: ({ id }) => void toggleComplete(id),
          // The answer goes back to Board, which thus learns whether the card is going away. The
          // deletion is started but not waited for.
          onRemove: async (task) => {
            const isSure = await askToDelete(task)
            if (isSure) open.deleteTasks([task.id])
            return isSure
          },
          // A move by status only takes over the group's fields, and without placing by hand only
          // the section changes; the index is ignored in both cases. Otherwise the index among
          // visible cards is translated into one among all tasks of the section.
          onMoveCard: (task, columnId, index) => {
            const { fields } = groupOf(columnId)
            if (byStatus) return open.updateTask(task.id, fields)
            // A group without a section has no section_id, which becomes null to match tasks that
            // are in none.
            const sectionId = fields.section_id ?? null
            if (!isPlaced) return open.moveTask(task.id, sectionId)
            // The index counts the cards that a filter shows.
            const cards = columns
              .find(({ id }) => id === columnId)!
              .cards.filter(({ id }) => id !== task.id)
            // Includes tasks that a filter hides. The moved task is left out here as in cards, so
            // both lists count as if it had already been lifted.
            const others = tasks.filter(
              ({ id, section_id }) => section_id === sectionId && id !== task.id,
            )
            // With A, B, C in the section and B hidden, a drop at index 1 finds C in cards, and C
            // has index 2 in others, so the task lands right before C. indexOf compares identity,
            // so both lists must hold the same task objects.
            const next = cards[index] ? others.indexOf(cards[index]) : -1
            // Below the last card nothing stands at the index, and the task goes right behind the
            // last visible one, even if hidden ones follow. In a column without cards undefined is
            // passed and the place is left to moveTask.
            const last = cards.at(-1)
            open.moveTask(
              task.id,
              sectionId,
              next >= 0 ? next : last ? others.indexOf(last) + 1 : undefined,
            )
          },
          // The group's fields are spread last and win over those of the line, so a new task
          // appears in the column it was typed in.
          renderAdd: (columnId: string) => (
            <div className="p-1">
              <AddTaskLine
                onAdd={(added) =>
                  open.addTasks(
                    added.map((task) => ({
                      ...task,
                      ...groupOf(columnId).fields,
                    })),
                  )
                }
              />
            </div>
          ),
        })}
        {...(canEdit &&
          !byStatus && {
            // Tasks without a section may form a first column that moveSection does not count.
            // Then column 2 is section 1; if the first column is a section, nothing is taken off.
            onMoveColumn: (columnId, index) =>
              open.moveSection(columnId, index - Number(!groups[0]?.isSection)),
            end: (
              <div className="w-56 shrink-0">
                <AddSection onAdd={open.addSection} />
              </div>
            ),
          })}
        className="max-h-none min-h-0 flex-1"
      />
      <BulkBar selectedIds={selectedIds} onClear={clearSelection} />
      {menu}
    </div>
  )
}
