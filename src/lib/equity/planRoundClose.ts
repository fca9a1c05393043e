import type { Day } from '#lib/day.ts'
import { costOf } from '#lib/fraction.ts'
import { sum, toNumber } from '#lib/number.ts'
import { loweredPrices } from './antiDilution.ts'
import {
  CapTableDraft,
  type CapTablePlan,
  type ClosingEffects,
  type Holdings,
  isWholeShares,
  type NewId,
  type NewTransaction,
  noonOf,
  type Planned,
  type SafeWrite,
} from './capTablePlan.ts'
import { isOutstanding } from './conversion.ts'
import { buildCapTable, poolToGrow } from './fullyDiluted.ts'
import { noteConversionAmount } from './noteInterest.ts'
import type {
  FundingRound,
  Numeric,
  OptionGrant,
  SafeInstrument,
  Stored,
  Warrant,
} from './records.ts'
import type { NewInvestorHolding, RoundCloseRequest } from './roundClose.ts'
import { addSeries, type PricedShares } from './series.ts'
import { type SnapshotData, snapshotData } from './snapshot.ts'

export interface RoundCloseRecords extends Holdings {
  rounds: readonly Stored<FundingRound>[]
  safes: readonly Stored<SafeInstrument>[]
  grants: readonly OptionGrant[]
  warrants: readonly Warrant[]
  optionPoolAuthorized?: Numeric
  /** Dates a round that was planned without a day. */
  today: Day
}

export interface RoundClosePlan extends CapTablePlan {
  snapshot: { label: string; trigger_type: 'round_close'; snapshot_data: SnapshotData }
}

/**
 * What closing a round writes: the SAFEs and the new money become shares, the pool grows as agreed,
 * classes protected against a cheaper round get their new conversion price, and a snapshot keeps
 * the result.
 */
export function planRoundClose(
  request: RoundCloseRequest,
  records: RoundCloseRecords,
  newId: NewId,
): Planned<RoundClosePlan> {
  const round = records.rounds.find(({ id }) => id === request.round_id)
  if (!round) return { problem: 'This round is no longer on record.' }
  if (round.status === 'closed') return { problem: `${round.name} is already closed.` }

  const draft = new CapTableDraft(records, newId)
  const transactions: NewTransaction[] = []
  // A round that closed earlier and is only entered now stands in the ledger on its own day.
  const { round_date: day } = round
  const dated = day && day < records.today ? { created_at: noonOf(day) } : {}
  let lowered: ClosingEffects['conversion_prices'] = []

  const waiting = new Map(records.safes.filter(isOutstanding).map((safe) => [safe.id, safe]))
  const conversions: Conversion[] = []
  for (const decision of request.safe_decisions) {
    const safe = waiting.get(decision.safe_id)
    const name = decision.shareholder_name.trim() || safe?.investor_name
    const { shares, price_per_share: price } = decision
    if (!safe || !name) {
      return { problem: `The SAFE of ${decision.shareholder_name} is no longer outstanding.` }
    }
    if (!isWholeShares(shares) || !(price >= 0)) {
      return { problem: `Enter the whole shares and the price that ${name} gets.` }
    }
    if (safe.currency && price === 0) {
      return { problem: `Enter what ${name} pays per share, in the company’s currency.` }
    }
    waiting.delete(safe.id)
    const paid = safe.currency
      ? costOf(shares, price)
      : noteConversionAmount(safe, round.round_date ?? records.today)
    conversions.push({ safe, name, email: decision.shareholder_email, shares, price, paid })
  }

  const { classOf, problem } = roundClasses(draft, request, round, records, conversions)
  if (!classOf) return { problem }
  const shareClassId = classOf()
  const safes: SafeWrite[] = []
  for (const { safe, name, email, shares, price, paid } of conversions) {
    const { entry } = draft.issue({ name, email }, classOf(price), { shares, price, paid })
    transactions.push({
      ...entry,
      transaction_type: 'conversion',
      round_id: round.id,
      description: `${round.name}: SAFE converted`,
      instrument_id: safe.id,
      ...dated,
    })
    safes.push({
      id: safe.id,
      seen: safe.updated_at,
      status: 'converted',
      converted_round_id: round.id,
      converted_shares: shares,
      converted_price_per_share: price,
    })
  }

  const { new_investor: investor, round_terms: terms } = request
  if (investor) {
    if (!isWholeShares(investor.shares)) return { problem: 'Enter a whole number of new shares.' }
    const { entry } = draft.issue(investor, shareClassId, {
      shares: investor.shares,
      price: investor.price_per_share,
      paid: investor.invested_amount,
    })
    transactions.push({
      ...entry,
      transaction_type: 'issuance',
      round_id: round.id,
      description: `${round.name}: new shares`,
      ...dated,
    })
    lowered = protectClasses(draft, records, investor)
  }
  const pool = growPool(draft, round, records)

  const closed = {
    id: round.id,
    seen: round.updated_at,
    status: 'closed',
    ...terms,
    share_class_id: shareClassId,
    pool_target_share_class_id: pool?.share_class_id ?? round.pool_target_share_class_id ?? null,
    round_date: round.round_date ?? records.today,
    closing_effects: {
      conversion_prices: lowered,
      pool,
      is_price_derived:
        toNumber(round.price_per_share) === 0 && toNumber(round.pre_money_valuation) > 0,
    },
  }
  const rounds = records.rounds.map((row) => (row === round ? { ...round, ...closed } : row))
  return {
    plan: {
      ...draft.plan({ transactions, safes, rounds: [closed] }),
      snapshot: {
        label: `${round.name} closed`,
        trigger_type: 'round_close',
        snapshot_data: snapshotData(draft.shareholders, rounds, records.grants, records.today),
      },
    },
  }
}

/** A SAFE or note, and what it turns into. */
interface Conversion extends PricedShares {
  safe: Stored<SafeInstrument>
  name: string
  email: string | null
}

/**
 * The class that the round sells, and for what converts at another price than its own the series of that
 * price. Common shares have no preference, so one class holds them all.
 */
function roundClasses(
  draft: CapTableDraft,
  { new_class_name: newName, round_terms: terms, share_class_id: chosenId }: RoundCloseRequest,
  round: FundingRound,
  { shareClasses }: RoundCloseRecords,
  conversions: readonly Conversion[],
):
  | { classOf: (price?: number) => string | null; problem?: undefined }
  | { classOf?: undefined; problem: string } {
  const id = newName ? undefined : (chosenId ?? round.share_class_id)
  if (!newName && !id) return { classOf: () => null }
  const stored = shareClasses.find((row) => row.id === id)
  if (!newName && !stored) {
    return { problem: 'The share class of this round is no longer on record.' }
  }

  const known = toNumber(stored?.original_issue_price ?? stored?.price_per_share)
  const price = known || terms.price_per_share || (conversions[0]?.price ?? 0)
  const prices = { price_per_share: price, original_issue_price: price, conversion_price: price }
  const byPrice = Map.groupBy(conversions, (conversion) => conversion.price)
  const main =
    draft.shareClass(id) ??
    draft.addClass({
      ...prices,
      name: newName ?? round.name,
      class_type: 'preferred',
      authorized_shares:
        terms.shares_issued + sum((byPrice.get(price) ?? []).map(({ shares }) => shares)),
      issued_shares: 0,
    })
  const series = new Map<number, string>()
  if (main.class_type === 'preferred') {
    // A class that was added before its price was known.
    if (stored && known === 0 && price > 0) draft.change(main, prices)
    for (const [at, own] of byPrice) {
      if (at === price) continue
      const [shares, paid] = [
        sum(own.map((each) => each.shares)),
        sum(own.map((each) => each.paid)),
      ]
      series.set(
        at,
        addSeries(draft, main, stored, { price: at, shares, paid }, new Set(series.values())).id,
      )
    }
  }
  return { classOf: (at) => series.get(at ?? price) ?? main.id }
}

/** Lowers the conversion prices that the new money undercuts, and says which. */
function protectClasses(
  draft: CapTableDraft,
  records: RoundCloseRecords,
  investor: NewInvestorHolding,
): ClosingEffects['conversion_prices'] {
  const round = { newRoundPrice: investor.price_per_share, newRoundShares: investor.shares }
  const lowered = loweredPrices(records.shareClasses, round, buildCapTable(records))
  return lowered.flatMap(({ classId, newConversionPrice: after }) => {
    const row = draft.shareClass(classId)
    if (!row) return []
    const before = row.conversion_price
    draft.change(row, { conversion_price: after })
    return [{ share_class_id: classId, before, after }]
  })
}

/**
 * Adds the round's pool increase to its class, or else to the pool that the company has. A first
 * pool class takes over the size that was kept with the company.
 */
function growPool(
  draft: CapTableDraft,
  round: FundingRound,
  { shareClasses, optionPoolAuthorized }: RoundCloseRecords,
): ClosingEffects['pool'] {
  const added = toNumber(round.pool_increase_shares)
  if (added <= 0) return null
  const target = draft.shareClass(poolToGrow(shareClasses, round.pool_target_share_class_id)?.id)
  if (target) {
    draft.change(target, { authorized_shares: target.authorized_shares + added })
    return { share_class_id: target.id, added }
  }
  const pool = draft.addClass({
    name: 'Option pool',
    class_type: 'option_pool',
    authorized_shares: added + toNumber(optionPoolAuthorized),
    issued_shares: 0,
    conversion_price: null,
  })
  return { share_class_id: pool.id, added }
}
