/**
 * The records of a company as they stood on an earlier day: what the ledger has moved since is moved back.
 * What was entered without a movement, such as the holders of a list, counts as if it had always been so.
 */
import { addDays, type Day, readDay } from '#lib/day.ts'
import { isClosed } from '#lib/grants/grant.ts'
import { hasLapsed } from '#lib/grants/leaving.ts'
import { toNumber } from '#lib/number.ts'
import { effectsOf } from './capTablePlan.ts'
import type {
  EquityTransaction,
  FundingRound,
  OptionGrant,
  SafeInstrument,
  ShareClass,
  Shareholder,
  Warrant,
} from './records.ts'
import { movementOf } from './reversals.ts'
import { warrantStatus } from './warrants.ts'

interface Records {
  shareholders: readonly Shareholder[]
  shareClasses: readonly ShareClass[]
  grants: readonly OptionGrant[]
  warrants: readonly Warrant[]
  safes: readonly SafeInstrument[]
  rounds: readonly (FundingRound & { closing_effects?: unknown })[]
}

/** The first moment that no longer belongs to a day, as the ledger's times are written. */
export const endOf = (day: Day): string => `${addDays(day, 1)}T00:00:00Z`

export function recordsOn<Given extends Records>(
  day: Day,
  records: Given,
  /** All entries since the day; earlier ones do no harm. */
  ledger: readonly EquityTransaction[],
  /** A round that counts as not closed yet, although it was on that day: its own entries are given too. */
  withoutRound?: string,
): Pick<Given, keyof Records> {
  const later = ledger.filter(
    (entry) =>
      Date.parse(entry.created_at) >= Date.parse(endOf(day)) ||
      (withoutRound !== undefined && entry.round_id === withoutRound),
  )
  const moved = new Map<string, number>()
  const given = new Map<string, number>()
  const add = (sums: Map<string, number>, id: string | null | undefined, shares: number) => {
    if (id) sums.set(id, (sums.get(id) ?? 0) + shares)
  }
  const byId = new Map(ledger.map((entry) => [entry.id, entry]))
  for (const entry of later) {
    const { from, to } = movementOf(entry)
    const shares = toNumber(entry.shares)
    add(moved, from, -shares)
    add(moved, to, shares)
    // A reversal gives the instrument back what the first entry took from it.
    const source = byId.get(entry.reversed_transaction_id ?? '') ?? entry
    const used = toNumber(source.instrument_shares ?? source.shares) / toNumber(source.shares)
    add(given, source.instrument_id, Math.round(shares * used) * (source === entry ? 1 : -1))
  }
  const isThere = (start: unknown) => (readDay(start) ?? day) <= day
  /** What was put away once its shares had gone, or once it was over, was there before. */
  const kept = <Row extends { archived_at?: string | null }>(row: Row, wasInUse: boolean) =>
    row.archived_at && wasInUse ? { ...row, archived_at: null } : row

  const putAway = ({ archived_at: at }: { archived_at?: string | null }): Day => readDay(at) ?? day

  const undone = records.rounds.filter(
    (round) =>
      round.status === 'closed' && (!isThere(round.round_date) || round.id === withoutRound),
  )
  const effects = undone
    .sort((a, b) => (b.round_date ?? '').localeCompare(a.round_date ?? ''))
    .flatMap((round) => effectsOf(round) ?? [])

  const then: Records = {
    shareholders: records.shareholders.map((holder) => {
      const shares = Math.max(0, toNumber(holder.shares) - (moved.get(holder.id) ?? 0))
      return { ...kept(holder, toNumber(holder.shares) === 0 && shares > 0), shares }
    }),
    shareClasses: records.shareClasses.map((row) => {
      const before = effects
        .flatMap(({ conversion_prices: prices }) => prices)
        .findLast((price) => price.share_class_id === row.id)
      const grown = effects.flatMap(({ pool }) =>
        pool?.share_class_id === row.id ? pool.added : [],
      )
      return {
        ...row,
        ...(before && { conversion_price: before.before }),
        authorized_shares: grown.reduce(
          (size, added) => Math.max(0, size - added),
          toNumber(row.authorized_shares),
        ),
      }
    }),
    grants: records.grants
      .filter((grant) => isThere(grant.grant_date))
      .map((grant) => {
        const exercised = given.get(grant.id) ?? 0
        const stayed = !isThere(grant.termination_date)
        const isOpen = isClosed(grant) && !isThere(grant.closed_on)
        const isOver =
          isClosed(grant) || Boolean(grant.termination_date) || hasLapsed(grant, putAway(grant))
        return {
          ...kept(grant, exercised > 0 || isOver),
          shares_exercised: Math.max(0, toNumber(grant.shares_exercised) - exercised),
          ...((isOpen || (grant.status === 'exercised' && exercised > 0)) && {
            status: 'vesting',
          }),
          ...(stayed && { termination_date: null }),
        }
      }),
    warrants: records.warrants
      .filter((warrant) => isThere(warrant.issue_date))
      .map((warrant) => {
        const since = given.get(warrant.id) ?? 0
        const exercised = toNumber(warrant.shares_exercised) - since
        // It could be exercised on its last day.
        const isOver =
          ['cancelled', 'expired'].includes(warrant.status) ||
          (warrant.expiration_date ?? '9999') < putAway(warrant)
        const ranLater = warrant.status === 'expired' && (warrant.expiration_date ?? '') >= day
        const status = ranLater || !isThere(warrant.closed_on) ? 'outstanding' : warrant.status
        return {
          ...kept(warrant, since > 0 || isOver),
          shares_exercised: exercised,
          status: warrantStatus(status, toNumber(warrant.shares), exercised),
        }
      }),
    safes: records.safes
      .filter((safe) => isThere(safe.issue_date))
      .map((safe) =>
        (given.get(safe.id) ?? 0) > 0 ? { ...kept(safe, true), status: 'outstanding' } : safe,
      ),
    rounds: records.rounds.map((round) =>
      undone.includes(round) ? { ...round, status: 'open' } : round,
    ),
  }
  return then as Pick<Given, keyof Records>
}
