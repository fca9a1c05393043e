import type { Day } from '#lib/day.ts'
import { recordsOn } from '#lib/equity/capTableOn.ts'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import type { Capital } from '../parts/useCapTable.ts'
import type { FundingRound } from '../records/rounds.ts'
import type { SafeInstrument } from '../records/safes.ts'
import type { EquityTransaction } from '../records/transactions.ts'

/** What closing a round, or joining a closed one, is worked out from. */
export interface ClosingRecords {
  /** As it stands, which is what the closing changes. */
  capital: Capital
  /** On the round's own day and without the round, which is what its shares follow from. */
  before: Capital
  rounds: FundingRound[]
  ledger: EquityTransaction[]
}

export function closingRecords(
  round: FundingRound,
  capital: Capital,
  rounds: FundingRound[],
  /** All entries since the round's day. */
  since: readonly EquityTransaction[],
  optionPoolAuthorized: number,
  today: Day,
): ClosingRecords {
  const entries = [...since, ...capital.roundEntries]
  const ledger = [...new Map(entries.map((entry) => [entry.id, entry])).values()]
  const day = round.round_date ?? today
  if (day >= today && round.status !== 'closed') return { capital, before: capital, rounds, ledger }

  const then = recordsOn(day, { ...capital, rounds }, ledger, round.id)
  // What another round has converted since is not there to be converted.
  const safes = capital.safes.map(
    (safe): SafeInstrument =>
      safe.converted_round_id === round.id ? { ...safe, status: 'outstanding' } : safe,
  )
  const table = buildCapTable({ ...then, optionPoolAuthorized, today: day })
  return { capital, before: { ...capital, ...then, safes, table }, rounds, ledger }
}
