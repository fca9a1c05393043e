import { tidy } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { type FormulaFunction, longestText } from './functions/define.ts'
import { functions } from './functions/index.ts'
import type { BinaryOperator, FormulaNode } from './parse.ts'
import type { CellReference, RangeReference } from './reference.ts'
import {
  compareValues,
  dateOf,
  type FormulaError,
  type FormulaRange,
  type FormulaValue,
  formulaError,
  isFormulaDate,
  isFormulaError,
  isReal,
  type Operand,
  single,
  toBoolean,
  toNumber,
  toText,
} from './values.ts'

/** What a formula sees of its table. */
export interface FormulaContext {
  /** The row being computed, counted from 0. */
  currentRowIndex: number
  now: Date
  /** When the caller waits no longer, as `performance.now()` counts. */
  endsAt?: number
  getCellValue: (reference: CellReference) => FormulaValue
  getRangeValues: (range: RangeReference) => FormulaRange
  /** The current row's value in the column of that name. */
  getPropertyValue: (name: string) => FormulaValue
  getPropertyNames: () => string[]
  /** Every row by the names of its columns. */
  getAllRows: () => Record<string, FormulaValue>[]
}

/** A formula ready to run: set the context's row, and call it. */
export type Evaluator = (context: FormulaContext) => Operand

const finite = (value: number): number | FormulaError =>
  Number.isFinite(value) ? value : formulaError('#VALUE!', 'The result is not a number')

function calculate(
  operator: BinaryOperator,
  left: FormulaValue,
  right: FormulaValue,
): FormulaValue {
  const a = toNumber(left)
  if (isFormulaError(a)) return a
  const b = toNumber(right)
  if (isFormulaError(b)) return b
  // A day plus a number is a day; a day minus a day is a number.
  if (operator === '+' || operator === '-') {
    const result = finite(operator === '+' ? a + b : a - b)
    const isDay =
      isFormulaDate(left) !== isFormulaDate(right) && (operator === '+' || isFormulaDate(left))
    if (!isDay || isFormulaError(result)) return result
    const date = dateOf(result)
    return isReal(date) ? date : formulaError('#VALUE!', 'Invalid date')
  }
  if (operator === '*') return finite(a * b)
  if (operator === '/') return b === 0 ? formulaError('#VALUE!', 'Division by zero') : finite(a / b)
  return finite(a ** b)
}

const comparisons: Partial<Record<BinaryOperator, (order: number) => boolean>> = {
  '=': (order) => order === 0,
  '<>': (order) => order !== 0,
  '<': (order) => order < 0,
  '<=': (order) => order <= 0,
  '>': (order) => order > 0,
  '>=': (order) => order >= 0,
}

function concatenate(left: FormulaValue, right: FormulaValue): FormulaValue {
  const text = toText(left) + toText(right)
  return text.length > longestText ? formulaError('#VALUE!', 'The text is too long') : text
}

function binary(operator: BinaryOperator, left: Evaluator, right: Evaluator): Evaluator {
  if (operator === 'and' || operator === 'or') {
    // The right side is left alone where the left one decides.
    const decisive = operator === 'or'
    return (context) => {
      const a = single(left(context))
      if (isFormulaError(a) || toBoolean(a) === decisive) return isFormulaError(a) ? a : decisive
      const b = single(right(context))
      return isFormulaError(b) ? b : toBoolean(b)
    }
  }
  const compare = comparisons[operator]
  const combine = compare
    ? (a: FormulaValue, b: FormulaValue) => compare(compareValues(a, b))
    : operator === '&'
      ? concatenate
      : (a: FormulaValue, b: FormulaValue) => calculate(operator, a, b)
  return (context) => {
    const a = single(left(context))
    if (isFormulaError(a)) return a
    const b = single(right(context))
    return isFormulaError(b) ? b : combine(a, b)
  }
}

function unary(operator: '-' | '+' | '%' | 'not', operand: Evaluator): Evaluator {
  return (context) => {
    const value = single(operand(context))
    if (isFormulaError(value) || operator === '+') return value
    if (operator === 'not') return !toBoolean(value)
    const number = toNumber(value)
    if (isFormulaError(number)) return number
    return operator === '%' ? number / 100 : 0 - number
  }
}

const isReference = ({ kind }: FormulaNode) => kind === 'property' || kind === 'cell'

function call(name: string, nodes: readonly FormulaNode[]): Evaluator {
  const called: FormulaFunction | undefined = functions.get(name)
  if (!called) throw new Error(`Unknown function: ${name}`)
  const [least, most] = called.takes
  if (nodes.length < least || nodes.length > most) {
    const [limit, count] = nodes.length < least ? ['at least ', least] : ['at most ', most]
    throw new Error(`${name} takes ${least === most ? '' : limit}${plural(count, 'value')}`)
  }
  const args = nodes.map((node) => {
    const evaluate = compileFormula(node)
    if (!called.cells || !isReference(node)) return evaluate
    return (context: FormulaContext) => [[evaluate(context) as FormulaValue]]
  })
  return (context) => {
    if (context.endsAt !== undefined && performance.now() > context.endsAt) {
      throw new Error('The formula takes too long')
    }
    try {
      if (called.branch) return called.branch(args, context)
      const values: Operand[] = []
      for (const arg of args) {
        const value = arg(context)
        if (isFormulaError(value)) return value
        values.push(value)
      }
      const result = called.run(values, context)
      return typeof result === 'number' ? finite(result) : result
    } catch (failure) {
      // The conversions inside a function end it with the error that they met.
      if (isFormulaError(failure)) return failure
      throw failure
    }
  }
}

/** Whether the result can differ from one row to the next. */
function variesByRow(node: FormulaNode): boolean {
  if (node.kind === 'property') return true
  if (node.kind === 'unary') return variesByRow(node.operand)
  if (node.kind === 'binary') return variesByRow(node.left) || variesByRow(node.right)
  if (node.kind !== 'function') return false
  return (node.name === 'ROW' && node.args.length === 0) || node.args.some(variesByRow)
}

/** Cells and ranges are the same for every row: what hangs on them alone is worked out once. */
function once(evaluate: Evaluator): Evaluator {
  let known: FormulaContext | undefined
  let result: Operand = null
  return (context) => {
    if (known !== context) {
      result = evaluate(context)
      known = context
    }
    return result
  }
}

const ranges = new WeakMap<FormulaContext, Map<string, FormulaRange>>()

/** The same list for the same range, so that what was found out about it counts wherever it stands. */
function rangeIn(context: FormulaContext, range: RangeReference): FormulaRange {
  const known = ranges.get(context) ?? new Map<string, FormulaRange>()
  ranges.set(context, known)
  const name = [range.start.col, range.start.row, range.end.col, range.end.row].join()
  const values = known.get(name) ?? context.getRangeValues(range)
  known.set(name, values)
  return values
}

/** Turns a tree into a function, so that ten thousand rows don't walk it again. */
export function compileFormula(node: FormulaNode): Evaluator {
  switch (node.kind) {
    case 'value':
      return () => node.value
    case 'property':
      return (context) => context.getPropertyValue(node.name)
    case 'cell':
      return (context) => context.getCellValue(node.cell)
    case 'range':
      return once((context) => rangeIn(context, node.range))
    case 'unary':
      return unary(node.operator, compileFormula(node.operand))
    case 'binary':
      return binary(node.operator, compileFormula(node.left), compileFormula(node.right))
    case 'function': {
      const evaluate = call(node.name, node.args)
      return variesByRow(node) ? evaluate : once(evaluate)
    }
  }
}

/** The one value that a cell shows. */
export function resultOf(operand: Operand): FormulaValue {
  const value = single(operand)
  return typeof value === 'number' ? tidy(value) : value
}
