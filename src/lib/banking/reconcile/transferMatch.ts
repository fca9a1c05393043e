import { daysBetween } from '../../day.ts'
import { roundTo } from '../../number.ts'
import { type ComparedLine, haveSameReference, type MatchOptions } from './scoreBankMatch.ts'

export interface TransferLeg extends ComparedLine {
  bank_account_id: string
  currency?: string | null
}

export interface TransferSuggestion {
  counterpartId: string
  counterpartAccountId: string
  score: number
  amountDelta: number
  dayDelta: number
  reasons: string[]
}

// Whole words, by letters of any language: \b takes none in front of "Überweisung".
const transferWords =
  /(?<![\p{L}\p{N}])(transfer|xfer|trf|tfr|own account|internal|sweep|top.?up|überweisung|umbuchung|virement|traspaso|transferencia)(?![\p{L}\p{N}])|تحويل/iu

const currencyOf = ({ currency }: TransferLeg) => currency?.trim().toUpperCase()

/** Whether two lines of different accounts are money moved from the one to the other, and how surely. */
export function scoreTransferMatch(
  line: TransferLeg,
  other: TransferLeg,
  { amountTolerance = 0.01, maxDateWindowDays = 7 }: MatchOptions = {},
): TransferSuggestion | undefined {
  if (line.id === other.id || line.bank_account_id === other.bank_account_id) return undefined
  if ([line.txn_type, other.txn_type].sort().join() !== 'credit,debit') return undefined
  const [currency, otherCurrency] = [currencyOf(line), currencyOf(other)]
  if (currency && otherCurrency && currency !== otherCurrency) return undefined
  const difference = Math.abs(Number(line.amount) - Number(other.amount))
  const days = Math.abs(daysBetween(line.date, other.date))
  // A cent's difference may be a little more than a cent in floating point.
  if (!(difference <= amountTolerance + 1e-9 && days <= maxDateWindowDays)) return undefined

  let score = 0.5
  const reasons = ['opposite direction', 'amount matches']
  if (days === 0) score += 0.3
  else if (days <= 5) score += days <= 2 ? 0.2 : 0.1
  reasons.push(days === 0 ? 'same date' : `±${days}d`)
  if (haveSameReference(line, other)) {
    score += 0.15
    reasons.push('reference matches')
  }
  if ([line, other].some(({ description }) => transferWords.test(description ?? ''))) {
    score += 0.1
    reasons.push('transfer keywords')
  }
  return {
    counterpartId: other.id,
    counterpartAccountId: other.bank_account_id,
    score: roundTo(Math.min(1, score), 2),
    amountDelta: roundTo(difference, 3),
    dayDelta: days,
    reasons,
  }
}

export const transferTier = (score: number) =>
  score >= 0.95 ? 'exact' : score >= 0.75 ? 'strong' : 'possible'

/** The transfer that two legs make, from the account that paid to the one that received. */
export function buildTransferFromPair(a: TransferLeg, b: TransferLeg) {
  const [from, to] = a.txn_type === 'debit' ? [a, b] : [b, a]
  const amount = Number(from.amount)
  if (from.txn_type !== 'debit' || to.txn_type !== 'credit' || !(amount > 0 && amount < Infinity)) {
    return undefined
  }
  const first = (field: 'reference' | 'description') =>
    from[field]?.trim() || to[field]?.trim() || null
  return {
    from_bank_account_id: from.bank_account_id,
    to_bank_account_id: to.bank_account_id,
    transfer_date: [from.date, to.date].sort()[0]!,
    amount: roundTo(amount, 3),
    reference: first('reference'),
    memo: first('description'),
  }
}
