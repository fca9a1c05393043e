/*
 * Defines the task record that the other task modules read, and the small rules for ranking,
 * lateness and order. Status and priority are plain strings in the record, while the two constant
 * lists hold the known values and give the narrower types.
 */
import type { Day } from '#lib/day.ts'
import type { RecurrenceRule } from './recurrence.ts'

/**
 * The order matters: priorityRank returns the position in this list, from 0 for urgent to 4 for
 * none.
 */
export const priorities = ['urgent', 'high', 'medium', 'low', 'none'] as const
export type Priority = (typeof priorities)[number]

export const statuses = ['todo', 'in_progress', 'in_review', 'blocked', 'done'] as const
export type Status = (typeof statuses)[number]

export interface WorkstepTask {
  id: string
  project_id: string
  section_id: string | null
  parent_task_id: string | null
  title: string
  status: string
  priority: string
  is_completed: boolean
  completed_at: string | null
  due_date: Day | null
  start_date: Day | null
  assignee_id: string | null
  estimated_hours: number | null
  actual_hours: number | null
  position: number
  is_recurring: boolean
  recurrence_rule: RecurrenceRule | null
  sprint_id: string | null
  milestone_id: string | null
  /** By the id of the project's own field. */
  field_values: Readonly<Record<string, unknown>>
  label_ids: readonly string[]
  created_by: string | null
  created_at: string
  updated_at: string
}

/** The rank of a priority, the most urgent first. */
export const priorityRank = (priority: string): number => {
  const rank = priorities.indexOf(priority as Priority)
  // An unknown priority ranks 4, level with "none", and so sorts last.
  return rank < 0 ? priorities.length - 1 : rank
}

/** Something that is due today is not overdue. */
export const isOverdue = (
  { due_date, is_completed }: Pick<WorkstepTask, 'due_date' | 'is_completed'>,
  today: Day,
): boolean => !is_completed && due_date !== null && due_date < today

/**
 * Equal positions fall back to the id, so that the order stays the same on each sort.
 */
export const byPlace = (
  a: Pick<WorkstepTask, 'id' | 'position'>,
  b: Pick<WorkstepTask, 'id' | 'position'>,
): number => a.position - b.position || (a.id < b.id ? -1 : a.id > b.id ? 1 : 0)
