/*
 * Checks the rules that the app's plain functions keep, from reading stored rows to the figures of
 * the portfolio. Most cases build their records with the readers in `records`, hand them to one
 * function and compare the whole result, so a changed default shows up here too. The import cases
 * run twice: the plan of the first run becomes what is known to the second, which must then add
 * nothing. Where a result depends on the day or on chance, the test passes that in, so the clock
 * doesn't matter.
 */
import { expect, it } from 'vitest'
import { readCsv } from '#lib/csv.ts'
import { matchColumns } from '#lib/tables/fields.ts'
import { readRecords } from '#lib/tables/records.ts'
import { conversionFunnel } from './analytics/conversionFunnel.ts'
import { dealVelocity, inOwnMonths } from './analytics/dealVelocity.ts'
import { newDeal } from './deals/newDeal.ts'
import { buildImportRecords } from './files/buildImportRecords.ts'
import { dealsCsv } from './files/dealsCsv.ts'
import { importFields } from './files/importFields.ts'
import { joinedFields } from './network/joinedFields.ts'
import {
  buildRelationshipGraph,
  layoutRelationshipGraph,
  networkAround,
} from './network/relationshipGraph.ts'
import { sortPeople } from './network/sortPeople.ts'
import { placesInMillions } from './parts/placesInMillions.ts'
import { irrOf, portfolioSums, yearlyReturn } from './portfolio/worth.ts'
import { firstStages } from './records/firstStages.ts'
import {
  type FundDeal,
  toFundCompany,
  toFundContact,
  toFundDeal,
  toLimitedPartner,
  toPortfolioHolding,
} from './records/records.ts'
import { type DealRow, dealsOn, type HoldingRow, holdingOf } from './records/rows.ts'

/**
 * The fields come last, so a test can set its own id or title. Otherwise each deal gets a fresh
 * id, and two of them are never equal by accident.
 */
const deal = (fields: object) => toFundDeal({ id: crypto.randomUUID(), title: 'Deal', ...fields })
/**
 * A workspace with nothing in it but its stages. Tests spread it and fill in what they need
 * instead of changing it, because they share this one object.
 */
const known = { deals: [], companies: [], people: [], stages: firstStages }
/**
 * Only turns off the type check, so that rows with missing fields can be passed. The values stay
 * as they are.
 */
const rows = (values: object[]) => values as never[]

it('reads rows with gaps, and figures that come as texts', () => {
  // A stored 0 counts as a gap here: the probability falls back to 5 and the valuation becomes
  // undefined, so that neither reads as a real figure.
  expect(deal({ probability: 0, valuation: 0, check_size: '2500000' })).toMatchObject({
    probability: 5,
    stageId: 'sourced',
    valuation: undefined,
    checkSize: 2_500_000,
    icStatus: 'pending',
  })
  // Text without a number must become 0 and not NaN, which would spoil any sum that it gets into.
  expect(deal({ check_size: 'about two' }).checkSize).toBe(0)
  // The score follows the same rule: 0 means that nobody rated the contact, so it starts in the
  // middle, at 50.
  expect(toFundContact({ relationship_score: 0 })).toMatchObject({
    relationshipScore: 50,
    warmth: 'warm',
  })
  expect(toFundCompany({})).toMatchObject({ fundingTotal: 0, tags: [] })
  expect(toLimitedPartner({})).toMatchObject({ stage: 'identified', type: 'family_office' })
  // This reader takes a multiple of 0 for a gap. `holdingOf`, used further down, keeps it as a
  // real 0.
  expect(toPortfolioHolding({ moic: 0 }).moic).toBeUndefined()
})

it('makes a whole deal of an empty form', () => {
  const form = {
    title: '',
    companyId: '',
    roundType: 'Seed',
    sector: 'SaaS',
    checkSize: '',
    valuation: '',
    leadInvestor: false,
  }
  const around = { companies: [], stages: firstStages }
  // The title is made from the round, and a company id that matches nothing gives 'Unknown'
  // instead of failing.
  expect(newDeal(form, around)).toMatchObject({
    title: 'New Seed',
    companyName: 'Unknown',
    checkSize: 0,
    valuation: undefined,
    stageId: 'sourced',
    probability: 5,
  })
  // The default stage decides the probability as well: 25 for 'meeting', where 'sourced' gave 5.
  const meeting = newDeal(
    { ...form, valuation: '30000000' },
    { ...around, defaultStageId: 'meeting' },
  )
  expect(meeting).toMatchObject({ valuation: 30_000_000, probability: 25 })
})

it('counts open deals from stage to stage', () => {
  const stages = firstStages.slice(0, 3)
  const of = (stage_id: string, count: number, more = {}) =>
    Array.from({ length: count }, () => deal({ stage_id, check_size: 1e6, ...more }))
  // The three passed deals sit in the same stage as open ones. If they were counted, the last row
  // would start with 7 instead of 4.
  const deals = [
    ...of('sourced', 10),
    ...of('screening', 6),
    ...of('meeting', 4),
    ...of('meeting', 3, { outcome: 'passed' }),
  ]
  // The stages go in backwards, so the funnel has to put them in order itself. A deal also counts
  // for the stages before its own: 4, then 6 + 4 = 10, then 10 + 10 = 20. The width is the share
  // of the first stage (10 of 20 is 50), and the conversion is the share of the stage just before
  // (4 of 10 is 40).
  const rows = conversionFunnel(deals, stages.toReversed())
  expect(rows.map((row) => [row.count, row.cumulative, row.width, row.conversion])).toEqual([
    [10, 20, 100, undefined],
    [6, 10, 50, 50],
    [4, 4, 20, 40],
  ])
  // Without deals each conversion would be 0 divided by 0. It reads 100, and the first stage has
  // none in either case, as nothing comes before it.
  expect(conversionFunnel([], stages).map(({ conversion }) => conversion)).toEqual([
    undefined,
    100,
    100,
  ])
})

it('counts a deal in its month, whatever became of it', () => {
  const on = (createdAt: string, stageId: string, outcome = 'active') => ({
    createdAt,
    stageId,
    outcome,
  })
  // Stage and outcome both count. The invested deal stands in 'meeting' and still adds to closed
  // in January, while the one of December is closed by its stage alone.
  const points = dealVelocity(
    [
      on('2027-01-31', 'sourced'),
      on('2027-01-01', 'meeting', 'invested'),
      on('2026-12-31', 'closed'),
      on('2026-07-31', 'meeting'),
    ],
    '2027-01-31',
  )
  // Six months that end with the current one, across the turn of the year.
  expect(points.map(({ label }) => label)).toEqual(['Aug', 'Sep', 'Oct', 'Nov', 'Dec', 'Jan'])
  expect(points.slice(-2)).toEqual([
    { label: 'Dec', sourced: 1, screened: 1, closed: 1 },
    { label: 'Jan', sourced: 2, screened: 1, closed: 1 },
  ])
  // The deal of 31 July lies one day before the window. It must drop out and not slip into August.
  expect(points[0]!.sourced).toBe(0)

  // At 23:30 on the 31st in Berlin, and an hour later.
  const late = [on('2027-01-31T22:30:00Z', 'sourced'), on('2027-01-31T23:30:00Z', 'sourced')]
  // Berlin is an hour ahead of UTC in winter, so 22:30 is still 31 January there and 23:30 is
  // already 1 February. Cutting the month from the UTC text would put both in January.
  const months = inOwnMonths(late, '2027-02-01', 'Europe/Berlin')
  expect(months.map(({ createdAt }) => createdAt)).toEqual(['2027-01', '2027-02'])
})

it('writes deals so that no name is run as a formula', () => {
  const file = dealsCsv(
    [
      deal({
        title: 'The "big" one',
        company_name: '=HYPERLINK("http://evil")',
        lead_investor: true,
        check_size: 2e6,
        thesis_tags: ['AI', 'B2B'],
        stage_id: 'gone',
      }),
    ],
    firstStages,
  )
  const [head, line] = file.split('\n')
  expect(head).toMatch(/^Title,Company,Sector,Round Type,Check Size \(\$\),/)
  // The apostrophe makes a spreadsheet show the cell as text, and quotes within a cell are
  // doubled. A stage that isn't in the list doesn't stop the row from being written.
  expect(line).toBe(
    `"The ""big"" one","'=HYPERLINK(""http://evil"")","Other","Seed","2000000","","","5","pending","active","Yes","0","","AI; B2B",""`,
  )
  // Head and deal come back as two rows, so the quotes and commas inside the cells didn't split
  // anything.
  expect(readCsv(file)).toHaveLength(2)
})

it('takes its own file back with where each deal stood', () => {
  // The first deal differs from the defaults on purpose, with a probability set by hand. The tag
  // 'a, b' holds a comma, so tags may only be split at the semicolon that the export puts between
  // them.
  const deals = [
    deal({
      title: 'Roof',
      company_name: 'Mill',
      stage_id: firstStages[2]!.id,
      probability: 60,
      outcome: 'passed',
      lead_investor: true,
      thesis_tags: ['AI', 'a, b'],
      check_size: 2e6,
      round_type: 'Series A',
    }),
    deal({ title: 'Wall', company_name: 'Mill', outcome: 'invested' }),
  ]
  const rows = readCsv(dealsCsv(deals, firstStages))
  // The columns are matched from the header that the export itself wrote, so renaming one there
  // without the import knowing it fails here.
  const { records } = readRecords(rows, {
    fields: importFields.deals,
    match: matchColumns(rows[0]!, importFields.deals),
    conventions: { decimal: '.', dayOrder: 'year-first' } as never,
    headerRow: 0,
  })
  const plan = buildImportRecords('deals', records.map(({ values }) => values) as never, known)
  // The file carries no ids, so the deals can only be compared by the fields that it brings back.
  const kept = (each: FundDeal) => {
    const { title, companyName, stageId, probability, outcome, leadInvestor } = each
    const { thesisTags, checkSize, roundType } = each
    return {
      title,
      companyName,
      stageId,
      probability,
      outcome,
      leadInvestor,
      thesisTags,
      checkSize,
      roundType,
    }
  }
  expect(plan.deals.map(kept)).toEqual(deals.map(kept))
  expect(plan.invested).toEqual(['Wall'])
})

it('imports deals with the companies that they name, and nothing the second time', () => {
  // Three rows, but two deals and one company. The third row names no round and still counts as
  // the first deal, by its title and company.
  const rows = [
    { title: 'Acme A', companyName: 'ACME GmbH', roundType: 'series a', checkSize: 50_000 },
    { title: 'Acme B', companyName: 'Acme', roundType: 'Series Z', sector: 'SaaS' },
    { title: 'Acme A', companyName: 'Acme GmbH' },
  ]
  const first = buildImportRecords('deals', rows as never, known)
  // Both spellings lead to one company key, and the company keeps the name that came first.
  expect(first.companies.map(({ name }) => name)).toEqual(['ACME GmbH'])
  expect(first.deals).toMatchObject([
    {
      roundType: 'Series A',
      checkSize: 50_000,
      companyId: first.companies[0]!.id,
      probability: 10,
    },
    { roundType: 'Seed', sector: 'SaaS', companyId: first.companies[0]!.id },
  ])
  // `known` lists the titles that were skipped, and `replaced` tells which unknown round was
  // turned into which.
  expect([first.known, [...first.replaced]]).toEqual([['Acme A'], [['Series Z', 'Seed']]])
  const then = { ...known, deals: first.deals, companies: first.companies as never }
  const second = buildImportRecords('deals', rows as never, then)
  expect([second.deals, second.companies, second.known.length]).toEqual([[], [], 3])
})

it('keeps what only looks the same apart: the next round of a company, and people of one name', () => {
  // The second 'Seed' repeats the first and is skipped. 'Series A' stays, as the round is part of
  // what makes a deal the same.
  const rounds = ['Seed', 'Series A', 'Seed'].map((roundType) => ({
    title: 'Acme',
    companyName: 'Acme',
    roundType,
  }))
  const { deals, known: twice } = buildImportRecords('deals', rows(rounds), known)
  expect([deals.map(({ roundType }) => roundType), twice]).toEqual([['Seed', 'Series A'], ['Acme']])

  // Names are compared first, so Ada and Ben stay two people despite their shared address. The two
  // Johns have different addresses and no company to join them. The last row has a new address,
  // but 'Acme GmbH' and 'Acme' are one company, so it is Ada again: five rows, four people.
  const people = [
    { name: 'Ada Lind', email: 'hello@acme.com', companyName: 'Acme' },
    // They share an address.
    { name: 'Ben Lind', email: 'hello@acme.com', companyName: 'Acme' },
    { name: 'John Smith', email: 'john@a.com' },
    { name: 'John Smith', email: 'john@b.com' },
    // With another address, and she is still the same.
    { name: 'ada lind', email: 'ada@acme.com', companyName: 'Acme GmbH' },
  ]
  const first = buildImportRecords('people', rows(people), known)
  expect([first.people.length, first.known]).toEqual([4, ['ada lind']])
  const then = { ...known, people: first.people as never, companies: first.companies as never }
  expect(buildImportRecords('people', rows(people), then).people).toEqual([])
})

it('brings together what two partners noted of one company', () => {
  const stays = { hq: null, domain: 'acme.com', description: 'Robots', tags: ['AI'] }
  const goes = { hq: 'Berlin', domain: 'acme.io', description: 'For farms', tags: ['AI', 'B2B'] }
  // Only fields that change come back. The domain is missing because the record that stays has its
  // own, while texts are joined and tags merged without doubles.
  expect(joinedFields(stays, goes, Object.keys(stays))).toEqual({
    hq: 'Berlin',
    description: 'Robots\n\nFor farms',
    tags: ['AI', 'B2B'],
  })
  // Equal records give no change at all, so joining the same description twice doesn't double it.
  expect(joinedFields(stays, stays, Object.keys(stays))).toEqual({})
})

it('reads tickets as funds write them, and counts euros in dollars', () => {
  // Reads a table of one deal. The decimal sign follows the ticket, since '2,5 Mio.' and '200,000'
  // use the comma for different things.
  const read = (header: string, ticket: string, currency = '') =>
    readRecords(
      [
        ['Deal', header, 'Currency'],
        ['Acme', ticket, currency],
      ],
      {
        fields: importFields.deals,
        match: { title: 0, checkSize: 1, currency: 2 } as never,
        conventions: { decimal: ticket.includes('Mio') ? ',' : '.', dayOrder: 'day-first' },
        headerRow: 0,
      },
    )
  // The rates are dollars for one unit of the currency, so amounts are multiplied by them: 200,000
  // pounds at 1.25 are 250,000 dollars.
  const dollars = (...cells: Parameters<typeof read>) => {
    const records = read(...cells).records.map(({ values }) => values as never)
    const plan = buildImportRecords('deals', records, { ...known, rates: { EUR: 1.1, GBP: 1.25 } })
    return plan.deals[0]?.checkSize
  }
  // Sign, unit and currency may stand in the cell, the header or their own column. 'T€' in the
  // header makes 500 into 500,000 euros, and 1.1 makes that 550,000 dollars. A full 2,500,000
  // under '($M)' isn't multiplied again, and '(max)' is no unit.
  const told: [...Parameters<typeof read>, number | undefined][] = [
    ['Ticket', '$2.5M', '', 2_500_000],
    ['Ticket', '500k', '', 500_000],
    ['Ticket', '2,5 Mio. €', '', 2_750_000],
    ['Ticket', '£200,000', '', 250_000],
    ['Ticket', '200,000', 'GBP', 250_000],
    ['Check Size ($M)', '2.5', '', 2_500_000],
    ['Ticket in T€', '500', '', 550_000],
    // Written out all the same.
    ['Check Size ($M)', '2,500,000', '', 2_500_000],
    ['Ticket (max)', '300', '', 300],
    // One of them is wrong.
    ['Ticket', '£200,000', 'EUR', undefined],
  ]
  for (const [header, ticket, currency, worth] of told) {
    expect(dollars(header, ticket, currency), `${header}: ${ticket}`).toBe(worth)
  }
})

it('sorts people by who is closest, and by whom nobody ever wrote to', () => {
  const people = [
    toFundContact({ id: 'a', name: 'Ada', relationship_score: 20 }),
    toFundContact({ id: 'b', name: 'Ben', relationship_score: 90, last_contacted: '2026-12-01' }),
    toFundContact({ id: 'c', name: 'Cem', relationship_score: 60, warmth: 'hot' }),
  ]
  const order = (key: string, isForward: boolean) =>
    sortPeople(people, key, isForward)
      .map(({ id }) => id)
      .join('')
  // Forward means the closest first, so backward begins with the lowest score: 20, 60, 90.
  expect(order('relationship', false)).toBe('acb')
  // Those without a date come after the one who has one, and keep their order among themselves.
  expect(order('lastContacted', true)).toBe('bac')
  expect(order('warmth', true)).toBe('cab')
  // A key that fits no column still gives a fixed order, which can be turned round.
  expect([order('else', true), order('else', false)]).toEqual(['abc', 'cba'])
})

it('draws who belongs together, and never more than a drawing can hold', () => {
  const company = toFundCompany({ id: 'co', name: 'Acme' })
  const founder = toFundContact({ id: 'p', name: 'Ada', company_id: 'co' })
  const stranger = toFundContact({ id: 's', name: 'Sam', company_id: 'gone' })
  const deals: FundDeal[] = [
    deal({ id: 'd', company_id: 'co' }),
    deal({ id: 'x', company_id: 'co', outcome: 'passed' }),
  ]
  // The constant stands in for chance, so the places can be compared. Sam's company isn't there,
  // which leaves him a node without an edge, and the passed deal gets neither.
  const graph = buildRelationshipGraph([company], [founder, stranger], deals, () => 0.5)
  expect(graph.edges.map(({ source, target }) => source + target)).toEqual(['pco', 'dco'])
  expect(graph.nodes.map(({ id }) => id)).toEqual(['co', 'p', 's', 'd'])
  expect(graph.nodes[0]).toMatchObject({ x: 580, y: 300 })
  expect(layoutRelationshipGraph(graph.nodes, graph.edges, 0)).toEqual(graph.nodes)
  const stacked = graph.nodes.map((node) => ({ ...node, x: 400, y: 300 }))
  // Nodes on one spot have a distance of 0. Dividing by it would turn their places into NaN.
  expect(layoutRelationshipGraph(stacked, [])).toEqual(stacked)

  const crowd = Array.from({ length: 3000 }, (_, i) =>
    toFundContact({ id: `p${i}`, name: 'P', company_id: `co${i % 900}` }),
  )
  const many = Array.from({ length: 900 }, (_, i) => toFundCompany({ id: `co${i}`, name: 'C' }))
  // Person 5 belongs to company 5, which has to come first. The limit of 300 holds for companies
  // and people together and must not cut out the person asked about.
  const near = networkAround('p5', { companies: many, people: crowd, deals: [] })
  expect(near.companies[0]!.id).toBe('co5')
  expect(near.people.some(({ id }) => id === 'p5')).toBe(true)
  expect(near.companies.length + near.people.length).toBeLessThanOrEqual(300)
})

it('values a portfolio by what is known, and the rest at cost', () => {
  const holding = (fields: object) => toPortfolioHolding({ invested_amount: 1e6, ...fields })
  const sums = portfolioSums([
    holding({ moic: 3 }),
    holding({ current_valuation: 20e6, ownership_pct: 10 }),
    holding({}),
    holding({ status: 'written_off', moic: 2 }),
    // Worth nothing by now, which isn't the same as never valued.
    holdingOf({ invested_amount: 1e6, moic: 0 } as HoldingRow),
    // Sold: no longer there, and still earned.
    holding({ status: 'exited', moic: 6 }),
  ])
  // In millions, the worth is 3 + 2 (10% of 20) + 1 at cost + 0 + 0, and the sold one returned 6.
  // So the multiple is (6 + 6) / 6 = 2. Only the holding without any value counts as held at cost.
  expect(sums).toEqual({ invested: 6e6, worth: 6e6, returned: 6e6, multiple: 2, atCost: 1 })
})

it('works out the yearly return from the second year on', () => {
  const irr = (more: object, today = '2027-01-02') =>
    irrOf(
      holdingOf({ invested_amount: 1e6, invested_at: '2025-01-02', ...more } as HoldingRow),
      today,
    )
  // In two years to 1.44 times as much.
  expect(irr({ moic: 1.44 })).toBe(20)
  // 8.1% of 10 million is 0.81 of the cost. Over two years that is 0.9 a year, or -10%.
  expect(irr({ current_valuation: 10e6, ownership_pct: 8.1 })).toBe(-10)
  // A return that was entered wins over the computed one, except for a holding that was written
  // off, which is always -100.
  expect(irr({ moic: 1.44, irr: 18 })).toBe(18)
  expect(irr({ status: 'written_off' })).toBe(-100)
  expect(irr({ status: 'written_off', irr: 18 })).toBe(-100)
  // The time ends with the exit. Counted up to today it would be five years, and the return far
  // lower.
  expect(irr({ status: 'exited', moic: 1.44, exited_on: '2027-01-02' }, '2030-01-01')).toBe(20)

  // By hand: 1 grows to 1.2 in a year, and 1 to 1.44 in two.
  const fund = [
    { invested_at: '2025-01-02', moic: 1.44 },
    { invested_at: '2025-01-02', moic: 1.2, status: 'exited', exited_on: '2026-01-02' },
  ].map((more) => holdingOf({ invested_amount: 1e6, ...more } as HoldingRow))
  expect(yearlyReturn(fund, '2027-01-02')).toBe(20)
  // One holding without a date leaves the whole return unknown, instead of a figure for only some
  // of them.
  expect(yearlyReturn([...fund, { ...fund[0]!, investedAt: undefined }], '2027-01-02')).toBe(
    undefined,
  )
  // No value, a sale without its day, and less than a year held: none of these gives a yearly
  // figure.
  for (const unknown of [
    {},
    { moic: 3, status: 'exited' },
    { moic: 3, invested_at: '2026-06-01' },
  ]) {
    expect(irr(unknown)).toBeUndefined()
  }
})

it('counts the days in a stage until the deal is decided', () => {
  const row = { stage_since: '2027-01-04' } as DealRow
  // Days are counted by the calendar of the given zone: 27 in January, 28 in February and 1 in
  // March make 56. By the UTC date, the closed deal would have 10 days and not 11.
  const daysOf = (more: object) => dealsOn('2027-03-01', 'Europe/Berlin')({ ...row, ...more })
  expect(daysOf({}).daysInStage).toBe(56)
  // Half past midnight of the 15th there.
  expect(daysOf({ closed_at: '2027-01-14T23:30:00+00:00' }).daysInStage).toBe(11)
})

it.each([
  [2_500_000, 1, 1],
  [25_500_000, 0, 0],
  [0, 1, 1],
  [250_000, 1, 2],
  [900_000, 0, 1],
  [33_333, 1, 3],
])('writes %d dollars in millions without changing what it says', (amount, usual, places) => {
  // `usual` is what the caller would like, and small amounts get more: 250,000 is 0.25 and needs
  // two places, as one would make it 0.3.
  expect(placesInMillions(amount, usual)).toBe(places)
})
