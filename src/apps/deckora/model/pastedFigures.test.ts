/*
 * Each case feeds tab-separated text through readTabs into pastedFigures and compares the whole
 * answer, which is either chart data or the cell that couldn't be read.
 */
import { expect, it } from 'vitest'
import { readTabs } from '#lib/databases/clipboard.ts'
import { pastedFigures } from './pastedFigures.ts'

/**
 * Two labels and one dataset, so that larger tables reach the fallbacks: a third row is labelled
 * "3", and a second series gets no colour.
 */
const now = { labels: ['A', 'B'], datasets: [{ label: 'Sales', values: [1, 2], color: '#111111' }] }
const series = (label: string, values: number[], color?: string) => ({
  label,
  values,
  ...(color && { color }),
})

it.each([
  [
    'a table with names',
    'Year\tRevenue\tCost\n2025\t€1,200.50\t-300\n2026\t2,400\t',
    ['2025', '2026'],
    [series('Revenue', [1200.5, 2400], '#111111'), series('Cost', [-300, 0])],
  ],
  [
    'a table without',
    'North\t12%\nSouth\t8%',
    ['North', 'South'],
    [series('Sales', [12, 8], '#111111')],
  ],
  ['one column', '5\n6\n7', ['A', 'B', '3'], [series('Sales', [5, 6, 7], '#111111')]],
])('reads %s as the figures of a chart', (_, text, labels, datasets) => {
  expect(pastedFigures(readTabs(text), now, 'en-US')).toEqual({ data: { labels, datasets } })
})

it('takes nothing where a figure can’t be read', () => {
  expect(pastedFigures(readTabs('A\t1\nB\tmany'), now, 'en-US')).toEqual({ unread: 'many' })
})
