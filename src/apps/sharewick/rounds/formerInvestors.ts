import { leadOf } from '#lib/equity/roundClose.ts'
import { exact, times, toDecimal } from '#lib/fraction.ts'
import { toNumber } from '#lib/number.ts'
import { isObject, readList } from '#lib/read.ts'
import { nameKey } from '#lib/text.ts'
import type { Capital } from '../parts/useCapTable.ts'
import type { FundingRound } from '../records/rounds.ts'
import type { EnteredInvestor } from './closingProposal.ts'

/** Who invested beside the lead in the closing that was taken back last: the round closes with them again. */
export function formerInvestors(
  round: FundingRound,
  { roundEntries, shareholders }: Pick<Capital, 'roundEntries' | 'shareholders'>,
): EnteredInvestor[] {
  if (round.status === 'closed') return []
  const own = roundEntries.filter(({ round_id }) => round_id === round.id)
  const money = new Set(
    own.filter((entry) => entry.transaction_type === 'issuance').map(({ id }) => id),
  )
  const back = own.filter((entry) => money.has(entry.reversed_transaction_id ?? ''))
  const last = back
    .map((entry) => entry.recorded_at)
    .sort()
    .at(-1)
  const together = back.filter(({ recorded_at }) => recorded_at === last)
  // Whoever invested alone was the lead, whatever the terms called them then.
  if (together.length < 2) return []

  const entered = readList(round.other_investors).filter(isObject)
  const holders = new Map(shareholders.map((holder) => [holder.id, holder]))
  const found = together.flatMap((entry) => {
    const holder = holders.get(entry.from_shareholder_id ?? entry.shareholder_id ?? '')
    if (!holder || nameKey(holder.name) === nameKey(leadOf(round))) return []
    // They paid for whole shares, and may have brought a little more.
    const price = toNumber(entry.price_per_share)
    const paid = toDecimal(times(exact(toNumber(entry.shares)), exact(price)), 2, 'up')
    const amount = entered
      .filter(({ name }) => nameKey(String(name)) === nameKey(holder.name))
      .map((one) => toNumber(one.amount))
      .find((brought) => brought >= paid && brought < paid + price)
    return [{ name: holder.name, email: holder.email, amount: String(amount ?? paid) }]
  })
  return found.sort((a, b) => toNumber(b.amount) - toNumber(a.amount))
}
