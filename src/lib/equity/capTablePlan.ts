/**
 * Every change of the cap table is planned here and written by the database in one go. A plan
 * lists the rows as they will stand, each with the version it was worked out from (`seen`), so
 * that the database can refuse it when someone else was faster.
 */
import type { Day } from '#lib/day.ts'
import { costOf } from '#lib/fraction.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import { PeopleIndex, type Person } from './holders.ts'
import type { EquityTransaction, Numeric, ShareClass, Shareholder, Stored } from './records.ts'

/** Someone who takes shares, perhaps under the id of a row that they have. */
type Taker = Person & { id?: string; type?: string }

interface Write {
  id: string
  /** The row's `updated_at` when the plan was made; null adds the row. */
  seen: string | null
}

interface ShareholderWrite extends Write {
  name: string
  email: string | null
  type: string
  share_class_id: string | null
  shares: number
  invested_amount: number | null
}

export interface ShareClassWrite extends Write {
  name: string
  class_type: string
  authorized_shares: number
  issued_shares: number
  conversion_price: number | null
  original_issue_price?: number
  price_per_share?: number
  /** The rights of a new class, where it shares them with another. */
  votes_per_share?: Numeric
  liquidation_preference?: Numeric
  participation_type?: string | null
  is_participating?: boolean | null
  participation_cap?: Numeric
  seniority?: Numeric
  anti_dilution?: string | null
}

export interface SafeWrite extends Write {
  status: string
  converted_round_id: string | null
  converted_shares: number | null
  converted_price_per_share: number | null
}

export interface WarrantWrite extends Write {
  status: string
  shares_exercised: number
  exercised_at: string | null
}

export interface GrantWrite extends Write {
  status: string
  shares_exercised: number
  exercised_date: string | null
  shareholder_id: string | null
}

/** What closing a round changed beside its shares, kept so that it can be taken back. */
export interface ClosingEffects {
  conversion_prices: { share_class_id: string; before: number | null; after: number }[]
  pool: { share_class_id: string; added: number } | null
  /** A class that was authorized for fewer shares than the round sold. */
  authorized?: { share_class_id: string; before: number }
  /** Nobody had agreed on a price: it followed from the pre-money valuation and the shares of that day. */
  is_price_derived?: boolean
}

/** What a round keeps of its closing; nothing while it is open, or where it was entered as closed. */
export const effectsOf = (round: { closing_effects?: unknown }): ClosingEffects | undefined =>
  (round.closing_effects as ClosingEffects | null | undefined) ?? undefined

interface RoundWrite extends Write {
  status: string
  raised_amount: number
  price_per_share: number
  shares_issued: number
  post_money_valuation: number
  share_class_id: string | null
  pool_target_share_class_id: string | null
  round_date?: Day | null
  /** Who invested beside the lead, for when the round is closed again. */
  other_investors: { name: string; amount: number }[]
  closing_effects: ClosingEffects
}

/**
 * A closed round that was taken back. Its terms stay, ready for the next closing, but for a price that has
 * to be worked out anew.
 */
export interface RoundReopening extends Write {
  status: 'open'
  closing_effects: null
  price_per_share?: 0
  shares_issued?: 0
}

/**
 * A closed round that a SAFE joins later stays as it is, and nobody may have opened it meanwhile. Those that came
 * after it may have lowered another conversion price.
 */
export interface RoundJoined extends Write {
  status: 'closed'
  /** Where some of its new money was taken back. */
  raised_amount?: number
  shares_issued?: number
  post_money_valuation?: number
  closing_effects?: ClosingEffects
}

export type NewTransaction = Omit<EquityTransaction, 'id' | 'created_at'> & {
  shares: number
  /** Only for an entry of an earlier day; else the database stamps it. */
  created_at?: string
}

export interface CapTablePlan {
  shareholders: ShareholderWrite[]
  shareClasses: ShareClassWrite[]
  transactions: NewTransaction[]
  safes: SafeWrite[]
  warrants: WarrantWrite[]
  grants: GrantWrite[]
  rounds: (RoundWrite | RoundReopening | RoundJoined)[]
  /** Decisions about what holders asked to exercise. */
  exerciseRequests?: { id: string; seen: string; status: string; decision_reason: string | null }[]
}

/** A plan, or the reason why there is none, in words for the user. */
export type Planned<Plan = CapTablePlan> =
  { plan: Plan; problem?: undefined } | { plan?: undefined; problem: string }

export interface Holdings {
  shareholders: readonly Stored<Shareholder>[]
  shareClasses: readonly Stored<ShareClass>[]
  /** Decimals of the company's money, where it isn't paid in cents. */
  digits?: number
  /** Holders who passed on all that they had. Their rows tell of which class that was. */
  emptied?: ReadonlySet<string>
}

export type NewId = () => string

/** A day as the time of an entry: noon shows the same day in every time zone that people trade in. */
export const noonOf = (day: Day): string => `${day}T12:00:00Z`

export const isWholeShares = (shares: number): boolean => Number.isSafeInteger(shares) && shares > 0

/** Rows as they will stand once a plan's are written. */
export function withWrites<Row extends { id: string }>(
  rows: readonly Row[],
  writes: readonly { id: string }[],
): Row[] {
  const changed = new Map(writes.map((row) => [row.id, row]))
  const known = new Set(rows.map(({ id }) => id))
  const added = writes.filter(({ id }) => !known.has(id)) as Row[]
  return [...rows.map((row) => ({ ...row, ...changed.get(row.id) })), ...added]
}

/** The holders and classes while a plan is made: each change counts for the next. */
export class CapTableDraft {
  readonly #holders: Map<string, ShareholderWrite>
  readonly #classes: Map<string, ShareClassWrite>
  readonly #people: PeopleIndex<ShareholderWrite>
  readonly #changed = new Set<Write>()
  readonly #newId: NewId
  readonly #emptied: ReadonlySet<string>
  readonly digits: number

  constructor(
    { shareholders, shareClasses, digits = 2, emptied = new Set() }: Holdings,
    newId: NewId,
  ) {
    this.#newId = newId
    this.#emptied = emptied
    this.digits = digits
    const living = shareholders.filter((holder) => !holder.archived_at)
    this.#holders = new Map(living.map((holder) => [holder.id, holderWrite(holder)]))
    this.#classes = new Map(shareClasses.map((row) => [row.id, classWrite(row)]))
    this.#people = new PeopleIndex(this.#holders.values())
  }

  holder(id: string | null | undefined): ShareholderWrite | undefined {
    return this.#holders.get(id ?? '')
  }

  shareClass(id: string | null | undefined): ShareClassWrite | undefined {
    return this.#classes.get(id ?? '')
  }

  /**
   * The row that takes a person's shares of a class. A row holds one class, so someone who
   * already holds another, or once did, gets a second row.
   */
  holderFor(person: Taker, shareClassId: string | null): ShareholderWrite {
    const itself = this.holder(person.id)
    const rows = [...(itself ? [itself] : []), ...this.#people.find(person)]
    const row =
      rows.find((holder) => holder.share_class_id === shareClassId) ??
      rows.find((holder) => holder.shares === 0 && !this.#emptied.has(holder.id))
    if (row) {
      row.share_class_id = shareClassId
      return row
    }
    const added: ShareholderWrite = {
      id: this.#newId(),
      seen: null,
      name: person.name.trim(),
      email: person.email?.trim() || null,
      type: rows[0]?.type ?? person.type ?? 'angel',
      share_class_id: shareClassId,
      shares: 0,
      invested_amount: null,
    }
    this.#holders.set(added.id, added)
    this.#people.add(added)
    return added
  }

  /** Adds or takes shares. The class counts the same, so that it always agrees with its holders. */
  move(holder: ShareholderWrite, shares: number, invested = 0): void {
    holder.shares += shares
    if (invested !== 0) {
      const amount = roundTo((holder.invested_amount ?? 0) + invested, this.digits)
      holder.invested_amount = Math.max(0, amount)
    }
    this.#changed.add(holder)
    const shareClass = this.shareClass(holder.share_class_id)
    if (shareClass) this.change(shareClass, { issued_shares: shareClass.issued_shares + shares })
  }

  /** Sells new shares of a class to someone. The entry is what the ledger says of it. */
  issue(
    to: Taker,
    shareClassId: string | null,
    {
      shares,
      price,
      paid = costOf(shares, price, this.digits),
    }: { shares: number; price: number; paid?: number },
  ) {
    const holder = this.holderFor(to, shareClassId)
    this.move(holder, shares, paid)
    const entry = {
      shareholder_id: holder.id,
      share_class_id: shareClassId,
      shares,
      price_per_share: price,
      total_amount: paid,
    }
    return { holder, entry }
  }

  change(shareClass: ShareClassWrite, values: Partial<ShareClassWrite>): void {
    Object.assign(shareClass, values)
    this.#changed.add(shareClass)
  }

  addClass(values: Omit<ShareClassWrite, 'id' | 'seen'>): ShareClassWrite {
    const added = { id: this.#newId(), seen: null, ...values }
    this.#classes.set(added.id, added)
    this.#changed.add(added)
    return added
  }

  /** The holders and classes as they will stand. */
  get shareClasses(): ShareClassWrite[] {
    return [...this.#classes.values()]
  }

  get shareholders(): ShareholderWrite[] {
    return [...this.#holders.values()]
  }

  plan(rest: Partial<CapTablePlan>): CapTablePlan {
    return {
      shareholders: this.shareholders.filter((row) => this.#changed.has(row)),
      shareClasses: this.shareClasses.filter((row) => this.#changed.has(row)),
      transactions: [],
      safes: [],
      warrants: [],
      grants: [],
      rounds: [],
      ...rest,
    }
  }
}

/** A company's first pool class. From then on it says how large the pool is. */
export const addPool = (draft: CapTableDraft, authorized_shares: number): ShareClassWrite =>
  draft.addClass({
    name: 'Option pool',
    class_type: 'option_pool',
    authorized_shares,
    issued_shares: 0,
    conversion_price: null,
  })

const holderWrite = (holder: Stored<Shareholder>): ShareholderWrite => ({
  id: holder.id,
  seen: holder.updated_at,
  name: holder.name,
  email: holder.email ?? null,
  type: holder.type,
  share_class_id: holder.share_class_id ?? null,
  shares: toNumber(holder.shares),
  invested_amount: holder.invested_amount == null ? null : toNumber(holder.invested_amount),
})

const classWrite = (row: Stored<ShareClass>): ShareClassWrite => ({
  id: row.id,
  seen: row.updated_at,
  name: row.name,
  class_type: row.class_type,
  authorized_shares: toNumber(row.authorized_shares),
  issued_shares: toNumber(row.issued_shares),
  conversion_price: row.conversion_price == null ? null : toNumber(row.conversion_price),
})
