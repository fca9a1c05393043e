import { expect, it } from 'vitest'
import { type Amounts, cellKey, placeBlock, readBlock, withChanges, yearOf } from './budgetCells.ts'

const ids = ['sales', 'rent']
const all = (accountId: string, amounts: Amounts) =>
  Array.from({ length: 12 }, (_, i) => amounts.get(cellKey(accountId, i + 1)))
const place = (text: string, column: number, amounts: Amounts = new Map(), lastRow = 0) => {
  const range = { rows: [0, lastRow], columns: [column, column] } as const
  const { changes, skipped } = placeBlock(
    amounts,
    ids,
    { rows: [...range.rows], columns: [...range.columns] },
    readBlock(text, 'en-US'),
  )
  return { amounts: withChanges(amounts, changes), skipped }
}

it.each([
  ['1000', 1000, 83.34, 83.33],
  ['-0.05', -0.05, -0.01, -0],
  ['0.13', 0.13, 0.02, 0.01],
])('spreads a year’s %s to the last cent', (text, year, first, last) => {
  const { amounts } = place(text, 13)
  expect(yearOf(amounts, 'sales')).toBe(year)
  expect(all('sales', amounts)[0]).toBe(first)
  expect(all('sales', amounts)[11]).toBeCloseTo(last, 10)
})

it('keeps the proportions of months that have figures', () => {
  const { amounts } = place('300\t100', 1)
  expect(all('sales', place('800', 13, amounts).amounts).slice(0, 3)).toEqual([600, 200, 0])
})

it.each([
  [
    'figures as another sheet writes them',
    '$1,200.50\t(300)\t-\n\n7',
    [1200.5, -300, undefined],
    1,
  ],
  [
    'a block with its headings and names',
    'Account\tJan\tFeb\nSales\t5\t6\nRent\t7\t8\n',
    [5, 6, undefined],
    0,
  ],
  ['what lies beyond the last account', '1\n2\n3', [1, undefined, undefined], 1],
  ['words among figures', '1\tsoon\t3', [1, undefined, 3], 1],
])('pastes %s', (_, text, months, skipped) => {
  const pasted = place(text, 1)
  expect(all('sales', pasted.amounts).slice(0, 3)).toEqual(months)
  expect(pasted.skipped).toBe(skipped)
})

it('fills a selection with one figure', () => {
  const { amounts } = place('9', 2, new Map(), 1)
  expect([...amounts.keys()]).toEqual(['sales:2', 'rent:2'])
})
