import type { Day } from '../../day.ts'
import { exactSum, tidy } from '../../number.ts'

interface DeskLine {
  id: string
  date: Day
  amount: number
  txn_type: string
  status: string
  is_reconciled: boolean
}

const waiting = ['uncategorized', 'ai_suggested', 'categorized']

/** Nobody has said yet what this line of the bank was. */
export const isOpenLine = ({ status }: Pick<DeskLine, 'status'>): boolean =>
  waiting.includes(status)

/**
 * How a statement's balances and lines agree: all that the bank told counts, and of the books' own lines those
 * that someone has seen on the statement.
 */
export function sumUpDesk(
  lines: readonly DeskLine[],
  postings: readonly DeskLine[],
  { opening, closing, until }: { opening: number; closing: number; until: Day },
) {
  const seen = postings.filter(({ date, is_reconciled }) => is_reconciled && date <= until)
  const outstanding = postings.filter(({ date, is_reconciled }) => !is_reconciled && date <= until)
  const counted = [...lines.filter(({ status }) => status !== 'excluded'), ...seen]
  const total = (type: string) =>
    exactSum(counted.filter(({ txn_type }) => txn_type === type).map(({ amount }) => amount))
  const [moneyIn, moneyOut] = [total('credit'), total('debit')]
  const reached = exactSum([opening, moneyIn, -moneyOut])
  return {
    moneyIn,
    moneyOut,
    /** Where the lines lead to from the opening balance. */
    reached,
    difference: tidy(exactSum([closing, -reached])),
    open: lines.filter(isOpenLine).length,
    seen,
    outstanding,
  }
}
