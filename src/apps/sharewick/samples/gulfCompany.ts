import type { DemoCompany } from './demoCompanies.ts'

/** A holding in Abu Dhabi that keeps its books in dirhams. */
export const gulfCompany: DemoCompany = {
  key: 'gulf',
  title: 'Sahra Cold Chain, Abu Dhabi',
  description:
    'A Gulf company in dirhams: family founders, a seed round and two convertible notes.',
  company: {
    name: 'Sahra Cold Chain Holding Ltd',
    jurisdiction: 'Abu Dhabi Global Market (ADGM)',
    authorized_shares: 2_000_000,
    option_pool_authorized: 120_000,
    par_value: 0.1,
  },
  incorporationDaysAgo: 1210,
  settings: { region: 'middle_east' },
  fill(book) {
    book.shareClass('Ordinary', {
      class_type: 'common',
      authorized_shares: 1_700_000,
      seniority: 0,
    })
    book.shareClass('Seed Preference', {
      class_type: 'preferred',
      authorized_shares: 300_000,
      seniority: 1,
      price_per_share: 36.75,
      original_issue_price: 36.75,
      conversion_price: 36.75,
    })
    book.issue('Ordinary', 0.1, 1208, [
      ['Khalid Al Mansouri', 'founder', 420_000],
      ['Noura Al Mansouri', 'founder', 280_000],
      ['Arjun Menon', 'founder', 130_000],
      ['Al Waha Family Office', 'entity', 50_000],
    ])
    book.issue(
      'Seed Preference',
      36.75,
      640,
      [
        ['Dana Ventures', 'vc', 120_000],
        ['Corniche Capital', 'vc', 50_000],
        ['Reem Al Ketbi', 'angel', 20_000],
        ['Faisal Bin Saleh Al Otaibi', 'angel', 10_000],
      ],
      'Seed',
    )
    book.round('Seed', 640, {
      status: 'closed',
      raised_amount: 7_350_000,
      price_per_share: 36.75,
      shares_issued: 200_000,
      pre_money_valuation: 36_750_000,
      post_money_valuation: 44_100_000,
      share_class_id: book.id('Seed Preference'),
      lead_investor: 'Dana Ventures',
      pool_increase_shares: 120_000,
    })
    const note = {
      instrument_type: 'note',
      interest_rate: 8,
      interest_accrual: 'simple',
      discount_percent: 15,
      valuation_cap: 90_000_000,
      cap_type: 'pre_money',
    } as const
    book.safe('Dana Ventures', 3_000_000, 150, {
      ...note,
      principal_amount: 3_000_000,
      maturity_date: book.day(-580),
    })
    book.safe('Gulf Horizon Fund', 1_500_000, 96, {
      ...note,
      principal_amount: 1_500_000,
      maturity_date: book.day(-634),
    })
    book.valuations('Marsa Advisory', [
      [12, 535],
      [18.5, 140],
    ])
    book.grant('Layla Haddad', 24_000, 12, 520, { grant_type: 'nso' })
    book.grant('Joseph Mathew', 18_000, 12, 410, { grant_type: 'nso' })
    book.grant('Omar Farouk', 12_000, 18.5, 130, { grant_type: 'nso' })
    book.director('Khalid Al Mansouri', 1208, { role: 'chair', appointed_by: 'Ordinary holders' })
    book.director('Noura Al Mansouri', 1208, { appointed_by: 'Ordinary holders' })
    book.director('Yousef Darwish', 640, { appointed_by: 'Dana Ventures' })
  },
}
