import { expect, it } from 'vitest'
import { canBecomeFormula, mistakeIn, resultFormat } from './checkFormula.ts'
import {
  callAt,
  closeBrackets,
  nameCells,
  nameColumn,
  nameOwnRow,
  referencesIn,
  suggestionsAt,
  takesReference,
} from './formulaText.ts'

const column = (name: string, type: string, options = {}) => ({ id: name, name, type, options })
const properties = [
  { ...column('Item', 'text'), is_title: true },
  column('Price', 'number', { format: 'currency', currencySymbol: '€', decimalPlaces: 2 }),
  column('Count', 'number'),
  column('Total', 'formula', { formula: '{Price} * {Count}' }),
  column('Free', 'text'),
]
const rows = [{ id: '1', data: { Item: 'Pen', Price: 2, Count: 3 } }]

/** A formula with the caret where the bar stands. */
const at = (marked: string): [string, number] => [marked.replace('|', ''), marked.indexOf('|')]

it.each([
  ['SU|', 'SUM SUBSTITUTE SUMIF SUMIFS SUMPRODUCT'],
  ['1 + co|', 'Count COUNT COUNTA COUNTBLANK CONCAT CONCATENATE COLUMNS'],
  ['{pr|', 'Price'],
  ['"su|', ''],
  ['SUM(C:C|', ''],
  ['B3|', ''],
  ['true|', ''],
])('offers for %s: %s', (marked, names) => {
  const found = suggestionsAt(...at(marked), properties)
  expect(found.map(({ name }) => name).join(' ')).toBe(names)
})

it('knows the function around the caret, and where a cell can be named', () => {
  expect(callAt(...at('IF(SUM(B:B) > 2, |'))).toEqual({ name: 'IF', argument: 1 })
  expect(callAt(...at('(1 + |'))).toBeUndefined()
  expect(closeBrackets('SUM(ROUND(1, 2')).toBe('SUM(ROUND(1, 2))')
  expect(closeBrackets('LEN("(")')).toBe('LEN("(")')
  const taken = ['=|', '2 * |', 'SUM(|', 'SUM(B1, |', '{Price}|', '2|', '"a + |'].filter((marked) =>
    takesReference(...at(marked)),
  )
  expect(taken).toEqual(['=|', '2 * |', 'SUM(|', 'SUM(B1, |'])
})

it('names pointed cells so that the formula means the same in every row', () => {
  const name = (...places: [number, number, number, number]) =>
    nameCells(
      { row: places[0], column: places[1] },
      { row: places[2], column: places[3] },
      4,
      properties,
    )
  expect(name(4, 1, 4, 1)).toBe('{Price}')
  expect(name(2, 1, 2, 1)).toBe('B3')
  expect(name(6, 2, 2, 1)).toBe('B3:C7')
  expect(nameColumn(1, callAt('SUM(', 4), properties)).toBe('B:B')
  expect(nameColumn(1, callAt('ROUND(', 6), properties)).toBe('{Price}')
})

it.each([
  ['B3 * c3 + 1', '{Price} * {Count} + 1'],
  ['B2 + $B3 + B$3 + SUM(B3:B5)', 'B2 + {Price} + B$3 + SUM(B3:B5)'],
  ['A3 & B3', 'A3 & {Price}'],
])('stores %s, typed in row 3, for every row', (typed, kept) => {
  expect(nameOwnRow(typed, 'A3', 2, properties)).toBe(kept)
})

it('finds the cells that an unfinished formula names', () => {
  const found = referencesIn('{price} + C2:$B$4 + B:B + {Price} + "', properties, 7)
  expect(found.map(({ columns, rows: some, shade }) => [columns, some, shade])).toEqual([
    [[1, 1], [7, 7], 0],
    [[1, 2], [1, 3], 1],
    [[1, 1], [0, Number.POSITIVE_INFINITY], 2],
    [[1, 1], [7, 7], 0],
  ])
})

it.each([
  ['', undefined],
  ['{Price} * 2', undefined],
  ['{Price} * ', 'The formula ends too early'],
  ['{Gone}', 'Property not found: Gone'],
  ['FOO(1)', 'Unknown function: FOO'],
  ['SUM(D:D)', 'Circular reference: Total → Free → Total'],
])('says what is wrong with %j', (formula, message) => {
  const circle = [...properties.slice(0, 3), column('Total', 'formula', { formula: '{Free}' })]
  const all = [...circle, properties[4]!]
  expect(mistakeIn(formula, all[4]!, all)?.message).toBe(message)
})

it('begins formulas in empty columns alone, and writes money as money', () => {
  const able = properties.filter((property) => canBecomeFormula(property, rows))
  expect(able.map(({ name }) => name)).toEqual(['Free'])
  const format = (formula: string) => resultFormat(formula, properties, rows, 0)
  expect(format('{Price} * 2')).toEqual({
    formulaResultType: 'number',
    format: 'currency',
    currencySymbol: '€',
    decimalPlaces: 2,
  })
  expect(format('{Count} * 2')).toEqual({})
  expect(format('{Price} & "!"')).toEqual({})
})
