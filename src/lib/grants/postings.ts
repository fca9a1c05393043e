import { bookedDigits } from '#lib/currency.ts'
import { roundTo, sum, toNumber } from '#lib/number.ts'
import type { ExpenseMonth } from './expense.ts'

/** What these rules read of a posting that waits for, or has reached, the finance ledger. */
export interface JournalPosting {
  id: string
  kind: string
  scope: string
  period_year: number
  period_month: number
  amount: number
  currency: string
  status: string
  payload?: unknown
}

export type NewPosting = Omit<JournalPosting, 'id'>

export const postingEntryText = (kind: string): string =>
  kind === 'sbc_reversal' ? 'Dr APIC · Cr SBC Expense' : 'Dr SBC Expense · Cr APIC'

/** An amount for a month; a negative one takes expense back. Nothing to post gives nothing. */
export function sbcPosting(
  period: { year: number; month: number },
  amount: number,
  currency: string,
  payload: Record<string, unknown> = {},
): NewPosting | undefined {
  const rounded = roundTo(Math.abs(amount), bookedDigits(currency))
  if (!(rounded > 0)) return undefined
  return {
    kind: amount < 0 ? 'sbc_reversal' : 'sbc_expense',
    scope: 'period',
    period_year: period.year,
    period_month: period.month,
    amount: rounded,
    currency,
    status: 'pending',
    payload,
  }
}

const reversedId = ({ payload }: JournalPosting): unknown =>
  payload && typeof payload === 'object' && 'reverses' in payload ? payload.reverses : undefined

/** Only a posted expense can be reversed, and only once. */
export const canReverse = (posting: JournalPosting, postings: JournalPosting[]): boolean =>
  posting.kind === 'sbc_expense' &&
  posting.status === 'posted' &&
  !postings.some((other) => reversedId(other) === posting.id)

type Period = Pick<JournalPosting, 'period_year' | 'period_month'>

export const postingsOf = <Posting extends Period>(
  { period_year: year, period_month: month }: Period,
  postings: readonly Posting[],
): Posting[] =>
  postings.filter((posting) => posting.period_year === year && posting.period_month === month)

/** What a month's expense still lacks in the ledger, everything queued counted as on its way. */
export function unpostedExpense(
  month: Pick<ExpenseMonth, 'monthKey' | 'total'>,
  postings: readonly JournalPosting[],
): number {
  const [year = 0, number = 0] = month.monthKey.split('-').map(Number)
  const queued = postingsOf({ period_year: year, period_month: number }, postings).map(
    ({ kind, amount }) => (kind === 'sbc_reversal' ? -toNumber(amount) : toNumber(amount)),
  )
  return roundTo(month.total - sum(queued), 2)
}
