/*
 * Runs the reading of typed amounts and the condition step that compares them. The condition is
 * called directly with a hand-made context that holds only what it reads, so neither a host nor a
 * database takes part.
 */
import { expect, it } from 'vitest'
import { amountOf, steps } from './steps.ts'

it('reads amounts as people type them, and decides nothing by one that it can’t read', () => {
  const typed = ['25000', '25,000', '25.000 €', '25 000', 'CHF 25’000.50', '1.234,50', '0.5', '-3']
  expect(typed.map(amountOf)).toEqual([25000, 25000, 25000, 25000, 25000.5, 1234.5, 0.5, -3])
  for (const text of ['about 25000', '25k', 'to be agreed']) {
    expect(() => amountOf(text), text).toThrow('can’t be read as a number')
  }
})

it('finds the amount in whichever of the fields of that label it was typed', async () => {
  const run = { document: { title: 'Order', status: 'completed', tags: [] }, signers: [] }
  const config = { field: 'field', name: 'Amount', comparison: 'is more than', value: '10,000' }
  const step = { id: 'ask', type: 'condition', label: 'Over 10,000?', config } as const
  const branchOf = async (...values: (string | null)[]) => {
    const fields = values.map((value) => ({ label: 'Amount', value }))
    const context = { run: { ...run, fields }, config } as never
    // `output` is set only when no field of the label is filled in, so it replaces the branch in
    // the result just then.
    const { branch, output } = await steps.condition(context, step)
    return output ?? branch
  }
  expect(await branchOf(null, '25.000 €')).toBe('Yes')
  // One match is enough: 900 is below 10,000, but 25,000 is above it.
  expect(await branchOf('900', '25,000')).toBe('Yes')
  expect(await branchOf('900', null)).toBe('No')
  expect(await branchOf(null)).toBe('No field “Amount” is filled in')
})
