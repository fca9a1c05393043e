import { describe, expect, it } from 'vitest'
import { boardTerm, readBoardConsent, votesNeeded } from './board.ts'
import { previewBulkChange, reassignedHolders } from './bulkChange.ts'
import { conversionEvents, formatAuditValue } from './history.ts'
import { holderSegments, withoutEmptied } from './holders.ts'
import type { EquityTransaction } from './records.ts'
import { classifyTransactionReversals, summarizeReversals } from './reversals.ts'
import { missingRoundFigures } from './rounds.ts'
import { readShareClassTerms, shareClassUse } from './shareClasses.ts'
import { readWarrantForm, type WarrantForm } from './warrants.ts'

describe('the warrant form', () => {
  const form: WarrantForm = {
    holder_name: ' Harbor ',
    holder_email: '',
    holder_shareholder_id: null,
    share_class_id: null,
    linked_round_id: null,
    shares: '1000',
    strike_price: '0',
    issue_date: '2027-01-01',
    expiration_date: '',
    exercise_type: 'cash',
    status: 'outstanding',
    shares_exercised: '',
    warrant_coverage_percent: '',
    notes: ' ',
  }
  const now = '2027-06-30T10:00:00Z'

  it.each([
    [{}, 'outstanding', null],
    [{ shares_exercised: '400' }, 'partially_exercised', now],
    [{ shares_exercised: '1000' }, 'exercised', now],
    [{ shares_exercised: '400', status: 'expired' }, 'expired', now],
  ])('%o is %s', (change, status, exercisedAt) => {
    const { values } = readWarrantForm({ ...form, ...change }, now)
    expect(values).toMatchObject({ status, exercised_at: exercisedAt, holder_name: 'Harbor' })
  })

  it('keeps the linked SAFE and the time of the exercise when something else is edited', () => {
    const existing = {
      shares_exercised: 400,
      exercised_at: '2027-02-01T00:00:00Z',
      linked_safe_id: 'safe',
    }
    const save = (shares_exercised: string) =>
      readWarrantForm({ ...form, shares_exercised }, now, existing).values
    expect(save('400')).toMatchObject(existing)
    expect(save('500')).toMatchObject({ linked_safe_id: 'safe', exercised_at: now })
  })

  it.each([
    [{ holder_name: ' ', shares: '' }, 'Holder name is required'],
    [{ shares: '0' }, 'Shares must be positive'],
    [{ strike_price: '' }, 'Strike price must be ≥ 0'],
    [{ shares_exercised: '1001' }, 'Exercised cannot exceed shares'],
  ])('refuses %o', (change, problem) => {
    expect(readWarrantForm({ ...form, ...change }, now)).toEqual({ problem })
  })
})

describe('share classes', () => {
  it('reads empty terms as their defaults', () => {
    const form = {
      anti_dilution: 'none',
      original_issue_price: '',
      conversion_price: '1.25',
      authorized_shares: '',
      liquidation_preference: '',
      participation_type: 'full',
      participation_cap: '3',
      seniority: '',
      votes_per_share: '',
    } as const
    expect(readShareClassTerms(form, { authorized_shares: 500 })).toEqual({
      anti_dilution: 'none',
      original_issue_price: null,
      conversion_price: 1.25,
      authorized_shares: 500,
      liquidation_preference: 1,
      participation_type: 'full',
      participation_cap: null,
      is_participating: true,
      seniority: 0,
      votes_per_share: 1,
    })
  })

  it('keeps a class that anything still refers to', () => {
    const nothing = { shareholders: [], rounds: [], grants: [], warrants: [], transactions: 0 }
    const empty = { id: 'a', issued_shares: 0 }
    const link = { id: '1', name: '', type: '', status: '', share_class_id: 'a', shares: 1 }
    const grant = { ...link, shares_granted: 1 }
    const archived = { ...link, archived_at: '2027-01-01' }
    expect(shareClassUse(empty, { ...nothing, shareholders: [archived] }).inUse).toBe(false)
    expect(shareClassUse({ ...empty, issued_shares: '1000' }, nothing).inUse).toBe(true)
    expect(shareClassUse(empty, { ...nothing, grants: [grant] }).inUse).toBe(true)
    expect(shareClassUse(empty, { ...nothing, transactions: 1 }).inUse).toBe(true)
    expect(
      shareClassUse(empty, { ...nothing, warrants: [{ ...link, holder_name: '' }] }).inUse,
    ).toBe(true)
  })
})

describe('reversals in the history', () => {
  const entry = (id: string, values: Partial<EquityTransaction>): EquityTransaction => ({
    id,
    transaction_type: 'issuance',
    shareholder_id: 'ann',
    share_class_id: 'common',
    shares: 1000,
    created_at: `2027-01-0${id}`,
    ...values,
  })
  const back = (id: string, of: string, shares: number) =>
    entry(id, { transaction_type: 'reversal', reversed_transaction_id: of, shares })

  it('counts every partial reversal', () => {
    const first = [entry('1', {}), back('2', '1', 900)]
    expect(classifyTransactionReversals(first)).toMatchObject([
      { status: 'partial', netShareClassDelta: 100 },
    ])
    const [pair] = classifyTransactionReversals([...first, back('3', '1', 100)])
    expect(pair).toMatchObject({ status: 'fully_reversed', netShareClassDelta: 0 })
    expect(pair?.reversals).toHaveLength(2)
    expect(pair?.netDeltaByShareholder).toEqual(new Map([['ann', 0]]))
  })

  it('lists transfers, untouched entries and orphans, newest first', () => {
    const sale = {
      transaction_type: 'transfer',
      from_shareholder_id: 'ann',
      to_shareholder_id: 'bob',
    }
    const pairs = classifyTransactionReversals([
      entry('1', { ...sale, shareholder_id: null }),
      back('2', 'deleted', 10),
    ])
    expect(pairs).toMatchObject([
      { status: 'orphan_reversal', netShareClassDelta: -10 },
      { status: 'unreversed', netShareClassDelta: 0, shareholderIds: ['ann', 'bob'] },
    ])
    expect(summarizeReversals(pairs)).toMatchObject({ orphans: 1, reversibilityRate: 0 })
    expect(summarizeReversals(pairs.slice(1)).reversibilityRate).toBe(1)
  })
})

describe('lists', () => {
  it('leave out what a person no longer holds beside what they do', () => {
    const row = (id: string, name: string, shares: number, archived_at: string | null = null) => ({
      id,
      name,
      shares,
      archived_at,
    })
    const rows = [row('a', 'Ada', 100), row('b', 'ada', 0), row('c', 'Bo', 0)]
    const archived = row('d', 'Ada', 0, '2027-01-01')
    expect(withoutEmptied([...rows, archived]).map(({ id }) => id)).toEqual(['a', 'c', 'd'])
  })

  it.each([
    ['vc', 0, undefined, ['investors']],
    ['entity', 0, undefined, ['entities']],
    [
      'employee',
      5,
      { kind: 'individual', roles: ['board_observer'] },
      ['shareholders', 'employees', 'board'],
    ],
  ])(
    'puts a holder of type %s with %i shares where they belong',
    (type, shares, profile, segments) => {
      expect([...holderSegments({ type, shares }, profile)]).toEqual(segments)
    },
  )

  it('previews a change of several holders', () => {
    const holder = (id: string, share_class_id: string | null) => ({
      id,
      name: id,
      type: 'angel',
      shares: 1,
      share_class_id,
    })
    const request = {
      label: 'Move to Common',
      patch: { share_class_id: 'c' },
      shareholders: [holder('1', 'c'), holder('2', null)],
      shareClasses: [{ id: 'c', name: 'Common' }],
    }
    expect(previewBulkChange(request)).toMatchObject([
      { anyChanged: false },
      { anyChanged: true, changes: [{ before: 'Unassigned', after: 'Common' }] },
    ])
    expect(reassignedHolders(request).map(({ id }) => id)).toEqual(['2'])
    const clear = { ...request, patch: { share_class_id: '' } }
    expect(reassignedHolders(clear).map(({ id }) => id)).toEqual(['1'])
  })

  it('says what a round still lacks', () => {
    const round = { id: '1', name: 'Seed', status: 'open' }
    expect(missingRoundFigures({ ...round, status: 'draft' }, false)).toEqual([])
    expect(missingRoundFigures(round, true)).toEqual(['raised', 'valuation cap', 'date'])
    expect(missingRoundFigures({ ...round, pre_money_valuation: 1 }, false)).toEqual([
      'raised',
      'price/share',
      'date',
    ])
  })

  it('shows audit values', () => {
    const names = new Map([['c', 'Common']])
    const show = (field: string, value: unknown) => formatAuditValue(field, value, names)
    expect([show('x', ''), show('x', true), show('x', 1234), show('x', { a: 1 })]).toEqual([
      '—',
      'Yes',
      '1,234',
      '{"a":1}',
    ])
    expect(show('share_class_id', 'c')).toBe('Common')
    expect(show('share_class_id', '12345678')).toBe('Unknown class (123456…)')
    expect(show('x', 'x'.repeat(125))).toBe(`${'x'.repeat(117)}…`)
  })

  it('lists a request and its decision, the newer first', () => {
    const request = {
      id: 'r',
      status: 'approved',
      created_at: '2027-01-01',
      decided_at: '2027-01-02',
    }
    const [decided, asked] = conversionEvents(
      [{ ...request, decided_by: 'u', decision_reason: 'fine' }],
      [{ user_id: 'u', display_name: 'Maya', email: null }],
    )
    expect(decided).toMatchObject({ id: 'r:approved', actor_name: 'Maya', reason: 'fine' })
    expect(asked).toMatchObject({ id: 'r:requested', reason: null })
    expect(conversionEvents([{ ...request, status: 'pending' }], [])).toHaveLength(1)
  })
})

describe('the board', () => {
  it.each([
    ['2027-09-28', 'ending', 90],
    ['2027-09-29', 'running', 91],
    ['2027-06-30', 'ending', 0],
    ['2027-06-29', 'expired', -1],
  ])('a term until %s is %s', (end, state, daysLeft) => {
    expect(boardTerm(end, '2027-06-30')).toEqual({ state, daysLeft })
  })

  it.each([
    ['simple_majority', 4, 3],
    ['two_thirds', 6, 4],
    ['three_quarters', 5, 4],
    ['unanimous', 3, 3],
  ] as const)('by %s, %i directors pass with %i votes', (threshold, directors, votes) => {
    expect(votesNeeded[threshold](directors)).toBe(votes)
  })

  it('leaves the stored meta of a consent alone and drops a subject the type has none for', () => {
    const consent = readBoardConsent({
      title: ' Grant ',
      description: '',
      subject_type: 'company',
      subject_id: 'left over',
      status: 'draft',
      effective_date: '',
      body_markdown: '',
      document_url: '',
      required_signers: 3,
      signers: [],
    })
    expect(consent).toMatchObject({ title: 'Grant', subject_id: null })
    expect(consent).not.toHaveProperty('meta')
  })
})
