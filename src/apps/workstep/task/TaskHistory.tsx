/*
 * Shows who changed what in one task: the shared History view gets the task's id, a phrase for
 * each event, and the functions that word a change.
 */
import { History } from '#core/history/History.tsx'
import { fieldLabel } from '#lib/tasks/changeTexts.ts'
import { writeChange } from '../parts/writeChange.ts'

/**
 * Status, priority and assignee changes read the same as a plain update.
 */
const words = {
  task_created: 'created this task',
  task_completed: 'completed this task',
  task_deleted: 'deleted this task',
  task_updated: 'changed this',
  status_changed: 'changed this',
  priority_changed: 'changed this',
  assignee_changed: 'changed this',
  comment_added: 'commented',
  timer_started: 'started the timer',
}

/** Who changed what in a task, the latest first. */
export const TaskHistory = ({ taskId }: { taskId: string }) => (
  <History of={{ recordId: taskId }} words={words} label={fieldLabel} write={writeChange} />
)
