import { expect, it } from 'vitest'
import { canReverse, sbcPosting, unpostedExpense } from './postings.ts'

const posted = {
  ...sbcPosting({ year: 2026, month: 3 }, 250.005, 'USD')!,
  id: 'p1',
  status: 'posted',
}

it('takes a posted expense back once', () => {
  const reversal = { ...posted, id: 'p2', kind: 'sbc_reversal', payload: { reverses: 'p1' } }
  expect(canReverse(posted, [posted])).toBe(true)
  expect(canReverse(posted, [posted, reversal])).toBe(false)
  expect(canReverse(reversal, [])).toBe(false)
})

it('offers only what a month still lacks', () => {
  const month = { monthKey: '2026-03', total: 300 }
  expect(unpostedExpense(month, [posted])).toBe(49.99)
  expect(unpostedExpense({ ...month, total: 100 }, [posted])).toBe(-150.01)
  expect(sbcPosting({ year: 2026, month: 3 }, -150.01, 'USD')).toMatchObject({
    kind: 'sbc_reversal',
    amount: 150.01,
  })
  expect(sbcPosting({ year: 2026, month: 3 }, 0.001, 'USD')).toBeUndefined()
})
