import { Select } from '#core/ui/Select.tsx'
import { useProjectTasks } from '../projects/projectTasks.ts'

interface TaskSelectProps {
  projectId: string | null
  value: string | null
  onValueChange: (taskId: string | null) => void
  className?: string
}

/** The open tasks of a project, and the one that is chosen already. */
export function TaskSelect({ projectId, value, onValueChange, className }: TaskSelectProps) {
  const { tasks } = useProjectTasks(projectId)
  const offered = tasks.filter(({ id, status }) => status === 'open' || id === value)
  return (
    <Select
      aria-label="Task"
      className={className}
      value={value ?? ''}
      disabled={offered.length === 0}
      options={[
        { value: '', label: offered.length > 0 ? 'No task' : 'No tasks' },
        ...offered.map(({ id, name }) => ({ value: id, label: name })),
      ]}
      onValueChange={(id) => onValueChange(id || null)}
    />
  )
}
