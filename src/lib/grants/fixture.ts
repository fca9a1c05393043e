import type { Grant } from './grant.ts'

/** A grant for tests: 4,800 options over four years with a one-year cliff. */
export const grantOf = (changes: Partial<Grant> = {}): Grant => ({
  id: 'g1',
  recipient_name: 'Ada Moreno',
  status: 'vesting',
  grant_type: 'nso',
  shares_granted: 4800,
  shares_exercised: 0,
  strike_price: 1,
  grant_date: '2024-01-15',
  vesting_start_date: '2024-01-15',
  vesting_period_months: 48,
  cliff_months: 12,
  vesting_schedule: 'monthly',
  ...changes,
})
