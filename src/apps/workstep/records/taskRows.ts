import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { merging } from '#core/live/fieldRules.ts'
import { type Fields, packed } from '#core/live/keptChange.ts'
import { keptTable } from '#core/live/keptTable.ts'
import type { KeptListKind } from '#core/live/listKind.ts'
import { readOutcome } from '#core/live/readOutcome.ts'
import { byPlace, type WorkstepTask } from '#lib/tasks/task.ts'
import { storableText } from '#lib/text.ts'

export interface TaskRow extends WorkstepTask {
  /** Only where it was written here and isn't stored yet: the others' come when a task is opened. */
  description?: string | null
  deleted_at: string | null
}

/** Reads again what was counted or listed from tasks, once a change of them is stored. */
export const refreshTaskFigures = (): Promise<void> =>
  queryClient.invalidateQueries({ queryKey: ['workstep'] })

export const descriptionKey = (taskId: string) => ['workstep', 'description', taskId]

const empty: Omit<TaskRow, 'id' | 'project_id' | 'created_at' | 'updated_at'> = {
  section_id: null,
  parent_task_id: null,
  title: '',
  status: 'todo',
  priority: 'none',
  is_completed: false,
  completed_at: null,
  due_date: null,
  start_date: null,
  assignee_id: null,
  estimated_hours: null,
  actual_hours: null,
  position: 0,
  is_recurring: false,
  recurrence_rule: null,
  sprint_id: null,
  milestone_id: null,
  field_values: {},
  label_ids: [],
  created_by: null,
  deleted_at: null,
}

export function newTaskRow(
  projectId: string,
  userId: string,
  fields: Partial<TaskRow> & { title: string },
): TaskRow {
  const now = new Date().toISOString()
  return {
    ...empty,
    created_by: userId,
    created_at: now,
    updated_at: now,
    ...fields,
    title: storableText(fields.title),
    ...(fields.description && { description: storableText(fields.description) }),
    id: crypto.randomUUID(),
    project_id: projectId,
  }
}

/** One of a task's labels or of its project's own fields, which are written one by one. */
const partOf = (field: string) =>
  /^(label|field)\.(.+)$/.exec(field)?.slice(1) as ['label' | 'field', string] | undefined

function patch(row: TaskRow, changed: Fields): TaskRow {
  const next: Record<string, unknown> = { ...row }
  for (const [field, value] of Object.entries(changed)) {
    const part = partOf(field)
    if (!part) next[field] = value
    else if (part[0] === 'field') {
      next.field_values = { ...(next.field_values as object), [part[1]]: value }
    } else {
      const others = (next.label_ids as string[]).filter((id) => id !== part[1])
      next.label_ids = value ? [...others, part[1]] : others
    }
  }
  const { is_completed } = changed
  // The database stamps the time. An undo, which looks for what this window wrote, would never find it again.
  if (is_completed === true) next.completed_at ??= new Date().toISOString()
  if (is_completed === false) {
    next.completed_at = null
    // Until the database says where it stood before.
    if (next.status === 'done') next.status = 'todo'
  }
  return next as unknown as TaskRow
}

/** With all fields from the beginning: rows that get them one by one take twice as long, and as much again to tidy up. */
const blank: TaskRow = { id: '', project_id: '', ...empty, created_at: '', updated_at: '' }

async function readTasks(scope: string, ids?: readonly string[]) {
  const found = await callDatabase('workstep_read_tasks', {
    p_project_id: scope,
    ...(ids && { p_ids: [...ids] }),
  })
  const { fields, tasks } = found as unknown as { fields: string[]; tasks: unknown[][] }
  return tasks.map((values) => {
    const row: Record<string, unknown> = { ...blank, project_id: scope }
    for (let i = 0; i < fields.length; i += 1) row[fields[i]!] = values[i]
    // As this window writes it, so that an undo knows it again.
    if (row.deleted_at) row.deleted_at = new Date(row.deleted_at as string).toISOString()
    return row as unknown as TaskRow
  })
}

/** A project's tasks. Only about words is anybody asked whose stay; of moves and marks the later stands. */
export const taskRows: KeptListKind<TaskRow> = {
  table: 'workstep_tasks',
  merge: merging(['description']),
  latestWins: Object.keys(empty).filter((field) => field !== 'title'),
  hiddenBy: 'deleted_at',
  isCompletedByServer: true,
  mostByIds: 500,
  order: byPlace,
  nameOf: ({ title }) => title,
  fieldOf(row, field) {
    const part = partOf(field)
    if (part?.[0] === 'label') return row.label_ids.includes(part[1])
    if (part) return row.field_values[part[1]] ?? null
    if (field === 'description') {
      const own = row.description
      return own === undefined ? (queryClient.getQueryData(descriptionKey(row.id)) ?? null) : own
    }
    return (row as unknown as Fields)[field]
  },
  fieldsOf: ({ id: _, project_id, created_at, updated_at, ...fields }) => fields,
  patch,
  read: readTasks,
  async send(scope, waiting, userId) {
    const { id, change, before } = packed(waiting)
    const answer = await callDatabase('workstep_change_tasks', {
      p_project_id: scope,
      p_change_id: id,
      p_change: { ...change, before, is_undo: waiting.isUndo } as never,
      p_author: userId,
    })
    void refreshTaskFigures()
    return readOutcome(answer)
  },
}

export const sectionRows = keptTable({
  table: 'workstep_sections',
  scope: 'project_id',
  fields: ['name', 'position', 'color', 'status'],
  latestWins: ['position', 'color', 'status'],
  order: (a, b) => a.position - b.position,
})
