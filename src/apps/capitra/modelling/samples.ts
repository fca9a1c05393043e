/*
 * Builds invented sample records for the modelling views, grouped in the default export by kind,
 * such as 'exit_case' or 'term_set', the names under which the registers ask for theirs. Longer
 * lists are written as short tuples and turned into records by small helpers while the module
 * loads. Expiry days, quarters and years are counted from that day, so the offers are still open
 * and the plans lie ahead. The offers alone carry ids, because the clauses refer to them.
 */
import { addDays, addMonths, localToday } from '#lib/day.ts'
import type { MetricBenchmark, TermComparison } from './market/benchmarks.ts'
import type { PlanQuarter } from './plans/quarters.ts'
import type { OfferTerms, TermSheetClause } from './termSheets/offers.ts'

/**
 * Amounts are in whole units of currency, so 25 * M is 25,000,000. The rows of comparableRounds do
 * without it, as they stay in millions.
 */
const M = 1_000_000
/**
 * Read once, so that everything below counts from the same day. The slices that follow need the
 * year in the first four characters and the month in the sixth and seventh.
 */
const today = localToday()
/**
 * The first day of the quarter after the present one. The month is brought back to the first of
 * its quarter, and three months are added: for August, floor(7 / 3) * 3 + 1 is 7, and July becomes
 * October. For November it is 10, and October becomes January of the next year. padStart keeps the
 * zero in a month such as 07, which the form of the date needs.
 */
const nextQuarter = addMonths(
  `${today.slice(0, 4)}-${String(Math.floor((Number(today.slice(5, 7)) - 1) / 3) * 3 + 1).padStart(2, '0')}-01`,
  3,
)

/** Eight quarters that grow at one rate, from one amount of cash. */
function quartersOf(scenario: string, growth: number, burns: readonly number[], hires: number) {
  // A running balance that the callback lowers from one quarter to the next, so the burns have to
  // stand in order of time. It is set anew in each call, which gives the three scenarios the same
  // cash to begin with.
  let cash = 27.4 * M
  return burns.map((burn, i): Omit<PlanQuarter, 'id'> => {
    // The burn is per month, so a quarter takes three of them, and it is taken off before the
    // record is made: cashBalance is what is left at the quarter's end. In the 'best' scenario,
    // 420,000 a month takes 1.26 million from 27.4 million and leaves 26.14 million; the 450,000
    // of the next quarter leaves 24.79 million. Nothing holds the balance at zero, so much higher
    // burns would make it negative.
    cash -= burn * 3
    // The exponent starts at 1, so the first quarter has grown once already. At a growth of 1.22,
    // the 5.4 million of arr becomes 6.588 million, kept to the nearest 10,000 as 6.59 million,
    // and 62 customers become 75.64, so 76. The headcount rises by a fixed number instead: with 4
    // hires a quarter it is 38 in the first and 66 in the eighth.
    return {
      scenario,
      quarter: addMonths(nextQuarter, i * 3),
      arr: Math.round((5.4 * M * growth ** (i + 1)) / 1e4) * 1e4,
      burn,
      cashBalance: cash,
      headcount: 34 + hires * (i + 1),
      customers: Math.round(62 * growth ** (i + 1)),
    }
  })
}
/**
 * Lets the monthly burns below be listed in thousands: 420 becomes 420,000.
 */
const K = 1000

/**
 * The order counts: clause rows name no offer and are tied to these by position, so moving an
 * offer means moving its column there too. The offers expire 12, 9 and 20 days from today and thus
 * don't stand by expiry. A cap is given just for the offer whose participation is 'capped'.
 */
const offers: OfferTerms[] = [
  {
    id: 'offer-1',
    firm: 'Placeholder Partners',
    partner: 'Ravi Sample',
    preMoney: 105 * M,
    amount: 25 * M,
    poolPercent: 10,
    preference: 1,
    participation: 'non_participating',
    expiresOn: addDays(today, 12),
  },
  {
    id: 'offer-2',
    firm: 'Harbour Example Ventures',
    partner: 'Ines Sample',
    preMoney: 100 * M,
    amount: 25 * M,
    poolPercent: 8,
    preference: 1,
    participation: 'non_participating',
    expiresOn: addDays(today, 9),
  },
  {
    id: 'offer-3',
    firm: 'Example Mill Capital',
    partner: 'Otto Sample',
    preMoney: 130 * M,
    amount: 25 * M,
    poolPercent: 12,
    preference: 1.5,
    participation: 'capped',
    participationCap: 3,
    expiresOn: addDays(today, 20),
  },
]

/**
 * Each row holds a category, a clause and then one pair of wording and rating per offer, in the
 * order of the offers. The type allows any number of pairs: a missing one at the end leaves the
 * last offer without that clause, while a fourth would find no offer and throw as the module
 * loads. The first row says in words what the offers hold as numbers, such as 1.5 and a cap of 3
 * for the third, so the two have to be changed together.
 */
const clauseRows: [category: string, clause: string, ...[value: string, rating: string][]][] = [
  [
    'Economics',
    'Liquidation preference',
    ['1x, non-participating', 'standard'],
    ['1x, non-participating', 'standard'],
    ['1.5x, participating up to 3x', 'aggressive'],
  ],
  [
    'Economics',
    'Anti-dilution',
    ['Broad-based average', 'standard'],
    ['None for bridge rounds', 'founder_friendly'],
    ['Full ratchet', 'aggressive'],
  ],
  [
    'Governance',
    'Board seats',
    ['2 founders, 2 investors, 1 independent', 'investor_friendly'],
    ['2 founders, 1 investor', 'founder_friendly'],
    ['2 founders, 2 investors, 1 independent', 'investor_friendly'],
  ],
  [
    'Governance',
    'Founder vesting',
    ['Four years, half credited', 'standard'],
    ['Fully credited', 'founder_friendly'],
    ['Four years anew', 'aggressive'],
  ],
  [
    'Rights',
    'Pro-rata right',
    ['Major investors', 'standard'],
    ['Major investors', 'standard'],
    ['Twice the pro-rata part', 'investor_friendly'],
  ],
  [
    'Other',
    'Exclusivity',
    ['45 days', 'investor_friendly'],
    ['30 days', 'standard'],
    ['60 days', 'aggressive'],
  ],
]
/**
 * Makes one record of each pair, so six rows of three pairs give 18 clauses. The place of a pair
 * picks the offer: under 'Exclusivity', '30 days' stands second and goes to 'offer-2'. The
 * exclamation mark tells the type checker that this offer exists, which holds as long as no row
 * has more pairs than there are offers.
 */
const clauses = clauseRows.flatMap(([category, clause, ...offered]) =>
  offered.map(
    ([value, rating], i): Omit<TermSheetClause, 'id'> => ({
      offerId: offers[i]!.id,
      category,
      clause,
      value,
      rating,
    }),
  ),
)

/**
 * Takes the five figures as one list, so their order alone tells them apart: own value, p25,
 * median, p75, top decile. They are texts with their units and aren't compared here, which is why
 * the position is given by hand. It means better or worse, not higher or lower: for burn and
 * dilution the figures fall towards the top decile, so a burn of $410K against a median of $560K
 * is 'above', and a dilution of 20% that equals the median is 'at'.
 */
const metric = (
  label: string,
  category: string,
  [ownValue, p25, median, p75, topDecile]: string[],
  position: string,
): Omit<MetricBenchmark, 'id'> => ({
  label,
  category,
  ownValue: ownValue!,
  p25,
  median,
  p75,
  topDecile,
  position,
  note: 'An invented benchmark',
})
/** Invented, as are their investors. Money in millions. */
const comparableRounds: [
  company: string,
  round: string,
  yearsAgo: number,
  amount: number,
  valuation: number,
  arrAtRaise: number,
  leadInvestor: string,
  sector: string,
  region: string,
][] = [
  ['Invented Optics', 'Series A', 1, 22, 90, 4.1, 'Example Mill Capital', 'Instruments', 'Global'],
  ['Sample Sensors', 'Series A', 2, 18, 62, 3.2, 'Placeholder Partners', 'Industry', 'Global'],
  ['Made-up Metrics', 'Series B', 2, 45, 210, 11, 'Harbour Example Ventures', 'Data', 'Global'],
  ['Fictional Flow', 'Series A', 3, 15, 55, 2.4, 'Sample Hill / Test Fund', 'Logistics', 'Global'],
  ['Example Energy', 'Series C', 4, 80, 520, 34, 'Placeholder Partners', 'Energy', 'Global'],
  ['Dummy Desk', 'Series A', 1, 12, 44, 2.1, 'Sample Gulf Capital', 'Office software', 'MENA'],
  ['Specimen Pay', 'Series B', 2, 33, 160, 9.5, 'Oasis Example Fund', 'Payments', 'MENA'],
  ['Trial Trade', 'Series A', 3, 10, 38, 1.8, 'Sample Gulf Capital', 'Commerce', 'MENA'],
  ['Mock Medics', 'Series B', 4, 28, 120, 7.4, 'Test Souk Ventures', 'Health', 'MENA'],
  ['Pretend Ports', 'Series D', 5, 110, 900, 58, 'Oasis Example Fund', 'Logistics', 'MENA'],
]
/**
 * Works like metric, with four wordings told apart by their order: one's own, the market's, the
 * founders' and the investors'. Swapping two of them raises no type error, as they are all
 * strings. The assessment comes last and may be left out, so a row names one just where it differs
 * from 'standard', as 'Founder Vesting' does with 'favorable'.
 */
const term = (
  name: string,
  category: string,
  [ownPosition, marketStandard, founderFriendly, investorFriendly]: string[],
  assessment = 'standard',
): Omit<TermComparison, 'id'> => ({
  term: name,
  category,
  ownPosition: ownPosition!,
  marketStandard,
  founderFriendly,
  investorFriendly,
  assessment,
})

/**
 * The keys are kinds of records and have to match the names by which these are asked for. The
 * three plans share their quarters, opening cash and opening arr, and differ in growth, burn and
 * hires. Over eight quarters the 'best' burns add up to 10.05 million and leave 17.35 million, the
 * 'worst' to 14.76 million and leave 12.64 million. The timelines of the exit cases begin with a
 * number, as the check in that register asks. Comparable rounds are stored as years ago, so their
 * years move on with the calendar.
 */
export default {
  plan_quarter: [
    ...quartersOf(
      'best',
      1.22,
      [420, 450, 460, 450, 430, 410, 380, 350].map((n) => n * K),
      4,
    ),
    ...quartersOf(
      'base',
      1.14,
      [430, 480, 520, 540, 540, 520, 500, 470].map((n) => n * K),
      3,
    ),
    ...quartersOf(
      'worst',
      1.06,
      [450, 520, 580, 620, 650, 680, 700, 720].map((n) => n * K),
      1,
    ),
  ],
  term_sheet: offers,
  term_clause: clauses,
  term_set: [
    {
      name: 'Smaller round now',
      raiseAmount: 12 * M,
      preMoneyValuation: 80 * M,
      optionPoolExpansion: 8,
      poolTiming: 'post_money',
    },
  ],
  exit_case: [
    { label: 'Early offer', exitValuation: 90 * M, probability: 20, timeline: '2 years' },
    { label: 'Trade sale', exitValuation: 350 * M, probability: 45, timeline: '4-5 years' },
    { label: 'Public listing', exitValuation: 1_200 * M, probability: 10, timeline: '7 years' },
  ],
  term: [
    {
      term: 'Liquidation preference',
      status: 'agreed',
      priority: 'critical',
      founderFriendly: true,
      founderPosition: '1x, non-participating',
      investorPosition: '1x, participating',
      currentPosition: '1x, non-participating',
      marketStandard: '1x, non-participating',
    },
    {
      term: 'Board',
      status: 'negotiating',
      priority: 'critical',
      founderFriendly: false,
      founderPosition: 'Two founders, one investor',
      investorPosition: 'Two founders, two investors, one independent',
      currentPosition: 'Two founders, one investor, one independent chosen by both',
      notes: 'They would give way on the second seat for a right to attend.',
      marketStandard: 'Two founders, one investor, one independent',
    },
    {
      term: 'Option pool',
      status: 'open',
      priority: 'important',
      founderFriendly: false,
      founderPosition: '8 %, made after the money',
      investorPosition: '12 %, made before the money',
      currentPosition: '10 %, made before the money',
    },
  ],
  analyzed_clause: [
    {
      title: 'Redemption after five years',
      category: 'exit',
      stance: 'red_flag',
      text: 'Holders of Series A shares may ask the company to buy them back from the fifth year on.',
      meaning: 'The company may owe the whole round at a time when it has no such money.',
      request: 'Strike it. It is rare, and a sale already gives them a way out.',
    },
    {
      title: 'Information rights',
      category: 'governance',
      stance: 'market_standard',
      text: 'Yearly accounts, quarterly reports and a budget for major investors.',
    },
  ],
  valuation_challenge: [
    {
      challenge: 'You are priced at twenty times revenue.',
      frequency: 'critical',
      strength: 'strong',
      response:
        'On the contracts already signed for next year it is eleven times, at 120 % growth.',
      evidence: ['Signed contracts by quarter', 'Revenue retention of the last eight quarters'],
    },
    {
      challenge: 'The market is smaller than you say.',
      frequency: 'common',
      strength: 'developing',
      response: 'Count the customers that we could name, not the industry.',
    },
  ],
  negotiation_play: [
    {
      scenario: 'They accept the price, but want a larger pool before the money',
      investorPosition: 'We need 15 % for the people whom you will hire.',
      yourAnchor: '8 %, with the list of hires for the next 18 months.',
      walkAwayPoint: 'More than 11 %: it costs as much as a tenth of the valuation.',
      tacticalMoves: ['Show the hiring plan with its shares', 'Speak of the price after the pool'],
      outcome: '10 %, made before the money.',
    },
  ],
  deal_factor: [
    { factor: 'Valuation Premium', score: 82 },
    { factor: 'Term Favorability', score: 78 },
    { factor: 'Traction Strength', score: 75 },
    { factor: 'Capital Efficiency', score: 95 },
    { factor: 'IP & Moat', score: 92 },
  ],
  metric_benchmark: [
    metric(
      'Pre-Money Valuation',
      'valuation',
      ['$100M', '$45M', '$68M', '$95M', '$140M+'],
      'above',
    ),
    metric(
      'Revenue Multiple (Forward ARR)',
      'valuation',
      ['14x', '8x', '12x', '17x', '25x+'],
      'above',
    ),
    metric('Round Size', 'valuation', ['$25M', '$12M', '$18M', '$26M', '$40M+'], 'above'),
    metric('Dilution', 'valuation', ['20%', '24%', '20%', '17%', '14%'], 'at'),
    metric('ARR at Raise', 'traction', ['$4.4M', '$1.9M', '$3.1M', '$4.8M', '$8M+'], 'above'),
    metric(
      'Forward ARR (Effective)',
      'traction',
      ['$7.1M', '$3.6M', '$5.8M', '$8.2M', '$13M+'],
      'above',
    ),
    metric('ARR Growth Rate', 'traction', ['120%', '70%', '105%', '150%', '220%+'], 'above'),
    metric('Gross Margin', 'traction', ['81%', '66%', '74%', '80%', '86%+'], 'above'),
    metric('Net Revenue Retention', 'traction', ['118%', '98%', '108%', '119%', '135%+'], 'above'),
    metric('Monthly Burn', 'traction', ['$410K', '$820K', '$560K', '$390K', '$240K'], 'above'),
    metric('Team Size', 'team', ['34', '24', '36', '52', '70+'], 'below'),
    metric('Lines of Code', 'team', ['640K', '120K', '300K', '600K', '1M+'], 'above'),
    metric('IP Assets', 'team', ['3', '1', '3', '6', '12+'], 'at'),
    metric(
      'Runway Post-Raise',
      'team',
      ['31 months', '18 months', '24 months', '30 months', '36 months+'],
      'above',
    ),
  ],
  comparable_round: comparableRounds.map(
    ([company, round, yearsAgo, amount, valuation, arrAtRaise, leadInvestor, sector, region]) => ({
      company,
      round,
      year: Number(today.slice(0, 4)) - yearsAgo,
      amount,
      valuation,
      arrAtRaise,
      leadInvestor,
      sector,
      region,
    }),
  ),
  term_comparison: [
    term('Liquidation Preference', 'economics', [
      '1x, non-participating',
      '1x, non-participating',
      '1x, non-participating',
      '1.5x, participating',
    ]),
    term('Anti-Dilution', 'economics', [
      'Weighted average, broad',
      'Weighted average, broad',
      'None',
      'Full ratchet',
    ]),
    term('Dilution', 'economics', ['20%', '20%', '15%', '25%']),
    term('Board Composition', 'governance', ['2-1-1', '2-1-1', '2-1', '2-2-1']),
    term('Pro-Rata Rights', 'governance', ['Lead only', 'Large holders', 'None', 'Everybody']),
    term('Information Rights', 'governance', ['Quarterly', 'Quarterly', 'Yearly', 'Monthly']),
    term(
      'Founder Vesting',
      'founder',
      ['Credited', 'Half credited', 'Credited', 'Anew'],
      'favorable',
    ),
    term('ESOP Pool', 'founder', ['10%', '10-12%', '8%', '15%, before the money']),
    term(
      'Drag-Along',
      'protective',
      ['Board and both classes', 'Both classes', 'Board and both classes', 'Preferred alone'],
      'favorable',
    ),
    term('Pay-to-Play', 'protective', ['In force', 'None', 'In force', 'None'], 'favorable'),
    term('No-Shop Period', 'protective', ['30 days', '30-45 days', 'None', '60 days']),
    term('Protective Provisions', 'protective', [
      'The usual list',
      'The usual list',
      'Sale and new shares',
      'Budget and hiring too',
    ]),
  ],
}
