import type { DemoCompany } from './demoCompanies.ts'

/** Two founders, a few first believers, and money that has not become shares yet. */
export const preSeedCompany: DemoCompany = {
  key: 'pre-seed',
  title: 'Lumen Tide, pre-seed',
  description: 'Two founders, five SAFEs and the first hires. See what a priced round would do.',
  company: {
    name: 'Lumen Tide, Inc.',
    jurisdiction: 'Delaware',
    authorized_shares: 10_000_000,
    option_pool_authorized: 1_000_000,
    par_value: 0.0001,
  },
  incorporationDaysAgo: 420,
  settings: { region: 'us' },
  fill(book) {
    book.shareClass('Common', { class_type: 'common', authorized_shares: 10_000_000, seniority: 0 })
    book.issue('Common', 0.0001, 418, [
      ['Nora Lindqvist', 'founder', 4_200_000],
      ['Tomás Herrera', 'founder', 3_600_000],
      ['Grace Okonkwo', 'employee', 250_000],
      ['Pieter van der Meulen', 'advisor', 75_000],
    ])
    book.round('Pre-seed', 300, {
      status: 'open',
      raised_amount: 1_350_000,
      valuation_cap: 9_000_000,
      discount_percent: 20,
      lead_investor: 'Tidewater Seed Fund',
      notes: 'Round type: convertible',
    })
    const postMoney = { cap_type: 'post_money' } as const
    book.safe('Tidewater Seed Fund', 600_000, 300, {
      ...postMoney,
      valuation_cap: 9_000_000,
      is_pro_rata: true,
    })
    book.safe('Harbour Angels Syndicate', 350_000, 281, { ...postMoney, valuation_cap: 9_000_000 })
    book.safe('Ingrid Solheim', 150_000, 262, {
      ...postMoney,
      valuation_cap: 9_000_000,
      discount_percent: 20,
    })
    book.safe('Rafael Monteiro da Silva', 150_000, 240, { discount_percent: 20 })
    book.safe('Anika Sharma', 100_000, 190, { is_mfn: true })
    book.valuations('Halden & Brook Valuations', [
      [0.12, 220],
      [0.14, 25],
    ])
    book.grant('Kenji Watanabe', 90_000, 0.12, 210)
    book.grant('Sofia Marchetti', 60_000, 0.12, 120)
    book.grant('Daniel Osei', 45_000, 0.14, 12, { status: 'offered', accepted_at: null })
    book.director('Nora Lindqvist', 418, { role: 'chair', appointed_by: 'Common holders' })
    book.director('Tomás Herrera', 418, { appointed_by: 'Common holders' })
  },
}
