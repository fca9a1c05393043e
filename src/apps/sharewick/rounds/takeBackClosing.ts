import { confirm } from '#core/ui/confirm.tsx'
import { standingEntries } from '#lib/equity/reopenRound.ts'
import { sum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import type { useEquity } from '../frame/EquityProvider.tsx'
import { changeCapTable } from '../records/changeCapTable.ts'
import type { FundingRound } from '../records/rounds.ts'
import type { EquityTransaction } from '../records/transactions.ts'

/** What goes when a closing is taken back. */
export function whatGoesBack(
  round: Pick<FundingRound, 'id'>,
  ledger: readonly EquityTransaction[],
  { formatNumber }: ReturnType<typeof useEquity>['format'],
): string {
  const standing = standingEntries(round.id, ledger)
  const conversions = standing.filter(({ entry }) => entry.transaction_type === 'conversion').length
  const shares = `${formatNumber(sum(standing.map(({ left }) => left)))} shares go back to the company`
  const safes = plural(conversions, 'SAFE or note is', 'SAFEs and notes are')
  return conversions > 0 ? `${shares}, and ${safes} outstanding again.` : `${shares}.`
}

/** Prices and SAFEs of later rounds were worked out from the shares of this one, and stay as they are. */
export function restsOn(
  { round_date: day }: Pick<FundingRound, 'round_date'>,
  rounds: readonly Pick<FundingRound, 'id' | 'name' | 'round_date'>[],
  ledger: readonly EquityTransaction[],
): string {
  const [next] = rounds
    .filter((other) => day && (other.round_date ?? '') > day)
    .filter(({ id }) => standingEntries(id, ledger).length > 0)
    .sort((a, b) => a.round_date!.localeCompare(b.round_date!))
  return next
    ? ` ${next.name} came later and keeps its price and its shares. If they should follow what you correct, take that closing back first.`
    : ''
}

/** Opens a closed round again, once the user has seen what goes with it. */
export async function takeBackClosing(
  round: FundingRound,
  rounds: readonly FundingRound[],
  ledger: readonly EquityTransaction[],
  format: ReturnType<typeof useEquity>['format'],
): Promise<void> {
  const agreed = await confirm({
    title: `Take back the closing of ${round.name}?`,
    description: `${whatGoesBack(round, ledger, format)} What it did to the option pool and to conversion prices is undone. The terms stay, ready to close the round again. Snapshots and shared updates stay as they are.${restsOn(round, rounds, ledger)}`,
    confirmLabel: 'Take back',
    destructive: true,
  })
  if (!agreed) return
  const change = { type: 'round_reopening', roundId: round.id } as const
  await changeCapTable(round.company_id, change, `${round.name} is open again`)
}
