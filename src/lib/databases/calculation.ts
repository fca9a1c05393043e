import { resultOf } from '#lib/formula/evaluate.ts'
import { columnIndex } from '#lib/formula/reference.ts'
import type { Vocabulary } from '#lib/formula/tokenize.ts'
import {
  type FormulaError,
  type FormulaValue,
  formulaError,
  isFormulaDate,
  isFormulaError,
} from '#lib/formula/values.ts'
import { readText } from '#lib/read.ts'
import { computeRollup } from './aggregates.ts'
import { createFormulaContext, type TableContext } from './formulaContext.ts'
import { columnMissing, messageOf, missingColumn, prepareFormula } from './formulas.ts'
import {
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  isBlankRow,
  type LinkedTables,
  optionOf,
  rowPlaces,
} from './model.ts'
import { cellValue, notLoaded } from './propertyTypes.ts'

export interface CalculationInput<Row extends DatabaseRow> {
  /**
   * In their order: a spreadsheet's formulas name the first one A. Pass the same list, and the same map of
   * linked tables, until something in it changes; a new one has everything worked out again.
   */
  properties: readonly DatabaseProperty[]
  /** All rows in stored order, whatever a filter shows. */
  rows: readonly Row[]
  vocabulary: Vocabulary
  linked?: LinkedTables
  /** What TODAY and NOW answer; pass a new one when the day changes. */
  now?: Date
}

/** Rows and columns, counted from 0, that a formula reads wherever it stands. */
interface Area {
  columns: [number, number]
  rows: [number, number]
}

interface ComputedColumn {
  index: number
  property: DatabaseProperty
  /** The columns whose cell in the same row it reads. */
  sameRow: number[]
  areas: Area[]
  usesClock: boolean
  /** The cell of the context's current row. */
  compute: (context: TableContext) => unknown
}

/**
 * How long, in milliseconds, one column may take, and all of them together. Whoever opened the tab could
 * otherwise do nothing any more, not even mend the formula.
 */
const columnTime = 4000
const wholeTime = 12_000

/** How long whoever else waits for this process may be held up. */
const turn = 12

const always = (result: FormulaError | null) => () => result

function finish<T>(steps: Generator<void, T>): T {
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}

function formulaColumn(
  property: DatabaseProperty,
  index: number,
  { properties, vocabulary }: CalculationInput<DatabaseRow>,
  context: TableContext,
): ComputedColumn {
  const column = { index, property, sameRow: [], areas: [], usesClock: false }
  const formula = readText(optionOf(property, 'formula'), '')
  if (!formula.trim()) {
    // A spreadsheet column without a formula is simply empty.
    const empty = vocabulary === 'notes' ? formulaError('#ERROR!', 'Empty formula') : null
    return { ...column, compute: always(empty) }
  }
  try {
    const { evaluate, references } = prepareFormula(formula, vocabulary)
    const missing = missingColumn(references, properties, vocabulary)
    if (missing !== undefined) return { ...column, compute: always(columnMissing(missing)) }
    return {
      ...column,
      sameRow: references.names.map(context.columnNamed),
      areas: references.ranges.map(({ start, end }) => ({
        columns: [columnIndex(start.col), columnIndex(end.col)],
        rows: [start.row - 1, end.row - 1],
      })),
      usesClock: references.usesClock,
      compute(table) {
        try {
          return resultOf(evaluate(table))
        } catch (failure) {
          return formulaError('#ERROR!', messageOf(failure))
        }
      },
    }
  } catch (failure) {
    return { ...column, compute: always(formulaError('#ERROR!', messageOf(failure))) }
  }
}

function rollupColumn(
  property: DatabaseProperty,
  index: number,
  { properties, linked }: CalculationInput<DatabaseRow>,
  rows: () => readonly DatabaseRow[],
): ComputedColumn {
  const relation = properties.findIndex(({ id }) => id === optionOf(property, 'relationPropertyId'))
  const related = properties[relation] && optionOf(properties[relation], 'relatedDatabaseId')
  const table = linked?.get(readText(related, ''))
  const target = table?.properties.find(({ id }) => id === optionOf(property, 'rollupPropertyId'))
  const compute = ({ currentRowIndex }: TableContext) => {
    if (related && !table) return notLoaded
    const row = rows()[currentRowIndex]!
    const result = computeRollup(row, property, properties, table?.rows ?? [])
    // A list holds what people see there: the names of choices, not their ids.
    return target && Array.isArray(result) ? result.map((cell) => cellValue(target, cell)) : result
  }
  const sameRow = relation < 0 ? [] : [relation]
  return { index, property, sameRow, areas: [], usesClock: false, compute }
}

const circular = 'Circular reference'

/** Puts each column after those that it reads. Columns that read each other in a circle say so. */
function inOrder(columns: readonly ComputedColumn[]): ComputedColumn[] {
  const byIndex = new Map(columns.map((column) => [column.index, column]))
  const ordered = new Map<number, ComputedColumn>()
  const path: ComputedColumn[] = []

  const visit = (column: ComputedColumn) => {
    if (ordered.has(column.index)) return
    const start = path.indexOf(column)
    if (start >= 0) {
      const circle = path.slice(start)
      const names = [...circle, column].map(({ property }) => property.name).join(' → ')
      const compute = always(formulaError('#REF!', `${circular}: ${names}`))
      for (const member of circle) ordered.set(member.index, { ...member, compute })
      return
    }
    path.push(column)
    const areas = column.areas.flatMap(({ columns: [first, last] }) =>
      columns.filter(({ index }) => index >= first && index <= last),
    )
    const named = column.sameRow.flatMap((index) => byIndex.get(index) ?? [])
    for (const needed of [...named, ...areas]) visit(needed)
    path.pop()
    if (!ordered.has(column.index)) ordered.set(column.index, column)
  }
  columns.forEach(visit)
  return [...ordered.values()]
}

function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true
  if (isFormulaDate(one)) return isFormulaDate(other) && one.serial === other.serial
  if (isFormulaError(one)) return isFormulaError(other) && one.message === other.message
  if (!Array.isArray(one) || !Array.isArray(other)) return false
  return one.length === other.length && one.every((value, index) => isSame(value, other[index]))
}

/** One table with its results, which follow its changes. */
class Calculation<Row extends DatabaseRow> {
  readonly #input: CalculationInput<Row>
  readonly #context: TableContext
  readonly #columns: ComputedColumn[]
  /** The computed cells by column, as they are shown. */
  readonly #cells = new Map<number, unknown[]>()
  #rows: readonly Row[]
  #now: Date
  #blanks: boolean[] = []
  #results: Row[] = []

  /** Nothing is worked out yet; `work` does that. */
  constructor(input: CalculationInput<Row>) {
    const { properties, rows, linked, vocabulary, now = new Date() } = input
    this.#input = input
    this.#rows = rows
    this.#now = now
    const exactNames = vocabulary === 'notes'
    this.#context = createFormulaContext(properties, rows, 0, { now, linked, exactNames })
    const columns = properties.flatMap((property, index) => {
      if (property.type === 'formula') return formulaColumn(property, index, input, this.#context)
      return property.type === 'rollup'
        ? rollupColumn(property, index, input, () => this.#rows)
        : []
    })
    this.#columns = inOrder(columns)
    // Read now: later the rows behind the context are old ones.
    for (const { sameRow, areas } of this.#columns) {
      for (const index of sameRow) this.#context.columnValues(index)
      for (const {
        columns: [first, last],
      } of areas) {
        for (let index = first; index <= last && index < properties.length; index += 1) {
          this.#context.columnValues(index)
        }
      }
    }
    for (const { index } of this.#columns) {
      this.#cells.set(index, new Array(rows.length).fill(null))
      this.#context.columns[index] = new Array<FormulaValue>(rows.length).fill(null)
    }
  }

  /** Works some columns out, for all rows or for some, in steps between which others have their turn. */
  *work(columns: ComputedColumn[], some?: readonly number[]): Generator<void, void> {
    const end = performance.now() + wholeTime
    const rows = this.#rows
    for (const column of columns) {
      yield* this.#compute(column, some ?? rows.keys(), this.#context, end)
    }
    if (some) for (const row of some) this.#results[row] = this.#withResults(rows[row]!, row)
    else this.#results = rows.map((row, index) => this.#withResults(row, index, columns))
  }

  get columns(): ComputedColumn[] {
    return this.#columns
  }

  get rows(): readonly Row[] {
    return this.#results
  }

  /** Whether the new input differs in nothing but the contents of some rows, or the time. */
  #fits({ properties, rows, linked, vocabulary }: CalculationInput<Row>): boolean {
    return (
      properties === this.#input.properties &&
      linked === this.#input.linked &&
      vocabulary === this.#input.vocabulary &&
      rows.length === this.#rows.length &&
      rows.every((row, index) => row.id === this.#rows[index]!.id)
    )
  }

  /** Works out again what hangs on the changed cells. False when all of it has to begin anew. */
  update(input: CalculationInput<Row>): boolean {
    if (!this.#fits(input)) return false
    const { rows, now = this.#now } = input
    const changed = [...rows.keys()].filter((index) => rows[index] !== this.#rows[index])
    const hasNewTime = now.getTime() !== this.#now.getTime()
    if (!changed.length && !hasNewTime) return true
    const begun = changed.filter((row) => this.#isBlank(row) !== isBlankRow(rows[row]!))
    this.#rows = rows
    this.#now = now
    for (const row of changed) this.#blanks[row] = isBlankRow(rows[row]!)
    // What was worked out once for all rows belongs to the context before.
    const context: TableContext = { ...this.#context, now }
    const dirty = this.#takeCells(changed)
    const touched = new Set(changed)
    const end = performance.now() + wholeTime
    for (const column of this.#columns) {
      const isAll =
        (column.usesClock && hasNewTime) || column.areas.some((area) => isTouched(area, dirty))
      const some = new Set([
        ...begun,
        ...column.sameRow.flatMap((index) => [...(dirty.get(index) ?? [])]),
      ])
      const different = finish(this.#compute(column, isAll ? rows.keys() : some, context, end))
      if (different.size) dirty.set(column.index, different)
      for (const row of different) touched.add(row)
    }
    this.#results = [...this.#results]
    for (const row of touched) this.#results[row] = this.#withResults(rows[row]!, row)
    return true
  }

  /** Reads the changed rows again, and says which cells differ in the columns that formulas read. */
  #takeCells(changed: readonly number[]): Map<number, Set<number>> {
    const dirty = new Map<number, Set<number>>()
    const { properties, linked } = this.#input
    for (const [index, property] of properties.entries()) {
      const isRead = this.#context.columns[index] !== undefined
      if (this.#cells.has(index) || (!isRead && property.type !== 'relation')) continue
      const different = new Set<number>()
      for (const row of changed) {
        const value = cellValue(property, cellOf(this.#rows[row]!, property.id), linked)
        const values = this.#context.columns[index]
        // Two links can have one title, so that a relation counts as changed with its row.
        if (property.type !== 'relation' && isSame(value, values?.[row])) continue
        if (values) values[row] = value
        different.add(row)
      }
      if (different.size) dirty.set(index, different)
    }
    return dirty
  }

  #isBlank(row: number): boolean {
    this.#blanks[row] ??= isBlankRow(this.#rows[row]!)
    return this.#blanks[row]
  }

  /** Computes some of a column's cells and gives the rows in which the result is another one. */
  *#compute(
    column: ComputedColumn,
    rows: Iterable<number>,
    context: TableContext,
    end: number,
  ): Generator<void, Set<number>> {
    let since = performance.now()
    context.endsAt = Math.min(end, since + columnTime)
    const cells = this.#cells.get(column.index)!
    const values = this.#context.columns[column.index]!
    const different = new Set<number>()
    let count = 0
    for (const row of rows) {
      if (++count % 16 === 0 && performance.now() - since > turn) {
        yield
        since = performance.now()
      }
      context.currentRowIndex = row
      // In a row that nobody has begun yet, a result would count among the others.
      const cell = this.#isBlank(row) ? null : column.compute(context)
      if (isSame(cell, cells[row])) continue
      cells[row] = cell
      values[row] = cellValue(column.property, cell)
      different.add(row)
    }
    return different
  }

  #withResults(row: Row, index: number, columns = this.#columns): Row {
    if (!columns.length) return row
    const data: Record<string, unknown> = { ...(row.data as object) }
    for (const { index: column, property } of columns) {
      data[property.id] = this.#cells.get(column)![index]
    }
    return { ...row, data }
  }
}

function isTouched({ columns, rows }: Area, dirty: ReadonlyMap<number, Set<number>>): boolean {
  for (const [column, changed] of dirty) {
    if (column < columns[0] || column > columns[1]) continue
    for (const row of changed) if (row >= rows[0] && row <= rows[1]) return true
  }
  return false
}

/** The circle that a column's formula would stand in, by the names of its columns. */
export function circleOf(
  propertyId: string,
  properties: readonly DatabaseProperty[],
): string | undefined {
  const rows = [{ id: '', data: { begun: true } }]
  const [row] = openCalculation()({ properties, rows, vocabulary: 'sheet' })
  const result = cellOf(row!, propertyId)
  const isCircle = isFormulaError(result) && result.message.startsWith(circular)
  return isCircle ? result.message : undefined
}

/**
 * Gives a function that returns a table's rows with the results of its formula and rollup columns among
 * their cells, so that filters, sorts, sums, charts and exports find them like stored ones. Keep the
 * function and call it after each change: it works out only what hangs on the change, and rows that stay
 * the same are the same objects.
 */
export function openCalculation<Row extends DatabaseRow>() {
  let calculation: Calculation<Row> | undefined
  return (input: CalculationInput<Row>): readonly Row[] => {
    if (!calculation?.update(input)) {
      calculation = new Calculation(input)
      finish(calculation.work(calculation.columns))
    }
    return calculation.rows
  }
}

export interface ShownRows<Row> {
  /** The columns by whose cells the rows are chosen. */
  reads: ReadonlySet<string>
  /** Chooses the rows that are shown, in their order. */
  choose: (rows: readonly Row[]) => readonly Row[]
}

/**
 * The rows that somebody sees, with their results: what only shows in others isn't worked out. `rest` lets
 * those have their turn who wait for the same process.
 */
export async function calculateShown<Row extends DatabaseRow>(
  input: CalculationInput<Row>,
  { reads, choose }: ShownRows<Row>,
  rest: () => Promise<void>,
): Promise<readonly Row[]> {
  const calculation = new Calculation(input)
  const { columns } = calculation
  const isRead = ({ index, property }: ComputedColumn) =>
    reads.has(property.id) ||
    columns.some(
      ({ sameRow, areas }) =>
        sameRow.includes(index) ||
        areas.some(({ columns: [first, last] }) => index >= first && index <= last),
    )
  for (const _ of calculation.work(columns.filter(isRead))) await rest()
  const places = rowPlaces(input.rows)
  const shown = choose(calculation.rows).map(({ id }) => places.get(id)!)
  for (const _ of calculation.work(
    columns.filter((each) => !isRead(each)),
    shown,
  ))
    await rest()
  return shown.map((row) => calculation.rows[row]!)
}
