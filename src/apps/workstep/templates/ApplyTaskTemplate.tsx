/*
 * Draws nothing; being mounted is what applies the template. An effect waits until the project's
 * query has data or an error, then either creates and opens the task or reports the failure. In
 * both cases it ends with onDone, by which the parent can take it away.
 */
import { useEffect, useRef } from 'react'
import { toast } from '#core/ui/toast.tsx'
import type { TaskTemplateData } from '#lib/tasks/templates.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useWorkstepTasks } from '../records/useWorkstepTasks.ts'

interface ApplyTaskTemplateProps {
  projectId: string
  template: TaskTemplateData
  name: string
  onDone: () => void
}

/** Adds a task with its subtasks as soon as the project’s sections are known, and opens it. */
export function ApplyTaskTemplate({ projectId, template, name, onDone }: ApplyTaskTemplateProps) {
  const { userId, openTask } = useWorkstepApp()
  const { query, sections, createTask } = useWorkstepTasks(projectId, userId, true)
  // The effect runs again whenever a dependency changes, such as an onDone written inline. This
  // mark keeps a second run from creating the task twice.
  const isDone = useRef(false)
  const { data, error } = query
  useEffect(() => {
    if (isDone.current || (!data && !error)) return
    isDone.current = true
    if (data) {
      const task = createTask({
        title: template.title,
        priority: template.priority,
        section_id: sections[0]?.id ?? null,
        subtasks: template.subtasks.map((title) => ({ title })),
      })
      toast.success(`Task created from "${name}" template`)
      openTask({ id: task.id, projectId })
    } else toast.error('The project could not be loaded.')
    onDone()
  }, [data, error, sections, createTask, template, name, openTask, projectId, onDone])
  return null
}
