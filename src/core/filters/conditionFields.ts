import type { RecordCondition, RecordConditionGroup } from '#lib/databases/recordFilters.ts'

/** A field of a record that people can ask for in a condition. */
export interface ConditionField {
  value: string
  label: string
  /** "money" is an amount in a currency that the condition names, for an app whose rules know rates. */
  type: 'text' | 'select' | 'number' | 'money' | 'date' | 'list'
  /** Which currency that is until somebody chooses another. */
  currency?: string
  /** What can be chosen: stored values that read as they are, or with the names that people know. */
  options?: readonly (string | { value: string; label: string })[]
}

export const choicesOf = ({ options = [] }: ConditionField) =>
  options.map((option) =>
    typeof option === 'string' ? { value: option, label: option.replace('_', ' ') } : option,
  )

const words: Record<string, string> = {
  equals: 'is',
  not_equals: 'is not',
  contains: 'contains',
  not_contains: 'does not contain',
  starts_with: 'starts with',
  ends_with: 'ends with',
  greater_than: 'is more than',
  less_than: 'is less than',
  between: 'is between',
  is_set: 'is filled',
  is_not_set: 'is empty',
  before: 'is before',
  after: 'is after',
  in_last_days: 'in the last days',
  not_in_last_days: 'not in the last days',
}

const text = [
  'equals',
  'not_equals',
  'contains',
  'not_contains',
  'starts_with',
  'ends_with',
  'is_set',
  'is_not_set',
]
const number = ['equals', 'greater_than', 'less_than', 'between']
const operatorsByType: Record<ConditionField['type'], string[]> = {
  text,
  list: ['contains', 'not_contains', 'is_set', 'is_not_set'],
  select: ['equals', 'not_equals', 'is_set', 'is_not_set'],
  number,
  money: number,
  date: ['in_last_days', 'not_in_last_days', 'before', 'after', 'is_set', 'is_not_set'],
}

export const operatorsOf = (field: ConditionField | undefined) =>
  operatorsByType[field?.type ?? 'text'].map((value) => ({ value, label: words[value] ?? value }))

/** For a rule that keeps a single value: nothing lies between one. */
export const singleOperatorsOf = (field: ConditionField | undefined) =>
  operatorsOf(field).filter(({ value }) => value !== 'between')

export const needsNoValue = (operator: string) => operator === 'is_set' || operator === 'is_not_set'

/** What is stored of a builder's groups: conditions without a field say nothing. */
export const storedGroups = (groups: readonly RecordConditionGroup[]) =>
  groups.map(({ logic, conditions }) => ({
    logic,
    conditions: conditions
      .filter(({ field }) => field)
      .map(({ field, operator, value, value2, currency }) => ({
        field,
        operator,
        value: value ?? '',
        // Without its upper bound, "between" would match a single number.
        ...(operator === 'between' && value2 !== undefined ? { value2 } : {}),
        ...(currency && { currency }),
      })),
  }))

export const emptyCondition = (): RecordCondition => ({ field: '', operator: '', value: '' })
