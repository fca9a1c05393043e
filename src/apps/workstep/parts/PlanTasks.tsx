import type { WorkstepTask } from '#lib/tasks/task.ts'
import { useProject } from '../project/projectTasks.ts'
import { AddToPlan } from './AddToPlan.tsx'
import { PlannedTaskRow } from './PlannedTaskRow.tsx'
import { useWorkstepApp } from './WorkstepAppProvider.tsx'

interface PlanTasksProps {
  planId: string
  /** Where a task says to which it belongs. */
  column: 'sprint_id' | 'milestone_id'
  tasks: readonly WorkstepTask[]
  /** The tasks that can be added; none where it is over. */
  free: readonly WorkstepTask[] | undefined
  /** Others like it, to which a task can move. */
  others?: readonly { id: string; name: string }[]
  removeLabel: (title: string) => string
}

/** The tasks of a sprint or a milestone. */
export function PlanTasks({ planId, column, tasks, free, others, removeLabel }: PlanTasksProps) {
  const { openTask } = useWorkstepApp()
  const { projectId, canEdit, updateTask } = useProject()
  const assign = (taskId: string, id: string | null) => updateTask(taskId, { [column]: id })
  return (
    <>
      {tasks.map((task) => (
        <PlannedTaskRow
          key={task.id}
          task={task}
          onClick={() => openTask({ id: task.id, projectId })}
          removeLabel={removeLabel(task.title)}
          {...(canEdit && {
            others,
            onAssign: (id: string) => assign(task.id, id),
            onRemove: () => assign(task.id, null),
          })}
        />
      ))}
      {canEdit && free ? (
        <div className="p-1">
          <AddToPlan tasks={free} onAdd={(taskId) => assign(taskId, planId)} />
        </div>
      ) : (
        tasks.length === 0 && <p className="px-3 py-2 text-muted-foreground text-xs">No tasks</p>
      )}
    </>
  )
}
