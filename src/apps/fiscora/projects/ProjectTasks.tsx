import { ListTodo, Pencil, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { localToday } from '#lib/day.ts'
import { exactSum } from '#lib/number.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import type { TimeEntry } from '../time/timeEntries.ts'
import type { FinanceProject } from './projects.ts'
import { type ProjectTask, useProjectTasks } from './projectTasks.ts'
import { TaskDialog } from './TaskDialog.tsx'

interface ProjectTasksProps {
  project: FinanceProject
  entries: readonly TimeEntry[]
  canEdit: boolean
}

/** What is to be done, in an order of one's own, with the hours that went into each. */
export function ProjectTasks({ project, entries, canEdit }: ProjectTasksProps) {
  const { query, tasks, createTask, orderTasks } = useProjectTasks(project.id)
  const [name, setName] = useState('')
  const [busy, run] = useBusy()
  const [edited, setEdited] = useState<ProjectTask>()
  const add = async () => {
    const last = Math.max(-1, ...tasks.map(({ position }) => position))
    await createTask({
      company_id: project.company_id,
      project_id: project.id,
      name: name.trim(),
      position: last + 1,
    })
    setName('')
  }
  const row = (task: ProjectTask, handle?: ReactNode) => (
    <TaskRow
      task={task}
      handle={handle}
      canEdit={canEdit}
      hours={exactSum(
        entries.filter(({ task_id }) => task_id === task.id).map((entry) => entry.hours),
      )}
      onEdit={() => setEdited(task)}
    />
  )
  return (
    <div className="flex flex-col gap-3">
      {canEdit && (
        <form
          onSubmit={(event) => {
            event.preventDefault()
            if (name.trim()) run(add)
          }}
        >
          <Input
            aria-label="New task"
            placeholder="Add a task and press Enter"
            autoComplete="off"
            maxLength={200}
            value={name}
            readOnly={busy}
            onValueChange={setName}
          />
        </form>
      )}
      <QueryView
        query={query}
        failure="The tasks could not be loaded."
        empty={
          <EmptyHint
            icon={ListTodo}
            title="No tasks yet"
            hint="Split the work into tasks, and hours can be logged on each."
          />
        }
      >
        {() => (
          <div className="rounded-lg border bg-card">
            {canEdit ? (
              <SortableList
                className="divide-y"
                items={tasks}
                itemId={({ id }) => id}
                itemName={(task) => task.name}
                onReorder={(next) => void orderTasks(next)}
              >
                {row}
              </SortableList>
            ) : (
              <ul className="divide-y">
                {tasks.map((task) => (
                  <li key={task.id}>{row(task)}</li>
                ))}
              </ul>
            )}
          </div>
        )}
      </QueryView>
      {edited && <TaskDialog task={edited} onClose={() => setEdited(undefined)} />}
    </div>
  )
}

interface TaskRowProps {
  task: ProjectTask
  handle?: ReactNode
  canEdit: boolean
  hours: number
  onEdit: () => void
}

function TaskRow({ task, handle, canEdit, hours, onEdit }: TaskRowProps) {
  const { day, figure } = useFinanceFormats()
  const { updateTask, deleteTask } = useProjectTasks(task.project_id)
  const person = usePeople([task.assignee_id])
  const confirm = useConfirm()
  const isDone = task.status === 'done'
  const isLate = !isDone && task.due_date !== null && task.due_date < localToday()
  const remove = async () => {
    const description = hours > 0 ? 'Its hours stay on the project.' : undefined
    const title = `Delete “${task.name}”?`
    if (await confirm({ title, description, confirmLabel: 'Delete' })) await deleteTask(task.id)
  }
  return (
    <div className="flex h-10 items-center gap-3 px-2">
      {handle}
      <Checkbox
        aria-label={`${task.name} is done`}
        checked={isDone}
        disabled={!canEdit}
        onCheckedChange={(done) => void updateTask({ id: task.id, status: done ? 'done' : 'open' })}
      />
      <span
        title={task.name}
        className={cn('min-w-0 flex-1 truncate', isDone && 'text-muted-foreground line-through')}
      >
        {task.name}
      </span>
      <span className="w-32 shrink-0 truncate text-muted-foreground">
        {task.assignee_id && person(task.assignee_id).name}
      </span>
      <span
        className={cn(
          'w-26 shrink-0 text-muted-foreground tabular-nums',
          isLate && 'text-destructive',
        )}
      >
        {task.due_date && day(task.due_date)}
      </span>
      <span className="w-24 shrink-0 text-right tabular-nums">
        {hours || task.estimated_hours ? (
          <>
            {figure(hours)} h
            {task.estimated_hours !== null && (
              <span className="text-muted-foreground"> of {figure(task.estimated_hours)}</span>
            )}
          </>
        ) : null}
      </span>
      {canEdit && (
        <span className="flex shrink-0">
          <IconButton icon={Pencil} size="icon-sm" label={`Edit ${task.name}`} onClick={onEdit} />
          <IconButton
            icon={Trash2}
            size="icon-sm"
            label={`Delete ${task.name}`}
            onClick={() => void remove()}
          />
        </span>
      )}
    </div>
  )
}
