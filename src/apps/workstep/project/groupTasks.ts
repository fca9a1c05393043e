/*
 * Splits tasks into the groups that a view draws, and gives each group the fields that a task
 * takes on when it lands there. The groups follow the fixed list of statuses or the given
 * sections, not the tasks, so empty ones are there too.
 */
import { statuses, type WorkstepTask } from '#lib/tasks/task.ts'
import { workstepStatusConfig } from '../records/configs.ts'
import type { NewTask } from '../records/taskActions.ts'

export interface TaskGroup {
  id: string
  name: string
  tasks: readonly WorkstepTask[]
  /** What a task gets that is added or dropped here. */
  fields: Partial<NewTask>
  isSection: boolean
}

/** Tasks by status, or by section with those first that have none. */
export function groupTasks(
  tasks: readonly WorkstepTask[],
  sections: readonly { id: string; name: string }[],
  groupBy: 'section' | 'status',
): TaskGroup[] {
  if (groupBy === 'status') {
    const held = Map.groupBy(tasks, ({ status }) => status)
    return statuses.map((status) => ({
      id: status,
      name: workstepStatusConfig[status].label,
      tasks: held.get(status) ?? [],
      fields: { status },
      isSection: false,
    }))
  }
  // A task whose section isn't in the list counts as having none; otherwise it would be in no
  // group and vanish from the view.
  const known = new Set(sections.map(({ id }) => id))
  const held = Map.groupBy(tasks, ({ section_id }) =>
    section_id && known.has(section_id) ? section_id : null,
  )
  const loose = held.get(null)
  const groups = sections.map(({ id, name }) => ({
    id,
    name,
    tasks: held.get(id) ?? [],
    fields: { section_id: id },
    isSection: true,
  }))
  // Without any sections the group stays even when empty, so there is at least one group to add
  // to.
  if (!loose && sections.length > 0) return groups
  const fields = { section_id: null }
  return [
    { id: 'none', name: 'No section', tasks: loose ?? [], fields, isSection: false },
    ...groups,
  ]
}
