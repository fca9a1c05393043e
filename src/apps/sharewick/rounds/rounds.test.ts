import { describe, expect, it } from 'vitest'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import { planRoundClose } from '#lib/equity/planRoundClose.ts'
import type { Capital } from '../parts/useCapTable.ts'
import type { FundingRound } from '../records/rounds.ts'
import type { SafeInstrument } from '../records/safes.ts'
import {
  type ClosingForm,
  closingForm,
  newClass,
  outcomeOfClosing,
  proposeClosing,
  requestOf,
} from './closingProposal.ts'
import { poolDilution } from './poolDilution.ts'
import { fillRoundForm, formOfRound, readRoundForm } from './roundForm.ts'
import { restsOn } from './takeBackClosing.ts'

const seriesA = {
  id: 'round',
  name: 'Series A',
  status: 'open',
  raised_amount: 5_000_000,
  pre_money_valuation: 20_000_000,
  post_money_valuation: 25_000_000,
  pool_increase_shares: 0,
  lead_investor: 'Northwind Capital',
  notes: 'Led by Northwind',
} as FundingRound

describe('the terms of a round', () => {
  it('takes from a term sheet only what is still empty', () => {
    const form = { ...formOfRound({ ...seriesA, raised_amount: 0 }), name: 'A' }
    const filled = fillRoundForm(
      form,
      {
        name: 'Series A',
        raised_amount: 6_000_000,
        pre_money_valuation: 1,
        discount_percent: 0,
        round_date: 'March 3, 2027',
        status: 'closed',
      },
      seriesA,
    )
    expect(filled).toMatchObject({
      count: 3,
      form: {
        name: 'A',
        raised_amount: '6000000',
        pre_money_valuation: '20000000',
        discount_percent: '0',
        round_date: '2027-03-03',
        status: 'open',
      },
    })
    const safes = fillRoundForm(formOfRound(), { valuation_cap: 9_000_000, discount_percent: 20 })
    expect(safes).toMatchObject({ count: 2, form: { type: 'convertible' } })
  })

  it('keeps a closed round closed, and prices out of a convertible one', () => {
    const closed = { ...seriesA, status: 'closed' }
    expect(readRoundForm({ ...formOfRound(closed), status: 'open' }, closed).status).toBe('closed')
    expect(readRoundForm(formOfRound(seriesA), seriesA)).toMatchObject({
      post_money_valuation: 25_000_000,
      notes: 'Led by Northwind',
    })
    const convertible = { ...formOfRound(seriesA), type: 'convertible', valuation_cap: '9000000' }
    expect(readRoundForm(convertible as never, seriesA)).toMatchObject({
      pre_money_valuation: 0,
      post_money_valuation: 0,
      valuation_cap: 9_000_000,
      notes: 'Round type: convertible\nLed by Northwind',
    })
  })
})

describe('closing a round', () => {
  const safe = (id: string, investment_amount: number, terms: Partial<SafeInstrument> = {}) =>
    ({
      id,
      investor_name: id,
      investor_email: null,
      investment_amount,
      valuation_cap: 10_000_000,
      cap_type: 'post_money',
      status: 'outstanding',
      archived_at: null,
      ...terms,
    }) as SafeInstrument
  const today = '2027-06-30'
  const maya = { id: 'maya', name: 'Maya Chen', type: 'founder', shares: 8_500_000 }
  const records = { shareholders: [maya as Capital['shareholders'][number]] }
  const capital = {
    ...records,
    table: buildCapTable({ ...records, today }),
    shareClasses: [],
    grants: [],
    warrants: [],
    roundEntries: [],
    safes: [safe('Harbor', 1_000_000), safe('Lena', 500_000)],
  }
  const sharesAfter = (form: ClosingForm, round: FundingRound, company = capital) =>
    outcomeOfClosing(form, round, company, { optionPoolAuthorized: 0, today })?.table
      .fullyDilutedShares
  const propose = (form: ClosingForm, round = seriesA, safes = capital.safes) =>
    proposeClosing(form, round, { ...capital, safes }, '2027-06-30')

  it('works the price, the new shares and the conversions out from the terms', () => {
    // The SAFEs hold 10 % and 5 % of 10,000,000 shares, so a share costs 20,000,000 / 10,000,000.
    const form = closingForm(seriesA, capital)
    const proposal = propose(form)
    expect(proposal).toMatchObject({
      price: '2',
      shares: '2500000',
      lines: [{ shares: '1000000', price: '1' }, { shares: '500000' }],
    })
    expect(sharesAfter(form, seriesA)).toBe(12_500_000)
    expect(requestOf(form, proposal, seriesA)).toMatchObject({
      new_investor: { name: 'Northwind Capital', shares: 2_500_000, invested_amount: 5_000_000 },
      share_class_id: null,
      new_class_name: 'Series A Preferred',
    })
  })

  it('puts what was entered first, and finds it again after a refusal', () => {
    const entered = {
      ...closingForm(seriesA, capital),
      needsApproval: true,
      safes: { Harbor: { converts: false }, Lena: { shares: '510000' } },
    }
    const proposal = propose(entered)
    const request = requestOf(entered, proposal, seriesA)
    expect(request.safe_decisions).toMatchObject([{ safe_id: 'Lena', shares: 510_000 }])
    const again = closingForm(seriesA, capital, request)
    expect(again).toMatchObject({ needsApproval: true, classId: newClass })
    expect(requestOf(again, propose(again), seriesA)).toEqual(request)
  })

  it('leaves a SAFE outstanding that is younger than the round', () => {
    const round = { ...seriesA, round_date: '2027-03-01' }
    const safes = ['2027-03-01', '2027-03-02'].map((issue_date) =>
      safe(issue_date, 1, { issue_date }),
    )
    const { lines } = propose(closingForm(round, capital), round, safes)
    expect(lines.map((line) => line.converts)).toEqual([true, false])
  })

  it('leaves a note outstanding until the round is large enough for it', () => {
    const note = safe('Note', 100_000, { qualified_financing_threshold: 6_000_000 })
    expect(propose(closingForm(seriesA, capital), seriesA, [note]).lines[0]?.converts).toBe(false)
  })

  it('gives a most favored SAFE the cap of a later note, also while that one stays outstanding', () => {
    const first = safe('First', 500_000, {
      valuation_cap: null,
      is_mfn: true,
      issue_date: '2026-01-01',
    })
    const later = safe('Later', 100_000, {
      issue_date: '2026-06-01',
      qualified_financing_threshold: 6_000_000,
    })
    // 5 % of all shares, and not 500,000 at the round's price.
    const { lines } = propose(closingForm(seriesA, capital), seriesA, [first, later])
    expect(lines).toMatchObject([{ shares: '447368', source: 'cap' }, { converts: false }])
  })

  it('counts after a down round what the cap table will count', () => {
    const seen = { updated_at: '2027-06-01T00:00:00Z' }
    const prices = { original_issue_price: 2, conversion_price: 2, anti_dilution: 'full_ratchet' }
    const stock = { authorized_shares: 0, issued_shares: 1_000_000, ...seen }
    const seed = { id: 'seed', name: 'Seed', class_type: 'preferred', ...stock, ...prices }
    const angel = { type: 'angel', share_class_id: 'seed', shares: 1_000_000, ...seen }
    const records = {
      today: '2027-06-30',
      shareClasses: [seed],
      shareholders: [{ id: 'ada', name: 'Ada', ...angel }],
      grants: [],
      warrants: [],
    }
    const lists = { ...records, safes: [], roundEntries: [] }
    const company = { ...lists, table: buildCapTable(records) } as unknown as Capital
    const round = { ...seriesA, price_per_share: 1, raised_amount: 500_000 }
    expect(sharesAfter(closingForm(round, company), round, company as never)).toBe(2_500_000)
  })

  it('books a SAFE in euros at the price that someone enters in the company’s currency', () => {
    const safes = [safe('Harbor', 1_000_000, { currency: 'EUR' })]
    const close = (form: ClosingForm) =>
      planRoundClose(
        requestOf(form, propose(form, seriesA, safes), seriesA),
        {
          today: '2027-06-30',
          shareClasses: [],
          shareholders: [],
          grants: [],
          warrants: [],
          safes,
          rounds: [{ ...seriesA, updated_at: '' }],
        },
        () => crypto.randomUUID(),
      )
    const form = closingForm(seriesA, capital)
    expect(close(form).problem).toBe('Enter what Harbor pays per share, in the company’s currency.')
    // A tenth of all shares, 8,500,000 / 0.9 of them.
    const { plan } = close({ ...form, safes: { Harbor: { price: '1.2' } } })
    expect(plan?.shareholders[0]).toMatchObject({ shares: 944_444, invested_amount: 1_133_332.8 })
  })

  it('says what it lacks instead of guessing', () => {
    const unpriced = { ...seriesA, pre_money_valuation: 0 }
    expect(propose(closingForm(unpriced, capital), unpriced).problem).toContain('price per share')
    const greedy = [safe('Greedy', 10_000_000)]
    expect(propose(closingForm(seriesA, capital), seriesA, greedy).problem).toContain(
      'whole company',
    )
  })
})

it('counts what a larger pool takes from the founders once', () => {
  const round = { baselineFdShares: 8e6, newRoundShares: 2e6, poolIncreaseShares: 1e6 }
  const { poolPercent, founders } = poolDilution({ ...round, founderShares: 6e6 })
  expect([poolPercent, founders?.before, founders?.after].map((part) => part?.toFixed(1))).toEqual([
    '9.1',
    '75.0',
    '54.5',
  ])
  expect(poolDilution({ ...round, founderShares: 0 }).founders).toBeUndefined()
  // A pool that is there already grows, and its whole size counts.
  const grown = poolDilution({ ...round, founderShares: 6e6, currentPoolShares: 1.2e6 })
  expect(grown).toMatchObject({ poolShares: 2.2e6, poolPercent: 20, founders })
})

it('names the next round that rests on one whose closing is taken back', () => {
  const round = (id: string, round_date: string | null) => ({ id, name: id, round_date })
  const rounds = [round('C', '2027-03-01'), round('B', '2026-06-01'), round('Seed', '2025-01-01')]
  const ledger = ['B', 'C'].map((round_id) => ({
    ...{ id: round_id, round_id, shares: 5, transaction_type: 'issuance' },
  }))
  const named = (of: string) =>
    /^ (\w+) came later/.exec(
      restsOn(rounds.find(({ id }) => id === of)!, rounds, ledger as never),
    )?.[1]
  expect(['Seed', 'B', 'C'].map(named)).toEqual(['B', 'C', undefined])
})
