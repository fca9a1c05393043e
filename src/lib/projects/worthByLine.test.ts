import { expect, it } from 'vitest'
import { worthByLine } from './worthByLine.ts'

const worked = [
  { hours: 0.33, rate: 199.99, by: 'ann' },
  { hours: 1.17, rate: 299.95, by: 'ann' },
  { hours: 0.42, rate: 187.77, by: 'ben' },
  { hours: 2.08, rate: 250.55, by: 'ben' },
]
const thirds = ['ann', 'ben'].map((by) => ({ hours: 0.33, rate: 199.99, by }))
const worth = ({ hours, rate }: { hours: number; rate: number }) => hours * rate

it.each([
  // 66.00 + 350.94 + 78.86 + 521.14, where the unrounded sum is 1016.9456.
  ['each rate on a line', worked, 'EUR', '', 1016.94],
  ['one line of 0.66 hours', thirds, 'EUR', '', 131.99],
  ['a line of 66.00 for each person', thirds, 'EUR', 'by', 132],
  ['a currency without cents', thirds, 'JPY', '', 132],
])('comes to what the invoice says: %s', (_, entries, currency, part, total) => {
  expect(worthByLine(entries, currency, worth, ({ by }) => part && by)).toBe(total)
})
