import { expect, it } from 'vitest'
import { amountOf } from './steps.ts'

it('reads amounts as people type them, and decides nothing by one that it can’t read', () => {
  const typed = ['25000', '25,000', '25.000 €', '25 000', 'CHF 25’000.50', '1.234,50', '0.5', '-3']
  expect(typed.map(amountOf)).toEqual([25000, 25000, 25000, 25000, 25000.5, 1234.5, 0.5, -3])
  for (const text of ['about 25000', '25k', 'to be agreed']) {
    expect(() => amountOf(text), text).toThrow('can’t be read as a number')
  }
})
