import { beforeEach, describe, expect, it } from 'vitest'
import type { CapTablePlan, Planned } from './capTablePlan.ts'
import { capTableProblems } from './capTableProblems.ts'
import { convertAtRound } from './conversion.ts'
import { buildCapTable } from './fullyDiluted.ts'
import { planRoundClose } from './planRoundClose.ts'
import type { EquityTransaction, OptionGrant, SafeInstrument, Stored, Warrant } from './records.ts'
import { planReopening } from './reopenRound.ts'
import { planReversal } from './reverseTransaction.ts'
import { roundCloseRequest } from './roundClose.ts'
import { planTransfer, type ShareTransfer } from './transferShares.ts'
import { planWarrantExercise } from './warrants.ts'

const today = '2027-06-30'
const seen = { updated_at: '2027-06-01T00:00:00Z' }

function sampleCompany() {
  const founder = { type: 'founder', share_class_id: 'common', ...seen }
  const stock = { authorized_shares: 20_000_000, issued_shares: 0, ...seen }
  const capped = {
    valuation_cap: 10_000_000,
    cap_type: 'post_money',
    status: 'outstanding',
    ...seen,
  }
  const warrant: Stored<Warrant> = {
    id: 'warrant',
    holder_name: 'Harbor Ventures',
    share_class_id: 'a',
    shares: 10_000,
    strike_price: 1.5,
    status: 'outstanding',
    ...seen,
  }
  return {
    today,
    shareClasses: [
      { id: 'common', name: 'Common', class_type: 'common', ...stock, issued_shares: 8_000_000 },
      { id: 'a', name: 'Series A', class_type: 'preferred', ...stock },
      { id: 'pool', name: 'Pool', class_type: 'option_pool', ...stock, authorized_shares: 490_000 },
    ],
    shareholders: [
      { id: 'maya', name: 'Maya Chen', shares: '5000000', ...founder },
      { id: 'tom', name: 'Tom Weber', shares: 3_000_000, ...founder },
    ],
    safes: [
      { id: 'harbor', investor_name: 'Harbor Ventures', investment_amount: 1_000_000, ...capped },
      { id: 'lena', investor_name: 'Lena Ortiz', investment_amount: 500_000, ...capped },
    ] as Stored<SafeInstrument>[],
    rounds: [
      {
        id: 'round',
        name: 'Series A',
        status: 'open',
        pre_money_valuation: 20_000_000,
        lead_investor: ' Northwind Capital ',
        pool_increase_shares: 250_000,
        pool_target_share_class_id: 'pool',
        ...seen,
      },
    ],
    warrants: [warrant],
    grants: [] as Stored<OptionGrant>[],
    transactions: [] as EquityTransaction[],
  }
}

let company: ReturnType<typeof sampleCompany>
let ids: number
const newId = () => `new-${++ids}`

beforeEach(() => {
  company = sampleCompany()
  ids = 0
})

/** Writes a plan as the database does, and checks what must hold after every change. */
function write<Plan extends CapTablePlan>({ plan, problem }: Planned<Plan>): Plan {
  if (!plan) throw new Error(problem)
  const merge = <Row extends { id: string }>(rows: Row[], writes: { id: string }[]) => {
    const changed = new Map(writes.map((row) => [row.id, row]))
    const kept = rows.map((row) => ({ ...row, ...changed.get(row.id) }))
    const known = new Set(rows.map(({ id }) => id))
    return [...kept, ...writes.filter(({ id }) => !known.has(id))] as Row[]
  }
  company = {
    ...company,
    shareClasses: merge(company.shareClasses, plan.shareClasses),
    shareholders: merge(company.shareholders, plan.shareholders),
    safes: merge(company.safes, plan.safes),
    rounds: merge(company.rounds, plan.rounds),
    warrants: merge(company.warrants, plan.warrants),
    transactions: [
      ...company.transactions,
      ...plan.transactions.map((row) => ({ created_at: today, ...row, id: newId() })),
    ],
  }
  expect(capTableProblems(company)).toEqual([])
  return plan
}

const holdings = () =>
  company.shareholders.map(({ name, share_class_id, shares }) => [name, share_class_id, +shares])

function closeRound(preMoney = 20_000_000, newClassName?: string) {
  const { fullyDilutedShares } = buildCapTable(company)
  const conversion = convertAtRound(company.safes, {
    sharesBefore: fullyDilutedShares,
    preMoney,
    asOf: today,
  })!
  const decisions = conversion.conversions.map(({ id, shares, pricePerShare }) => ({
    safe_id: id,
    seen: seen.updated_at,
    shares,
    price_per_share: pricePerShare,
    shareholder_name: company.safes.find((safe) => safe.id === id)!.investor_name,
    shareholder_email: null,
  }))
  const newMoney = {
    raisedAmount: '5000000',
    pricePerShare: String(conversion.pricePerShare),
    shares: '2500000',
    shareClassId: newClassName ? null : 'a',
    newClassName,
  }
  const request = roundCloseRequest(company.rounds[0]!, decisions, newMoney, false)
  return write(planRoundClose(request, company, newId))
}

describe('closing a round', () => {
  it('closes today what was planned for later, since its shares are there from today', () => {
    const plannedFor = (round_date: string) => {
      company = sampleCompany()
      company.rounds = company.rounds.map((round) => ({ ...round, round_date }))
      return closeRound().rounds[0]
    }
    expect(plannedFor('2027-08-15')).toMatchObject({ round_date: today })
    expect(plannedFor('2027-07-01')).toMatchObject({ round_date: '2027-07-01' })
  })

  it('ranks a new class beside the first of the others, and its series with it', () => {
    Object.assign(company.shareClasses[1]!, { seniority: 3 })
    closeRound(undefined, 'Series B')
    expect(company.shareClasses.slice(3)).toMatchObject([
      { name: 'Series B', seniority: 3 },
      { name: 'Series B-1', seniority: 3 },
    ])
  })

  it('converts two SAFEs, adds the new money and grows the pool', () => {
    // 8,000,000 shares, 490,000 in the pool and 10,000 in a warrant are 85 % of 10,000,000: the
    // SAFEs hold 10 % and 5 %.
    // They paid half the round's price, and get no more than that back in a sale: a series of its own.
    Object.assign(company.shareClasses[1]!, { seniority: 3 })
    const plan = closeRound()
    const series = company.shareClasses[3]!.id
    expect(holdings()).toEqual([
      ['Maya Chen', 'common', 5_000_000],
      ['Tom Weber', 'common', 3_000_000],
      ['Harbor Ventures', series, 1_000_000],
      ['Lena Ortiz', series, 500_000],
      ['Northwind Capital', 'a', 2_500_000],
    ])
    expect(company.shareClasses).toMatchObject([
      { issued_shares: 8_000_000 },
      { issued_shares: 2_500_000, original_issue_price: 2 },
      { authorized_shares: 740_000 },
      { name: 'Series A-1', issued_shares: 1_500_000, original_issue_price: 1, seniority: 3 },
    ])
    expect(plan.rounds).toMatchObject([
      { status: 'closed', price_per_share: 2, post_money_valuation: 25_000_000 },
    ])
    expect(plan.safes).toMatchObject([
      { id: 'harbor', status: 'converted', converted_shares: 1_000_000, seen: seen.updated_at },
      { id: 'lena', status: 'converted', converted_shares: 500_000 },
    ])
    expect(plan.snapshot?.snapshot_data).toMatchObject({
      totalShares: 12_000_000,
      rounds: [{ status: 'closed', raised: 5_000_000, valuation: 25_000_000 }],
    })
  })

  it('is refused a second time, and when a SAFE is decided twice', () => {
    const request = roundCloseRequest(
      company.rounds[0]!,
      Array(2).fill({
        safe_id: 'lena',
        seen: seen.updated_at,
        shares: 1,
        price_per_share: 1,
        shareholder_name: 'Lena',
      }),
      { raisedAmount: 0, pricePerShare: 0, shares: 0, shareClassId: 'a' },
      false,
    )
    expect(planRoundClose(request, company, newId).problem).toContain('no longer outstanding')
    closeRound()
    const again = { ...request, safe_decisions: [] }
    expect(planRoundClose(again, company, newId).problem).toBe('Series A is already closed.')
  })

  it('books a note with the interest that converts with it', () => {
    const note = { principal_amount: 500_000, interest_rate: 8, issue_date: '2026-06-30' }
    company.safes = company.safes.map((safe) => (safe.id === 'lena' ? { ...safe, ...note } : safe))
    closeRound()
    const entry = company.transactions.find(({ instrument_id: id }) => id === 'lena')
    expect(entry?.total_amount).toBe(540_000)
  })

  it('enters a round that closed earlier on its own day', () => {
    company.rounds = company.rounds.map((round) => ({ ...round, round_date: '2026-12-15' }))
    closeRound()
    const days = company.transactions.map(({ created_at }) => created_at.slice(0, 10))
    expect(days).toEqual(['2026-12-15', '2026-12-15', '2026-12-15'])
  })

  it('keeps all that was typed when the SAFEs need approval first', () => {
    const money = { raisedAmount: 100, pricePerShare: 0.1, shares: 3, shareClassId: 'a' }
    const round = { ...company.rounds[0]!, lead_investor: null, pre_money_valuation: 0 }
    const decision = {
      safe_id: 'lena',
      seen: seen.updated_at,
      shares: 1,
      price_per_share: 1,
      shareholder_name: 'Lena Ortiz',
      shareholder_email: null,
    }
    expect(roundCloseRequest(round, [decision], money, true)).toMatchObject({
      needs_approval: true,
      new_investor: { name: 'Series A — Lead', shares: 3, invested_amount: 0.3 },
      round_terms: { raised_amount: 100, shares_issued: 3, post_money_valuation: 0 },
    })
    expect(roundCloseRequest(round, [], money, true).needs_approval).toBe(false)
  })

  it('takes nothing from its own class for a cheaper round that came before', () => {
    Object.assign(company.shareClasses[1]!, { anti_dilution: 'full_ratchet' })
    const effects = { conversion_prices: [], pool: null }
    const seed = { id: 'seed', name: 'Seed', status: 'closed', round_date: '2026-01-15', ...seen }
    const terms = { price_per_share: 0.5, shares_issued: 100, closing_effects: effects }
    company.rounds.push({ ...company.rounds[0]!, ...seed, ...terms } as never)
    closeRound()
    expect(company.shareClasses[1]).toMatchObject({ conversion_price: 2 })
  })

  it('lowers the conversion price of a protected class in a down round', () => {
    Object.assign(company.shareClasses[0]!, { anti_dilution: 'full_ratchet', conversion_price: 3 })
    closeRound()
    expect(company.shareClasses[0]).toMatchObject({ conversion_price: 2 })
  })
})

describe('moving shares', () => {
  const sale: ShareTransfer = {
    mode: 'transfer',
    sellerId: 'maya',
    buyerId: 'tom',
    shares: 100_000,
    pricePerShare: 1.005,
  }
  const transfer = (change: Partial<ShareTransfer>) =>
    planTransfer({ ...sale, ...change }, company, { today, newId })

  it('gives a buyer who holds another class a row of their own for it', () => {
    closeRound()
    const buyerId = company.shareholders.find(({ name }) => name === 'Northwind Capital')!.id
    const { transactions } = write(transfer({ buyerId, date: '2027-05-04' }))
    expect(holdings().slice(4)).toEqual([
      ['Northwind Capital', 'a', 2_500_000],
      ['Northwind Capital', 'common', 100_000],
    ])
    expect(transactions).toMatchObject([
      {
        total_amount: 100_500,
        description: 'Secondary transfer: Maya Chen → Northwind Capital',
        created_at: '2027-05-04T12:00:00Z',
      },
    ])
  })

  it('sells on a day only what somebody had then and has had since', () => {
    const entry = { transaction_type: 'transfer', share_class_id: 'common', shares: 4_950_000 }
    const bought = {
      ...entry,
      id: '1',
      created_at: '2027-03-01T12:00:00Z',
      to_shareholder_id: 'maya',
    }
    const undone = { ...bought, id: '2', to_shareholder_id: null, from_shareholder_id: 'maya' }
    const sellWith = (since: EquityTransaction[]) =>
      planTransfer({ ...sale, date: '2027-02-01' }, company, { today, newId, since }).problem
    expect(sellWith([bought])).toContain('Maya Chen has had as few as 50,000 shares')
    expect(sellWith([bought, undone])).toBeUndefined()
  })

  it('lets the company buy shares back', () => {
    const { transactions } = write(transfer({ mode: 'repurchase', date: today }))
    expect(company.shareClasses[0]).toMatchObject({ issued_shares: 7_900_000 })
    expect(transactions[0]).toMatchObject({
      to_shareholder_id: null,
      description: 'Company repurchase from Maya Chen',
    })
    expect(transactions[0]).not.toHaveProperty('created_at')
  })

  it.each([
    [{ shares: 5_000_001 }, 'Maya Chen holds 5,000,000 shares.'],
    [{ shares: 0.5 }, 'Enter a whole number of shares.'],
    [{ buyerId: 'maya' }, 'Choose a buyer other than the seller.'],
    [{ pricePerShare: Number.NaN }, 'Enter a price of 0 or more.'],
  ])('refuses %o', (change, problem) => {
    expect(transfer(change)).toEqual({ problem })
  })

  it('exercises a warrant for its holder', () => {
    closeRound()
    const date = '2027-06-02'
    const exercise = (shares: number) =>
      planWarrantExercise(company.warrants[0]!, { shares, date }, company, { today, newId })
    write(exercise(4000))
    expect(holdings().at(-1)).toEqual(['Harbor Ventures', 'a', 4000])
    expect(company.shareholders.at(-1)).toMatchObject({ invested_amount: 6000 })
    const exercised_at = `${date}T12:00:00Z`
    expect(company.warrants).toMatchObject([{ status: 'partially_exercised', exercised_at }])
    expect(company.transactions.at(-1)).toMatchObject({ created_at: exercised_at })
    expect(exercise(6001).problem).toBe('Choose from 1 to 6,000 shares.')
    const younger = { ...company.warrants[0]!, issue_date: '2027-06-03' }
    const before = planWarrantExercise(younger, { shares: 1, date }, company, { today, newId })
    expect(before.problem).toContain('had not been issued yet')

    write(planReversal(company.transactions.at(-1)!, company, { newId }))
    expect(company.warrants).toMatchObject([{ status: 'outstanding', exercised_at: null }])
  })
})

it('issues what is left of a warrant that is paid for with shares, and gives all of it back', () => {
  const warrant = { ...company.warrants[0]!, exercise_type: 'net' }
  company.warrants = [warrant]
  const exercise = (fairValue: number) =>
    planWarrantExercise(warrant, { shares: 4000, fairValue }, company, { today, newId })
  expect(exercise(1.5).problem).toContain('nothing is left')
  // At 6.00, a quarter of the shares pays the strike price of 1.50.
  write(exercise(6))
  expect(holdings().at(-1)).toEqual(['Harbor Ventures', 'a', 3000])
  expect(company.transactions).toMatchObject([{ shares: 3000, total_amount: 0 }])
  expect(company.warrants).toMatchObject([{ shares_exercised: 4000 }])
  write(planReversal(company.transactions[0]!, company, { newId, shares: 750 }))
  expect(company.warrants).toMatchObject([{ shares_exercised: 3000 }])
  write(planReversal(company.transactions[0]!, company, { newId }))
  expect(company.warrants).toMatchObject([{ status: 'outstanding', shares_exercised: 0 }])
})

describe('reversing a transaction', () => {
  const reverse = (index: number, shares?: number) =>
    planReversal(company.transactions[index]!, company, { newId, shares })

  it('takes a sale back in parts until nothing is left', () => {
    const sale = { sellerId: 'maya', buyerId: 'tom', shares: 100, pricePerShare: 1 } as const
    write(planTransfer({ mode: 'transfer', ...sale }, company, { today, newId }))
    write(reverse(0, 40))
    expect(reverse(0, 61).problem).toBe('Choose from 1 to 60 shares.')
    write(reverse(0))
    expect(holdings()).toEqual(
      sampleCompany().shareholders.map((row) => [row.name, 'common', +row.shares]),
    )
    expect(reverse(0).problem).toBe('This transaction has been reversed.')
    expect(reverse(1).problem).toContain('is a reversal')
  })

  it('counts in whole yen, in parts as well', () => {
    const sale = { sellerId: 'maya', buyerId: 'tom', shares: 101, pricePerShare: 152.35 }
    const inYen = () => ({ ...company, digits: 0 })
    write(planTransfer({ mode: 'transfer', ...sale }, inYen(), { today, newId }))
    const [entry] = company.transactions
    const amounts = [33, 68].map(
      (shares) =>
        write(planReversal(entry!, inYen(), { newId, shares })).transactions[0]!.total_amount,
    )
    expect([entry!.total_amount, ...amounts]).toEqual([15_387, 5027, 10_360])
  })

  it('is refused when the seller is gone, rather than letting the shares vanish', () => {
    const sale = { sellerId: 'maya', buyerId: 'tom', shares: 100, pricePerShare: 1 } as const
    write(planTransfer({ mode: 'transfer', ...sale }, company, { today, newId }))
    company.transactions[0]!.from_shareholder_id = null
    expect(reverse(0).problem).toContain('no longer on the list')
  })

  it('makes a SAFE outstanding again, as a whole', () => {
    closeRound()
    expect(reverse(0, 10).problem).toBe('A conversion can only be reversed as a whole.')
    write(reverse(0))
    expect(company.safes[0]).toMatchObject({ status: 'outstanding', converted_shares: null })
    expect(company.shareholders[2]).toMatchObject({ shares: 0, invested_amount: 0 })
  })

  it('takes a closing back whole, once all of its new money goes', () => {
    Object.assign(company.shareClasses[0]!, { anti_dilution: 'full_ratchet', conversion_price: 3 })
    // The company has a pool, so the round needs to name none.
    Object.assign(company.rounds[0]!, { pool_target_share_class_id: null })
    closeRound()
    const [common, , pool] = company.shareClasses
    expect([common, pool]).toMatchObject([{ conversion_price: 2 }, { authorized_shares: 740_000 }])
    write(reverse(2, 1))
    expect(company.rounds).toMatchObject([{ status: 'closed' }])
    write(reverse(2))
    // The price followed from the valuation, and does so again when something was put right.
    expect(company.rounds).toMatchObject([{ status: 'open', price_per_share: 0, shares_issued: 0 }])
    expect(company.safes).toMatchObject([{ status: 'outstanding' }, { status: 'outstanding' }])
    expect(company.shareClasses).toMatchObject([
      { conversion_price: 3 },
      { issued_shares: 0, authorized_shares: 20_000_000 },
      { authorized_shares: 490_000 },
      { issued_shares: 0, authorized_shares: 0 },
    ])

    // Closed once more at half the price: the empty classes take what is sold now.
    company.rounds = company.rounds.map((round) => ({ ...round, pre_money_valuation: 10_000_000 }))
    closeRound(10_000_000)
    expect(company.shareClasses).toHaveLength(4)
    expect(company.shareClasses[1]).toMatchObject({ original_issue_price: 1 })
  })

  it('gives a class back the number of shares that it was authorized for', () => {
    const series = () => company.shareClasses.find(({ id }) => id === 'a')!
    Object.assign(series(), { authorized_shares: 1000 })
    closeRound()
    expect(series().authorized_shares).toBe(2_500_000)
    write(planReopening(company.rounds[0]!, company, newId))
    expect(series().authorized_shares).toBe(1000)
  })

  it('leaves a pool as large as it was that stands in the company’s profile', () => {
    const optionPoolAuthorized = 800_000
    const [round] = company.rounds
    company.shareClasses = company.shareClasses.filter((row) => row.class_type !== 'option_pool')
    const terms = { raisedAmount: 200, pricePerShare: 2, shares: 100, shareClassId: 'a' }
    const request = roundCloseRequest(round!, [], terms, false)
    write(planRoundClose(request, company, newId))
    // As it comes from a list: nothing says what its closing did, and no class stands for the pool.
    company.shareClasses = company.shareClasses.filter((row) => row.class_type !== 'option_pool')
    company.rounds = company.rounds.map((row) => ({ ...row, closing_effects: null }))
    write(planReopening(company.rounds[0]!, { ...company, optionPoolAuthorized }, newId))
    write(planRoundClose(request, { ...company, optionPoolAuthorized }, newId))
    expect(company.shareClasses.at(-1)).toMatchObject({ authorized_shares: 800_000 })
  })

  it('takes back one of several investors alone, with what they brought', () => {
    const others = [{ name: 'Quill', shares: 500_000, amount: 1_000_000 }]
    const money = { raisedAmount: 5_000_000, pricePerShare: 2, shares: 2_500_000 }
    const terms = { ...money, shareClassId: 'a', others }
    write(planRoundClose(roundCloseRequest(company.rounds[0]!, [], terms, false), company, newId))
    const bought = () => company.shareholders.map(({ name, shares }) => [name, Number(shares)])
    expect(bought()).toEqual(
      expect.arrayContaining([
        ['Northwind Capital', 2_000_000],
        ['Quill', 500_000],
      ]),
    )
    const quill = company.transactions.find((entry) => Number(entry.shares) === 500_000)!
    const { rounds } = write(planReversal(quill, company, { newId }))
    expect(bought()).toContainEqual(['Quill', 0])
    expect(rounds).toMatchObject([
      { status: 'closed', raised_amount: 4_000_000, shares_issued: 2_000_000 },
    ])
  })

  it('sells shares at another price than those of the class as a series', () => {
    Object.assign(company.shareClasses[1]!, { original_issue_price: 1.5 })
    company.shareholders.push({
      ...company.shareholders[0]!,
      id: 'fund',
      name: 'Fund',
      shares: 10,
      share_class_id: 'a',
    })
    company.shareClasses[1]!.issued_shares = 10
    closeRound()
    const series = company.shareClasses.find(({ name }) => name === 'Series A-2')
    expect(series).toMatchObject({
      original_issue_price: expect.closeTo(2, 4),
      issued_shares: 2_500_000,
    })
    expect(company.shareClasses[1]).toMatchObject({ original_issue_price: 1.5, issued_shares: 10 })
  })

  it('lets a SAFE that was corrected join its closed round again, in the same series', () => {
    closeRound()
    const before = structuredClone(company)
    write(reverse(1))
    const [, lena] = company.safes
    const decision = {
      safe_id: 'lena',
      seen: '2027-05-31T00:00:00Z',
      shares: 400_000,
      price_per_share: 1,
      shareholder_name: 'Lena Ortiz',
      shareholder_email: null,
    }
    const money = { raisedAmount: 0, pricePerShare: 2, shares: 0, shareClassId: 'a' }
    const join = (seen: string) => {
      const request = roundCloseRequest(company.rounds[0]!, [{ ...decision, seen }], money, false)
      return planRoundClose(request, { ...company, ledger: company.transactions }, newId)
    }
    expect(join(decision.seen).problem).toContain('changed the terms of Lena Ortiz')
    const plan = write(join(lena!.updated_at))
    expect(plan.snapshot).toBeUndefined()
    expect(company.shareClasses).toHaveLength(before.shareClasses.length)
    expect(company.shareClasses[3]).toMatchObject({ issued_shares: 1_400_000 })
  })

  it('names the later round that lowered the same conversion price', () => {
    const lowering = (before: number, after: number) => ({
      conversion_prices: [{ share_class_id: 'common', before, after }],
      pool: null,
    })
    const [first] = company.rounds
    Object.assign(company.shareClasses[0]!, { anti_dilution: 'full_ratchet', conversion_price: 3 })
    closeRound()
    const next = { ...first!, id: 'b', name: 'Series B', status: 'closed' }
    company.rounds.push({ ...next, closing_effects: lowering(2, 1) } as never)
    expect(reverse(2).problem).toBe(
      'Series B has lowered the conversion price of Common since. Take back that closing first.',
    )
  })

  it('is refused when the shares have moved on', () => {
    closeRound()
    const [harbor, lena] = company.shareholders.slice(2).map(({ id }) => id)
    const sale = { sellerId: harbor!, buyerId: lena, shares: 1, pricePerShare: 1 }
    write(planTransfer({ mode: 'transfer', ...sale }, company, { today, newId }))
    expect(reverse(0).problem).toBe('Harbor Ventures holds only 999,999 shares.')
    expect(reverse(2).problem).toBe(
      'Shares of this round have moved on. Undo this first: “Secondary transfer: Harbor Ventures → Lena Ortiz”.',
    )
  })
})
