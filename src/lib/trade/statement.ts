import type { Day } from '../day.ts'
import { exactSum } from '../number.ts'

/** Something that changed what is owed: a document, or below 0 what was paid or credited. */
export interface AccountMove {
  date: Day
  what: string
  /** Of the document that it is about. */
  number: string
  currency: string
  amount: number
}

export interface StatementRow extends AccountMove {
  balance: number
}

/** An account in one currency: what was owed before the period, each move in it, and what is owed after. */
export function statementOf(
  moves: readonly AccountMove[],
  currency: string,
  { from, before = 0 }: { from?: Day; before?: number } = {},
) {
  const own = moves.filter((move) => move.currency === currency)
  const isEarlier = (move: AccountMove) => from !== undefined && move.date < from
  const forward = exactSum([before, ...own.filter(isEarlier).map(({ amount }) => amount)])
  let balance = forward
  const rows = own
    .filter((move) => !isEarlier(move))
    .map((move): StatementRow => {
      balance = exactSum([balance, move.amount])
      return { ...move, balance }
    })
  return { forward, rows, closing: balance }
}
