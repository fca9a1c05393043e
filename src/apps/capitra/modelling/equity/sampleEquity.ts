/*
 * Invents a small company for the sample round: holders, share classes, option grants, SAFEs and a
 * note, with the cap table built from them. Every date is counted back from the day passed in, so
 * the sample keeps its age whenever it is opened. The records have to agree with one another,
 * since nothing here compares issued shares with holdings.
 */
import { addMonths, type Day } from '#lib/day.ts'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import type { CompanyEquity } from '../../../sharewick/public.ts'

/** The shares of an invented company, for the sample round. */
export function sampleEquity(today: Day): CompanyEquity {
  const ago = (months: number) => addMonths(today, -months)
  // The issued shares are the sum of the common holdings below: 4,100,000 + 3,100,000 + 200,000 =
  // 7,400,000.
  const common = {
    id: 'common',
    name: 'Common',
    class_type: 'common',
    authorized_shares: 20_000_000,
    issued_shares: 7_400_000,
  }
  // Matches the 1,200,000 + 400,000 held, and the price fits what was paid: 3,000,000 / 1,200,000
  // and 1,000,000 / 400,000 both give 2.5.
  const seed = {
    id: 'seed',
    name: 'Seed Preferred',
    class_type: 'preferred',
    authorized_shares: 1_600_000,
    issued_shares: 1_600_000,
    price_per_share: 2.5,
    original_issue_price: 2.5,
    liquidation_preference: 1,
    participation_type: 'non_participating',
    seniority: 1,
  }
  // The grants below take 240,000 + 160,000 + 90,000 = 490,000 of it, which leaves 510,000 not
  // granted.
  const pool = {
    id: 'pool',
    name: 'Option Pool',
    class_type: 'option_pool',
    authorized_shares: 1_000_000,
    issued_shares: 0,
  }
  // The name doubles as the id, so no two holders may share one.
  const holder = (
    name: string,
    type: string,
    shares: number,
    share_class_id: string,
    paid = 0,
  ) => ({
    id: name,
    name,
    type,
    shares,
    share_class_id,
    invested_amount: paid,
  })
  // With a cliff of 12 months, the grants from 30 and 14 months ago lie past it and the one from 5
  // months ago before it.
  const grant = (id: string, recipient_name: string, shares_granted: number, months: number) => ({
    id,
    recipient_name,
    shares_granted,
    status: 'vesting',
    grant_date: ago(months),
    vesting_start_date: ago(months),
    vesting_period_months: 48,
    cliff_months: 12,
    vesting_schedule: 'monthly',
    strike_price: 0.4,
    double_trigger_pct: 100,
  })
  // The instruments cover a cap with a discount, a discount alone, and a cap with interest. The
  // two SAFEs have no principal_amount, so notesOf falls back to their investment_amount.
  const records = {
    shareholders: [
      holder('Mira Sample', 'founder', 4_100_000, common.id),
      holder('Emil Sample', 'founder', 3_100_000, common.id),
      holder('Hana Sample', 'advisor', 200_000, common.id),
      holder('Example Seed Club', 'vc', 1_200_000, seed.id, 3_000_000),
      holder('Example Angels', 'angel', 400_000, seed.id, 1_000_000),
    ],
    shareClasses: [common, seed, pool],
    grants: [
      grant('g1', 'Ida Sample', 240_000, 30),
      grant('g2', 'Kofi Sample', 160_000, 14),
      grant('g3', 'Lin Sample', 90_000, 5),
    ],
    warrants: [],
    safes: [
      {
        id: 's1',
        investor_name: 'Sample Hill Family Office',
        instrument_type: 'safe',
        investment_amount: 1_500_000,
        valuation_cap: 40_000_000,
        cap_type: 'post_money',
        discount_percent: 20,
        status: 'outstanding',
        issue_date: ago(11),
      },
      {
        id: 's2',
        investor_name: 'Invented Angels',
        instrument_type: 'safe',
        investment_amount: 500_000,
        discount_percent: 15,
        status: 'outstanding',
        issue_date: ago(8),
      },
      {
        id: 's3',
        investor_name: 'Placeholder Bank',
        instrument_type: 'note',
        investment_amount: 750_000,
        principal_amount: 750_000,
        interest_rate: 6,
        valuation_cap: 60_000_000,
        cap_type: 'pre_money',
        status: 'outstanding',
        issue_date: ago(9),
      },
    ],
  }
  // Built from the same records that go into capital beside it, so the two can't drift apart.
  const table = buildCapTable({ ...records, convertibles: records.safes, today })
  return {
    id: 'samples',
    name: 'Example Instruments',
    currency: 'USD',
    poolInProfile: 0,
    capital: { ...records, table },
  }
}
