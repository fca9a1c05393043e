/*
 * Checks which text cells get a new value when their column turns into one of numbers.
 */
import { expect, it } from 'vitest'
import { retypeCells } from './retypeCells.ts'

it('reads the texts of a column that becomes one of numbers, as they were written together', () => {
  // "many" can't be read and the empty text is skipped beforehand, so neither row appears in the
  // result.
  const texts = ['1.234,50', '12,5', '7', 'many', '']
  const rows = texts.map((text, i) => ({ id: `${i}`, data: { p: text } }))
  const changed = retypeCells(rows, { id: 'p', name: 'Price', type: 'number', options: {} })
  expect([...changed].map(([id, cells]) => [id, cells.p])).toEqual([
    ['0', 1234.5],
    ['1', 12.5],
    ['2', 7],
  ])
})
