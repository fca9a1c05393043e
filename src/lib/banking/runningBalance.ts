import type { Day } from '../day.ts'
import { exactSum } from '../number.ts'

interface Movement {
  date: Day
  amount: number
  txn_type: 'debit' | 'credit'
  /** Banks write it beside each line, beside each day's last one, or not at all. */
  balance: number | null
}

export interface BalanceCheck {
  /** So many balances could be compared with the lines before them, */
  compared: number
  /** and so many of them say something else. */
  wrong: number
  /** The first of those. */
  first?: { date: Day; told: number; counted: number }
  /** What the account held in the end. */
  closing?: number
}

export const signedAmount = ({ amount, txn_type }: Pick<Movement, 'amount' | 'txn_type'>) =>
  txn_type === 'credit' ? amount : -amount

/** Whether a file's own balances follow from its amounts, line by line. */
export function followBalances(lines: readonly Movement[]): BalanceCheck {
  const check: BalanceCheck = { compared: 0, wrong: 0 }
  let held: number | undefined
  for (const line of lines) {
    const counted = held === undefined ? undefined : exactSum([held, signedAmount(line)])
    held = line.balance ?? counted
    if (counted === undefined || line.balance === null) continue
    check.compared += 1
    if (Math.abs(counted - line.balance) < 0.0005) continue
    check.wrong += 1
    check.first ??= { date: line.date, told: line.balance, counted }
  }
  return held === undefined ? check : { ...check, closing: held }
}
