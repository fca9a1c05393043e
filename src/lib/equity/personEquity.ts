/** What one person holds in one company, as the pages for people outside show it. */
import { addDays, addMonths, type Day, readDay } from '#lib/day.ts'
import { fairValueToday, type Valuation, valuationOn } from '#lib/grants/fairValue.ts'
import {
  type Grant,
  grantTypeOf,
  isClosed,
  isStockAward,
  stockAwardTypes,
  wholeNumber,
} from '#lib/grants/grant.ts'
import {
  exercisableShares,
  hasLapsed,
  lastDayOf,
  postTerminationWindow,
} from '#lib/grants/leaving.ts'
import {
  grantVesting,
  type NextVest,
  nextVestEvent,
  nextVestOf,
  plannedVests,
} from '#lib/grants/vesting.ts'
import { roundTo, sum, toNumber } from '#lib/number.ts'
import { conversionTerms } from './antiDilution.ts'
import { approvedRequest } from './approvedRequest.ts'
import type { Numeric, ShareClass } from './records.ts'
import { movementOf, sharesTakenBack } from './reversals.ts'

export interface PersonRows {
  holders: {
    id: string
    name: string
    shares: number
    class: string | null
    /** Of the class, where it says more than its name. */
    terms?: ClassTerms | null
  }[]
  /** What investors paid for a share in the latest priced round. */
  round_price?: Numeric
  /** With the terms that their notes hold. */
  grants: Grant[]
  /** Put away since some of their options became shares. */
  past_grants?: Grant[]
  transactions: {
    id: string
    transaction_type: string
    shareholder_id?: string | null
    from_shareholder_id: string | null
    to_shareholder_id?: string | null
    instrument_id: string | null
    shares: number
    price_per_share: Numeric
    total_amount: Numeric
    description: string | null
    created_at: string
    reversed_transaction_id?: string | null
  }[]
  valuations: Valuation[]
  /** What the holder has asked to exercise, the latest first. */
  requests?: ExerciseAsked[]
}

interface ExerciseAsked {
  grant_id: string
  shares: number
  status: string
  requested_at: string
  reason: string | null
  exercise_date?: Day
  /** What a share was worth when they asked. */
  fmv?: Numeric
}

type ClassTerms = Pick<
  ShareClass,
  'class_type' | 'price_per_share' | 'original_issue_price' | 'conversion_price'
>

export interface PersonGrant {
  id: string
  /** "iso", "nso", "sar", "rsu" or "rsa". */
  type: string
  sharesGranted: number
  grantDate: Day | null
  /** What the vested part is worth, after the strike price. */
  intrinsicValue: number
  status: string
  sharesExercisable: number
  /** What the holder has asked to exercise of it, the latest first. */
  requests: { shares: number; status: string; date: Day; reason: string | null }[]
  vestingSchedule: string | null
  vestedPercent: number
  sharesVested: number
  strikePrice: number
  /** Null while nobody has said what a share is worth. */
  currentFmv: number | null
  sharesExercised: number
  nextVestDate: Day | null
  expirationDate: Day | null
}

export type ActivityKind =
  | 'vesting'
  | 'exercise'
  | 'issuance'
  | 'transfer_in'
  | 'transfer_out'
  | 'cancellation'
  | 'repurchase'
  | 'conversion'
  | 'valuation'

export interface Activity {
  id: string
  kind: ActivityKind
  date: Day
  description: string
  shares: number | null
  /** The holder's money: above 0 what they got for the shares, below 0 what they paid. */
  amount: number | null
}

/** An exercise as the tax centre counts it. */
export interface ExerciseEvent {
  date: Day
  description: string | null
  shares: number
  kind: 'iso' | 'nso' | 'other'
  bargainElement: number
  /** From when a sale counts as long-term. */
  longTermFrom: Day
}

export interface PersonEquity {
  name: string
  today: Day
  fmv: { price: number; date: Day } | null
  /** Of shares and vested options, at the latest value; null without one. */
  value: number | null
  /** What would be added by all that is still to vest. */
  unvestedValue: number | null
  /** By share class, since some people stand among the holders once for each purchase. */
  holdings: { name: string; shares: number; pricePerShare: number | null }[]
  /** Over all grants that run, without what has lapsed and what a leaver never earned. */
  vested: { shares: number; of: number; exercised: number }
  nextVest: NextVest | null
  grants: PersonGrant[]
  activity: Activity[]
  vests: { date: Day; shares: number }[]
  exercises: ExerciseEvent[]
}

const isOffer = (grant: Grant) => grant.status === 'offered'

/** How much of a grant is the holder's by now, and how much of it can still become so. */
function reachOf(grant: Grant, today: Day): PersonEquity['vested'] {
  const exercised = wholeNumber(grant.shares_exercised)
  if (hasLapsed(grant, today)) return { shares: exercised, of: exercised, exercised }
  const shares = grantVesting(grant, today).vestedShares
  const of = readDay(grant.termination_date)
    ? sum(plannedVests(grant).map((event) => event.shares))
    : wholeNumber(grant.shares_granted)
  return { shares, of, exercised }
}

/** The stored status may be a day behind, or never have followed. */
function statusOf(
  grant: Grant,
  { isOver, vested, today }: { isOver: boolean; vested: number; today: Day },
): string {
  const granted = wholeNumber(grant.shares_granted)
  if (isOver && !isClosed(grant) && wholeNumber(grant.shares_exercised) < granted) return 'expired'
  const left = readDay(grant.termination_date)
  // Nothing vests any more.
  if (left && left < today && ['vesting', 'terminated'].includes(grant.status)) return 'left'
  return grant.status === 'vesting' && vested >= granted ? 'fully_vested' : grant.status
}

function viewGrant(
  grant: Grant,
  latest: number | undefined,
  today: Day,
  asked: readonly ExerciseAsked[] = [],
): PersonGrant {
  const own = asked.filter((request) => request.grant_id === grant.id)
  const waiting = own.filter(({ status }) => status === 'pending')
  const fmv = latest ?? (toNumber(grant.current_fmv) || toNumber(grant.grant_date_fmv) || null)
  const granted = wholeNumber(grant.shares_granted)
  const exercised = wholeNumber(grant.shares_exercised)
  const strike = isStockAward(grant) ? 0 : toNumber(grant.strike_price)
  // An offer that nobody has accepted gives nothing yet.
  const vested = isOffer(grant) ? 0 : grantVesting(grant, today).vestedShares
  const isOver = hasLapsed(grant, today)
  return {
    id: grant.id,
    type: grantTypeOf(grant),
    sharesGranted: granted,
    grantDate: readDay(grant.grant_date) ?? null,
    intrinsicValue: isOver ? 0 : Math.max(0, (fmv ?? 0) - strike) * Math.max(0, vested - exercised),
    status: statusOf(grant, { isOver, vested, today }),
    sharesExercisable: Math.max(
      0,
      exercisableShares(grant, today) - sum(waiting.map(({ shares }) => shares)),
    ),
    requests: own.map(({ shares, status, requested_at, exercise_date, reason }) => ({
      shares,
      status,
      // The company may have noted the wish weeks later.
      date: exercise_date ?? requested_at.slice(0, 10),
      reason,
    })),
    vestingSchedule: grant.vesting_schedule ?? null,
    vestedPercent: granted > 0 ? Math.floor((vested / granted) * 1000) / 10 : 0,
    sharesVested: vested,
    strikePrice: strike,
    currentFmv: fmv,
    sharesExercised: exercised,
    nextVestDate: (!isOffer(grant) && nextVestEvent(grant, today)?.date) || null,
    expirationDate: lastDayOf(grant) ?? null,
  }
}

const kinds: Record<string, ActivityKind> = {
  issuance: 'issuance',
  exercise: 'exercise',
  warrant_exercise: 'exercise',
  conversion: 'conversion',
  repurchase: 'repurchase',
  cancellation: 'cancellation',
  reversal: 'cancellation',
}
function viewTransaction(
  row: PersonRows['transactions'][number],
  own: ReadonlySet<string>,
): Activity {
  const { from } = movementOf(row)
  const gave = own.has(from ?? '')
  const kind = kinds[row.transaction_type] ?? (gave ? 'transfer_out' : 'transfer_in')
  const paid = toNumber(row.total_amount) || toNumber(row.price_per_share) * row.shares
  return {
    id: row.id,
    kind,
    date: row.created_at.slice(0, 10),
    description: row.description ?? '',
    shares: row.shares,
    amount: paid ? (gave ? 1 : -1) * Math.abs(paid) : null,
  }
}

function viewExercises({
  transactions,
  grants,
  past_grants = [],
  valuations,
  requests = [],
}: PersonRows): ExerciseEvent[] {
  // On its day each valuation held, whatever has replaced it since.
  const past = valuations.map((row) => ({ ...row, status: 'active' }))
  const takenBack = sharesTakenBack(transactions)
  return transactions
    .filter((row) => row.transaction_type === 'exercise')
    .map((row) => ({ row, shares: row.shares - (takenBack.get(row.id) ?? 0) }))
    .filter(({ shares }) => shares > 0)
    .map(({ row, shares }) => {
      const grant = [...grants, ...past_grants].find(({ id }) => id === row.instrument_id)
      const date = row.created_at.slice(0, 10)
      const price = toNumber(row.price_per_share)
      // What the company approved it at counts, whatever was valued anew since.
      const value =
        toNumber(approvedRequest(row, requests)?.fmv) ||
        (grant ? fairValueToday(grant, past, date) : price)
      const type = grant && grantTypeOf(grant)
      const granted = readDay(grant?.grant_date)
      const yearAfter = addMonths(date, 12)
      // An ISO must also have been granted two years before.
      const twoYears = type === 'iso' && granted ? addMonths(granted, 24) : yearAfter
      return {
        date,
        description: row.description,
        shares,
        kind: type === 'iso' || type === 'nso' ? type : 'other',
        bargainElement: roundTo(Math.max(0, value - price) * shares, 2),
        longTermFrom: addDays([twoYears, yearAfter].sort()[1]!, 1),
      }
    })
}

function holdingsByClass(
  holders: PersonRows['holders'],
  priceOf: (holder: PersonRows['holders'][number]) => number | undefined,
): PersonEquity['holdings'] {
  return [...Map.groupBy(holders, (holder) => holder.class ?? 'Shares')]
    .map(([name, own]) => ({
      name,
      shares: sum(own.map(({ shares }) => toNumber(shares))),
      pricePerShare: priceOf(own[0]!) ?? null,
    }))
    .filter(({ shares }) => shares > 0)
}

/**
 * What a share is worth; nothing where nobody has said so. The fair value is that of common shares, and
 * preferred ones are worth what the last investors paid for theirs.
 */
function worthOfShare(
  { terms }: PersonRows['holders'][number],
  commonPrice: number | undefined,
  roundPrice: Numeric,
): number | undefined {
  if (terms?.class_type !== 'preferred') return commonPrice
  const { originalIssuePrice, conversionRatio } = conversionTerms(terms)
  const price = toNumber(roundPrice) * conversionRatio || originalIssuePrice
  return price > 0 ? price : undefined
}

export function viewPersonEquity(rows: PersonRows, today: Day): PersonEquity {
  const latest = valuationOn(rows.valuations, today)
  // Before the first valuation, a share is worth what the latest grant says, in all places alike.
  const price = latest
    ? toNumber(latest.fmv_per_share)
    : rows.grants
        .toSorted((a, b) => (b.grant_date ?? '').localeCompare(a.grant_date ?? ''))
        .map((grant) => toNumber(grant.current_fmv) || toNumber(grant.grant_date_fmv))
        .find((value) => value > 0)
  const grants = rows.grants.map((grant) => viewGrant(grant, price, today, rows.requests))
  const running = rows.grants.filter((grant) => !isOffer(grant) && !isClosed(grant))
  const held = running.map((grant) => ({
    ...viewGrant(grant, price, today),
    reach: reachOf(grant, today),
  }))
  const reached = (key: keyof PersonEquity['vested']) => sum(held.map(({ reach }) => reach[key]))
  const priceOf = (holder: PersonRows['holders'][number]) =>
    worthOfShare(holder, price, rows.round_price)
  const holders = rows.holders.filter((holder) => toNumber(holder.shares) > 0)
  const owned = holders.map((holder) => {
    const each = priceOf(holder)
    return each && each * toNumber(holder.shares)
  })
  // The fair value is that of a common share.
  const isCommon =
    rows.grants.length > 0 || holders.some(({ terms }) => terms?.class_type !== 'preferred')
  const isValued =
    owned.every((worth) => worth !== undefined) && (price !== undefined || owned.length > 0)
  const vests = running.flatMap((grant) =>
    plannedVests(grant)
      .filter((event) => event.vestDate <= today && event.shares > 0)
      .map(({ vestDate, shares }) => ({ grant, date: vestDate, shares })),
  )
  const own = new Set(rows.holders.map(({ id }) => id))
  const next = nextVestOf(running, today)
  const since = rows.grants.map((grant) => readDay(grant.grant_date)).sort()[0] ?? today

  return {
    name: rows.holders[0]?.name ?? rows.grants[0]?.recipient_name ?? '',
    today,
    fmv: latest && price && isCommon ? { price, date: latest.valuation_date } : null,
    value: isValued
      ? sum(owned.map((worth) => worth ?? 0)) + sum(held.map((grant) => grant.intrinsicValue))
      : null,
    unvestedValue: isValued
      ? sum(
          held.map(
            ({ currentFmv, strikePrice, nextVestDate, reach }) =>
              Math.max(0, (currentFmv ?? 0) - strikePrice) *
              // Nothing more vests after the last day.
              (nextVestDate ? reach.of - reach.shares : 0),
          ),
        )
      : null,
    holdings: holdingsByClass(rows.holders, priceOf),
    vested: {
      shares: reached('shares'),
      of: reached('of'),
      exercised: reached('exercised'),
    },
    nextVest: next ? { date: next.date, shares: next.shares } : null,
    grants,
    activity: [
      ...rows.transactions.map((row) => viewTransaction(row, own)),
      ...vests.map(({ grant, date, shares }, i) => ({
        // Conditions may be met on a day of the schedule.
        id: `${grant.id}-${date}-${i}`,
        kind: 'vesting' as const,
        date,
        description: stockAwardTypes.includes(grantTypeOf(grant)) ? 'Stock award' : 'Options',
        shares,
        amount: null,
      })),
      ...rows.valuations
        .filter(({ valuation_date }) => valuation_date >= since)
        .map((row, i) => ({
          id: `value-${row.valuation_date}-${i}`,
          kind: 'valuation' as const,
          date: row.valuation_date,
          description: 'New value per share',
          shares: null,
          amount: toNumber(row.fmv_per_share),
        })),
    ].sort((a, b) => b.date.localeCompare(a.date)),
    vests: vests.map(({ date, shares }) => ({ date, shares })),
    exercises: viewExercises(rows),
  }
}

/** A grant that was offered by a link, and is not decided. */
export interface OpenOffer {
  grant_id: string
  token: string
}

export interface PersonNotice {
  id: string
  title: string
  message: string
  severity: 'critical' | 'warning' | 'info'
  action_url: string | null
}

/** As people write a day, since a notice is read and not sorted: "Feb 28, 2027". */
const dayText = (day: Day) =>
  new Intl.DateTimeFormat('en-US', { dateStyle: 'medium', timeZone: 'UTC' }).format(new Date(day))

/** What the holder should not miss. An id names the occasion, so that a mark on it lasts as long. */
export function noticesFor(
  { grants, offers }: { grants: readonly Grant[]; offers: readonly OpenOffer[] },
  today: Day,
): PersonNotice[] {
  return grants.flatMap((grant): PersonNotice[] => {
    const offer = offers.find(({ grant_id }) => grant_id === grant.id)
    if (offer) {
      return [
        {
          id: `offer-${grant.id}`,
          title: 'An offer waits for your answer',
          message: `${wholeNumber(grant.shares_granted).toLocaleString('en-US')} ${isStockAward(grant) ? 'shares' : 'options'}.`,
          severity: 'info',
          action_url: `/grant/${offer.token}`,
        },
      ]
    }
    const window = postTerminationWindow(grant, today)
    const count = exercisableShares(grant, today)
    const expiry = readDay(grant.expiration_date)
    const soon = expiry && expiry >= today && expiry <= addDays(today, 90)
    if (window && window.urgency !== 'expired' && count > 0) {
      return [
        {
          id: `leaving-${grant.id}-${window.deadline}`,
          title: window.title,
          message: `${count.toLocaleString('en-US')} vested options lapse after ${dayText(window.deadline)}.`,
          severity: window.urgency === 'soon' ? 'critical' : 'warning',
          action_url: null,
        },
      ]
    }
    if (soon && count > 0) {
      return [
        {
          id: `expiry-${grant.id}-${expiry}`,
          title: 'Options expire soon',
          message: `${count.toLocaleString('en-US')} options can be exercised until ${dayText(expiry)}.`,
          severity: 'warning',
          action_url: null,
        },
      ]
    }
    return []
  })
}

/** A paper that is linked to the person or to one of their grants. */
export interface PersonDocument {
  id: string
  category: string
  title: string
  source?: string | null
  description: string | null
  executedDate: Day | null
  createdAt: string
  fileSize: number | null
  fileUrl: string | null
  mimeType: string | null
}

/** The answer behind all pages of the portal. */
export interface PortalAnswer extends PersonEquity {
  company: {
    name: string
    currency: string
    /** As stored in the company's settings. */
    region: string | null
    logoUrl: string | null
    brandColor: string | null
  }
  documents: PersonDocument[]
}
