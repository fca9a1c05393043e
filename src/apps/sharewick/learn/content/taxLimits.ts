import { amtYears } from '#lib/grants/amt.ts'

export interface TaxLimit {
  /** The two-letter code of the country whose law it is. */
  country: string
  /** The tax year that it holds for, or since when it has held. */
  year: string
  /** In dollars, or as the unit says. */
  value: number
  unit?: 'GBP' | 'days' | 'months' | 'years' | 'percent'
  /** What it limits. */
  about: string
  /** Where the state itself says so. */
  source: string
  link: string
}

const [amt] = amtYears
const code = (section: string) =>
  `https://uscode.house.gov/view.xhtml?req=granuleid:USC-prelim-title26-section${section}`
const us = (
  year: string,
  value: number,
  about: string,
  source: string,
  link: string,
  unit?: TaxLimit['unit'],
): TaxLimit => ({ country: 'US', year, value, unit, about, source, link })

const amtSource = [amt.source, 'https://www.irs.gov/pub/irs-drop/rp-25-32.pdf'] as const
const isoRules = ['Internal Revenue Code, section 422', code('422')] as const
const qsbsRules = ['Internal Revenue Code, section 1202', code('1202')] as const
const delawareTax = [
  'Delaware Code, title 8, section 503',
  'https://delcode.delaware.gov/title8/c005/',
] as const
const californiaPlans = [
  'California Code of Regulations, title 10, section 260.140.41',
  'https://www.law.cornell.edu/regulations/california/10-CCR-260.140.41',
] as const
const securities = 'https://www.ecfr.gov/current/title-17/chapter-II/part-230'

/**
 * Every limit, rate and deadline of the law that articles name. They change: an article takes its
 * figure from here and shows the year beside it, so that one edit in autumn renews them all.
 */
export const taxLimits = {
  section83bDays: us(
    'since 1969',
    30,
    'Days after receiving shares in which an 83(b) election must be mailed',
    'Internal Revenue Code, section 83(b)',
    code('83'),
    'days',
  ),
  isoYearlyValue: us(
    'since 1987',
    100_000,
    'Value of ISO shares, at the grant, that may become exercisable in one year; the rest are NSOs',
    ...isoRules,
  ),
  isoAfterLeavingMonths: us(
    'since 1981',
    3,
    'Months after leaving in which an option must be exercised to stay an ISO',
    ...isoRules,
    'months',
  ),
  californiaExerciseDays: us(
    'since 2007',
    30,
    'Days in California that private companies’ plans must leave to exercise after the last day at work',
    ...californiaPlans,
    'days',
  ),
  californiaExerciseMonths: us(
    'since 2007',
    6,
    'Months in California that the plans must leave after a death or disability',
    ...californiaPlans,
    'months',
  ),
  isoYearsFromGrant: us(
    'since 1981',
    2,
    'Years from the grant of an ISO to a sale that is taxed as a capital gain only',
    ...isoRules,
    'years',
  ),
  isoYearsFromExercise: us(
    'since 1981',
    1,
    'Years from the exercise of an ISO to a sale that is taxed as a capital gain only',
    ...isoRules,
    'years',
  ),
  amtExemptionSingle: us(
    String(amt.year),
    amt.exemption.single,
    'AMT exemption of a single person',
    ...amtSource,
  ),
  amtExemptionJoint: us(
    String(amt.year),
    amt.exemption.mfj,
    'AMT exemption of a married couple filing together',
    ...amtSource,
  ),
  amtPhaseOutSingle: us(
    String(amt.year),
    amt.phaseOutFrom.single,
    'Income above which a single person’s AMT exemption shrinks',
    ...amtSource,
  ),
  supplementalWithholding: us(
    '2026',
    22,
    'Federal income tax withheld from extra pay, such as RSUs, up to a million dollars a year',
    'IRS Publication 15',
    'https://www.irs.gov/publications/p15',
    'percent',
  ),
  valuation409aMonths: us(
    'since 2009',
    12,
    'Months for which a 409A valuation protects option grants, if nothing material changes',
    'Treasury Regulation 1.409A-1(b)(5)(iv)',
    'https://www.ecfr.gov/current/title-26/section-1.409A-1',
    'months',
  ),
  qsbsGainLimit: us(
    'shares bought after July 4, 2025',
    15_000_000,
    'Gain per company that QSBS frees from federal tax, or ten times the price paid if that is more; from 2027 on it rises with inflation',
    ...qsbsRules,
  ),
  qsbsAssetLimit: us(
    'shares issued after July 4, 2025',
    75_000_000,
    'Gross assets that the company may have when it issues QSBS; from 2027 on they rise with inflation',
    ...qsbsRules,
  ),
  qsbsYearsHalf: us(
    'shares bought after July 4, 2025',
    3,
    'Years of holding QSBS after which half of the gain is free of federal tax',
    ...qsbsRules,
    'years',
  ),
  qsbsYearsFull: us(
    'shares bought after July 4, 2025',
    5,
    'Years of holding QSBS after which all of the gain is free of federal tax, up to the limit',
    ...qsbsRules,
    'years',
  ),
  rule701Disclosure: us(
    'since 2018',
    10_000_000,
    'Equity granted to staff in 12 months above which the company must hand out its accounts',
    'SEC Rule 701',
    `${securities}/section-230.701`,
  ),
  accreditedIncome: us(
    'since 1982',
    200_000,
    'Yearly income that makes a single person an accredited investor',
    'SEC Rule 501(a)',
    `${securities}/section-230.501`,
  ),
  accreditedWealth: us(
    'since 2010',
    1_000_000,
    'Wealth, without the home, that makes a person an accredited investor',
    'SEC Rule 501(a)',
    `${securities}/section-230.501`,
  ),
  formDDays: us(
    'since 2008',
    15,
    'Days after the first sale in a round by which Form D must be filed',
    'SEC Rule 503',
    `${securities}/section-230.503`,
    'days',
  ),
  emiOptionLimit: {
    country: 'GB',
    year: '2026/27',
    value: 250_000,
    unit: 'GBP',
    about: 'Value of unexercised EMI options that one employee may hold, counted at the grant',
    source: 'HMRC, Employee Tax Advantaged Share Schemes manual',
    link: 'https://www.gov.uk/tax-employee-share-schemes/enterprise-management-incentives-emis',
  },
  discountedOptionTax: us(
    'since 2005',
    20,
    'Further federal tax on options that were granted below the value of the share',
    'Internal Revenue Code, section 409A(a)(1)(B)',
    code('409A'),
    'percent',
  ),
  isoOwnerPercent: us(
    'since 1981',
    10,
    'Part of the votes above which an employee gets ISOs only on stricter terms',
    ...isoRules,
    'percent',
  ),
  isoOwnerPricePercent: us(
    'since 1981',
    110,
    'Least strike price of an ISO for such an owner, as a part of the fair value',
    ...isoRules,
    'percent',
  ),
  isoOwnerLifeYears: us(
    'since 1981',
    5,
    'Years from the grant in which such an owner must exercise an ISO',
    ...isoRules,
    'years',
  ),
  isoPlanApprovalMonths: us(
    'since 1981',
    12,
    'Months before or after its adoption in which shareholders must approve a plan for ISOs',
    ...isoRules,
    'months',
  ),
  delawareTaxFirstShares: us(
    'since 2018',
    250,
    'Delaware franchise tax on the first 10,000 authorized shares',
    ...delawareTax,
  ),
  delawareTaxMoreShares: us(
    'since 2018',
    85,
    'Delaware franchise tax on each further 10,000 authorized shares',
    ...delawareTax,
  ),
  delawareTaxPerMillion: us(
    'since 2018',
    400,
    'Delaware franchise tax on each million of assumed par value capital, the other way to work it out',
    ...delawareTax,
  ),
  crowdfundingLimit: us(
    'since 2021',
    5_000_000,
    'What a company may raise in 12 months from the public by Regulation Crowdfunding',
    'SEC Regulation Crowdfunding, rule 100(a)',
    'https://www.ecfr.gov/current/title-17/chapter-II/part-227/subpart-A/section-227.100',
  ),
  qsbsBuybackPercent: us(
    'since 1993',
    5,
    'Part of its own shares, by value, that a company may buy back around a round before the new shares lose QSBS',
    ...qsbsRules,
    'percent',
  ),
  qsbsYearsThreeQuarters: us(
    'shares bought after July 4, 2025',
    4,
    'Years of holding QSBS after which three quarters of the gain are free of federal tax',
    ...qsbsRules,
    'years',
  ),
  qsbsOlderYears: us(
    'shares bought from September 28, 2010 to July 4, 2025',
    5,
    'Years for which older QSBS must be held, and a day more, before the gain is free of federal tax',
    ...qsbsRules,
    'years',
  ),
  qsbsOlderGainLimit: us(
    'shares bought up to July 4, 2025',
    10_000_000,
    'Gain per company that older QSBS frees from federal tax, or ten times the price paid if that is more',
    ...qsbsRules,
  ),
  qsbsOlderAssetLimit: us(
    'shares issued up to July 4, 2025',
    50_000_000,
    'Gross assets that the company might have when it issued older QSBS',
    ...qsbsRules,
  ),
  qsbsRolloverDays: us(
    'since 1997',
    60,
    'Days after selling QSBS in which the money can move into other QSBS, so that the tax waits',
    'Internal Revenue Code, section 1045',
    code('1045'),
    'days',
  ),
  longTermYears: us(
    'since 1988',
    1,
    'Time for which shares must be held, and a day more, before a gain is taxed as a long-term one',
    'Internal Revenue Code, section 1222',
    code('1222'),
    'years',
  ),
  longTermGainPercent: us(
    '2026',
    15,
    'Federal tax on long-term gains of most people with a salary; very high incomes pay 20%',
    'Internal Revenue Code, section 1(h)',
    code('1'),
    'percent',
  ),
  isoLifeYears: us(
    'since 1981',
    10,
    'Longest life of an ISO, counted from the grant',
    ...isoRules,
    'years',
  ),
  carryHoldingYears: us(
    'since 2018',
    3,
    'Time for which a fund must hold an investment, and a day more, before carry on it is taxed as a long-term gain',
    'Internal Revenue Code, section 1061',
    code('1061'),
    'years',
  ),
} satisfies Record<string, TaxLimit>

export type TaxLimitKey = keyof typeof taxLimits
