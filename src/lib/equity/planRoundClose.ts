import type { Day } from '#lib/day.ts'
import { costOf } from '#lib/fraction.ts'
import { roundTo, sum, toNumber } from '#lib/number.ts'
import { loweredPrices } from './antiDilution.ts'
import { recordsOn } from './capTableOn.ts'
import {
  addPool,
  CapTableDraft,
  type CapTablePlan,
  type ClosingEffects,
  effectsOf,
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
import { heldClasses, lowerSince } from './laterRounds.ts'
import { noteConversionAmount } from './noteInterest.ts'
import type {
  EquityTransaction,
  FundingRound,
  Numeric,
  OptionGrant,
  SafeInstrument,
  Stored,
  Warrant,
} from './records.ts'
import type { ClosedRound } from './reopenRound.ts'
import { roundClasses } from './roundClasses.ts'
import { investorsOf, type RoundCloseRequest } from './roundClose.ts'
import { closingDay } from './rounds.ts'
import type { PricedShares } from './series.ts'
import { type SnapshotData, snapshotData } from './snapshot.ts'

export interface RoundCloseRecords extends Holdings {
  rounds: readonly ClosedRound[]
  safes: readonly Stored<SafeInstrument>[]
  grants: readonly OptionGrant[]
  warrants: readonly Warrant[]
  optionPoolAuthorized?: Numeric
  /** Of a round that is closed for an earlier day, all entries since, and its own. */
  ledger?: readonly EquityTransaction[]
  /** What was changed in SAFEs since the request was made, by their ids: "valuation cap". */
  changedTerms?: ReadonlyMap<string, readonly string[]>
  /** Dates a round that was planned without a day. */
  today: Day
}

export interface RoundClosePlan extends CapTablePlan {
  /** None where a SAFE joins a round that was closed before. */
  snapshot?: { label: string; trigger_type: 'round_close'; snapshot_data: SnapshotData }
}

/**
 * What closing a round writes: the SAFEs and the new money become shares, the pool grows as agreed,
 * classes protected against a cheaper round get their new conversion price, and a snapshot keeps
 * the result. A SAFE that was found or corrected later joins a closed round the same way, without new money.
 */
export function planRoundClose(
  request: RoundCloseRequest,
  records: RoundCloseRecords,
  newId: NewId,
): Planned<RoundClosePlan> {
  const planned = records.rounds.find(({ id }) => id === request.round_id)
  if (!planned) return { problem: 'This round is no longer on record.' }
  const round = { ...planned, round_date: closingDay(planned, records.today) }
  const { round_terms: terms } = request
  const { digits = 2 } = records
  const investors = investorsOf(request).map((investor) => ({
    ...investor,
    invested_amount: costOf(investor.shares, investor.price_per_share, digits),
  }))
  const joins = round.status === 'closed'
  if (joins && (investors.length > 0 || request.safe_decisions.length === 0)) {
    return { problem: `${round.name} is already closed.` }
  }
  if (investors.some((investor) => !isWholeShares(investor.shares))) {
    return { problem: 'Enter a whole number of new shares.' }
  }
  const { conversions, problem: unclear } = readConversions(request, round, records)
  if (!conversions) return { problem: unclear }

  const draft = new CapTableDraft(records, newId)
  const sold: PricedShares[] = [...conversions]
  for (const { price_per_share: price, shares, invested_amount: paid } of investors) {
    if (price > 0) sold.push({ price, shares, paid })
  }
  const { classOf, problem } = roundClasses(draft, request, round, records, sold)
  if (!classOf) return { problem }

  /** The classes that have the prices of this round. */
  const pricedAnew = () => {
    const filled = new Set(
      records.shareClasses.filter((row) => toNumber(row.issued_shares) > 0).map(({ id }) => id),
    )
    const ids = sold.flatMap(({ price }) => classOf(price) ?? [])
    return new Set(ids.filter((id) => !(id === classOf() && filled.has(id))))
  }

  const transactions: NewTransaction[] = []
  // A round that closed earlier and is only entered now stands in the ledger on its own day.
  const { round_date: day } = round
  const dated = day < records.today ? { created_at: noonOf(day) } : {}
  const safes: SafeWrite[] = []
  for (const { safe, name, email, shares, price, paid } of conversions) {
    const { entry } = draft.issue({ name, email }, classOf(price), { shares, price, paid })
    transactions.push({
      ...entry,
      transaction_type: 'conversion',
      round_id: round.id,
      description: `${round.name}: ${safe.instrument_type === 'note' ? 'note' : 'SAFE'} converted`,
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
  if (joins) {
    const joined = { id: round.id, seen: round.updated_at, status: 'closed' } as const
    const rounds = [joined, ...lowerSince(round, draft, records, transactions, pricedAnew())]
    return { plan: draft.plan({ transactions, safes, rounds }) }
  }

  let lowered: ClosingEffects['conversion_prices'] = []
  for (const investor of investors) {
    const { entry } = draft.issue(investor, classOf(investor.price_per_share || undefined), {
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
  }
  if (investors[0]) {
    const newMoney = {
      newRoundPrice: investors[0].price_per_share,
      newRoundShares: sum(investors.map(({ shares }) => shares)),
    }
    const protection = protectClasses(draft, round, records, newMoney)
    if (!protection.lowered) return protection
    lowered = protection.lowered
  }
  const pool = growPool(draft, round, records)
  const main = draft.shareClass(classOf())
  const before = toNumber(records.shareClasses.find(({ id }) => id === main?.id)?.authorized_shares)

  const closed = {
    id: round.id,
    seen: round.updated_at,
    status: 'closed',
    ...terms,
    share_class_id: classOf(),
    pool_target_share_class_id: pool?.share_class_id ?? round.pool_target_share_class_id ?? null,
    round_date: day,
    other_investors: (request.other_investors ?? []).map(({ name, amount }) => ({ name, amount })),
    closing_effects: {
      conversion_prices: lowered,
      pool,
      ...(main &&
        before > 0 &&
        before < main.authorized_shares && { authorized: { share_class_id: main.id, before } }),
      is_price_derived:
        toNumber(round.price_per_share) === 0 && toNumber(round.pre_money_valuation) > 0,
    },
  }
  const rounds = records.rounds.map((row) => (row === planned ? { ...round, ...closed } : row))
  const later = lowerSince(round, draft, records, transactions, pricedAnew())
  return {
    plan: {
      ...draft.plan({ transactions, safes, rounds: [closed, ...later] }),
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

const isSameMoment = (a: string, b: string) => a === b || Date.parse(a) === Date.parse(b)

function readConversions(
  request: RoundCloseRequest,
  round: FundingRound,
  records: RoundCloseRecords,
):
  | { conversions: Conversion[]; problem?: undefined }
  | { conversions?: undefined; problem: string } {
  const waiting = new Map(records.safes.filter(isOutstanding).map((safe) => [safe.id, safe]))
  const conversions: Conversion[] = []
  const changed: string[] = []
  for (const decision of request.safe_decisions) {
    const safe = waiting.get(decision.safe_id)
    const name = decision.shareholder_name.trim() || safe?.investor_name
    const { shares, price_per_share: price, seen } = decision
    if (!safe || !name) {
      return { problem: `The SAFE of ${decision.shareholder_name} is no longer outstanding.` }
    }
    if (!isWholeShares(shares) || !(price >= 0)) {
      return { problem: `Enter the whole shares and the price that ${name} gets.` }
    }
    if (safe.currency && price === 0) {
      return { problem: `Enter what ${name} pays per share, in the company’s currency.` }
    }
    if (!isSameMoment(seen, safe.updated_at)) {
      const terms = records.changedTerms?.get(safe.id) ?? []
      changed.push(`the ${terms.join(' and ') || 'terms'} of ${name}`)
    }
    waiting.delete(safe.id)
    const paid = safe.currency
      ? costOf(shares, price, records.digits)
      : roundTo(noteConversionAmount(safe, round.round_date ?? records.today), records.digits ?? 2)
    conversions.push({ safe, name, email: decision.shareholder_email, shares, price, paid })
  }
  if (changed.length === 0) return { conversions }
  return {
    problem: `Since these shares were worked out, someone has changed ${changed.join(', ')}. Close ${round.name} again with the new terms.`,
  }
}

/**
 * Lowers the conversion prices that the new money undercuts, and says which. What was outstanding is
 * counted on the round's own day.
 */
function protectClasses(
  draft: CapTableDraft,
  round: FundingRound,
  records: RoundCloseRecords,
  money: { newRoundPrice: number; newRoundShares: number },
):
  | { lowered: ClosingEffects['conversion_prices']; problem?: undefined }
  | { lowered?: undefined; problem: string } {
  const { round_date: day } = round
  const then =
    day && day < records.today
      ? { ...records, ...recordsOn(day, records, records.ledger ?? [], round.id), today: day }
      : records
  // A class that nobody held before the round has nobody to protect.
  const held = heldClasses(then.shareholders)
  const lowered = loweredPrices(then.shareClasses, money, buildCapTable(then)).flatMap(
    ({ classId, newConversionPrice: after }) => {
      const row = draft.shareClass(classId)
      return row && held.has(classId)
        ? [{ row, change: { share_class_id: classId, before: row.conversion_price, after } }]
        : []
    },
  )
  for (const { row, change } of lowered) {
    const later = records.rounds.find(
      (other) =>
        other.status === 'closed' &&
        (other.round_date ?? '') > (day ?? records.today) &&
        effectsOf(other)?.conversion_prices.some((price) => price.share_class_id === row.id),
    )
    if (later) {
      return {
        problem: `${later.name} came later and has lowered the conversion price of ${row.name} already. Take back that closing first.`,
      }
    }
    draft.change(row, { conversion_price: change.after })
  }
  return { lowered: lowered.map(({ change }) => change) }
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
  const pool = addPool(draft, added + toNumber(optionPoolAuthorized))
  return { share_class_id: pool.id, added }
}
