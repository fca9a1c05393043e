/**
 * A closing is one step, and is taken back as one: its new shares, the conversions, the pool's growth and
 * the conversion prices that it lowered.
 */
import type { Day } from '#lib/day.ts'
import { toNumber, wholeShares } from '#lib/number.ts'
import {
  addPool,
  CapTableDraft,
  type CapTablePlan,
  type ClosingEffects,
  effectsOf,
  type NewId,
  type Planned,
} from './capTablePlan.ts'
import { poolToGrow } from './fullyDiluted.ts'
import { lowerSince } from './laterRounds.ts'
import type { EquityTransaction, FundingRound, Numeric, SafeInstrument, Stored } from './records.ts'
import { isReversal, movementOf, sharesTakenBack } from './reversals.ts'
import { type TakenFrom, takeBack } from './takeBack.ts'

/** A round with what its closing did, if it is closed. */
export type ClosedRound = Stored<FundingRound> & { closing_effects?: unknown }

export interface ReopeningRecords extends TakenFrom {
  transactions: readonly EquityTransaction[]
  rounds: readonly ClosedRound[]
  safes: readonly Stored<SafeInstrument>[]
  optionPoolAuthorized?: Numeric
  today: Day
}

/** What a round issued, each entry with the shares that nobody has taken back. */
export function standingEntries<Entry extends EquityTransaction>(
  roundId: string,
  transactions: readonly Entry[],
): { entry: Entry; left: number }[] {
  const back = sharesTakenBack(transactions)
  return transactions
    .filter((entry) => entry.round_id === roundId && !isReversal(entry))
    .map((entry) => ({ entry, left: toNumber(entry.shares) - (back.get(entry.id) ?? 0) }))
    .filter(({ left }) => left > 0)
}

/** Whether a closed round is left without its new money; one that only converted SAFEs, without any of these. */
export function endsClosing(
  transaction: EquityTransaction,
  round: Pick<FundingRound, 'id' | 'status'>,
  transactions: readonly EquityTransaction[],
): boolean {
  const standing = standingEntries(round.id, transactions).map(({ entry }) => entry)
  const money = standing.filter((entry) => entry.transaction_type === 'issuance')
  const needed = money.length > 0 ? money : standing
  return round.status === 'closed' && needed.length === 1 && needed[0]!.id === transaction.id
}

/** Takes back all that closing a round did, and opens it again with its terms. */
export function planReopening(
  round: ClosedRound,
  records: ReopeningRecords,
  newId: NewId,
): Planned {
  const standing = standingEntries(round.id, records.transactions)
  if (round.status === 'closing') {
    return { problem: `${round.name} waits for approval. Decline its conversions to open it.` }
  }
  if (standing.length === 0) {
    return { problem: `No shares of ${round.name} stand in the ledger, so nothing was taken back.` }
  }
  const draft = new CapTableDraft(records, newId)
  const later = laterDownRound(
    round,
    records.rounds,
    new Set(standing.map(({ entry }) => entry.share_class_id)),
  )
  if (later) {
    const name = draft.shareClass(later.classId)?.name ?? 'a class'
    return {
      problem: `${later.round.name} has lowered the conversion price of ${name} since. Take back that closing first.`,
    }
  }

  const plan: Pick<CapTablePlan, 'transactions' | 'safes' | 'warrants' | 'grants'> = {
    transactions: [],
    safes: [],
    warrants: [],
    grants: [],
  }
  for (const { entry, left } of standing) {
    const { done, problem } = takeBack(draft, entry, { taken: left, left }, records)
    if (!done) return { problem: movedOn(entry, records.transactions) ?? problem }
    plan.transactions.push(...done.transactions)
    plan.safes.push(...done.safes)
    plan.warrants.push(...done.warrants)
    plan.grants.push(...done.grants)
  }

  const {
    conversion_prices: prices,
    pool,
    authorized,
    is_price_derived,
  }: ClosingEffects = effectsOf(round) ?? {
    conversion_prices: [],
    pool: plannedPool(round, draft, records),
  }
  for (const { share_class_id: id, before, after } of prices) {
    const row = draft.shareClass(id)
    // Someone may have entered another by hand, and that one stands.
    if (row?.conversion_price === after) draft.change(row, { conversion_price: before })
  }
  const grown = draft.shareClass(pool?.share_class_id)
  if (pool && grown) {
    draft.change(grown, { authorized_shares: Math.max(0, grown.authorized_shares - pool.added) })
  }
  const widened = draft.shareClass(authorized?.share_class_id)
  if (authorized && widened) {
    const authorized_shares = Math.max(authorized.before, widened.issued_shares)
    draft.change(widened, { authorized_shares })
  }
  const money = standing.filter(({ entry }) => entry.transaction_type === 'issuance')
  const bought = wholeShares(toNumber(round.raised_amount), toNumber(round.price_per_share))
  const rest = bought - toNumber(round.shares_issued)
  const derived = {
    ...(is_price_derived && { price_per_share: 0 as const }),
    // Each investor pays for whole shares. Terms that change may buy another number of them.
    ...((is_price_derived || (rest >= 0 && rest < Math.max(1, money.length))) && {
      shares_issued: 0 as const,
    }),
  }
  const reopened = {
    id: round.id,
    seen: round.updated_at,
    status: 'open',
    closing_effects: null,
    ...derived,
  } as const
  const then = { ...records, ledger: records.transactions }
  const since = lowerSince(round, draft, then, plan.transactions)
  return { plan: draft.plan({ ...plan, rounds: [reopened, ...since] }) }
}

/** The first closings kept no word of what they did; their pools grew as the terms say. */
function plannedPool(
  round: ClosedRound,
  draft: CapTableDraft,
  { shareClasses, optionPoolAuthorized }: ReopeningRecords,
): ClosingEffects['pool'] {
  const added = toNumber(round.pool_increase_shares)
  if (round.status !== 'closed' || added <= 0) return null
  const kept = toNumber(optionPoolAuthorized)
  const pool = poolToGrow(shareClasses, round.pool_target_share_class_id)
  // The size that is kept with the company is that of today, with what this round added.
  const own = pool ?? (kept >= added ? addPool(draft, kept) : undefined)
  return own ? { share_class_id: own.id, added } : null
}

/**
 * The last round that lowered a conversion price after this one: that of a class which this round sold, or
 * lowered less far itself. It was worked out from what stood then.
 */
function laterDownRound(
  round: ClosedRound,
  rounds: readonly ClosedRound[],
  sold: ReadonlySet<string | null | undefined>,
) {
  const own = new Map(
    effectsOf(round)?.conversion_prices.map((price) => [price.share_class_id, price.after]),
  )
  const isLater = ({ round_date: day }: ClosedRound) =>
    Boolean(day && round.round_date && day > round.round_date)
  return rounds
    .filter((other) => other.id !== round.id && other.status === 'closed')
    .flatMap((other) =>
      (effectsOf(other)?.conversion_prices ?? []).map(({ share_class_id: classId, after }) => ({
        round: other,
        classId,
        after,
      })),
    )
    .filter(
      ({ round: other, classId, after }) =>
        after < (own.get(classId) ?? 0) || (sold.has(classId) && isLater(other)),
    )
    .sort((a, b) => a.after - b.after)[0]
}

/** What has to be undone before shares can go back that their holder has passed on. */
function movedOn(
  { shareholder_id: holderId, round_id }: EquityTransaction,
  transactions: readonly EquityTransaction[],
): string | undefined {
  const back = sharesTakenBack(transactions)
  const names = transactions
    .filter((entry) => !isReversal(entry) && entry.round_id !== round_id)
    .filter((entry) => holderId && movementOf(entry).from === holderId)
    .filter((entry) => toNumber(entry.shares) > (back.get(entry.id) ?? 0))
    .map((entry) => `“${entry.description || entry.transaction_type}”`)
  if (names.length === 0) return undefined
  return `Shares of this round have moved on. Undo this first: ${[...new Set(names)].join(', ')}.`
}
