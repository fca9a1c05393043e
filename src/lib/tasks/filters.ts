/*
 * Holds the filters offered for a task list and decides whether a task meets one of them.
 * getFilterFields names the fields with their types, getFilterOperators gives the operators for a
 * type, and matchesFilter applies a condition built from field, operator and value. The operator
 * names are plain strings shared between the table and matchesFilter, so both must change
 * together.
 */
import type { WorkstepTask } from './task.ts'

export interface FilterCondition {
  field: string
  operator: string
  value: string
}

type FieldType = 'text' | 'select' | 'date' | 'boolean' | 'number'

interface Choice {
  value: string
  label: string
}

export interface FilterField {
  key: string
  label: string
  type: FieldType
  choices?: readonly Choice[]
}

interface FilterSources {
  statuses: readonly Choice[]
  priorities: readonly Choice[]
  labels: readonly { name: string }[]
}

/**
 * Labels offer their name as the value because matchesFilter compares names, not ids.
 */
export const getFilterFields = ({ statuses, priorities, labels }: FilterSources): FilterField[] => [
  { key: 'status', label: 'Status', type: 'select', choices: statuses },
  { key: 'priority', label: 'Priority', type: 'select', choices: priorities },
  { key: 'title', label: 'Title', type: 'text' },
  { key: 'assignee_id', label: 'Assignee', type: 'text' },
  { key: 'due_date', label: 'Due Date', type: 'date' },
  { key: 'start_date', label: 'Start Date', type: 'date' },
  { key: 'is_completed', label: 'Completed', type: 'boolean' },
  { key: 'estimated_hours', label: 'Estimated Hours', type: 'number' },
  {
    key: 'labels',
    label: 'Label',
    type: 'select',
    choices: labels.map(({ name }) => ({ value: name, label: name })),
  },
]

const isEmpty = { value: 'is_empty', label: 'is empty' }
const isNotEmpty = { value: 'is_not_empty', label: 'is not empty' }
const is = { value: 'is', label: 'is' }
const isNot = { value: 'is_not', label: 'is not' }

/**
 * An operator added here needs its case in matchesFilter: is_not_empty on a number field, for
 * instance, would let every task through.
 */
const operators: Record<FieldType, readonly Choice[]> = {
  text: [
    { value: 'contains', label: 'contains' },
    { value: 'not_contains', label: 'does not contain' },
    is,
    isNot,
    isEmpty,
    isNotEmpty,
  ],
  select: [is, isNot],
  date: [
    { value: 'before', label: 'before' },
    { value: 'after', label: 'after' },
    isEmpty,
    isNotEmpty,
  ],
  boolean: [is],
  number: [
    { value: 'eq', label: 'equals' },
    { value: 'gt', label: 'greater than' },
    { value: 'lt', label: 'less than' },
    isEmpty,
  ],
}

/**
 * A type that is not in the table gets an empty list.
 */
export const getFilterOperators = (type: string): readonly Choice[] =>
  operators[type as FieldType] ?? []

type FilteredTask = Partial<WorkstepTask> & {
  labels?: readonly { name: string }[]
}

/**
 * Null and undefined become an empty text, so that they compare equal to an empty value and not to
 * the word "null".
 */
const lower = (value: unknown) => String(value ?? '').toLowerCase()

/** Whether a task meets one condition. An operator that nobody knows holds always. */
export function matchesFilter(
  task: FilteredTask,
  { field, operator, value }: FilterCondition,
): boolean {
  const held = (task as Record<string, unknown>)[field]
  if (field === 'labels') {
    // One label of that name is enough, whatever its case; a task without labels therefore meets
    // is_not.
    const has = (task.labels ?? []).some(({ name }) => lower(name) === lower(value))
    return operator === 'is' ? has : operator === 'is_not' ? !has : true
  }
  // A task without the field counts as not completed, so "is" with the value "false" holds for it.
  if (field === 'is_completed') return (operator === 'is') === (String(held ?? false) === value)
  if (field === 'due_date' || field === 'start_date') {
    if (operator === 'is_empty') return !held
    if (operator === 'is_not_empty') return Boolean(held)
    if (!held || !value) return false
    // The same moment gives 0, and an unreadable date gives NaN; neither counts as before or
    // after.
    const order = new Date(String(held)).getTime() - new Date(value).getTime()
    return operator === 'before' ? order < 0 : operator === 'after' ? order > 0 : true
  }
  if (field === 'estimated_hours' || field === 'actual_hours') {
    // Tested against null and undefined, since an estimate of 0 hours is not empty.
    if (operator === 'is_empty') return held === null || held === undefined
    // Missing hours count as 0 in comparisons: "lt" 5 holds for a task without an estimate.
    const [hours, wanted] = [Number(held ?? 0), Number(value)]
    if (operator === 'eq') return hours === wanted
    if (operator === 'gt') return hours > wanted
    return operator === 'lt' ? hours < wanted : true
  }
  // All other fields compare as text without regard to case. An empty value is contained in every
  // text, so "contains" then holds for all tasks and "not_contains" for none.
  switch (operator) {
    case 'is':
      return lower(held) === lower(value)
    case 'is_not':
      return lower(held) !== lower(value)
    case 'contains':
      return lower(held).includes(lower(value))
    case 'not_contains':
      return !lower(held).includes(lower(value))
    case 'is_empty':
      return !held
    case 'is_not_empty':
      return Boolean(held)
    default:
      return true
  }
}
