/*
 * Checks the rules for deals, contacts and companies on small records made by three factories,
 * whose defaults a test overrides where it matters. Ages count back from one moment read when the
 * module loads, and due days from today's local date, so these cases don't depend on the day of
 * the run. Several expected numbers rest on the factories' defaults, so changing a default can
 * break tests that never mention it.
 */
import { expect, it } from 'vitest'
import { addDays, localToday } from '../day.ts'
import { splitMarks } from '../inlineMarks.ts'
import { filterBoardDeals, groupings, noFilters, sortStageDeals } from './board.ts'
import { rollUpCompanies } from './companies.ts'
import type { Activity, Contact, Deal, Stage } from './deal.ts'
import { usualSettings } from './dealSettings.ts'
import {
  countDuplicateCompanyNames,
  findDuplicateCompanies,
  findDuplicateContacts,
  findDuplicateDeals,
  normalizePhone,
} from './duplicates.ts'
import { computeDealEngagementScore, computeEngagementDecay } from './engagement.ts'
import { localClock } from './figures.ts'
import { computeDealHealth, scoreContactRelationship, worryOf } from './health.ts'
import { fillMergeFields, mergeFieldProblem } from './mergeFields.ts'
import { computeGoalProgress, computePipelineMetrics, endOfWeek } from './metrics.ts'
import { companyIdFromName, findContactAfterEdit, findContactForDeal } from './names.ts'
import { readDealSettings } from './readDealSettings.ts'
import { readRuleSteps } from './ruleSteps.ts'
import { buildDealTimeline } from './timeline.ts'

/**
 * Read once and handed on to many of the functions. With a fresh clock in each call, an age of
 * exactly 7 days would be some milliseconds more and could fall on the other side of a limit.
 */
const now = new Date()
const ago = (days: number) => new Date(now.getTime() - days * 86_400_000).toISOString()
const today = localToday()

/**
 * An open deal of 100 USD at 50 percent, ten days old, in the second stage. Sums and scores below
 * count on these values.
 */
const deal = (more: Partial<Deal> = {}): Deal => ({
  id: 'd1',
  title: 'Roof',
  value: 100,
  currency: 'USD',
  pipelineId: 'p',
  stageId: 's2',
  contactName: '',
  contactEmail: '',
  companyName: '',
  probability: 50,
  expectedCloseDate: '',
  createdAt: ago(10),
  ownerId: '',
  notes: '',
  priority: 'medium',
  outcome: 'open',
  position: 0,
  labels: [],
  ...more,
})
/**
 * Belongs to the default deal d1 unless told otherwise. The random id keeps several of them in one
 * test apart.
 */
const activity = (more: Partial<Activity> = {}): Activity => ({
  id: crypto.randomUUID(),
  dealId: 'd1',
  type: 'call',
  title: 'Call',
  description: '',
  scheduledAt: ago(5),
  completedAt: null,
  createdAt: ago(5),
  createdBy: '',
  ...more,
})
const contact = (id: string, more: Partial<Contact> = {}): Contact => ({
  id,
  name: '',
  email: '',
  phone: '',
  company: '',
  tags: [],
  createdAt: ago(1),
  ...more,
})
/**
 * Ids run from s1 to s3, so the default deal stands in "Offer".
 */
const stages: Stage[] = ['Lead', 'Offer', 'Won'].map((name, order) => ({
  id: `s${order + 1}`,
  pipelineId: 'p',
  name,
  color: '#000000',
  order,
}))

it('judges the health of deals by fixed rules', () => {
  const calm = deal({ expectedCloseDate: addDays(today, 30) })
  // Old, overdue, in the first stage and without any activity, since the only one handed in
  // belongs to d1.
  const poor = deal({
    id: 'd2',
    stageId: 's1',
    createdAt: ago(70),
    expectedCloseDate: addDays(today, -20),
  })
  const won = deal({ id: 'd3', outcome: 'won' })
  const health = computeDealHealth([calm, poor, won], stages, [activity()], 14, now)
  expect(health.get('d1')).toMatchObject({ score: 58, level: 'on_track', factors: [] })
  expect(health.get('d2')).toMatchObject({ score: 0, level: 'critical' })
  // Fixes the order of the factors too: the heaviest loss comes first.
  expect(health.get('d2')!.factors.map(({ impact }) => impact)).toEqual([-20, -15, -12, -5])
  // Closed deals get no entry at all, so whoever looks one up must expect undefined.
  expect(health.has('d3')).toBe(false)
})

// Each row holds deals, activities, the expected score and its label. The first is the empty case,
// which must give 0 and not NaN; the last reaches the top of the scale.
it.each([
  [[], [], 0, 'Cold'],
  [[deal()], [], 18, 'Cold'],
  [
    [deal({ outcome: 'won' }), deal({ outcome: 'lost' })],
    Array.from({ length: 5 }, () => activity({ scheduledAt: ago(2) })),
    69,
    'Warm',
  ],
  [
    Array.from({ length: 4 }, () => deal({ outcome: 'won' })),
    Array.from({ length: 9 }, () => activity({ scheduledAt: ago(0) })),
    100,
    'Hot',
  ],
] as const)('measures how close a contact is', (deals, activities, score, label) => {
  expect(scoreContactRelationship(deals, activities, now.getTime())).toEqual({ score, label })
})

it('sums up a pipeline in one currency, by calendar days', () => {
  const rates: Record<string, number> = { USD: 1, EUR: 1.1 }
  // Gives undefined for a currency that isn't in the table, which is how an amount without a known
  // rate is told from one of 0.
  const amountOf = ({ value, currency }: Pick<Deal, 'value' | 'currency'>) =>
    rates[currency] && value * rates[currency]
  const week = endOfWeek(today)
  const clock = { ...localClock(), now }
  // Only a and b add to the sums: 1000 EUR at 1.1 and 500 USD make 1600, and weighted 1100 at 50
  // percent plus 500 at 10 percent make 600. No rate is known for c. One won against one lost
  // gives a win rate of 50, and both were closed at this very moment, so they fall into the
  // current month.
  const deals = [
    deal({ id: 'a', value: 1000, currency: 'EUR', expectedCloseDate: today }),
    deal({ id: 'b', value: 500, expectedCloseDate: addDays(today, -1), probability: 10 }),
    deal({ id: 'c', value: 9, currency: 'XTS', expectedCloseDate: addDays(week, 40) }),
    deal({ id: 'd', value: 50, outcome: 'won', closedAt: ago(0) }),
    deal({ id: 'e', value: 70, outcome: 'lost', closedAt: ago(0) }),
  ]
  const metrics = computePipelineMetrics(deals, stages, [activity()], 14, amountOf, clock)
  expect(metrics).toMatchObject({
    pipelineValue: 1600,
    weightedValue: 600,
    wonThisMonthValue: 50,
    winRate: 50,
    staleCount: 0,
    overdueCount: 1,
    healthScore: 33,
  })
  // Deal b was due yesterday: it counts as overdue, not as closing this week.
  expect(metrics.closingThisWeek.map(({ id }) => id)).toEqual(['a'])
  // Deal c is counted in its stage although its value is unknown, while the two closed deals are
  // left out.
  expect(metrics.stageDist.map(({ count }) => count)).toEqual([0, 3, 0])
  const goal = { type: 'revenue', period: 'monthly' }
  // Only the won deal adds to revenue, with its 50.
  expect(computeGoalProgress(goal, deals, [], 0, amountOf, clock)).toBe(50)
  // An empty pipeline has full health, and nothing is divided by zero.
  expect(computePipelineMetrics([], stages, [], 14).healthScore).toBe(100)
})

it('finds records that may be the same, each in one group', () => {
  // 1 and 2 share an address but for its case. 3 has the phone of 1, yet 1 is already taken by the
  // group of the address, so 3 stays alone. 4 and 5 work for the same company once its legal form
  // is gone, and their names differ by one letter in ten: 0.9 times 60 is 54. 6 bears the name of
  // 4 but belongs to another company.
  const people = [
    contact('1', { email: 'Ida@x.example', phone: '+1 (415) 555-0100' }),
    contact('2', { email: 'ida@x.example' }),
    contact('3', { phone: '415 555 0100' }),
    contact('4', { name: 'Jon Smith', company: 'Acme Inc' }),
    contact('5', { name: 'John Smith', company: 'ACME' }),
    contact('6', { name: 'Jon Smith', company: 'Other' }),
  ]
  expect(
    findDuplicateContacts(people).map(({ items, score }) => [items.map(({ id }) => id), score]),
  ).toEqual([
    [['1', '2'], 95],
    [['4', '5'], 54],
  ])
  // Five digits are too few. The second has no country code. The third begins with 49 but has 12
  // digits where that code needs 13, so it stays whole. The last has 11 digits and loses its 1.
  expect(['12345', '020 1234567', '+49 30 12345678', '1-415-555-0100'].map(normalizePhone)).toEqual(
    ['', '0201234567', '4930 12345678'.replace(' ', ''), '4155550100'],
  )

  const sold = (id: string, title: string, companyName = '', pipelineId = 'p') =>
    deal({ id, title, companyName, pipelineId })
  // a and b differ only in case, spacing and legal form; c is the same sale in another pipeline
  // and isn't compared with them. d and f differ by one letter in eleven, while e is written with
  // another company. g and h would be near enough by their letters, but their years keep them
  // apart.
  const deals = [
    sold('a', 'New roof', 'Acme'),
    sold('b', 'new  roof', 'ACME Inc.'),
    sold('c', 'New roof', 'Acme', 'other'),
    sold('d', 'Big bridge', 'Northwind Traders'),
    sold('e', 'Big bridges', 'Northwind Trader'),
    sold('f', 'Big bridgez', 'Northwind Traders'),
    sold('g', 'Licence 2026', 'Northwind Traders'),
    sold('h', 'Licence 2027', 'Northwind Traders'),
  ]
  const found = findDuplicateDeals(deals)
  expect(found.map(({ items }) => items.map(({ id }) => id))).toEqual([
    ['a', 'b'],
    ['d', 'f'],
  ])
  // The shorter of the two Northwind names comes first, since single names are walked by length.
  // One letter in 17 differs: 0.941 times 65 rounds to 61.
  expect(
    findDuplicateCompanies(deals, []).map(({ primaryId, score }) => [primaryId, score]),
  ).toEqual([
    ['Acme', 85],
    ['Northwind Trader', 61],
  ])
  // "Acme" stands in both lists but is one spelling, and "Other" is written in one way only, so a
  // single company is left.
  expect(countDuplicateCompanyNames(['Acme', 'ACME Inc.'], ['Acme', 'Other'])).toBe(1)
})

it('takes two spellings for one company', () => {
  // The umlaut, the case and the legal form must not split the company. "Müller GmbH" is used
  // twice and the other spellings once each, so it becomes the name.
  const deals = [
    deal({ id: 'a', companyName: 'Müller GmbH', value: 10 }),
    deal({ id: 'b', companyName: 'muller', outcome: 'won', value: 5 }),
    deal({ id: 'c', companyName: 'Müller GmbH', outcome: 'lost' }),
  ]
  // The second contact names no company and the second activity belongs to a deal that isn't
  // there. Both are dropped without making a company of their own.
  const [company, ...others] = rollUpCompanies(
    deals,
    [contact('1', { company: 'MÜLLER' }), contact('2')],
    [activity({ dealId: 'b' }), activity({ dealId: 'gone' })],
  )
  expect(others).toEqual([])
  // Only the open deal is in the pipeline. One won and one lost give the win rate of 50.
  expect(company).toMatchObject({
    name: 'Müller GmbH',
    totalPipeline: 10,
    wonValue: 5,
    winRate: 50,
  })
  expect(company!.activities).toHaveLength(1)
  // The roll-up skips a record on this undefined; an id for blank names would gather all of them
  // in one company.
  expect(companyIdFromName(' ')).toBeUndefined()
})

it('links a deal to the contact that is meant, and to nobody where that is open', () => {
  const people = [
    contact('1', { name: 'Ann Lee', email: 'ann@x.example', company: 'X' }),
    contact('2', { name: 'Bo Ek', company: 'X' }),
    contact('3', { name: 'Bo Ek', company: 'Y' }),
  ]
  const idOf = (query: object) => findContactForDeal(people, query)?.id
  // The address outranks the name, whatever its case.
  expect(idOf({ contactEmail: 'ANN@x.example', contactName: 'Bo Ek' })).toBe('1')
  // An id that leads nowhere doesn't end the search; the name is tried next.
  expect(idOf({ contactId: 'gone', contactName: 'ann lee' })).toBe('1')
  // Two people are called Bo Ek, and the company decides between them, here despite its legal
  // form.
  expect(idOf({ contactName: 'Bo Ek', companyName: 'Y Ltd' })).toBe('3')
  // Without a company both fit, and no link is better than a guess.
  expect(idOf({ contactName: 'Bo Ek' })).toBeUndefined()
})

// Each row holds what was typed and the id of the expected contact; the deal belonged to bo
// before. Either a name or an address that still fits bo keeps the link. An address of ann moves
// it even though the name still says Bo Ek, and where neither is known the old link isn't kept.
it.each([
  ['a corrected name', { contactName: 'Bo Eck', contactEmail: 'bo@x.example' }, 'bo'],
  ['a corrected address', { contactName: 'Bo Ek', contactEmail: 'new@x.example' }, 'bo'],
  ['the address of somebody else', { contactName: 'Bo Ek', contactEmail: 'ann@x.example' }, 'ann'],
  ['the name of somebody else', { contactName: 'Ann Lee', contactEmail: '' }, 'ann'],
  ['nobody who is known', { contactName: 'Cy', contactEmail: 'cy@x.example' }, undefined],
])('after %s was typed, the deal belongs to whom it means', (_, typed, owner) => {
  const people = [
    contact('ann', { name: 'Ann Lee', email: 'ann@x.example' }),
    contact('bo', { name: 'Bo Ek', email: 'bo@x.example' }),
  ]
  expect(findContactAfterEdit(people, { contactId: 'bo', ...typed })?.id).toBe(owner)
})

// Asterisks within backticks are plain text, and those without a partner stay as they were typed.
it.each([
  ['see `a*b*` and **this**', ['see ', 'code a*b*', ' and ', 'bold this']],
  ['2 * 3 **', ['2 * 3 **']],
  ['*a* b', ['italic a', ' b']],
])('reads the marks of %s', (text, runs) => {
  expect(splitMarks(text).map(({ text, mark }) => (mark ? `${mark} ${text}` : text))).toEqual(runs)
})

it('warns of no deal that was only just entered', () => {
  // Neither deal has any activity; only the age differs. A day without one is no reason to worry,
  // thirty days are.
  const worry = (days: number) => {
    const entered = deal({ createdAt: ago(days) })
    return worryOf(entered, computeDealHealth([entered], stages, []).get(entered.id)!)?.key
  }
  expect([worry(1), worry(30)]).toEqual([undefined, 'stale_activity'])
})

it('tells a deal’s story with the days in each stage', () => {
  const money = (value: number) => `$${value}`
  // Created 9 days ago, moved 6 days ago and won a day ago: 3 days in the first stage and 5 in the
  // second. The stage change carries no stageId, so its stage has to be found by the title, in
  // spite of the capitals.
  const entries = buildDealTimeline(
    deal({ createdAt: ago(9), outcome: 'won', closedAt: ago(1) }),
    stages,
    [activity({ type: 'stage_change', title: 'Moved to OFFER', scheduledAt: ago(6) })],
    {
      comments: [{ id: 'k', createdAt: ago(2), authorName: 'Ann', content: 'x'.repeat(121) }],
      attachments: [],
      money,
      fileSize: String,
    },
  )
  expect(entries.map(({ title, meta }) => [title, meta])).toEqual([
    ['Deal created', '3d in stage'],
    ['Moved to OFFER', '5d in stage'],
    ['Ann commented', undefined],
    ['Deal Won', undefined],
  ])
  expect(entries[1]!.stageColor).toBe('#000000')
  // The comment has 121 letters, one more than is shown before it is cut.
  expect(entries[2]!.detail).toBe(`${'x'.repeat(120)}...`)
})

it('notices when a customer goes quiet', () => {
  const engagement = (lastOpenAt: string | null, lastClickAt: string | null = null) => ({
    score: 0,
    emailsSent: 1,
    emailsOpened: 1,
    emailsClicked: 0,
    emailsReplied: null,
    lastOpenAt,
    lastClickAt,
    lastReplyAt: null,
  })
  // Each pair of days stands on the two sides of a limit: 3 is still active, 7 still cooling and
  // 14 still cold.
  const levels = [3, 4, 7, 8, 14, 15].map(
    (days) => computeEngagementDecay(engagement(ago(days)), [], now.getTime()).level,
  )
  expect(levels).toEqual(['active', 'cooling', 'cooling', 'cold', 'cold', 'dormant'])
  // The latest sign counts, so a click of yesterday makes up for a mail last opened 20 days ago.
  expect(computeEngagementDecay(engagement(ago(20), ago(1)), [], now.getTime()).level).toBe(
    'active',
  )
  const score = computeDealEngagementScore(
    deal({ expectedCloseDate: addDays(today, 3) }),
    [],
    undefined,
    [],
    now.getTime(),
  )
  expect(score).toMatchObject({ activityScore: 0, velocityScore: 100, trend: 'declining' })
})

it('narrows, sorts and groups a board', () => {
  const deals = [
    deal({ id: 'a', probability: 70, labels: ['cold', 'hot'], expectedCloseDate: '2027-02-01' }),
    deal({ id: 'b', probability: 0, labels: ['nobody-knows'], priority: 'urgent' }),
    deal({ id: 'c', probability: 40, title: 'Bridge', expectedCloseDate: '2027-01-01' }),
  ]
  const ids = (list: readonly Deal[]) => list.map(({ id }) => id).join('')
  const narrowed = (filters: object) => ids(filterBoardDeals(deals, { ...noFilters, ...filters }))
  // A search of blanks alone filters nothing.
  expect(narrowed({ searchQuery: '  ' })).toBe('abc')
  expect(narrowed({ searchQuery: 'bridge' })).toBe('c')
  expect(narrowed({ engagementLevel: ['hot', 'none'] })).toBe('ab')
  expect(narrowed({ probabilityMin: 10 })).toBe('ac')
  // Deal b has no date and comes last, even with the latest date first.
  expect(ids(sortStageDeals(deals, 'date-desc'))).toBe('acb')
  // The urgent one leads; a and c are equally important and keep their order.
  expect(ids(sortStageDeals(deals, 'priority'))).toBe('bac')
  // Deal a has two labels but stands in one group only, that of the first, so it isn't shown
  // twice.
  expect(groupings.label(deals).map(({ key, deals: held }) => [key, ids(held)])).toEqual([
    ['cold', 'a'],
    ['_unlabeled', 'c'],
  ])
})

it('compares values on a board in one currency', () => {
  const deals = [
    deal({ id: 'a', value: 900 }),
    deal({ id: 'b', value: 100_000, currency: 'JPY' }),
    deal({ id: 'c', value: 950, currency: 'XTS' }),
  ]
  const rates: Record<string, number> = { USD: 1, JPY: 0.007 }
  // In dollars a is worth 900 and b 700, though its bare number is far larger. c has no rate: any
  // bound leaves it out, and without bounds it is shown.
  const within = (valueMin?: number, valueMax?: number) =>
    filterBoardDeals(deals, { ...noFilters, valueMin, valueMax }, ({ value, currency }) =>
      currency in rates ? value * rates[currency]! : undefined,
    ).map(({ id }) => id)
  expect([within(800), within(0, 800), within()]).toEqual([['a'], ['b'], ['a', 'b', 'c']])
})

it('leaves out settings that no screen can show', () => {
  const goal = { id: 'g', type: 'revenue', period: 'monthly', target: 5 }
  // Lists lose only their bad entries, but a series with a bad step goes as a whole. A currency
  // that isn't a code falls back to the usual one. The last key is one that plain objects inherit,
  // so a careless lookup would take it for a setting.
  const settings = readDealSettings([
    { key: 'goals', value: [null, goal, { id: 'h' }] },
    { key: 'winReasons', value: ['Price', 7] },
    { key: 'followUpSequences', value: [{ id: 's', name: 'S', steps: [null] }] },
    { key: 'currency', value: 'dollars' },
    { key: 'dealRotDays', value: 30 },
    { key: 'constructor', value: 1 },
  ])
  expect(settings).toEqual({
    ...usualSettings,
    goals: [goal],
    winReasons: ['Price'],
    dealRotDays: 30,
  })
})

it('fills a template, and leaves other braces alone', () => {
  // Field names are matched with their case, so {Deal.title} stays as it is, and so does {x},
  // which is no field.
  const filled = fillMergeFields(
    '{contact.firstName}: {deal.title}, {deal.closeDate} {Deal.title} {x}',
    {
      deal: deal({ contactName: 'Ida {deal.title}', expectedCloseDate: '2026-03-05' }),
      stages,
      sender: 'Ann',
      today,
      money: String,
      // Marks the day, so that the result shows it went through this function.
      writeDay: (day) => `on ${day}`,
    },
  )
  expect(filled).toBe('Ida: Roof, on 2026-03-05 {Deal.title} {x}')
  // Braces without a known prefix may be meant as text and pass. An unknown field of a deal and
  // doubled braces are named in the message.
  expect(mergeFieldProblem('{deal.title} {x}')).toBeUndefined()
  expect(mergeFieldProblem('{deal.title}, less {deal.discount}, {{name}}')).toContain(
    ' {deal.discount}, {{name}}:',
  )
})

it('reads what rules and series do, step by step', () => {
  // Where there are workflowSteps, the plain actions are not read, so "Not this" must not turn up.
  // One day and two hours become 26 hours in one wait, and a single condition becomes a list
  // joined by "and".
  const steps = readRuleSteps({
    workflowSteps: [
      { type: 'wait', delayDays: 1, delayHours: 2 },
      {
        type: 'condition',
        condition: { field: 'value', operator: 'greater_than', value: 5 },
        trueBranch: [{ type: 'action', actionType: 'change_label', config: { label: 'hot' } }],
      },
    ],
    actions: [{ type: 'log_activity', config: { title: 'Not this' } }],
  })
  expect(steps.map(({ id, do: task }) => [id, task])).toEqual([
    ['1', { type: 'wait', milliseconds: 26 * 3_600_000 }],
    [
      '2',
      {
        type: 'condition',
        logic: 'and',
        conditions: [{ field: 'value', operator: 'greater_than', value: 5 }],
      },
    ],
  ])
  // The id tells the path: the first step in the yes branch of step 2.
  expect(steps[1]!.yes).toEqual([{ id: '2y1', do: { type: 'change_label', value: 'hot' } }])
  // A delay becomes a wait of its own before the mail, and a delay of 0 becomes none. The second
  // mail is kept although it has neither subject nor body.
  const mails = readRuleSteps({
    steps: [{ subject: 'A', body: 'B', delayDays: 0 }, { delayDays: 2 }],
  })
  expect(mails.map(({ do: { type } }) => type)).toEqual(['mail', 'wait', 'mail'])
})
