/*
 * Translates a view's settings to and from their stored form, and applies them to the tasks.
 * Stored values are treated as unknown and each gets a fallback, so an old or damaged view still
 * opens. `shownTasks` then filters by search and conditions and sorts what remains.
 */
import { readList, readObject, readOneOf, readText } from '#lib/read.ts'
import { type FilterCondition, matchesFilter } from '#lib/tasks/filters.ts'
import { byPlace, priorityRank, type WorkstepTask } from '#lib/tasks/task.ts'
import { matchesSearch } from '#lib/text.ts'
import type { WorkstepLabel } from '../records/lists.ts'

/**
 * Both the sort type and the check on stored values derive from this list. A value added here also
 * needs a comparison in `orders`, or the code doesn't compile.
 */
export const taskSorts = [
  { value: 'manual', label: 'Manual (position)' },
  { value: 'priority', label: 'Priority' },
  { value: 'due_date', label: 'Due date' },
  { value: 'created', label: 'Created' },
  { value: 'updated', label: 'Last updated' },
] as const
type TaskSort = (typeof taskSorts)[number]['value']

/** What a saved view remembers, beside its kind. */
export interface ViewSettings {
  filters: readonly FilterCondition[]
  /** Whether one condition is enough. */
  isAny: boolean
  sort: TaskSort
  /** By which a board has its columns, and a list its groups. */
  groupBy: 'section' | 'status'
}

export const usualSettings: ViewSettings = {
  filters: [],
  isAny: false,
  sort: 'manual',
  groupBy: 'section',
}

interface StoredView {
  filters: unknown
  sort_config: unknown
  group_by: string | null
}

/**
 * Whether one condition is enough is kept inside `sort_config` as `match`, beside the sort.
 * Anything but “any” there means that all must hold.
 */
export function readViewSettings({ filters, sort_config, group_by }: StoredView): ViewSettings {
  const sort = readObject(sort_config)
  return {
    filters: readList(filters).map((stored) => {
      const { field, operator, value } = readObject(stored)
      return {
        field: readText(field, 'title'),
        operator: readText(operator, 'contains'),
        value: readText(value, ''),
      }
    }),
    isAny: sort.match === 'any',
    sort: readOneOf(
      sort.by,
      taskSorts.map(({ value }) => value),
      'manual',
    ),
    groupBy: readOneOf(group_by, ['section', 'status'], 'section'),
  }
}

/**
 * The counterpart of `readViewSettings`; a key renamed in one has to be renamed in the other, or
 * the setting falls back to its default.
 */
export const storedView = ({ filters, isAny, sort, groupBy }: ViewSettings) => ({
  filters: filters.map((condition) => ({ ...condition })),
  sort_config: { by: sort, match: isAny ? 'any' : 'all' },
  group_by: groupBy,
})

const newestFirst = (a: string, b: string) => (a > b ? -1 : a < b ? 1 : 0)

const orders: Record<Exclude<TaskSort, 'manual'>, (a: WorkstepTask, b: WorkstepTask) => number> = {
  priority: (a, b) => priorityRank(a.priority) - priorityRank(b.priority),
  // The arguments are swapped, so the earliest date comes first. A task without a date counts as
  // '9999', which as text stands after '2027-03-04', and so goes last.
  due_date: (a, b) => newestFirst(b.due_date ?? '9999', a.due_date ?? '9999'),
  created: (a, b) => newestFirst(a.created_at, b.created_at),
  updated: (a, b) => newestFirst(a.updated_at, b.updated_at),
}

/** A condition that is still being written filters nothing. */
const isWhole = ({ operator, value }: FilterCondition) =>
  operator === 'is_empty' || operator === 'is_not_empty' || value !== ''

/** The tasks that a view shows, in its order. */
export function shownTasks(
  tasks: readonly WorkstepTask[],
  { filters, isAny, sort }: ViewSettings,
  search: string,
  labels: readonly WorkstepLabel[],
  sections: readonly { id: string }[],
): readonly WorkstepTask[] {
  const conditions = filters.filter(isWhole)
  // A task's place counts within its section. Those without one stand first, as in the list.
  const rank = new Map(sections.map(({ id }, i) => [id, i]))
  const rankOf = ({ section_id }: WorkstepTask) => rank.get(section_id ?? '') ?? -1
  // Each comparison counts only when the one before it gives 0. Two tasks of equal priority are
  // ordered by section, then by place; the manual sort starts at the section.
  const order = (a: WorkstepTask, b: WorkstepTask) =>
    (sort === 'manual' ? 0 : orders[sort](a, b)) || rankOf(a) - rankOf(b) || byPlace(a, b)
  const passes = (task: WorkstepTask) => {
    // The search has to match even when one condition is enough.
    if (search.trim() && !matchesSearch(search, [task.title])) return false
    // Needed for `isAny`: `some` on an empty list is false and would hide every task.
    if (!conditions.length) return true
    // The task holds only label ids; conditions get the labels themselves to compare with.
    const own = { ...task, labels: labels.filter(({ id }) => task.label_ids.includes(id)) }
    const holds = (condition: FilterCondition) => matchesFilter(own, condition)
    return isAny ? conditions.some(holds) : conditions.every(holds)
  }
  // `filter` has made a new array, so sorting in place leaves the caller's `tasks` as they were.
  return tasks.filter(passes).sort(order)
}
