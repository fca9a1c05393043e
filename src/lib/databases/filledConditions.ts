import type { FilterCondition, FilterGroup } from './filters.ts'

export const isFilterGroup = (member: FilterCondition | FilterGroup): member is FilterGroup =>
  'filters' in member

const withoutValue = new Set(['is_empty', 'is_not_empty', 'is_checked', 'is_not_checked'])

export const needsValue = (operator: string) => !withoutValue.has(operator)

const isFilled = ({ operator, value }: FilterCondition) =>
  !needsValue(operator) ||
  !(value === null || value === '' || (Array.isArray(value) && !value.length))

/** The conditions that say something: one that waits for its value would hide every row. */
export const filledConditions = (group: FilterGroup): FilterGroup => ({
  ...group,
  filters: group.filters.flatMap((member) => {
    if (isFilterGroup(member)) return filledConditions(member)
    return isFilled(member) ? member : []
  }),
})

const numeric = new Set(['number', 'progress', 'rating'])

/** Whether what somebody types for a condition is a number, to be read as in a cell. */
export const comparesNumbers = (type: string, operator: string): boolean =>
  numeric.has(type) || /^(greater|less)_/.test(operator)
