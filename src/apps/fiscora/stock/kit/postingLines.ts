import { roundTo } from '#lib/number.ts'

export interface PostingLine {
  account_id: string
  debit: number
  credit: number
  description: string
}

const roundMoney = (amount: number) => roundTo(amount, 2)

/** Sums by account, in the order in which the accounts first appear. */
export function sumByAccount(parts: readonly [accountId: string, amount: number][]) {
  const sums = new Map<string, number>()
  for (const [id, amount] of parts) sums.set(id, roundMoney((sums.get(id) ?? 0) + amount))
  return sums
}

export const postingLines = (
  side: 'debit' | 'credit',
  sums: ReadonlyMap<string, number>,
  description: string,
): PostingLine[] =>
  [...sums]
    .filter(([, amount]) => amount > 0)
    .map(([account_id, amount]) => ({
      account_id,
      debit: side === 'debit' ? amount : 0,
      credit: side === 'credit' ? amount : 0,
      description,
    }))
