import { describe, expect, it } from 'vitest'
import { buildComplianceAlerts } from './complianceAlerts.ts'
import { buildComplianceChecklist } from './complianceChecklist.ts'
import { grantOf } from './fixture.ts'

const today = '2026-06-30'
const records = {
  valuations: [{ status: 'active', expiry_date: '2027-06-30' }],
  grants: [],
  rounds: [],
  shareholders: [],
  company: { authorized_shares: 10_000_000, jurisdiction: 'Delaware' },
  optionPoolSize: 0,
}
const alerts = (changes: Partial<Parameters<typeof buildComplianceAlerts>[0]>) =>
  buildComplianceAlerts({ ...records, ...changes }, today).map(({ key, severity }) => [
    key,
    severity,
  ])

describe('alerts', () => {
  it.each([
    ['2026-06-30', [['val-expired', 'critical']]],
    ['2026-07-30', [['val-expiring', 'warning']]],
    ['2026-07-31', [['val-upcoming', 'info']]],
    ['2026-09-29', []],
  ])('valuation that expires on %s', (expiry_date, expected) => {
    expect(alerts({ valuations: [{ status: 'active', expiry_date }] })).toEqual(expected)
  })

  it('misses a valuation only when there never was one', () => {
    const grants = [grantOf({ shares_granted: 1 })]
    expect(alerts({ grants, valuations: [] })).toEqual([['val-missing', 'critical']])
    expect(alerts({ grants, valuations: [{ status: 'superseded' }] })).toEqual([])
  })

  it.each([
    ['2025-07-07', {}, [['cliff-g1', 'warning']]],
    ['2025-07-08', {}, [['cliff-g1', 'info']]],
    ['2025-07-31', {}, []],
    ['2025-07-07', { termination_date: '2026-06-15' }, []],
  ])('cliff a year after %s', (vesting_start_date, changes, expected) => {
    expect(alerts({ grants: [grantOf({ vesting_start_date, ...changes })] })).toEqual(expected)
  })

  it('warns of options that expire, as long as some are left', () => {
    const grants = [
      grantOf({ id: 'gone', expiration_date: today }),
      grantOf({ id: 'soon', expiration_date: '2026-07-30' }),
      grantOf({ id: 'used', expiration_date: today, shares_exercised: 4800 }),
    ]
    expect(alerts({ grants })).toEqual([
      ['optexp-gone', 'critical'],
      ['optexp-soon', 'warning'],
    ])
  })

  it.each([
    [1_200_000, 'vesting', []],
    [1_419_000, 'vesting', [['pool-util', 'critical']]],
    [1_419_000, 'cancelled', []],
  ])('pool of 1,500,000 with a grant of %i that is %s', (shares_granted, status, expected) => {
    expect(alerts({ grants: [grantOf({ shares_granted, status })] })).toEqual(expected)
  })
})

it('checks the records that are current', () => {
  const archived_at = '2026-01-01T00:00:00Z'
  const checks = buildComplianceChecklist(
    {
      ...records,
      valuations: [{ status: 'active', expiry_date: today }],
      shareholders: [
        { shares: 8_500_000, email: 'ada@example.com' },
        { shares: 1_500_000, archived_at },
      ],
      rounds: [
        { id: 'r1', name: 'Seed', status: 'closing' },
        { id: 'r2', name: 'Old', status: 'open', archived_at },
      ],
      grants: [grantOf({ vesting_start_date: null })],
    },
    today,
  )
  expect(checks.map(({ status, detail }) => `${status}: ${detail}`)).toEqual([
    'warning: Expired',
    `warning: 85% utilized (${(8_500_000).toLocaleString()} / ${(10_000_000).toLocaleString()})`,
    'pass: Complete',
    'warning: 1 open/closing',
    'warning: 1 without vesting',
    'pass: Delaware',
  ])
})
