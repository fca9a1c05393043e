import { queryClient } from '#core/data/queries.ts'
import type { Fields, KeptChange } from '#core/live/keptChange.ts'
import type { ChangeOptions, Step } from '#core/live/keptList.ts'
import { leaveOut, offerUndo } from '#core/live/offerUndo.ts'
import { counted } from '#core/ui/notation.ts'
import { localToday } from '#lib/day.ts'
import { type Place, placeBetween } from '#lib/tasks/places.ts'
import { byPlace, type WorkstepTask } from '#lib/tasks/task.ts'
import { descriptionOf } from './descriptions.ts'
import { descriptionKey, newTaskRow, type TaskRow } from './taskRows.ts'
import type { WorkstepSection } from './useWorkstepTasks.ts'

export type NewTask = Partial<TaskRow> & { title: string; subtasks?: readonly NewTask[] }
/** Beside a task's own fields, single labels and project fields by "label.<id>" and "field.<id>". */
type TaskChange = Partial<TaskRow> & Record<`label.${string}` | `field.${string}`, unknown>

interface Sources {
  projectId: string
  userId: string
  tasks: readonly WorkstepTask[]
  taskOf: (id: string | undefined) => WorkstepTask | undefined
  subtasksOf: (id: string) => readonly WorkstepTask[]
  sections: readonly WorkstepSection[]
  /** Shows a change of the kept list, and stores it; with what its author saw where others wrote meanwhile. */
  change: (change: KeptChange<TaskRow>, options?: ChangeOptions) => Step
}

/**
 * What the database makes of a change, to be seen at once. Only the database knows where a reopened task stood: no status
 * is sent with it.
 */
function followed(
  task: WorkstepTask | undefined,
  change: Partial<TaskRow>,
  sections: readonly WorkstepSection[],
): Partial<TaskRow> {
  const section =
    change.section_id !== undefined && change.section_id !== task?.section_id
      ? sections.find(({ id }) => id === change.section_id)
      : undefined
  const status = change.status ?? (change.is_completed ? 'done' : section?.status)
  if (change.is_completed === false && !change.status) return change
  if (!status) return change
  return { ...change, status, is_completed: status === 'done' }
}

const mostAtOnce = 1000

/** What is done to thousands of tasks goes out in parts: everybody else would wait for it as a whole. */
function inParts<Item>(items: readonly Item[], run: (part: readonly Item[]) => Step): Step {
  if (items.length <= mostAtOnce) return run(items)
  const steps: Step[] = []
  for (let at = 0; at < items.length; at += mostAtOnce) {
    steps.push(run(items.slice(at, at + mostAtOnce)))
  }
  const all = async (waits: readonly Promise<void>[]) => void (await Promise.all(waits))
  return {
    stored: all(steps.map(({ stored }) => stored)),
    undo: () => all(steps.map(({ undo }) => undo())),
    redo: () => all(steps.map(({ redo }) => redo())),
  }
}

export type TaskActions = ReturnType<typeof taskActions>

/** Everything that people do to the tasks of a project. */
export function taskActions(sources: Sources) {
  const { projectId, userId, tasks, taskOf, subtasksOf, sections } = sources

  const commit = (change: KeptChange<TaskRow>, options?: ChangeOptions): Step =>
    sources.change({ ...change, along: { ...change.along, today: localToday() } }, options)
  const change = (
    ids: readonly string[],
    changeOf: (task?: WorkstepTask) => TaskChange,
    seen?: Map<string, Fields>,
  ): Step =>
    inParts(ids, (part) =>
      commit(
        {
          changed: new Map(
            part.map((id) => [id, followed(taskOf(id), changeOf(taskOf(id)), sections)]),
          ),
        },
        { seen },
      ),
    )
  const inSection = (sectionId: string | null) =>
    tasks.filter(({ section_id }) => section_id === sectionId)

  /** New rows below the last ones of their section, each followed by its subtasks. */
  const rowsOf = (wanted: readonly NewTask[]): TaskRow[] => {
    const last = new Map<string | null, number>()
    return wanted.flatMap(({ subtasks = [], ...fields }) => {
      const sectionId = fields.section_id ?? null
      const place = (last.get(sectionId) ?? inSection(sectionId).at(-1)?.position ?? 0) + 1000
      last.set(sectionId, place)
      const row = newTaskRow(projectId, userId, {
        position: place,
        ...fields,
        ...followed(undefined, fields, sections),
      })
      const parts = subtasks.map((part, i) =>
        newTaskRow(projectId, userId, {
          position: i,
          ...part,
          parent_task_id: row.id,
          section_id: row.section_id,
        }),
      )
      return [row, ...parts]
    })
  }

  const addTasks = (wanted: readonly NewTask[], isImport = false): readonly TaskRow[] => {
    const added = rowsOf(wanted)
    if (!isImport) {
      for (const { id, description = null } of added) {
        queryClient.setQueryData(descriptionKey(id), description)
      }
    }
    const add = () =>
      inParts(added, (part) =>
        commit(
          { added: part, ...(isImport && { along: { is_import: true } }) },
          { givesWay: isImport },
        ),
      )
    if (isImport) leaveOut(add)
    else add()
    return added
  }

  const moveAll = (moves: readonly [id: string, place: Place][]): Step =>
    inParts(moves, (part) =>
      commit({
        changed: new Map(
          part.map(([id, { section_id, position }]) => [
            id,
            followed(taskOf(id), { section_id, position }, sections),
          ]),
        ),
        along: {
          places: Object.fromEntries(
            part.map(([id, { above, below }], n) => [id, { above, below, n }]),
          ),
        },
      }),
    )

  /** Another section is easily hit by mistake, so the way back is offered. */
  const placeTask = (id: string, place: Place) => {
    const task = taskOf(id)
    const { undo } = moveAll([[id, place]])
    if (!task || task.section_id === place.section_id) return
    const section = sections.find((each) => each.id === place.section_id)
    offerUndo(`Moved "${task.title}" to ${section?.name ?? 'No section'}`, undo)
  }

  return {
    addTasks,
    createTask: (task: NewTask): WorkstepTask => addTasks([task])[0]!,

    /** `seen` is what stood in a text when its author began to write, if a colleague wrote there since. */
    updateTask: (id: string, fields: TaskChange, seen?: Fields) =>
      void change([id], () => fields, seen && new Map([[id, seen]])),

    updateTasks(ids: readonly string[], label: string, fields: TaskChange) {
      const { undo } = change(ids, () => fields)
      offerUndo(label, undo)
    },

    /** Puts a task before the one that has this index among the others of its new section, or last. */
    moveTask(id: string, sectionId: string | null, index?: number) {
      const others = inSection(sectionId).filter((each) => each.id !== id)
      placeTask(id, placeBetween(others, index ?? others.length, sectionId))
    },
    placeTask,

    /** Puts several tasks at a section's end, in the order in which they stand. */
    moveTasks(ids: readonly string[], sectionId: string | null) {
      const wanted = new Set(ids)
      const others = inSection(sectionId).filter(({ id }) => !wanted.has(id))
      const moves = tasks
        .filter(({ id }) => wanted.has(id))
        .map((task): [string, Place] => {
          const place = placeBetween(others, others.length, sectionId)
          others.push({ ...task, position: place.position })
          return [task.id, place]
        })
      offerUndo(`Moved ${counted(moves.length, 'task')}`, moveAll(moves).undo)
    },

    moveSubtask(id: string, index: number) {
      const task = taskOf(id)
      if (!task?.parent_task_id) return
      const others = subtasksOf(task.parent_task_id).filter((each) => each.id !== id)
      moveAll([[id, placeBetween(others, index, task.section_id)]])
    },

    toggleComplete(id: string): boolean {
      const isDone = !taskOf(id)?.is_completed
      change([id], () => ({ is_completed: isDone }))
      return isDone
    },

    /** They are hidden with all that belongs to them, and gone for good a day later. */
    deleteTasks(ids: readonly string[]) {
      const deleted_at = new Date().toISOString()
      const all = ids.flatMap((id) => [id, ...subtasksOf(id).map((part) => part.id)])
      const only = ids.length === 1 ? taskOf(ids[0]) : undefined
      const { undo } = change(all, () => ({ deleted_at }))
      offerUndo(only ? `Deleted "${only.title}"` : `Deleted ${counted(ids.length, 'task')}`, undo)
    },

    /** A copy below the task, with its subtasks open again. */
    async duplicateTask(task: WorkstepTask): Promise<WorkstepTask> {
      const description = await queryClient
        .ensureQueryData(descriptionOf(task.id))
        .catch(() => null)
      const copyOf = (each: WorkstepTask): NewTask => {
        const { id, created_at, updated_at, actual_hours, completed_at, ...fields } = each
        return { ...fields, created_by: userId, is_completed: false, status: 'todo' }
      }
      const siblings = inSection(task.section_id).sort(byPlace)
      const { position } = placeBetween(siblings, siblings.indexOf(task) + 1, task.section_id)
      const [copy] = addTasks([
        {
          ...copyOf(task),
          title: `${task.title.slice(0, 990)} (copy)`,
          description,
          position,
          is_recurring: false,
          recurrence_rule: null,
          subtasks: subtasksOf(task.id).map(copyOf),
        },
      ])
      return copy!
    },

    addSubtasks(parent: WorkstepTask, wanted: readonly NewTask[]) {
      const first = subtasksOf(parent.id).length
      const last = subtasksOf(parent.id).at(-1)?.position ?? -1
      const added = wanted.map((fields, i) =>
        newTaskRow(projectId, userId, {
          ...fields,
          parent_task_id: parent.id,
          section_id: parent.section_id,
          position: Math.max(first, Math.floor(last) + 1) + i,
        }),
      )
      commit({ added })
    },
  }
}
