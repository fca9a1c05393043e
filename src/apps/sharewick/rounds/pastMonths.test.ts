/**
 * Two companies with the same rounds, SAFEs, grants and leavers. One enters everything right at once; the other closes
 * twice on wrong terms, takes it back, and corrects it weeks later. No past month may show which is which.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { addDays, addMonths, type Day, localToday } from '#lib/day.ts'
import { recordsOn } from '#lib/equity/capTableOn.ts'
import { allRows, buildCapTable } from '#lib/equity/fullyDiluted.ts'
import { buildInvestorUpdateModel, closedRounds } from '#lib/equity/investorUpdate.ts'
import { prepareExit } from '#lib/equity/scenarios/prepareExit.ts'
import { computeGrantFairValue, defaultAssumptions } from '#lib/grants/fairValue.ts'
import { buildRecognizedExpense } from '#lib/grants/recognizedExpense.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import { roundTo, sum } from '#lib/number.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import type { Capital } from '../parts/useCapTable.ts'
import type { FundingRound } from '../records/rounds.ts'
import { closingForm, type EnteredInvestor, proposeClosing, requestOf } from './closingProposal.ts'
import { closingRecords } from './closingRecords.ts'
import { joinRequest } from './joinRound.ts'

/**
 * One backend and one user serve every test here. The companies stay apart because each gets a
 * workspace of its own and all reads and edits are bound to its id.
 */
let backend: TestBackend
let ann: TestUser
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
})
afterAll(() => backend.close())

const today = localToday()
const person = { first_name: 'Ida', last_name: 'Holm', email: 'ida@example.com' }
/** 100 a month over four years. */
const options = {
  grant_date: '2026-01-15',
  vesting_start_date: '2026-01-15',
  vesting_period_months: 48,
  cliff_months: 0,
  vesting_schedule: 'monthly',
  grant_type: 'nso',
  status: 'vesting',
  shares_granted: 4800,
  strike_price: 0.5,
  grant_date_fmv: 1,
}

/** A company as its people work with it: the figures come from the screens' own rules. */
async function found(name: string) {
  const db = ann.client
  const workspaceId = await backend.workspace(ann)
  const companyId = await backend.company(ann, workspaceId, name)
  const own = { company_id: companyId }

  async function read() {
    // The cast lets one function read every table, with the row type named by the caller. Sorting
    // by id after the time keeps the order fixed for rows of the same moment, which matters to
    // undo, as it searches the ledger from its end.
    const list = async <T>(table: string): Promise<T[]> => {
      const { data, error } = await db
        .from(table as 'sharewick_safes')
        .select()
        .eq('company_id', companyId)
        .order('created_at')
        .order('id')
      if (error) throw error
      return data as T[]
    }
    const records = {
      shareholders: await list<Capital['shareholders'][number]>('sharewick_shareholders'),
      shareClasses: await list<Capital['shareClasses'][number]>('sharewick_share_classes'),
      grants: await list<Capital['grants'][number]>('sharewick_option_grants'),
      warrants: await list<Capital['warrants'][number]>('sharewick_warrants'),
      safes: await list<Capital['safes'][number]>('sharewick_safes'),
      rounds: await list<FundingRound>('sharewick_funding_rounds'),
      ledger: await list<Capital['roundEntries'][number]>('sharewick_transactions'),
    }
    // Entries that belong to a round are in the ledger and here as well. closingRecords joins the
    // two lists by id, so none counts twice.
    const roundEntries = records.ledger.filter(({ round_id }) => round_id !== null)
    const capital = { ...records, roundEntries, table: buildCapTable({ ...records, today }) }
    return { ...records, capital: capital as unknown as Capital }
  }

  // Gives undefined when the change went through and the server's reason when it was refused, so a
  // test can expect either. Nothing is thrown for a refusal that the server explains.
  async function change(what: object): Promise<string | undefined> {
    const { error } = await db.functions.invoke('sharewick-change-cap-table', {
      body: { companyId, change: what },
    })
    return error ? ((await error.context.json()) as { detail: string }).detail : undefined
  }

  // Reads everything anew, so each step starts from what the one before it has written. The whole
  // ledger is handed over, not only the entries since the round's day.
  async function worksheet(roundName: string) {
    const { capital, rounds, ledger } = await read()
    const round = rounds.find((row) => row.name === roundName)!
    return { round, records: closingRecords(round, capital, rounds, ledger, 0, today) }
  }

  // Rows go in one after the other and their ids come back in the same order, which callers rely
  // on when they pick a share class by its place.
  const insert = async (table: string, rows: object[]) => {
    const added: { id: string }[] = []
    for (const row of rows) {
      const { data, error } = await db
        .from(table as 'sharewick_safes')
        .insert({ ...own, ...row } as never)
        .select('id')
        .single()
      if (error) throw error
      added.push(data)
    }
    return added
  }
  // An empty condition changes all rows of the company in that table, which is how the only grant
  // is corrected further down.
  const edit = async (table: string, where: object, values: object) => {
    const { error } = await db
      .from(table as 'sharewick_safes')
      .update(values as never)
      .match({ ...own, ...where })
    if (error) throw error
  }

  // Her email is the one that the grants are made out to, while her last day is set on this
  // employee row.
  const { data: ida } = await db
    .from('crewden_employees')
    .insert({ workspace_id: workspaceId, hire_date: '2024-01-15', ...person })
    .select('id')
    .single()

  return {
    read,
    change,
    /** Somebody of the staff, who has no shares yet. */
    async grant(terms: object) {
      const given = { ...options, ...terms }
      const { error } = await db.rpc('sharewick_add_grants', {
        p_company_id: companyId,
        p_grants: [{ recipient_name: 'Ida Holm', recipient_email: person.email, ...given }],
      })
      if (error) throw error
    },
    async lastDay(p_last_day: Day) {
      const { error } = await db.rpc('crewden_leave', { p_employee_id: ida!.id, p_last_day })
      if (error) throw error
    },
    // Takes the company's first grant, so one must exist. Exercising has two steps, as for real
    // users: a request is stored, then approved by the server function that books it.
    async exercise(shares: number, exercise_date: Day) {
      const grant_id = (await read()).grants[0]!.id
      const asked = { grant_id, shares, exercise_date }
      const { data, error: refused } = await db
        .from('sharewick_exercise_requests')
        .insert({ ...own, ...asked })
        .select('id')
        .single()
      if (refused) throw refused
      const { error } = await db.functions.invoke('sharewick-exercise-action', {
        body: { action: 'approve', request_id: data.id },
      })
      if (error) throw new Error(await error.context.text())
    },
    insert,
    edit,
    /** Closes a round with the figures that its dialog shows, SAFEs left out if they are named. */
    async close(
      roundName: string,
      { without = [], investors }: { without?: string[]; investors?: EnteredInvestor[] } = {},
    ) {
      const { round, records } = await worksheet(roundName)
      // Looked up in the records before the round, where SAFEs that it had converted are
      // outstanding again and can be left out by name.
      const left = records.before.safes.filter((safe) => without.includes(safe.investor_name))
      const form = {
        ...closingForm(round, records.before),
        safes: Object.fromEntries(left.map(({ id }) => [id, { converts: false }])),
        ...(investors && { investors }),
      }
      // The form, the proposal and the request all start from the same earlier records. Mixing in
      // today's would let later warrants, grants or rounds change the shares.
      const request = requestOf(form, proposeClosing(form, round, records.before, today), round)
      return change({ type: 'round_close', request })
    },
    // Nothing is entered for the SAFEs, so whatever is still outstanding joins on the proposal's
    // own terms.
    async join(roundName: string) {
      const { round, records } = await worksheet(roundName)
      return change({ type: 'round_close', request: joinRequest(round, records, {}) })
    },
    async takeBack(roundName: string) {
      const { round } = await worksheet(roundName)
      return change({ type: 'round_reopening', roundId: round.id })
    },
    /** Undoes one entry of the ledger, the last that fits. */
    async undo(type: string, holder: string) {
      const { shareholders, ledger } = await read()
      const holders = shareholders.filter((row) => row.name === holder).map(({ id }) => id)
      // An entry that was reversed once must not be picked again. After several closings the
      // ledger holds more than one issuance to the same holder, and only the latest is still in
      // force.
      const undone = new Set(ledger.map((entry) => entry.reversed_transaction_id))
      const entry = ledger.findLast(
        ({ id, transaction_type, shareholder_id }) =>
          transaction_type === type && !undone.has(id) && holders.includes(shareholder_id ?? ''),
      )!
      return change({ type: 'reversal', transactionId: entry.id })
    },
  }
}
type Company = Awaited<ReturnType<typeof found>>

/**
 * It has no price, so that follows from the valuation. The 8,000,000 founder shares and the pool
 * of 500,000 are 85 % of 10,000,000, the SAFEs being the rest, which makes 2.00 a share and
 * 2,500,000 shares for the lead.
 */
const seriesA = {
  name: 'Series A',
  status: 'open',
  round_date: '2026-03-16',
  raised_amount: 5_000_000,
  pre_money_valuation: 20_000_000,
  lead_investor: 'Northwind Capital',
  pool_increase_shares: 500_000,
  pool_timing: 'post_money',
}
/**
 * Here the price is given: 1,800,000 / 0.90 = 2,000,000 shares. Being below 2.00, it sets off the
 * full ratchet of Series A.
 */
const seriesB = {
  name: 'Series B',
  status: 'open',
  round_date: '2026-09-15',
  raised_amount: 1_800_000,
  price_per_share: 0.9,
  lead_investor: 'Pine Partners',
}
const post = { cap_type: 'post_money', valuation_cap: 10_000_000 }
const harbor = { investor_name: 'Harbor', investment_amount: 1_000_000, issue_date: '2025-06-02' }
const lena = { investor_name: 'Lena', investment_amount: 500_000, issue_date: '2025-07-01' }

const warrant = { holder_name: 'Bank', shares: 100_000, strike_price: 2, issue_date: '2026-06-01' }

/** What both have before the first round. Their Series A is protected against a cheaper one. */
async function begin({ insert }: Company) {
  const stock = { authorized_shares: 0 }
  const classes = await insert('sharewick_share_classes', [
    { ...stock, name: 'Common' },
    { ...stock, name: 'Series A', class_type: 'preferred', anti_dilution: 'full_ratchet' },
    { name: 'Pool', class_type: 'option_pool', authorized_shares: 500_000 },
  ])
  const founder = { type: 'founder', share_class_id: classes[0]!.id }
  await insert('sharewick_shareholders', [
    { ...founder, name: 'Maya', shares: 5_000_000 },
    { ...founder, name: 'Tom', shares: 3_000_000 },
  ])
  // The class of Series A, which both companies must give to that round for its protection to
  // apply.
  return classes[1]!.id
}

/**
 * The model company: every step is taken once, with the final terms and in the order of the dates.
 */
async function rightAtOnce() {
  const company = await found('Right')
  const share_class_id = await begin(company)
  await company.insert('sharewick_safes', [
    { ...post, ...harbor },
    { ...post, ...lena },
  ])
  await company.insert('sharewick_funding_rounds', [{ ...seriesA, share_class_id }, seriesB])
  expect(await company.close('Series A')).toBeUndefined()
  await company.insert('sharewick_warrants', [warrant])
  await company.grant({})
  await company.lastDay('2026-07-20')
  await company.exercise(300, '2026-08-10')
  expect(await company.close('Series B')).toBeUndefined()
  return company
}

/**
 * Ends with the same facts as the other company, but by detours. The order of the steps matters,
 * since several of them are only allowed, or only refused, in the state that the earlier ones
 * leave.
 */
async function wrongAtFirst() {
  const company = await found('Wrong')
  const share_class_id = await begin(company)
  await company.insert('sharewick_safes', [
    { ...post, ...harbor },
    { ...post, ...lena, valuation_cap: 8_000_000 },
  ])
  // What came after the round is there already when it is closed.
  await company.insert('sharewick_warrants', [warrant])
  // HR first has her stay until autumn, and more than she asked for is exercised.
  await company.grant({ shares_granted: 5000 })
  await company.lastDay('2026-10-31')
  // Six months of 5,000 options over 48 are 625, so 450 can be exercised on that day.
  await company.exercise(450, '2026-08-10')

  // Both the valuation and the pool are too high, and Lena's cap of 8,000,000 is too low. Each is
  // corrected before the last closing of this round.
  const wrongA = { ...seriesA, pre_money_valuation: 26_000_000, pool_increase_shares: 900_000 }
  await company.insert('sharewick_funding_rounds', [{ ...wrongA, share_class_id }, seriesB])
  const correct = (round: string, values: object) =>
    company.edit('sharewick_funding_rounds', { name: round }, values)

  expect(await company.close('Series A')).toBeUndefined()
  expect(await company.takeBack('Series A')).toBeUndefined()
  // So cheap that the next round lowers nothing, which it does once this one is corrected.
  await correct('Series A', { pre_money_valuation: 6_000_000 })
  // 6,000,000 over more than 8,500,000 shares is a price under 0.71, so the 0.90 of Series B is no
  // cheaper round.
  expect(await company.close('Series A')).toBeUndefined()
  expect(await company.close('Series B')).toBeUndefined()
  // The second time, undoing the new money leads to the same.
  expect(await company.undo('issuance', 'Northwind Capital')).toBeUndefined()
  await correct('Series A', { pre_money_valuation: 20_000_000, pool_increase_shares: 500_000 })
  await company.edit('sharewick_safes', { investor_name: 'Lena' }, post)
  // Series B is closed at this point, so an earlier round is closed after a later one.
  expect(await company.close('Series A')).toBeUndefined()

  // Refused, and the reason names the round that has to go first. The refusal must leave
  // everything as it was, which the next two lines look at.
  expect(await company.takeBack('Series A')).toContain('Series B')
  const halfway = figuresOn(months.at(-1)!, await company.read()).held
  // The 2,500,000 shares that cost 2.00 convert at 0.90, so 2,500,000 × 2 / 0.9 = 5,555,556,
  // although Series B was closed before this price was corrected.
  expect(halfway).toContainEqual(['Northwind Capital', 2_500_000, 5_555_556])
  expect(await company.takeBack('Series B')).toBeUndefined()
  await correct('Series B', { price_per_share: 0.8 })
  expect(await company.close('Series B')).toBeUndefined()
  expect(await company.takeBack('Series B')).toBeUndefined()
  // Price, money and number of shares are set together: 1,800,000 buys 2,250,000 shares at 0.80
  // but 2,000,000 at 0.90.
  await correct('Series B', { price_per_share: 0.9, shares_issued: 0, raised_amount: 1_800_000 })
  expect(await company.close('Series B')).toBeUndefined()

  // One SAFE is taken out alone, corrected, and joins the round that it belongs to.
  expect(await company.undo('conversion', 'Lena')).toBeUndefined()
  await company.edit(
    'sharewick_safes',
    { investor_name: 'Lena' },
    { investor_email: 'l@example.com' },
  )
  // Only her SAFE is outstanding, so it joins alone. It must get 500,000 shares again, although
  // Series B has been closed since.
  expect(await company.join('Series A')).toBeUndefined()

  // The exercise goes first, then the leaving day and the grant are corrected, and only then are
  // the right 300 exercised on the same past day.
  expect(await company.undo('exercise', 'Ida Holm')).toBeUndefined()
  await company.lastDay('2026-07-20')
  await company.edit('sharewick_option_grants', {}, { shares_granted: 4800 })
  await company.exercise(300, '2026-08-10')
  return company
}

/**
 * The last days of 13 months, from 31 December 2025 to 31 December 2026, so the first one lies
 * before any round or grant.
 */
const months = Array.from({ length: 13 }, (_, i): Day => addDays(addMonths('2026-01-01', i), -1))

/** All that a company says of a day, without the ids of its rows. */
function figuresOn(day: Day, { capital, rounds, ledger }: Awaited<ReturnType<Company['read']>>) {
  // No round is named here, unlike in closingRecords, so those of the day count in full.
  const then = recordsOn(day, { ...capital, rounds }, ledger)
  const table = buildCapTable({ ...then, today: day })
  const held = allRows(table).map((row): [string, number, number] => [
    row.name,
    row.outstandingShares,
    row.totalSecurities,
  ])
  const past = { ...capital, ...then, table } as Capital
  const payAt = prepareExit(past, day)
  // The holders are taken out of the model and put back below as sorted text of name and shares,
  // because their ids differ between the two companies.
  const { allHolders, ...update } = buildInvestorUpdateModel({
    ...then,
    today: day,
    totalRaisedPriced: sum(closedRounds(then.rounds).map((round) => round.raised_amount)),
  })
  // Rows are sorted or keyed by name, so that the order of entry makes no difference. The expense
  // is that of the latest month up to the day, and undefined before the first.
  return {
    held: held.sort(([a], [b]) => a.localeCompare(b)),
    payouts: [3_000_000, 8_000_000, 40_000_000].map((price) =>
      Object.fromEntries(payAt(price)!.payouts.map(({ name, payout }) => [name, payout])),
    ),
    expense: buildRecognizedExpense(capital.grants.map(withTerms), defaultAssumptions).findLast(
      ({ monthKey }) => monthKey <= day.slice(0, 7),
    )?.cumulative,
    update: {
      ...update,
      holders: allHolders.map(({ name, shares }) => `${name} ${shares}`).sort(),
    },
  }
}

it('tells the same of every past month, whatever was wrong in between', async () => {
  const right = await (await rightAtOnce()).read()
  const wrong = await (await wrongAtFirst()).read()
  for (const day of months) {
    const figures = figuresOn(day, right)
    expect({ day, ...figuresOn(day, wrong) }).toEqual({ day, ...figures })

    // By hand. The SAFEs promise 10 % and 5 % of 10,000,000 shares, and a share costs 20,000,000 / 10,000,000.
    // The second round sells at 0.90, so shares of the first that cost 2.00 and 1.00 convert into more from then on.
    const [hasA, hasB] = [day >= seriesA.round_date, day >= seriesB.round_date]
    // Of 4,800 options, 600 had vested when she left; she exercised half of them, and had 90 days for it.
    const exercised = day >= '2026-08-10' ? 300 : 0
    const hasLeft = day > '2026-07-20'
    const granted = day < options.grant_date ? 0 : 4800
    // After 18 October the 300 options that she did not exercise are gone and only her 300 shares
    // are left. The pool's row below grows by as much, from 999,400 to 999,700.
    const hers = hasLeft ? (day <= '2026-10-18' ? 600 : 300) : granted
    const expected = [
      ['Maya', 5_000_000, 5_000_000],
      ['Tom', 3_000_000, 3_000_000],
      ...(hasA
        ? [
            ['Harbor', 1_000_000, hasB ? 1_111_111 : 1_000_000],
            ['Lena', 500_000, hasB ? 555_556 : 500_000],
          ]
        : []),
      ...(hasA ? [['Northwind Capital', 2_500_000, hasB ? 5_555_556 : 2_500_000]] : []),
      ...(hasB ? [['Pine Partners', 2_000_000, 2_000_000]] : []),
      ...(day >= warrant.issue_date ? [['Bank', 0, 100_000]] : []),
      ...(hers > 0 ? [['Ida Holm', exercised, hers]] : []),
      [expect.any(String), 0, (hasA ? 1_000_000 : 500_000) - hers],
    ]
    // arrayContaining accepts any order but also extra rows, so the length is checked as well.
    expect(figures.held).toEqual(expect.arrayContaining(expected))
    expect(figures.held).toHaveLength(expected.length)
  }
  // 600 of 4,800 options had vested when she left, so an eighth of the grant's value remains as
  // expense, with nothing left over from the 5,000 or the later leaving day.
  const worth = computeGrantFairValue(right.grants[0]!, defaultAssumptions).totalFairValue
  expect(figuresOn(months.at(-1)!, wrong).expense).toBe(roundTo((worth * 600) / 4800, 2))
  // 8,000,000 are shared among those who paid 8,300,000 and are paid first.
  const last = figuresOn(months.at(-1)!, wrong).payouts[1]
  // Northwind paid 5,000,000 of the 8,300,000 and Harbor 1,000,000, so they get 8,000,000 × 5 /
  // 8.3 and 8,000,000 × 1 / 8.3.
  expect(last).toMatchObject({ 'Northwind Capital': 4_819_277.11, Harbor: 963_855.42 })
})

/** The same numbers in every run, so that a failure can be looked into. */
function numbersFrom(seed: number) {
  // The products stay far below 2^53, so the arithmetic is exact. Seed 1 starts at 7,932 and goes
  // on to 382,885,572, which picks the first of three rounds.
  let state = seed * 7919 + 13
  return (below: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
}

// In each row the third round is cheaper than the second, so there is a price to lower. In the
// last row it is still dearer than the first.
it.each([
  [1, 'full_ratchet', [2, 3.1, 1.3]],
  [2, 'broad_based_wa', [2.37, 3.1, 0.7]],
  [3, 'narrow_based_wa', [1.3, 2, 0.9]],
  [4, 'broad_based_wa', [0.7, 2, 1.3]],
])(
  'ends the same in whatever order rounds are closed, taken back and corrected (%i, %s)',
  async (seed, anti_dilution, prices) => {
    const names = ['Series A', 'Series B', 'Series C']
    const days = ['2026-03-16', '2026-06-15', '2026-09-15']
    // What these bring buys no whole number of shares.
    const others = [
      [
        { name: 'Quill', amount: '700000' },
        { name: 'Reed', amount: '333333.33' },
      ],
      [],
      [],
    ]
    const begun = async (name: string) => {
      const company = await found(name)
      // Common comes first, so the class of a round is one place further on than the round itself.
      const kinds = ['common', ...names.map(() => 'preferred')]
      const classes = await company.insert(
        'sharewick_share_classes',
        kinds.map((class_type, i) => ({
          name: names[i - 1] ?? 'Common',
          class_type,
          anti_dilution,
        })),
      )
      const maya = { type: 'founder', name: 'Maya', shares: 5_000_000 }
      await company.insert('sharewick_shareholders', [{ ...maya, share_class_id: classes[0]!.id }])
      await company.insert('sharewick_safes', [{ ...post, ...harbor }])
      const rounds = names.map((round, i) => ({
        ...{ name: round, status: 'open', round_date: days[i], lead_investor: `Lead of ${round}` },
        ...{
          raised_amount: 3_000_000,
          price_per_share: prices[i],
          share_class_id: classes[i + 1]!.id,
        },
      }))
      await company.insert('sharewick_funding_rounds', rounds)
      return company
    }
    // Harbor may convert in Series A only, whatever the order, or its shares would depend on which
    // round closes first. The other investors are entered once; a repeated closing has to find
    // them by itself.
    const close = (company: Company, at: number, isFirst = true) =>
      company.close(names[at]!, {
        ...(at > 0 && { without: ['Harbor'] }),
        ...(isFirst && { investors: others[at] }),
      })

    const right = await begun('Right')
    for (const at of names.keys()) expect(await close(right, at)).toBeUndefined()

    const company = await begun('Wrong')
    const random = numbersFrom(seed)
    // The test's own record of each round, changed only when the server accepted a step.
    const state = names.map(() => ({ isClosed: false, isRight: false, isFirst: true }))
    const isDone = () => state.every(({ isClosed, isRight }) => isClosed && isRight)
    // At least nine steps are taken even if all is right sooner, and at most 100.
    for (let step = 0; step < 100 && !(step > 8 && isDone()); step++) {
      const at = random(names.length)
      const round = state[at]!
      if (round.isClosed) {
        // From step 13 on, a round that is closed correctly is left alone three times in four.
        // Otherwise the walk would keep undoing its own work and might not end.
        if (round.isRight && step > 12 && random(4) > 0) continue
        // A later round may have to go first.
        round.isClosed = (await company.takeBack(names[at]!)) !== undefined
      } else {
        // Up to step 5 about half of the closings use a wrong price, which is never one of the
        // right ones. Later closings are all correct, so the rounds can settle.
        const isRight = step > 5 || random(2) === 0
        const price_per_share = isRight ? prices[at] : [0.6, 1.7, 4][random(3)]
        await company.edit('sharewick_funding_rounds', { name: names[at] }, { price_per_share })
        // A refusal leaves the round open and a later step tries again, setting the price anew.
        if (await close(company, at, round.isFirst)) continue
        Object.assign(round, { isClosed: true, isRight, isFirst: false })
      }
    }
    // Without this, a walk that ran out of steps would be compared while still unfinished.
    expect(isDone()).toBe(true)

    const [one, other] = [await right.read(), await company.read()]
    for (const day of months) {
      expect({ day, held: figuresOn(day, other).held }).toEqual({
        day,
        held: figuresOn(day, one).held,
      })
    }
  },
)
