import { expect, it } from 'vitest'
import { mergedOrder, shownOrder } from './addIns.ts'

const items = (ids: string) => [...ids].map((id) => ({ id }))
const shown = (ids: string, order: string, disabled = '') =>
  shownOrder(items(ids), [...order], [...disabled])
    .map(({ id }) => id)
    .join('')

it('keeps the order that people gave, whatever is switched off or new', () => {
  expect(shown('ABC', 'ABC', 'B')).toBe('AC')
  expect(mergedOrder(['C', 'A'], ['A', 'B', 'C'], ['B'])).toEqual(['C', 'A', 'B'])
  expect(shown('ABCD', 'CAXB')).toBe('CABD')
  expect(shown('ABC', '', 'ABC')).toBe('')
})
