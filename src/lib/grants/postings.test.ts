import { expect, it } from 'vitest'
import { canReverse, postingLines, reversalOf, sbcPosting, unpostedExpense } from './postings.ts'

const accounts = { expense: '6300', apic: '3200' }
const posted = {
  ...sbcPosting({ year: 2026, month: 3 }, 250.005, 'USD')!,
  id: 'p1',
  status: 'posted',
}

it('posts an expense, and takes it back with the opposite entry, once', () => {
  expect(postingLines(posted, accounts)).toEqual([
    { accountId: '6300', debit: 250.01, credit: 0 },
    { accountId: '3200', debit: 0, credit: 250.01 },
  ])
  const reversal = { ...reversalOf(posted, 'Wrong month'), id: 'p2' }
  expect(postingLines(reversal, accounts)[0]).toEqual({
    accountId: '3200',
    debit: 250.01,
    credit: 0,
  })
  expect(canReverse(posted, [posted])).toBe(true)
  expect(canReverse(posted, [posted, reversal])).toBe(false)
  expect(canReverse({ ...reversal, status: 'posted' }, [])).toBe(false)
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
