/*
 * Reads the reader's tasks from all projects into one cached query, changes them there and sorts
 * them by due date. A toggle first rewrites the cached list, so the screen answers at once, and
 * then hands the same change to the kept list of the task's project, which stores it. Both steps
 * find the task by its id.
 */
import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { keptListOf } from '#core/live/openLists.ts'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { isOverdue, type WorkstepTask } from '#lib/tasks/task.ts'
import { refreshTaskFigures, taskRows } from '../records/taskRows.ts'

type Listed = Pick<
  WorkstepTask,
  'id' | 'project_id' | 'title' | 'status' | 'priority' | 'is_completed' | 'is_recurring'
>

export interface MyTask extends Listed {
  due_date: Day | null
  completed_at: string | null
  project_name: string
  project_icon: string
  /** Whether the reader only wrote it down for somebody else. */
  is_for_others: boolean
  /** Of a subtask: the task that it belongs to. */
  parent_title: string | null
}

/**
 * Stands in for fields that a row comes without. It is spread before the row, so whatever the row
 * does bring wins.
 */
const empty = { is_for_others: false, due_date: null, completed_at: null, parent_title: null }

const myTasksOf = (userId: string) =>
  tableQuery<readonly MyTask[]>({
    key: ['workstep', 'mine', userId],
    tables: ['workstep_projects', 'notices'],
    isKept: true,
    read: async () => {
      const found = (await callDatabase('workstep_my_tasks', {})) as unknown as Partial<MyTask>[]
      return found.map((task) => ({ ...empty, ...task }) as MyTask)
    },
  })

export const useMyTasks = (userId: string) => useQuery(myTasksOf(userId))

/** Finishes or reopens a task from here, without its project being open; also without a connection. */
export function toggleMyTask(userId: string, { id, project_id, is_completed }: MyTask): void {
  const isDone = !is_completed
  const fields = { is_completed: isDone, ...(isDone && { status: 'done' }) }
  // With no list in the cache yet, the updater returns undefined and nothing is written.
  queryClient.setQueryData(myTasksOf(userId).queryKey, (held) =>
    held?.map((task) => (task.id === id ? { ...task, status: 'todo', ...fields } : task)),
  )
  keptListOf(taskRows, userId, project_id)
    .change({ changed: new Map([[id, fields]]), along: { today: localToday() } })
    .stored.catch(refreshTaskFigures)
}

/** By when somebody has to do what. */
export function groupMyTasks(tasks: readonly MyTask[], today: Day) {
  const all = tasks.filter(({ is_completed }) => !is_completed)
  const open = all.filter(({ is_for_others }) => !is_for_others)
  // Days compare as text because they are written year first. With today at 2025-03-10, the week
  // runs from 03-11 to 03-17 and later begins at 03-18, so no day falls into two of these windows.
  const within = (from: Day, to: Day) =>
    open.filter(({ due_date }) => due_date && due_date >= from && due_date <= to)
  return {
    overdue: open.filter((task) => isOverdue(task, today)),
    today: within(today, today),
    week: within(addDays(today, 1), addDays(today, 7)),
    later: within(addDays(today, 8), '9999-12-31'),
    undated: open.filter(({ due_date }) => !due_date),
    others: all.filter(({ is_for_others }) => is_for_others),
    done: tasks.filter(({ is_completed }) => is_completed),
  }
}
