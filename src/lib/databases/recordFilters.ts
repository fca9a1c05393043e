import { isObject, readList, readObject, readText } from '#lib/read.ts'
import { type CellCondition, matchesFilter } from './filters.ts'
import { recordOperators } from './recordOperators.ts'

/** A condition on a field of a record: a column, or "custom_fields." and a name. */
export interface RecordCondition extends CellCondition {
  field: string
  /** Of an amount, where an app compares it at today's rate. */
  currency?: string
}

/** A record meets each group, and of a group all conditions or any. An older filter is a group by itself. */
export interface RecordConditionGroup {
  logic: 'and' | 'or'
  conditions: RecordCondition[]
}

export type RecordFilter = RecordConditionGroup | { groups: RecordConditionGroup[] }

const customFields = 'custom_fields.'

const fieldOf = (record: object, field: string): unknown =>
  field.startsWith(customFields)
    ? readObject(readObject(record).custom_fields)[field.slice(customFields.length)]
    : readObject(record)[field]

/** Whether a record meets a condition. An operator that nobody knows holds always. */
export const meetsCondition = (
  record: object,
  condition: RecordCondition,
  now = Date.now(),
): boolean => matchesFilter(fieldOf(record, condition.field), { ...condition, now }, 'records')

/** The same for what acts by itself: a comparison that nobody knows is met by nothing there. */
export const meetsKnownCondition = (record: object, condition: RecordCondition): boolean =>
  Object.hasOwn(recordOperators, condition.operator) && meetsCondition(record, condition)

export function meetsFilter(record: object, filter: RecordFilter, now = Date.now()): boolean {
  const groups = 'groups' in filter ? filter.groups : [filter]
  return groups.every(({ logic, conditions }) => {
    const meets = (condition: RecordCondition) => meetsCondition(record, condition, now)
    return !conditions.length || (logic === 'or' ? conditions.some(meets) : conditions.every(meets))
  })
}

const readGroup = (value: unknown): RecordConditionGroup => {
  const { logic, conditions } = readObject(value)
  return {
    logic: logic === 'or' ? 'or' : 'and',
    conditions: readList(conditions)
      .filter(isObject)
      .map(({ field, operator, value, value2 }) => ({
        field: readText(field, ''),
        operator: readText(operator, ''),
        value,
        ...(value2 === undefined ? {} : { value2 }),
      })),
  }
}

/** A stored filter, whichever form it was saved in. */
export const readRecordFilter = (value: unknown): { groups: RecordConditionGroup[] } => {
  const stored = readObject(value)
  return {
    groups: 'groups' in stored ? readList(stored.groups).map(readGroup) : [readGroup(value)],
  }
}
