import { describe, expect, it } from 'vitest'
import {
  buildAccountTree,
  moveMistake,
  nextAccountCode,
  normalizeAccountCodeSettings,
  validateAccountDraft,
} from './accounts.ts'
import { accountTemplates, planAccountTemplate } from './accountTemplates.ts'
import {
  type FormLine,
  preflightJournalPosting,
  setLineAmount,
  validateJournalEntry,
} from './journal.ts'
import { clampSequence, previewNumber } from './numbering.ts'
import { validateLockRequest } from './periodLocks.ts'

const codes = (issues: { code: string }[]) => issues.map(({ code }) => code)

describe('accounts', () => {
  const account = (id: string, code: string | null, parent: string | null = null) => ({
    id,
    code,
    name: `Account ${id}`,
    parent_account_id: parent,
    account_type: 'asset',
  })
  const accounts = [account('a', ' 1000 '), account('b', '1010', 'a'), account('c', 'AB', 'b')]

  it.each([
    [{ name: '  ' }, 'Account name is required'],
    [{ name: ` ${'x'.repeat(120)} ` }, undefined],
    [{ name: 'x'.repeat(121) }, 'Account name is too long (max 120 chars)'],
    [{ name: 'x', account_type: 'income' }, 'Invalid account type'],
    [{ name: 'x', code: 'ab ' }, 'Account code "ab" is already used by "Account c"'],
  ])('checks %o', (draft, message) => {
    expect(validateAccountDraft(accounts, draft)).toBe(message)
  })

  it('lets an account keep its own code, and never stand below itself', () => {
    expect(validateAccountDraft(accounts, { name: 'x', code: '1000' }, 'a')).toBeUndefined()
    expect(moveMistake(accounts, 'a', 'c')).toBe('Cannot move into a descendant.')
    expect(moveMistake(accounts, 'c', 'a')).toBeUndefined()
    expect(buildAccountTree(accounts.slice(1)).map(({ id, depth }) => [id, depth])).toEqual([
      ['b', 0],
    ])
  })

  it('proposes the next code at the length of the others', () => {
    expect(nextAccountCode(accounts, 'asset')).toBe('1020')
    expect(nextAccountCode(accounts, 'revenue')).toBe('4000')
    const padded = [account('a', '0010'), account('b', '0020')]
    expect(nextAccountCode(padded, 'asset')).toBe('0030')
    expect(normalizeAccountCodeSettings({ step: 2.7 }).step).toBe(2)
    expect(normalizeAccountCodeSettings({ step: -1 }).step).toBe(10)
  })

  it('gives each starter chart codes of its own, and finds what a company has already', () => {
    for (const { key, accounts: own } of accountTemplates) {
      expect(new Set(own.map(({ code }) => code)).size, key).toBe(own.length)
      // Documents without an account, and their tax, go to the first of their kind.
      const first = (type: string, sub?: string) =>
        own.find((each) => each.account_type === type && (!sub || each.sub_type === sub))?.code
      expect([first('revenue'), first('liability', 'other_current_liability')]).toEqual([
        '4000',
        '2200',
      ])
    }
    const plan = planAccountTemplate('general', [{ id: 'a', code: ' 1000', name: 'Till' }])
    expect(plan.rows[0]).toMatchObject({ existingName: 'Till', resolution: 'skip' })
    expect([plan.toMerge, plan.toAdd]).toEqual([1, plan.rows.length - 1])
  })
})

describe('journal entries', () => {
  const line = (debit: number, credit: number, account_id: string | null = 'a') => ({
    account_id,
    debit,
    credit,
  })

  it.each([
    [[], ['empty']],
    [[line(100, 0)], ['too_few_lines', 'unbalanced']],
    [
      [line(50, 50), line(0, 0, null)],
      ['two_sided_line', 'missing_account', 'zero_line'],
    ],
    [[line(0.1, 0), line(0.2, 0), line(0, 0.3)], []],
  ])('checks what was typed: %j', (lines, expected) => {
    expect(codes(validateJournalEntry(lines))).toEqual(expected)
  })

  it.each([
    ['JPY', 1.5, ['too_fine', 'too_fine']],
    ['USD', 1.005, ['too_fine', 'too_fine']],
    ['KWD', 1.005, []],
    [undefined, 1.005, []],
  ])('refuses what the books would round: %s %d', (currency, amount, expected) => {
    expect(codes(validateJournalEntry([line(amount, 0), line(0, amount)], currency))).toEqual(
      expected,
    )
  })

  it('says all that keeps an entry from being posted', () => {
    const asset = { account_type: 'asset' } as const
    const accountsById = new Map([
      ['a', { ...asset, name: 'Cash', is_active: true, control_type: null }],
      ['r', { ...asset, name: 'Receivables', is_active: false, control_type: 'ar' }],
    ])
    const rest = { accountsById, companyBaseCurrency: 'USD' }
    const issues = preflightJournalPosting({
      ...rest,
      entry: { currency: 'eur', exchange_rate: 0 },
      lines: [line(5, 0, 'r'), { ...line(0, 4, 'gone'), currency: 'USD' }],
      periodLock: { isLocked: true, reason: 'Q1' },
      duplicatePostedEntryId: '12345678-9',
    })
    expect(issues.map(({ message }) => message)).toEqual([
      'Line 1: "Receivables" is archived.',
      'Line 1: "Receivables" is a AR control account — pick a contact.',
      'Line 2: account no longer exists.',
      'Line 2: currency USD differs from entry currency EUR.',
      'Foreign-currency entry (EUR) needs a valid exchange rate to USD.',
      'Debits (5.00) must equal credits (4.00).',
      'Period is locked (Q1). Unlock the period or change the entry date.',
      'This source document is already posted (journal 12345678…). Reverse the existing entry instead of posting again.',
    ])
    const posted = { ...rest, entry: { workflow_status: 'posted' }, lines: [] }
    expect(codes(preflightJournalPosting(posted))).toEqual(['wrong_status', 'no_lines'])
  })

  it('balances the only line without an amount', () => {
    const form = (...amounts: [number, number][]): FormLine[] =>
      amounts.map(([debit, credit], i) => ({
        _key: String(i),
        account_id: null,
        description: null,
        debit,
        credit,
      }))
    const amounts = (lines: FormLine[]) => lines.map(({ debit, credit }) => [debit, credit])
    const entered = (lines: FormLine[], value: number) =>
      amounts(setLineAmount(lines, '0', 'debit', value))
    expect(entered(form([0, 0], [0, 0]), 100)).toEqual([
      [100, 0],
      [0, 100],
    ])
    expect(entered(form([0, 0], [0, 0], [0, 0]), 100)).toEqual([
      [100, 0],
      [0, 0],
      [0, 0],
    ])
    expect(entered(form([0, 70], [0, 100.1], [0, 0]), 0.3)).toEqual([
      [0.3, 0],
      [0, 100.1],
      [99.8, 0],
    ])
    expect(entered(form([0, 0], [0, 0]), 0)).toEqual([
      [0, 0],
      [0, 0],
    ])
  })
})

it('shows the number that comes next', () => {
  const format = { prefix: 'INV', separator: '-', next_number: 42, padding: 5, suffix: '' }
  const preview = (reset_cadence: 'never' | 'yearly' | 'monthly') =>
    previewNumber({ ...format, reset_cadence }, '2027-02-03', 4)
  expect([preview('never'), preview('yearly'), preview('monthly')]).toEqual([
    'INV-00042',
    'INV-2026-00042',
    'INV-2027-02-00042',
  ])
  expect(clampSequence({ next_number: 0, padding: 15 })).toEqual({ next_number: 1, padding: 10 })
})

it.each([
  ['31/03/2024', ['invalid_date']],
  ['2024-03-31', ['before_existing_lock']],
  ['2024-04-30', ['duplicate_active']],
  ['2024-05-02', ['future_date', 'duplicate_active']],
])('refuses to close the books through %s', (lock_through_date, expected) => {
  const existing = [{ lock_through_date: '2024-03-31', is_active: true }]
  const today = '2024-05-01'
  expect(codes(validateLockRequest({ lock_through_date, existing, today }))).toEqual(expected)
  const lifted = [{ ...existing[0]!, is_active: false }]
  expect(validateLockRequest({ lock_through_date: today, existing: lifted, today })).toEqual([])
})
