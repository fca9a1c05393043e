import { tidy } from '../number.ts'

/** What the log says of one investor's money. */
export interface LoggedMoney {
  /** The newest commitment, which stands in place of what was promised before. */
  commitment?: { id: string; amount: number }
  /** All wires together; nothing before the first one. */
  wired?: number
}

interface Entry {
  id: string
  type: string
  amount?: number | null
}

/** Adds up an investor's entries, of which the newest stand first. The database does the same as soon as they are stored. */
export function loggedMoney(entries: Iterable<Entry>): LoggedMoney {
  const logged: LoggedMoney = {}
  for (const { id, type, amount } of entries) {
    if (typeof amount !== 'number') continue
    if (type === 'commitment') logged.commitment ??= { id, amount }
    if (type === 'wire_received') logged.wired = tidy((logged.wired ?? 0) + amount)
  }
  return logged
}

interface Entered {
  committedAmount?: number | null
  wiredAmount?: number | null
}

/** What was promised and what arrived: by what was entered with the investor, and by the log. */
export function moneyOf(
  { committedAmount, wiredAmount }: Entered,
  { commitment, wired }: LoggedMoney = {},
) {
  return {
    committedAmount: commitment?.amount ?? committedAmount ?? undefined,
    wiredAmount:
      wired === undefined ? (wiredAmount ?? undefined) : tidy(wired + (wiredAmount ?? 0)),
  }
}
