/*
 * Turns tasks into CSV text and table records back into new tasks. `taskFields` describes the
 * columns for both directions, so what `taskFile` writes is what `tasksOfFile` understands. Ids
 * don't travel: people, sections, labels and parents go by name, and the caller supplies the
 * lookups each way. Nesting is one level deep and rests on row order, since a part finds its whole
 * among the rows above it.
 */
import { writeCsv } from '#lib/csv.ts'
import { dayOf } from '#lib/day.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { readTags, writeTags } from '#lib/tagText.ts'
import { priorities, statuses, type WorkstepTask } from '#lib/tasks/task.ts'
import { capitalize, nameKey } from '#lib/text.ts'
import type { NewTask } from '../records/taskActions.ts'

/**
 * The order here is the order of the columns written, and each `label` is the heading. `headers`
 * are other headings under which a column may be found. The `as const` keeps the keys literal, so
 * that the records and the cells below are typed by them.
 */
export const taskFields = [
  {
    key: 'title',
    label: 'Title',
    required: true,
    headers: ['Task', 'Name', 'Summary'],
    check: (value: string) => (value.length > 1000 ? 'Longer than 1,000 characters' : undefined),
  },
  {
    key: 'parent',
    label: 'Part of',
    headers: ['Parent task', 'Parent', 'Subtask of'],
    help: 'The title of a task that stands above it in the file.',
  },
  { key: 'section', label: 'Section', headers: ['Column', 'List', 'Group'] },
  {
    key: 'status',
    label: 'Status',
    help: 'To do, in progress, in review, blocked or done.',
  },
  {
    key: 'priority',
    label: 'Priority',
    help: 'Urgent, high, medium, low or none.',
  },
  { key: 'assignee', label: 'Assignee', headers: ['Owner', 'Assigned to'] },
  { key: 'start', label: 'Start date', kind: 'day' },
  { key: 'due', label: 'Due date', kind: 'day', headers: ['Due', 'Deadline'] },
  {
    key: 'finished',
    label: 'Finished on',
    kind: 'day',
    headers: ['Completed at', 'Completed on', 'Completion date', 'Closed at', 'Done on'],
    help: 'Without it, a finished task counts in no week.',
  },
  {
    key: 'hours',
    label: 'Estimated hours',
    kind: 'number',
    headers: ['Estimate', 'Hours'],
    check: (value: number) => (value < 0 ? 'An estimate can’t be below zero.' : undefined),
  },
  { key: 'labels', label: 'Labels', headers: ['Tags'] },
  { key: 'description', label: 'Description', headers: ['Notes'] },
] as const satisfies TableField[]

export type TaskRecord = TableRecord<(typeof taskFields)[number]>

/**
 * Runs of spaces, hyphens and underscores become one underscore, so “in - review” and “in_review”
 * give the same key.
 */
const keyOf = (text = '') => nameKey(text).replace(/[\s_-]+/g, '_')

export const statusNamed = (text: string | undefined) => {
  const key = keyOf(text)
  // These also serve files where a column says only whether a task is finished.
  if (['completed', 'complete', 'closed', 'yes', 'true'].includes(key)) return 'done'
  return statuses.find((status) => status.replace('_', '') === key.replaceAll('_', ''))
}
export const priorityNamed = (text: string | undefined) =>
  priorities.find((priority) => priority === keyOf(text))

/** By what the names in a file are known here. */
export interface Known {
  sectionOf: (name: string) => string | undefined
  personOf: (name: string) => string | undefined
  labelOf: (name: string) => string | undefined
}

/** The tasks of a file, each with those that are part of it. */
export function tasksOfFile(records: readonly TaskRecord[], known: Known): NewTask[] {
  const tasks: (NewTask & { subtasks: NewTask[] })[] = []
  for (const { values } of records) {
    // A status that is understood wins over the finishing date. Only when it is empty or unknown
    // does the date decide: with one the task is done, without one it is to do.
    const status = statusNamed(values.status) ?? (values.finished ? 'done' : 'todo')
    // Names that `known` can't place don't stop the import: section and assignee become null, and
    // an unknown label is left out.
    const task = {
      title: values.title,
      section_id: (values.section && known.sectionOf(values.section)) || null,
      status,
      // The middle of the day is on it in most zones.
      completed_at: status === 'done' && values.finished ? `${values.finished}T12:00:00Z` : null,
      priority: priorityNamed(values.priority) ?? 'none',
      assignee_id: (values.assignee && known.personOf(values.assignee)) || null,
      start_date: values.start ?? null,
      due_date: values.due ?? null,
      estimated_hours: values.hours ?? null,
      label_ids: readTags(values.labels ?? '').flatMap((name) => known.labelOf(name) ?? []),
      description: values.description || null,
    }
    // Only top-level tasks already read are searched, from the nearest upwards. With two called
    // “Tiles”, a part goes to the one closest above it. A parent that isn't found, or is itself a
    // part, leaves the row as a task of its own, so no row is lost.
    const whole =
      values.parent &&
      tasks.findLast(({ title }) => nameKey(title) === nameKey(values.parent ?? ''))
    if (whole) whole.subtasks.push(task)
    else tasks.push({ ...task, subtasks: [] })
  }
  return tasks
}

type Names = Record<'section' | 'person' | 'label', (id: string) => string | undefined>

/** Tasks as a file that comes back whole, each above its parts. */
export function taskFile(
  tasks: readonly WorkstepTask[],
  subtasksOf: (id: string) => readonly WorkstepTask[],
  descriptions: ReadonlyMap<string, string | null>,
  names: Names,
): string {
  // `in_progress` becomes “In progress”, which `statusNamed` reads back.
  const words = (key: string) => capitalize(key.replaceAll('_', ' '))
  const rowOf = (task: WorkstepTask, whole?: WorkstepTask) => {
    // Typed by the keys of `taskFields`, so a new column without a cell here doesn't compile. Of
    // the time of completion only the day is written; it comes back as noon UTC.
    const cells: Record<(typeof taskFields)[number]['key'], string> = {
      title: task.title,
      parent: whole?.title ?? '',
      section: names.section(task.section_id ?? '') ?? '',
      status: words(task.status),
      priority: words(task.priority),
      assignee: names.person(task.assignee_id ?? '') ?? '',
      start: task.start_date ?? '',
      due: task.due_date ?? '',
      finished: task.completed_at ? dayOf(new Date(task.completed_at)) : '',
      hours: String(task.estimated_hours ?? ''),
      labels: writeTags(task.label_ids.flatMap((id) => names.label(id) ?? [])),
      description: descriptions.get(task.id) ?? '',
    }
    return taskFields.map(({ key }) => cells[key])
  }
  // Parts have to follow their own task directly: `tasksOfFile` attaches them to the last matching
  // title above.
  const rows = tasks.flatMap((task) => [
    rowOf(task),
    ...subtasksOf(task.id).map((part) => rowOf(part, task)),
  ])
  // The byte order mark lets spreadsheet programs recognise UTF-8, so accents and other scripts
  // aren't garbled.
  return writeCsv([taskFields.map(({ label }) => label), ...rows], { byteOrderMark: true })
}
