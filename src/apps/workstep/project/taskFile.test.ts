/*
 * Writes tasks with `taskFile`, reads the text back through the CSV and table readers into
 * `tasksOfFile`, and expects the same tasks again. It guards the agreement between both
 * directions: headers, wording of statuses, dates, quoting and nesting.
 */
import { expect, it } from 'vitest'
import { readCsv } from '#lib/csv.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { matchColumns } from '#lib/tables/fields.ts'
import { readRecords } from '#lib/tables/records.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { taskFields, taskFile, tasksOfFile } from './taskFile.ts'

it('reads its own files as they were, each task with its parts', () => {
  const task = (more: Partial<WorkstepTask>) =>
    ({
      section_id: 's',
      status: 'in_progress',
      priority: 'high',
      completed_at: null,
      due_date: '2027-03-04',
      start_date: null,
      assignee_id: 'ann',
      estimated_hours: 1.5,
      label_ids: ['l'],
      ...more,
    }) as WorkstepTask
  // An equals sign in front, a semicolon, quotes and non-Latin letters each have to survive the
  // writing and reading.
  const roof = task({ id: 'roof', title: '=Roof; "new", 屋根' })
  const tiles = task({
    id: 'tiles',
    title: 'Tiles',
    status: 'done',
    completed_at: '2027-01-02T12:00:00Z',
  })
  // The second top-level task has the same title as the subtask, yet must stay on its own because
  // its parent cell is empty.
  const text = taskFile(
    [roof, task({ id: 'door', title: 'Tiles', assignee_id: null })],
    (id) => (id === 'roof' ? [tiles] : []),
    new Map([['roof', 'Two lines\nof text']]),
    { section: () => 'Site, north', person: (id) => id || undefined, label: () => 'a; b' },
  )
  const rows = readCsv(text)
  const { records, problems } = readRecords(rows, {
    fields: taskFields,
    match: matchColumns(rows[0]!, taskFields),
    conventions: settleConventions(rows),
    headerRow: 0,
  })
  expect(problems).toEqual([])
  // Ids aren't in the file, and the description comes from the separate map, so both are evened
  // out before comparing.
  const same = ({ id, ...kept }: WorkstepTask, description: string | null = null) => ({
    ...kept,
    description,
  })
  const brought = tasksOfFile(records, {
    sectionOf: (name) => (name === 'Site, north' ? 's' : undefined),
    personOf: (name) => name,
    labelOf: (name) => (name === 'a; b' ? 'l' : undefined),
  })
  expect(brought).toEqual([
    { ...same(roof, 'Two lines\nof text'), subtasks: [same(tiles)] },
    { ...same(task({ title: 'Tiles', assignee_id: null })), subtasks: [] },
  ])
})
