import { read } from '@e965/xlsx'
import { describe, expect, it } from 'vitest'
import { workTime } from '../../../../tests/ground/workTime.ts'
import { buildReconciliationWorkbook } from './buildReconciliationWorkbook.ts'
import { sumUpDesk } from './deskSums.ts'
import { readReconciliationReport, reconciliationWorkbookName } from './reconciliationReport.ts'
import { type ComparedLine, type MatchSuggestion, scoreBankMatch } from './scoreBankMatch.ts'
import {
  checkReconciliationSignOff,
  checkReopenAllowed,
  describeSignOffCheck,
  validateReconciliationDraft,
  validateStatementFile,
} from './signOff.ts'
import { pickAutoMatches, suggestMatches } from './suggestMatches.ts'
import { buildTransferFromPair, scoreTransferMatch, type TransferLeg } from './transferMatch.ts'

const line = (id: string, more: Partial<ComparedLine> = {}): ComparedLine => ({
  id,
  date: '2024-03-05',
  amount: 120,
  txn_type: 'debit',
  ...more,
})

describe('matching', () => {
  const rent = { reference: 'INV-7', description: 'rent march office' }
  it.each([
    [
      rent,
      { reference: 'inv-7 ', description: 'rent march' },
      1,
      'same date, reference matches, description very similar',
    ],
    [{}, { date: '2024-03-07' }, 0.65, '±2d'],
    [{}, { date: '2024-04-05' }, 0.5, '>14d apart'],
    [{}, { amount: '120.00' }, 0.75, 'same date'],
  ])('scores %o beside %o', (more, other, score, reasons) => {
    const match = scoreBankMatch(line('a', more), line('b', other))
    expect(match).toMatchObject({ score, reasons: ['amount matches', ...reasons.split(', ')] })
  })

  it.each([
    [{ txn_type: 'credit' }, 'opposite direction'],
    [{ amount: 120.02 }, 'amount differs by 0.02'],
    [{ id: 'a' }, 'same row'],
  ])('refuses %o', (other, reason) => {
    const match = scoreBankMatch(line('a'), line('b', other))
    expect(match).toMatchObject({ score: 0, kind: 'none', reasons: [reason] })
  })

  it('matches by itself what is sure, and each candidate once', () => {
    const best = (candidateId: string, score: number): MatchSuggestion => ({
      candidateId,
      score,
      kind: 'strong',
      reasons: [],
    })
    expect(
      pickAutoMatches([
        { bankLineId: 'late', best: best('x', 0.93) },
        { bankLineId: 'sure', best: best('x', 0.95), runnerUp: best('y', 0.5) },
        { bankLineId: 'close', best: best('y', 0.92), runnerUp: best('z', 0.85) },
        { bankLineId: 'weak', best: best('z', 0.89) },
      ]),
    ).toEqual([{ bankLineId: 'sure', candidateId: 'x', score: 0.95 }])
  })

  it('finds the two best among thousands at once', () => {
    const many = (prefix: string) =>
      Array.from({ length: 5000 }, (_, i) =>
        line(`${prefix}${i}`, { amount: (i + 1) / 100, reference: `R${i}` }),
      )
    const started = workTime()
    const suggested = suggestMatches(many('bank'), many('book'))
    expect(workTime() - started).toBeLessThan(1000)
    expect(
      suggested.every(
        ({ bankLineId, best }) => best?.candidateId === bankLineId.replace('bank', 'book'),
      ),
    ).toBe(true)
  })
})

describe('transfers', () => {
  const leg = (id: string, more: Partial<TransferLeg>): TransferLeg => ({
    ...line(id, { amount: 500, date: '2024-04-01' }),
    bank_account_id: id,
    ...more,
  })
  const paid = leg('x', { currency: 'eur', description: ' ' })
  const received = leg('y', { txn_type: 'credit', date: '2024-04-02', description: 'Transfer in' })

  it('makes one of two legs, whichever comes first', () => {
    expect(scoreTransferMatch(received, paid)).toMatchObject({ score: 0.8, dayDelta: 1 })
    const german = { ...received, description: 'SEPA Überweisung' }
    expect(scoreTransferMatch(german, paid)?.reasons).toContain('transfer keywords')
    expect(buildTransferFromPair(received, paid)).toEqual({
      from_bank_account_id: 'x',
      to_bank_account_id: 'y',
      transfer_date: '2024-04-01',
      amount: 500,
      reference: null,
      memo: 'Transfer in',
    })
  })

  it.each([
    { currency: 'USD' },
    { txn_type: 'debit' },
    { bank_account_id: 'x' },
    { date: '2024-04-20' },
  ])('sees none with %o', (more) =>
    expect(scoreTransferMatch(paid, { ...received, ...more })).toBeUndefined(),
  )
})

describe('signing off', () => {
  it.each([
    [0.01, 0, 'Ready to sign off'],
    [-0.01, 0, 'Ready to sign off'],
    [0.1 + 0.2 - 0.29, 0, 'Ready to sign off'],
    [0.011, 0, 'Difference of 0.01 exceeds tolerance'],
    [0, 1, '1 transaction(s) still unreconciled in the period'],
  ])('with a difference of %d and %d open lines', (difference, open, text) => {
    const txns = Array.from({ length: open }, () => ({ reconciled: false }))
    const check = checkReconciliationSignOff({ status: 'draft', difference, txns })
    expect(describeSignOffCheck(check)).toBe(text)
  })

  it('says everything that is wrong with a report', () => {
    const draft = { period_start: '2024-1-5', period_end: '2024-02-30', opening_balance: 'abc' }
    expect(validateReconciliationDraft(draft).map(({ message }) => message)).toEqual([
      'Bank account is required',
      'Period start must be YYYY-MM-DD',
      'Period end must be YYYY-MM-DD',
      'Opening balance must be a number',
    ])
    expect(
      validateReconciliationDraft({
        bank_account_id: 'a',
        period_start: '2024-02-29',
        period_end: '2024-02-01',
        opening_balance: '',
      }),
    ).toMatchObject([{ code: 'invalid_period' }])
  })

  it('takes a statement by its type or its name', () => {
    const scan = { name: 'scan.PDF', size: 1, type: '' }
    expect(validateStatementFile(scan)).toEqual([])
    expect(validateStatementFile({ ...scan, size: 30_000_000 })).toMatchObject([
      { message: 'Statement is 28.6 MB — limit is 25 MB' },
    ])
    expect(validateStatementFile({ ...scan, name: 'a.csv', size: 0 })).toHaveLength(2)
  })

  it('is reopened by an admin with a reason', () => {
    const report = {
      status: 'signed_off',
      hasActiveSignoff: true,
      isAdmin: true,
      reason: 'Bank error',
    }
    expect(checkReopenAllowed(report)).toEqual({ ok: true })
    for (const more of [{ isAdmin: false }, { reason: ' no ' }, { status: 'draft' }]) {
      expect(checkReopenAllowed({ ...report, ...more })).toMatchObject({ ok: false })
    }
  })
})

it('names the files of a report so that every system takes them', () => {
  expect(reconciliationWorkbookName('REC/2024/03', '2024-03-31')).toBe('REC-2024-03.xlsx')
  expect(reconciliationWorkbookName('', '2024-03-31')).toBe('recon-2024-03-31.xlsx')
})

it.each([
  ['KWD', 100.125, ['100.125', '0.005', '100.120', '1,200.000']],
  ['EUR', 100.1, ['100.10', '0.01', '100.09', '1,200.00']],
  ['JPY', 100, ['100', '0', '100', '1,200']],
])(
  'writes every amount in %s with all that the ledger keeps of it',
  async (currency, sale, written) => {
    const { bytes } = await buildReconciliationWorkbook(
      readReconciliationReport({
        report: { period_end: '2024-03-31', opening_balance: 1200 },
        account: { currency },
        lines: [
          { date: '2024-03-01', txn_type: 'credit', amount: sale },
          { date: '2024-03-02', txn_type: 'debit', amount: 0.005 },
        ],
      }),
    )
    const { Summary, 'Reconciled Lines': lines } = read(bytes).Sheets
    expect([lines!.D2.w, lines!.E3.w, lines!.D6.w, Summary!.B14.w]).toEqual(written)
  },
)

it('adds up a month that was opened again from the lines seen since', () => {
  const { header } = readReconciliationReport({
    report: {
      status: 'draft',
      opening_balance: 100,
      closing_balance: 175.3,
      ledger_balance: 175.3,
    },
    lines: [{ date: '2024-03-01', txn_type: 'credit', amount: 50.1 }],
  })
  expect(header).toMatchObject({ ledger_balance: 150.1, difference: 25.2 })
})

it('compares balances with what the bank told and what was seen beside it', () => {
  const line = (amount: number, more: object = {}) => ({
    ...{ id: String(amount), date: '2024-01-10', amount, txn_type: 'debit' },
    ...{ status: 'posted', is_reconciled: false, ...more },
  })
  const sums = sumUpDesk(
    [line(0.1), line(0.2), line(9, { status: 'excluded' }), line(5, { status: 'uncategorized' })],
    [
      line(40, { is_reconciled: true }),
      line(50),
      line(60, { date: '2024-02-01', is_reconciled: true }),
    ],
    { opening: 100, closing: 54.7, until: '2024-01-31' },
  )
  expect(sums).toMatchObject({ moneyOut: 45.3, difference: 0, open: 1 })
  expect(sums.outstanding.map(({ id }) => id)).toEqual(['50'])
})
