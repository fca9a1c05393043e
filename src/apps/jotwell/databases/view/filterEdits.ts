import { filledConditions, isFilterGroup, needsValue } from '#lib/databases/filledConditions.ts'
import type { FilterCondition, FilterGroup } from '#lib/databases/filters.ts'
import type { DatabaseProperty } from '#lib/databases/model.ts'
import { typeOf } from '#lib/databases/propertyTypes.ts'

export { filledConditions, isFilterGroup, needsValue }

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

/** Those that can be seen: one on a column that is gone says nothing any more. */
export const countConditions = (
  group: FilterGroup,
  properties: readonly DatabaseProperty[],
): number =>
  group.filters.reduce((count, member) => {
    if (isFilterGroup(member)) return count + countConditions(member, properties)
    return properties.some(({ id }) => id === member.propertyId) ? count + 1 : count
  }, 0)
