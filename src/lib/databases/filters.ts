import { readLocalDay } from '#lib/formula/values.ts'
import { readList } from '#lib/read.ts'
import { cellNumber, cellWords, comparedWith } from './cellReading.ts'
import {
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  findOption,
  isEmptyCell,
} from './model.ts'
import { recordOperators } from './recordOperators.ts'

export interface CellCondition {
  operator: string
  value: unknown
  /** The upper bound of "between". */
  value2?: unknown
  /** When this is asked, for "in the last days". */
  now?: number
}

export interface FilterCondition extends CellCondition {
  id: string
  propertyId: string
}

/** The filter tree of a view. */
export interface FilterGroup {
  id: string
  operator: 'and' | 'or'
  filters: (FilterCondition | FilterGroup)[]
}

type Test = (cell: unknown) => boolean
type Operators = Record<string, (wanted: unknown, more?: Partial<CellCondition>) => Test>

const lower = (value: unknown) => cellWords(value).toLowerCase()

const byText = (holds: (text: string, wanted: string) => boolean) => (value: unknown) => {
  const wanted = lower(value)
  return (cell: unknown) => holds(lower(cell), wanted)
}

const byNumber = (holds: (a: number, b: number) => boolean) => (value: unknown) => {
  const wanted = cellNumber(value)
  return (cell: unknown) => holds(cellNumber(cell), wanted)
}

const byDate = (holds: (order: number) => boolean) => (wanted: unknown) => {
  const order = comparedWith(wanted)
  return (cell: unknown) => holds(order(cell))
}

const not =
  (test: (wanted: unknown) => Test) =>
  (wanted: unknown): Test => {
    const holds = test(wanted)
    return (cell) => !holds(cell)
  }

const wantedIds = (value: unknown): unknown[] =>
  Array.isArray(value) ? value : value ? [value] : []

const equals = byText((text, wanted) => text === wanted)
const contains = byText((text, wanted) => text.includes(wanted))
const isEmpty = () => (cell: unknown) =>
  isEmptyCell(cell) || (Array.isArray(cell) && cell.length === 0)

const notes: Operators = {
  equals,
  is: equals,
  not_equals: not(equals),
  is_not: not(equals),
  contains,
  not_contains: not(contains),
  starts_with: byText((text, wanted) => text.startsWith(wanted)),
  ends_with: byText((text, wanted) => text.endsWith(wanted)),
  is_empty: isEmpty,
  is_not_empty: not(isEmpty),
  greater_than: byNumber((a, b) => a > b),
  less_than: byNumber((a, b) => a < b),
  greater_equal: byNumber((a, b) => a >= b),
  less_equal: byNumber((a, b) => a <= b),
  is_checked: () => (cell) => cell === true,
  is_not_checked: () => (cell) => cell !== true,
  before: byDate((order) => order < 0),
  after: byDate((order) => order > 0),
  on_or_before: byDate((order) => order <= 0),
  on_or_after: byDate((order) => order >= 0),
  contains_any: (value) => {
    const wanted = wantedIds(value)
    return (cell) => !wanted.length || wanted.some((id) => readList(cell).includes(id))
  },
  contains_all: (value) => {
    const wanted = wantedIds(value)
    return (cell) => wanted.every((id) => readList(cell).includes(id))
  },
}

const filled =
  (test: (wanted: unknown) => Test) =>
  (wanted: unknown): Test => {
    const holds = test(wanted)
    return (cell) => !isEmptyCell(cell) && holds(cell)
  }

const is = (wanted: unknown) => (cell: unknown) => cell === wanted

/** Spreadsheets compare "is" exactly, and an empty cell has no number there. */
const sheet: Operators = {
  ...notes,
  is,
  is_not: not(is),
  is_empty: () => isEmptyCell,
  is_not_empty: not(() => isEmptyCell),
  greater_than: filled(notes.greater_than!),
  less_than: filled(notes.less_than!),
  greater_equal: filled(notes.greater_equal!),
  less_equal: filled(notes.less_equal!),
}

const rules = { notes, sheet, records: recordOperators }

/** Whose rules hold where notes, spreadsheets and the records of other apps differ. */
export type FilterRules = keyof typeof rules

const testOf = ({ operator, value, ...more }: CellCondition, by: FilterRules): Test => {
  const known: Operators = rules[by]
  return Object.hasOwn(known, operator) ? known[operator]!(value, more) : () => true
}

/** Whether a cell's value meets a condition. An operator that nobody knows holds always. */
export const matchesFilter = (
  cell: unknown,
  condition: CellCondition,
  by: FilterRules = 'notes',
): boolean => testOf(condition, by)(cell)

/**
 * The cell as people see it: a cleared one is no value rather than 0, a choice that was deleted is gone,
 * and a choice that a file left by its name is that choice.
 */
function seenCell(property: DatabaseProperty, cell: unknown): unknown {
  if (isEmptyCell(cell)) return undefined
  if (property.type === 'select') return findOption(property, cell)?.id
  if (property.type !== 'multiselect') return cell
  const ids = readList(cell).flatMap((value) => findOption(property, value)?.id ?? [])
  return ids.length ? ids : undefined
}

const sameness = new Set(['is', 'is_not', 'equals', 'not_equals'])

function rowTest(
  { propertyId, ...condition }: CellCondition & { propertyId: string },
  properties: readonly DatabaseProperty[],
  by: FilterRules,
): ((row: DatabaseRow) => boolean) | undefined {
  const property = properties.find(({ id }) => id === propertyId)
  // Nobody can see or remove a filter on a column that is gone, so it no longer filters.
  if (!property) return undefined
  if (property.type === 'date' && sameness.has(condition.operator)) {
    const day = cellWords(condition.value).slice(0, 10)
    const holds = testOf({ ...condition, value: day }, by)
    return (row) => holds(readLocalDay(cellOf(row, propertyId)) ?? '')
  }
  const holds = testOf(condition, by)
  return (row) => holds(seenCell(property, cellOf(row, propertyId)))
}

function groupTest(
  group: FilterGroup,
  properties: readonly DatabaseProperty[],
): ((row: DatabaseRow) => boolean) | undefined {
  const tests = group.filters.flatMap(
    (member) =>
      ('filters' in member
        ? groupTest(member, properties)
        : rowTest(member, properties, 'notes')) ?? [],
  )
  if (!tests.length) return undefined
  return group.operator === 'or'
    ? (row) => tests.some((holds) => holds(row))
    : (row) => tests.every((holds) => holds(row))
}

/** The rows that pass a view's filter tree. */
export function filterRows<Row extends DatabaseRow>(
  rows: readonly Row[],
  group: FilterGroup | undefined,
  properties: readonly DatabaseProperty[],
): readonly Row[] {
  const passes = group && groupTest(group, properties)
  return passes ? rows.filter(passes) : rows
}

export type SheetFilter = FilterCondition

/** The rows of a spreadsheet tab that pass every filter. */
export function applySheetFilters<Row extends DatabaseRow>(
  rows: readonly Row[],
  filters: readonly SheetFilter[],
  properties: readonly DatabaseProperty[],
  /** Rows that stay in sight whatever they hold. */
  kept?: ReadonlySet<string>,
): readonly Row[] {
  const tests = filters.flatMap((filter) => rowTest(filter, properties, 'sheet') ?? [])
  return tests.length
    ? rows.filter((row) => kept?.has(row.id) || tests.every((holds) => holds(row)))
    : rows
}
