import { expect, it } from 'vitest'
import { cellReference, columnIndex, columnLetters } from './reference.ts'
import { rewriteFormula, type TableChange } from './rewrite.ts'

it('names columns by letters, and finds them again', () => {
  expect([0, 25, 26, 701, 702].map(columnLetters)).toEqual(['A', 'Z', 'AA', 'ZZ', 'AAA'])
  expect(['A', 'z', 'AA', 'ZZ', 'AAA'].map(columnIndex)).toEqual([0, 25, 26, 701, 702])
  expect(cellReference(2, 1)).toBe('B3')
})

const typed = '= {Price}*B3 +SUM( B1:$D$9 ) & "B3"'

it.each<[string, TableChange, string]>([
  [
    'insert before',
    { of: 'columns', kind: 'insert', index: 1 },
    '= {Price}*C3 +SUM( C1:$E$9 ) & "B3"',
  ],
  [
    'insert inside',
    { of: 'columns', kind: 'insert', index: 2 },
    '= {Price}*B3 +SUM( B1:$E$9 ) & "B3"',
  ],
  [
    'delete one',
    { of: 'columns', kind: 'delete', index: 1 },
    '= {Price}*#REF! +SUM( B1:$C$9 ) & "B3"',
  ],
  [
    'move the edge',
    { of: 'columns', kind: 'move', from: 1, to: 6 },
    '= {Price}*G3 +SUM( B1:$C$9 ) & "B3"',
  ],
  [
    'move to the front',
    { of: 'columns', kind: 'move', from: 5, to: 0 },
    '= {Price}*C3 +SUM( C1:$E$9 ) & "B3"',
  ],
  [
    'insert a row',
    { of: 'rows', kind: 'insert', index: 2 },
    '= {Price}*B4 +SUM( B1:$D$10 ) & "B3"',
  ],
  ['delete a row', { of: 'rows', kind: 'delete', index: 8 }, '= {Price}*B3 +SUM( B1:$D$8 ) & "B3"'],
  ['rename', { kind: 'rename', from: 'price', to: 'Net {x}' }, typed.replace('Price', 'Net {x}}')],
])('keeps the meaning of a formula: %s', (_, change, expected) => {
  expect(rewriteFormula(typed, change, 'sheet')).toBe(expected)
})

it.each<[string, TableChange, string]>([
  ['insert before', { of: 'columns', kind: 'insert', index: 1 }, 'SUM(C:$D)'],
  ['delete one', { of: 'columns', kind: 'delete', index: 2 }, 'SUM(B:$B)'],
  ['delete a row', { of: 'rows', kind: 'delete', index: 1 }, 'SUM(B:$C)'],
])('keeps whole columns in step: %s', (_, change, expected) => {
  expect(rewriteFormula('SUM(B:$C)', change, 'sheet')).toBe(expected)
})
