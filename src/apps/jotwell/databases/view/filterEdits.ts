import type { FilterCondition, FilterGroup } from '#lib/databases/filters.ts'
import type { DatabaseProperty } from '#lib/databases/model.ts'
import { typeOf } from '#lib/databases/propertyTypes.ts'

export const isFilterGroup = (member: FilterCondition | FilterGroup): member is FilterGroup =>
  'filters' in member

export const newGroup = (filters: FilterGroup['filters'] = []): FilterGroup => ({
  id: crypto.randomUUID(),
  operator: 'and',
  filters,
})

/** What a condition begins with on a column. */
export const conditionOn = (property: DatabaseProperty) => ({
  propertyId: property.id,
  operator: typeOf(property).operators[0]!,
  value: property.type === 'multiselect' ? [] : null,
})

export const newCondition = (property: DatabaseProperty): FilterCondition => ({
  id: crypto.randomUUID(),
  ...conditionOn(property),
})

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

/** Those that can be seen: one on a column that is gone says nothing any more. */
export const countConditions = (
  group: FilterGroup,
  properties: readonly DatabaseProperty[],
): number =>
  group.filters.reduce((count, member) => {
    if (isFilterGroup(member)) return count + countConditions(member, properties)
    return properties.some(({ id }) => id === member.propertyId) ? count + 1 : count
  }, 0)
