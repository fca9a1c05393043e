import { expect, it } from 'vitest'
import { estimateSafeConversions } from '#lib/equity/conversion.ts'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import type { Capital } from '../parts/useCapTable.ts'
import { outcomeOf } from './outcomeOf.ts'

it('says of a SAFE that is being edited what the register says of it', () => {
  const terms = { investment_amount: 500_000, valuation_cap: 10_000_000, status: 'outstanding' }
  const safes = ['Harbor', 'Lena'].map((id) => ({ id, investor_name: id, ...terms }))
  const shareholders = [{ name: 'Maya Chen', type: 'founder', shares: 9_000_000 }]
  const table = buildCapTable({ today: '2027-06-30', shareholders })
  // The discount takes its part off a round's price, and there is no round today.
  const edited = { ...safes[1]!, discount_percent: 20 }
  const { byName } = estimateSafeConversions(safes, table.fullyDilutedShares)
  const capital = { table, safes } as unknown as Capital
  expect(outcomeOf(edited, capital, '2027-06-30')).toEqual({
    shares: byName.get('Lena'),
    percentage: expect.closeTo(5, 5),
    amount: 500_000,
  })
  const note = {
    ...edited,
    principal_amount: 500_000,
    interest_rate: 8,
    issue_date: '2026-06-30',
  }
  expect(outcomeOf(note, capital, '2027-06-30')).toMatchObject({
    percentage: expect.closeTo(5.4, 4),
    amount: 540_000,
  })
})
