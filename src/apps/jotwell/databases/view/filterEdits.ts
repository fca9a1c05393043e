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

export const countConditions = (group: FilterGroup): number =>
  group.filters.reduce(
    (count, member) => count + (isFilterGroup(member) ? countConditions(member) : 1),
    0,
  )
