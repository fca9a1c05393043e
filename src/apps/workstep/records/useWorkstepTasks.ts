import { useQuery } from '@tanstack/react-query'
import { useCallback, useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { sendKept } from '#core/live/openLists.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { dependenciesOf, type TaskDependency, useLiveDependencies } from './dependencies.ts'
import { sectionActions } from './sectionActions.ts'
import { type TaskActions, taskActions } from './taskActions.ts'
import { sectionRows, taskRows } from './taskRows.ts'

export type WorkstepSection = Row<'workstep_sections'>

export interface ProjectTasks extends TaskActions, ReturnType<typeof sectionActions> {
  projectId: string
  canEdit: boolean
  query: QueryState<unknown>
  /** Top-level tasks in their order, which boards and counts take. */
  tasks: readonly WorkstepTask[]
  /** Subtasks too. */
  allTasks: readonly WorkstepTask[]
  taskOf: (id: string | undefined) => WorkstepTask | undefined
  subtasksOf: (id: string) => readonly WorkstepTask[]
  /** A task that isn't listed since it was deleted, not long ago: it can come back. */
  deletedTask: (id: string) => WorkstepTask | undefined
  sections: readonly WorkstepSection[]
  /** Whether a task's status says more than the section does in which it stands. */
  hasOwnStatus: (task: WorkstepTask) => boolean
  dependencies: readonly TaskDependency[]
  /** Whether a task waits for one that isn't done. */
  isBlocked: (id: string) => boolean
  sync: Parameters<typeof import('#core/live/SyncChip.tsx').SyncChip>[0]['lists']
}

const none: readonly never[] = []

/**
 * A project's tasks and sections, in step with what colleagues do. What is done here shows at once and is stored when
 * that is possible.
 */
export function useWorkstepTasks(
  projectId: string,
  userId: string,
  canEdit: boolean,
): ProjectTasks {
  const taskList = useKeptList(taskRows, projectId)
  const sectionList = useKeptList(sectionRows, projectId)
  const { data: dependencies = none as readonly TaskDependency[] } = useQuery(
    dependenciesOf(projectId),
  )
  useLiveDependencies(projectId)

  const held = useMemo(() => {
    const allTasks = taskList.rows.filter(({ deleted_at }) => !deleted_at)
    const byId = new Map(allTasks.map((task) => [task.id, task]))
    const parts = Map.groupBy(
      allTasks.filter(({ parent_task_id }) => parent_task_id),
      ({ parent_task_id }) => parent_task_id!,
    )
    return {
      allTasks,
      tasks: allTasks.filter(({ parent_task_id }) => !parent_task_id),
      taskOf: (id: string | undefined) => (id === undefined ? undefined : byId.get(id)),
      subtasksOf: (id: string) => parts.get(id) ?? none,
      deletedTask: (id: string) =>
        taskList.rows.find((task) => task.id === id && task.deleted_at !== null),
    }
  }, [taskList.rows])

  const isBlocked = useMemo(() => {
    const blocked = new Set(
      dependencies
        .filter(({ depends_on_task_id, is_open }) => {
          const blocker = held.taskOf(depends_on_task_id)
          return blocker ? !blocker.is_completed : is_open
        })
        .map(({ task_id }) => task_id),
    )
    return (id: string) => blocked.has(id)
  }, [dependencies, held])

  const { change: changeTasks } = taskList
  const { change: changeSections, rows: sections } = sectionList
  const actions = useMemo(
    () => ({
      ...taskActions({ projectId, userId, ...held, sections, change: changeTasks }),
      ...sectionActions({ projectId, sections, change: changeSections }),
    }),
    [projectId, userId, held, sections, changeTasks, changeSections],
  )
  const hasOwnStatus = useCallback(
    ({ status, section_id }: WorkstepTask) =>
      status !== (sections.find(({ id }) => id === section_id)?.status ?? 'todo'),
    [sections],
  )
  const query = {
    data: taskList.query.data && sectionList.query.data,
    error: taskList.query.error ?? sectionList.query.error,
    refetch: () => Promise.all([taskList.query.refetch(), sectionList.query.refetch()]),
  }
  return {
    ...held,
    ...actions,
    projectId,
    canEdit,
    query,
    sections,
    dependencies,
    isBlocked,
    hasOwnStatus,
    sync: [
      { field: 'task', list: taskList },
      { field: 'section', list: sectionList },
    ],
  }
}

/** Sends what was written on the last visit, whichever project it was in. */
export function sendKeptTasks(userId: string): void {
  sendKept(sectionRows, userId)
  sendKept(taskRows, userId)
}
