/*
 * Shows the project's filtered tasks in a sortable table and offers completing or deleting the
 * selected ones. Each column pairs a `sort` that returns a comparable value with a `cell` that
 * returns what is seen, so the order can follow rank or date while the text reads differently.
 * Tasks, people, sections and the changing calls come from the project, while labels and opening a
 * task come from the app around it. People who can't edit get the same rows without the toggle and
 * the selection commands.
 */
import { CheckCheck, ListTodo, Trash2 } from 'lucide-react'
import { useMemo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted } from '#core/ui/notation.ts'
import { formatDay } from '#core/views/spans.ts'
import { localToday } from '#lib/day.ts'
import {
  isOverdue,
  priorityRank,
  type Status,
  statuses,
  type WorkstepTask,
} from '#lib/tasks/task.ts'
import { CompletionMark, StatusPill, TaskLabels } from '../parts/TaskBits.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { priorityOf, statusOf } from '../records/configs.ts'

/**
 * A value without a config shows a dash. The dot is hidden from screen readers because the label
 * beside it already says the same.
 */
export function PriorityCell({ value }: { value: string }) {
  const config = priorityOf(value)
  if (!config) return <span className="text-muted-foreground">—</span>
  return (
    <span className={cn('flex items-center gap-1.5', config.color)}>
      <span aria-hidden className={cn('size-2 rounded-full', config.dotColor)} />
      {config.label}
    </span>
  )
}

/**
 * A status without a config appears as its raw text, so an unfamiliar value stays visible in the
 * row.
 */
const StatusCell = ({ value }: { value: string }) =>
  statusOf(value) ? <StatusPill status={value} /> : value

/**
 * `today` is handed in, so that all rows are judged against the same day.
 */
function DueDateCell({ task, today }: { task: WorkstepTask; today: string }) {
  if (!task.due_date) return <span className="text-muted-foreground/60">—</span>
  return (
    <span className={cn(isOverdue(task, today) && 'font-semibold text-destructive')}>
      {formatDay(task.due_date, { month: 'short', day: 'numeric', year: 'numeric' })}
    </span>
  )
}

/** A project's tasks as rows, to sort, compare and change many at once. */
export default function WorkstepTableView() {
  const { openTask, labels } = useWorkstepApp()
  const open = useProject()
  const { projectId, canEdit, shown, sections, personOf, toggleComplete, updateTasks } = open
  // Worked out on each render, but as a string it compares by value: the memo below holds until
  // the day changes, and then the overdue marks are rebuilt.
  const today = localToday()
  // Memoised so that the table gets the same column array until something the cells read has
  // changed. Whatever a new column closes over must join the dependency list, or its cells keep
  // showing old data.
  const columns = useMemo((): Column<WorkstepTask>[] => {
    // Serves as both sort value and cell text. A task without a section, or with one that isn't in
    // the list, yields undefined.
    const sectionName = ({ section_id }: WorkstepTask) =>
      sections.find(({ id }) => id === section_id)?.name
    return [
      {
        id: 'title',
        header: 'Task',
        minWidth: 300,
        sort: ({ title }) => title,
        cell: (task) => (
          <span className="flex min-w-0 items-center gap-2">
            <CompletionMark
              task={task}
              onToggle={canEdit ? () => toggleComplete(task.id) : undefined}
            />
            <span
              className={cn('truncate', task.is_completed && 'text-muted-foreground line-through')}
            >
              {task.title}
            </span>
          </span>
        ),
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        // Sorts by position in `statuses` instead of by alphabet. A status that isn't listed gives
        // -1 and so ranks below the first one.
        sort: ({ status }) => statuses.indexOf(status as Status),
        cell: ({ status }) => <StatusCell value={status} />,
      },
      {
        id: 'priority',
        header: 'Priority',
        width: 100,
        // The rank stands in for the text, which would otherwise order priorities by their
        // spelling.
        sort: ({ priority }) => priorityRank(priority),
        cell: ({ priority }) => <PriorityCell value={priority} />,
      },
      {
        id: 'due_date',
        header: 'Due date',
        width: 120,
        sort: ({ due_date }) => due_date,
        cell: (task) => <DueDateCell task={task} today={today} />,
      },
      {
        id: 'assignee',
        header: 'Assignee',
        width: 140,
        spare: 5,
        // Sorts by the name that is shown, not by the id. An unassigned task gives undefined here
        // and an empty cell below.
        sort: ({ assignee_id }) => personOf(assignee_id)?.name,
        cell: ({ assignee_id }) => personOf(assignee_id)?.name ?? '',
      },
      {
        id: 'section',
        header: 'Section',
        width: 130,
        spare: 4,
        sort: sectionName,
        cell: sectionName,
      },
      {
        id: 'labels',
        header: 'Labels',
        width: 160,
        spare: 2,
        // There is no `sort` here, since a task can carry several labels and they give no single
        // value to compare.
        cell: ({ label_ids }) => <TaskLabels ids={label_ids} labels={labels} max={2} />,
      },
      {
        id: 'estimated_hours',
        header: 'Estimate',
        width: 100,
        spare: 3,
        align: 'right',
        sort: ({ estimated_hours }) => estimated_hours,
        // Compared with null on purpose: an estimate of 0 shows as `0h`, while a missing one stays
        // blank.
        cell: ({ estimated_hours }) => (estimated_hours === null ? '' : `${estimated_hours}h`),
      },
      {
        id: 'actual_hours',
        header: 'Spent',
        width: 90,
        spare: 1,
        align: 'right',
        sort: ({ actual_hours }) => actual_hours,
        cell: ({ actual_hours }) => (actual_hours === null ? '' : `${actual_hours}h`),
      },
      {
        id: 'start_date',
        header: 'Start date',
        width: 110,
        hidden: true,
        sort: ({ start_date }) => start_date,
        cell: ({ start_date }) =>
          start_date && formatDay(start_date, { month: 'short', day: 'numeric', year: 'numeric' }),
      },
    ]
  }, [canEdit, toggleComplete, today, personOf, sections, labels])
  return (
    <DataTable
      fill
      label="Tasks"
      columns={columns}
      rows={shown}
      rowId={({ id }) => id}
      onOpen={({ id }) => openTask({ id, projectId })}
      selectionCommands={
        canEdit
          ? (rows) => {
              // The ids are taken once from the selected rows and shared by both commands, so the
              // count in the message matches what is changed.
              const ids = rows.map(({ id }) => id)
              return [
                {
                  id: 'tasks.complete',
                  label: 'Complete',
                  icon: CheckCheck,
                  run: () =>
                    updateTasks(ids, `Completed ${counted(ids.length, 'task')}`, {
                      is_completed: true,
                    }),
                },
                {
                  id: 'tasks.delete',
                  label: 'Delete',
                  icon: Trash2,
                  destructive: true,
                  // Called through `open`, as this function isn't among those destructured above.
                  // The empty text below also reads `open.tasks`: with 12 tasks and none shown it
                  // blames the conditions, and with 0 it says that there are none yet.
                  run: () => open.deleteTasks(ids),
                },
              ]
            }
          : undefined
      }
      empty={
        <EmptyState
          icon={ListTodo}
          title={open.tasks.length ? 'No task meets these conditions' : 'No tasks yet'}
          description="Each task is a row, with its state, people and days."
        />
      }
    />
  )
}
