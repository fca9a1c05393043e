import {
  compareValues,
  type FormulaRange,
  type FormulaValue,
  type Operand,
  single,
  toBoolean,
  toText,
} from '../values.ts'
import { fits, readPattern, type Sign } from './criteria.ts'
import { define, type FunctionTable, fail, numberOf, rangeOf, wholeOf } from './define.ts'
import { cellsOf, countWhile, perRange, placesOfTexts } from './ranges.ts'

/** Where each text first stands in a range's first column. */
const firstPlaces = perRange((range) => {
  const places = new Map<string, number>()
  for (const [index, row] of range.entries()) {
    const text = toText(row[0] ?? null)
    if (row.length && !places.has(text)) places.set(text, index)
  }
  return places
})

const isEmpty = (value: FormulaValue | undefined) =>
  value === undefined || value === null || value === ''

const collator = new Intl.Collator()

/**
 * Finds the last of many keys that isn't past a wanted one, in a list of any order, without looking through
 * all of it each time: of the smallest keys from each place on, none is past a later one.
 */
function lastUpTo<Key>(
  keys: readonly (readonly [place: number, key: Key])[],
  compare: (a: Key, b: Key) => number,
) {
  const least = keys.map(([, key]) => key)
  for (let i = least.length - 2; i >= 0; i -= 1) {
    if (compare(least[i + 1]!, least[i]!) < 0) least[i] = least[i + 1]!
  }
  return (wanted: Key) => {
    const count = countWhile(least.length, (index) => compare(least[index]!, wanted) <= 0)
    return count ? keys[count - 1]![0] : -1
  }
}

/** The last row whose first cell isn't past a value. Numbers are compared as such, all else as texts. */
const nearPlaces = perRange((range) => {
  const filled = [...range.entries()].flatMap(([place, [value]]) =>
    isEmpty(value) ? [] : [[place, value!] as const],
  )
  const byText = (cells: typeof filled) =>
    lastUpTo(
      cells.map(([place, value]) => [place, toText(value)] as const),
      collator.compare,
    )
  const isNumber = ([, value]: (typeof filled)[number]) => typeof value === 'number'
  const numbers = filled.filter(isNumber) as [number, number][]
  const [amongNumbers, amongOthers, amongAll] = [
    lastUpTo(numbers, (a, b) => a - b),
    byText(filled.filter((cell) => !isNumber(cell))),
    byText(filled),
  ]
  return (wanted: FormulaValue) =>
    typeof wanted === 'number'
      ? Math.max(amongNumbers(wanted), amongOthers(toText(wanted)))
      : amongAll(toText(wanted))
})

/** The given index as the message repeats it: a fraction reaches the place before it. */
function valueAt(values: readonly FormulaValue[], index: number, which: 'Column' | 'Row') {
  if (!(index >= 1 && index <= values.length)) {
    return fail('#REF!', `${which} index ${index} is out of range`)
  }
  return values[Math.trunc(index) - 1] ?? ''
}

const filledCells = perRange((range) =>
  [...cellsOf(range).entries()].filter(([, value]) => !isEmpty(value)),
)

const placesLike = perRange(() => new Map<string, number | undefined>())

/** Where the first text stands that fits a pattern. */
function placeLike(range: FormulaRange, pattern: string, signs: readonly Sign[]) {
  const known = placesLike(range)
  if (!known.has(pattern)) {
    const at = cellsOf(range).findIndex((value) => typeof value === 'string' && fits(value, signs))
    known.set(pattern, at < 0 ? undefined : at)
  }
  return known.get(pattern)
}

const match = ([lookup, operand, kind]: Operand[]) => {
  const [wanted, range, how] = [single(lookup!), rangeOf(operand, 'Second'), numberOf(kind, 1)]
  if (how === 0) {
    const pattern = typeof wanted === 'string' ? wanted : ''
    const signs = readPattern(pattern)
    const place = signs
      ? placeLike(range, pattern, signs)
      : placesOfTexts(range).get(toText(wanted).toLowerCase())
    return place === undefined ? fail('#N/A', 'Value not found') : place + 1
  }
  // The last value that isn't past the wanted one, in a list that is sorted up (1) or down (-1).
  const cells = filledCells(range)
  const count = countWhile(
    cells.length,
    (index) => compareValues(cells[index]![1], wanted) * how <= 0,
  )
  return count ? cells[count - 1]![0] + 1 : fail('#N/A', 'Value not found')
}

export const lookupFunctions = {
  VLOOKUP: define(3, 4, ([lookup, operand, index, flag]) => {
    const column = numberOf(index)
    const mayBeNear = flag === undefined || toBoolean(single(flag))
    const range = rangeOf(operand, 'Second')
    const wanted = single(lookup!)
    // Values are the same where their texts are: the number 5 finds the text 5.
    let place = firstPlaces(range).get(toText(wanted)) ?? -1
    if (place < 0 && mayBeNear) {
      place = nearPlaces(range)(wanted)
    }
    return place < 0 ? fail('#N/A', 'Value not found') : valueAt(range[place]!, column, 'Column')
  }),
  HLOOKUP: define(3, 4, ([lookup, operand, index]) => {
    const row = numberOf(index)
    const range = rangeOf(operand, 'Second')
    const wanted = toText(single(lookup!))
    const column = (range[0] ?? fail('#VALUE!', 'Second argument must be a range')).findIndex(
      (value) => toText(value) === wanted,
    )
    if (column < 0) return fail('#N/A', 'Value not found')
    return valueAt(
      range.map((values) => values[column] ?? null),
      row,
      'Row',
    )
  }),
  XLOOKUP: define(3, 4, ([lookup, where, results, otherwise]) => {
    const place = placesOfTexts(rangeOf(where, 'Second')).get(toText(single(lookup!)).toLowerCase())
    if (place === undefined) return otherwise ?? fail('#N/A', 'Value not found')
    return cellsOf(rangeOf(results, 'Third'))[place] ?? ''
  }),
  INDEX: define(2, 3, ([operand, rowIndex, columnIndex]) => {
    const [row, column] = [wholeOf(rowIndex), wholeOf(columnIndex, 1)]
    const values = rangeOf(operand, 'First')[row - 1] ?? fail('#REF!', 'Row index out of range')
    return column < 1 || column > values.length
      ? fail('#REF!', 'Column index out of range')
      : (values[column - 1] ?? '')
  }),
  MATCH: define(2, 3, match),
  ROWS: define(1, 1, ([range]) => rangeOf(range, 'First').length),
  COLUMNS: define(1, 1, ([range]) => rangeOf(range, 'First')[0]?.length ?? 0),
  ROW: define(0, 0, (_, { currentRowIndex }) => currentRowIndex + 1),
} satisfies FunctionTable
