import type { RegionTerm } from '../frame/settings/regionProfiles.ts'

export interface GlossaryEntry {
  title: string
  definition: string
  example?: string
}

/** The words of equity, explained where they stand on a screen. */
export const glossary = {
  // Who owns what
  cap_table: {
    title: 'Cap table',
    definition:
      'The list of everyone who owns part of the company or has a right to become an owner, with what each of them holds.',
  },
  shareholder: {
    title: 'Shareholder',
    definition: 'A person or organization that owns shares of the company.',
  },
  share_class: {
    title: 'Share class',
    definition:
      'Shares with the same rights. Classes can differ in votes, in who is paid first when the company is sold, and in how they convert.',
  },
  common_shares: {
    title: 'Common shares',
    definition:
      'The ordinary class of shares, held by founders and employees. It is paid last when the company is sold, and gets whatever is left.',
  },
  preferred_shares: {
    title: 'Preferred shares',
    definition:
      'Shares with extra rights, such as being paid before common shares in a sale. Investors usually receive them in a priced round.',
  },
  authorized_shares: {
    title: 'Authorized shares',
    definition:
      'The most shares that the company may issue under its founding documents. Raising the limit needs the shareholders’ approval.',
  },
  issued_shares: {
    title: 'Issued shares',
    definition: 'Shares that the company has given out to holders.',
    example: 'Of 10,000,000 authorized shares, 6,000,000 are issued; 4,000,000 can still be.',
  },
  outstanding_shares: {
    title: 'Outstanding shares',
    definition:
      'Issued shares that holders still own. Shares that the company has bought back no longer count.',
  },
  fully_diluted: {
    title: 'Fully diluted',
    definition:
      'The share count as if every option, warrant and convertible had already become shares, with the unused option pool included.',
    example:
      '8,000,000 shares, 1,500,000 options and a free pool of 500,000 make 10,000,000 fully diluted.',
  },
  as_converted: {
    title: 'As converted',
    definition:
      'Counting preferred shares as the number of common shares that they would turn into.',
  },
  dilution: {
    title: 'Dilution',
    definition:
      'Owning a smaller part of the company because new shares were issued to others. The number of your own shares stays the same.',
    example: '1,000,000 of 10,000,000 shares is 10%. After 2,500,000 new shares it is 8%.',
  },
  par_value: {
    title: 'Par value',
    definition:
      'The lowest price at which a share may be issued, as written in the founding documents. It says nothing about what a share is worth.',
    example: 'Many Delaware companies set it at $0.0001 or less.',
  },
  share_register: {
    title: 'Share register',
    definition:
      'The company’s official record of who holds which shares. Where it and the cap table differ, the register decides.',
  },
  articles: {
    title: 'Founding documents',
    definition:
      'The registered document that sets the company’s share classes, their rights and how the company is run.',
  },
  voting_rights: {
    title: 'Voting rights',
    definition: 'How many votes a share carries when shareholders decide. Most shares carry one.',
  },
  secondary_sale: {
    title: 'Secondary sale',
    definition:
      'A holder sells existing shares to someone else. The company issues nothing and receives no money, and nobody is diluted.',
  },
  repurchase: {
    title: 'Buy-back',
    definition:
      'The company buys its own shares from a holder, for example unvested shares of a founder who leaves.',
  },
  right_of_first_refusal: {
    title: 'Right of first refusal',
    definition:
      'When a holder wants to sell, the company or other holders may buy those shares first, on the same terms as the outside buyer.',
  },
  drag_along: {
    title: 'Drag-along',
    definition:
      'When the agreed majority sells the company, it can require the other holders to sell on the same terms.',
  },
  tag_along: {
    title: 'Tag-along',
    definition:
      'When a large holder sells, the smaller ones may sell their part to the same buyer on the same terms.',
  },

  // Raising money
  priced_round: {
    title: 'Priced round',
    definition: 'Investors buy new shares at a price that is fixed on the day of the investment.',
  },
  pre_money_valuation: {
    title: 'Pre-money valuation',
    definition: 'What the company is agreed to be worth just before the new money comes in.',
    example: 'At 8 million pre-money, an investment of 2 million buys 20%.',
  },
  post_money_valuation: {
    title: 'Post-money valuation',
    definition: 'The pre-money valuation plus the new money.',
    example: '8 million pre-money and 2 million invested make 10 million post-money.',
  },
  price_per_share: {
    title: 'Price per share',
    definition:
      'What investors pay for one new share: the pre-money valuation divided by the fully diluted shares before the round.',
    example: '8,000,000 divided by 10,000,000 shares is 0.80 a share.',
  },
  original_issue_price: {
    title: 'Original issue price',
    definition:
      'What investors first paid for a share of the class. Preferences and conversion prices are worked out from it.',
  },
  lead_investor: {
    title: 'Lead investor',
    definition: 'The investor who negotiates the terms of a round and usually puts in the most.',
  },
  pro_rata_right: {
    title: 'Pro rata right',
    definition:
      'The right to invest enough in later rounds to keep the same part of the company. It is a choice, not a duty.',
  },
  pool_increase: {
    title: 'Pool increase',
    definition:
      'Adding shares to the option pool with a round. Added before the money comes in, it dilutes only the existing holders; added after, it dilutes the new investors too.',
  },
  safe: {
    title: 'SAFE',
    definition:
      'Simple agreement for future equity: an investor pays now and receives shares later, usually in the next priced round. It is not a loan; there is no interest and no date of repayment. Other regions have agreements of their own that work alike.',
  },
  convertible_note: {
    title: 'Convertible note',
    definition:
      'A loan that is meant to turn into shares in a later round. It bears interest and has a date on which it falls due.',
  },
  valuation_cap: {
    title: 'Valuation cap',
    definition:
      'The highest valuation at which a SAFE or note turns into shares. If the round is priced higher, its investor still pays the price at the cap.',
    example: 'With a cap of 5 million and a round at 10 million, the investor pays half the price.',
  },
  discount: {
    title: 'Discount',
    definition: 'How much less than the new investors the holder of a SAFE or note pays per share.',
    example: 'With 20%, a share that costs others 1.00 costs 0.80.',
  },
  post_money_safe: {
    title: 'Post-money SAFE',
    definition:
      'Its cap counts all SAFEs and notes as already converted, so the investor’s part before the new round is known at once: the amount divided by the cap.',
    example: '500,000 at a post-money cap of 10 million is 5% just before the new round’s shares.',
  },
  most_favored_nation: {
    title: 'Most favored nation (MFN)',
    definition:
      'If the company later gives another investor better terms, the holder may take them over.',
  },
  conversion: {
    title: 'Conversion',
    definition:
      'The moment when a SAFE, a note or a preferred share becomes other shares, at a price set by its terms.',
  },
  conversion_price: {
    title: 'Conversion price',
    definition:
      'The price that decides how many common shares a preferred share turns into: the original issue price divided by the conversion price.',
  },
  qualified_financing: {
    title: 'Qualified financing',
    definition: 'A round large enough that notes turn into shares by themselves.',
  },
  maturity_date: {
    title: 'Maturity date',
    definition:
      'The day on which a note that has not become shares falls due: it is repaid, extended or converted.',
  },
  accrued_interest: {
    title: 'Accrued interest',
    definition:
      'Interest that has built up on a note. It usually turns into shares together with the amount lent.',
    example: '100,000 at 8% simple interest for 18 months adds 12,000.',
  },
  warrant: {
    title: 'Warrant',
    definition:
      'The right to buy shares at a fixed price until a certain date, usually given to lenders and partners.',
  },
  warrant_coverage: {
    title: 'Warrant coverage',
    definition:
      'The value of the shares that a warrant can buy, as a percentage of the amount lent.',
    example: '5% coverage on a loan of 2 million lets the lender buy shares for 100,000.',
  },

  // Rights of investors
  anti_dilution: {
    title: 'Anti-dilution protection',
    definition:
      'If later shares are sold for less than an investor paid, that investor’s shares turn into more common shares.',
  },
  weighted_average: {
    title: 'Weighted average',
    definition:
      'The usual anti-dilution rule: the conversion price falls only as far as the size of the cheaper round calls for.',
  },
  full_ratchet: {
    title: 'Full ratchet',
    definition:
      'The strictest anti-dilution rule: the conversion price falls to the new lower price, however few shares were sold at it.',
  },
  liquidation_preference: {
    title: 'Liquidation preference',
    definition:
      'What holders of a class are paid in a sale before common shares receive anything, as a multiple of what they invested.',
    example: '1x on an investment of 3 million: the first 3 million go to that class.',
  },
  participation: {
    title: 'Participation',
    definition:
      'Participating shares first take their preference and then share the rest with common shares. Others choose: their preference, or converting to common shares.',
  },
  participation_cap: {
    title: 'Participation cap',
    definition:
      'The most that a participating share can receive in total without converting, as a multiple of what was paid for it.',
  },
  seniority: {
    title: 'Seniority',
    definition:
      'The order in which classes are paid their preferences. Classes of equal rank share what there is in proportion.',
  },

  // A sale of the company
  waterfall: {
    title: 'Waterfall',
    definition:
      'How the money from a sale reaches each holder, step by step: costs and debts, preferences by rank, then everyone who shares in the rest.',
  },
  breakpoint: {
    title: 'Breakpoint',
    definition:
      'A sale price from which the money is split differently, for example because a class now does better by converting.',
  },
  escrow: {
    title: 'Escrow',
    definition:
      'Part of the sale price that is held back for a time, in case the buyer has claims. What is left is paid out later.',
  },
  carve_out: {
    title: 'Carve-out',
    definition:
      'Part of the sale price set aside for management or staff before the shareholders are paid.',
  },

  // Equity for the team
  option_pool: {
    title: 'Option pool',
    definition: 'Shares reserved for employees, advisors and others who work for the company.',
  },
  option_plan: {
    title: 'Option plan',
    definition:
      'The rules, approved by the board and usually the shareholders, under which the company grants equity to its people.',
  },
  stock_option: {
    title: 'Stock option',
    definition:
      'The right to buy shares later at a price fixed today. It is worth something when the shares are worth more than that price.',
    example: '10,000 options at 0.50, with shares worth 2.00, are worth 15,000 before tax.',
  },
  strike_price: {
    title: 'Strike price',
    definition:
      'What the holder of an option pays per share. It is usually at least the share’s fair value on the day of the grant.',
  },
  vesting: {
    title: 'Vesting',
    definition: 'Earning a grant over time. Only the vested part is the holder’s to keep.',
    example: 'Over 48 months, a grant of 4,800 options vests 100 a month.',
  },
  cliff: {
    title: 'Cliff',
    definition:
      'The first stretch of vesting, in which nothing is earned until its last day. Then the whole stretch vests at once.',
    example: 'With a 12-month cliff in 48 months, a quarter vests on the first anniversary.',
  },
  single_trigger: {
    title: 'Single-trigger acceleration',
    definition: 'Unvested equity vests at once when the company is sold.',
  },
  double_trigger: {
    title: 'Double-trigger acceleration',
    definition:
      'Unvested equity vests at once only if the company is sold and the holder then is let go without cause.',
  },
  exercise: {
    title: 'Exercise',
    definition: 'Using an option: paying the strike price and receiving the shares.',
  },
  early_exercise: {
    title: 'Early exercise',
    definition:
      'Buying shares before they vest. The company may buy back those that never do when the holder leaves.',
  },
  exercise_window: {
    title: 'Exercise window after leaving',
    definition:
      'How long someone who has left can still exercise vested options. What is not exercised by then is lost.',
    example: '90 days is common.',
  },
  iso: {
    title: 'Incentive stock option (ISO)',
    definition:
      'A US option for employees only. There is no regular income tax at exercise, though the alternative minimum tax may apply, and a lower tax on the gain if the shares are held long enough.',
  },
  nso: {
    title: 'Non-qualified stock option (NSO)',
    definition:
      'A US option that anyone who works for the company can receive. The gain at exercise is taxed as ordinary income.',
  },
  rsu: {
    title: 'Restricted stock unit (RSU)',
    definition:
      'A promise of a share once its conditions are met. There is nothing to pay for it, and its value is taxed as income when the share arrives.',
  },
  rsa: {
    title: 'Restricted stock award (RSA)',
    definition:
      'Shares that belong to the holder from the first day, but that the company can take or buy back until they vest.',
  },
  sar: {
    title: 'Stock appreciation right (SAR)',
    definition:
      'Pays the rise in the share’s value since the grant, in money or in shares, without the holder buying anything.',
  },
  section_83b: {
    title: '83(b) election',
    definition:
      'A letter to the US tax office that has unvested shares taxed now instead of as they vest. It must be sent within 30 days of receiving the shares; there is no second chance.',
  },
  bargain_element: {
    title: 'Gain at exercise',
    definition:
      'What the shares are worth at exercise minus what the holder pays for them. In most countries tax is worked out from it.',
    example: '1,000 options at 0.50, with shares worth 2.00, gain 1,500.',
  },

  // Value, cost and rules
  fair_market_value: {
    title: 'Fair market value',
    definition:
      'What a share would fetch between a willing buyer and a willing seller. Common shares are usually worth less than the price investors pay for preferred ones.',
  },
  valuation: {
    title: 'Share valuation',
    definition:
      'An assessment of what a share is worth, made for tax or accounts. It sets the price for new options and the value that is taxed.',
  },
  valuation_409a: {
    title: '409A valuation',
    definition:
      'An appraisal of a private US company’s common stock. Options granted below the value it finds can bring their holders extra tax.',
  },
  safe_harbor: {
    title: 'Safe harbor',
    definition:
      'With an independent 409A valuation, the US tax office accepts its value unless it can show that it is grossly unreasonable. It lasts 12 months at most, and ends earlier when something material changes, such as a new round.',
  },
  stock_comp_expense: {
    title: 'Stock-based compensation',
    definition:
      'The cost of the equity given to people for their work. It is booked over the time in which they earn it, though no money leaves the company.',
  },
  black_scholes: {
    title: 'Black-Scholes',
    definition:
      'The usual formula for what an option is worth, from the share’s value, the strike price, the time left, the interest rate and how much the value moves.',
  },
  qsbs: {
    title: 'Qualified small business stock (QSBS)',
    definition:
      'Shares of a small US corporation whose gain can be free of federal tax, in part or in full, when they were bought from the company and held for years.',
  },
  rule_701: {
    title: 'Rule 701',
    definition:
      'Lets private companies in the US grant equity to their people without registering it, up to yearly limits. Above 10 million dollars in 12 months they must also hand out financial statements.',
  },

  // The board
  board_consent: {
    title: 'Board consent',
    definition:
      'A decision of the directors in writing, without a meeting. Grants, new shares and rounds need the board’s approval.',
  },
  independent_director: {
    title: 'Independent director',
    definition:
      'A director who neither works for the company nor represents an investor, and so can judge freely.',
  },
  board_observer: {
    title: 'Board observer',
    definition: 'Someone who may attend board meetings and speak there, but has no vote.',
  },
} satisfies Record<RegionTerm, GlossaryEntry> & Record<string, GlossaryEntry>

export type GlossaryTerm = keyof typeof glossary

export const findGlossaryEntry = (term: string): GlossaryEntry | undefined =>
  Object.hasOwn(glossary, term) ? glossary[term as GlossaryTerm] : undefined
