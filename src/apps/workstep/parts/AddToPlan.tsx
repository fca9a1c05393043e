/*
 * Opens a searchable list of tasks from a button and reports each chosen one by its id through
 * onAdd.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { TaskSearchList } from '../task/TaskSearchList.tsx'

interface AddToPlanProps {
  tasks: readonly WorkstepTask[]
  onAdd: (taskId: string) => void
}

/** Takes tasks into a sprint or a milestone, one after the other. */
export function AddToPlan({ tasks, onAdd }: AddToPlanProps) {
  // The search text is held here, outside the list, and choosing a task doesn't reset it, so
  // several matches of one search can be added in turn.
  const [search, setSearch] = useState('')
  return (
    <Popover
      title="Add tasks"
      align="start"
      className="w-80"
      trigger={
        <Button size="sm" variant="ghost" className="text-muted-foreground">
          <Plus aria-hidden /> Add tasks
        </Button>
      }
    >
      <TaskSearchList search={search} onSearchChange={setSearch} tasks={tasks} onSelect={onAdd} />
    </Popover>
  )
}
