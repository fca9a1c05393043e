/*
 * Describes the three kept tables of a workspace and translates between their rows and the records
 * that the screens use. Rows become records through `toRound`, `toInvestor` and `toActivity`,
 * where an empty column turns into a missing field. Changes go back through `columnsOf`, which
 * turns missing values into what the column holds when empty. `newRound`, `newInvestor` and
 * `newActivity` build complete rows on the device, so that the lists can show them at once.
 */
import type { Row } from '#core/data/client.ts'
import type { Fields } from '#core/live/keptChange.ts'
import { keptTable } from '#core/live/keptTable.ts'
import { columnOfField, fieldOfColumn } from '#lib/columnNames.ts'
import { dayOf } from '#lib/day.ts'
import { type LoggedMoney, moneyOf } from '#lib/fundraising/loggedMoney.ts'
import type {
  FundraiseActivity,
  FundraiseInvestor,
  FundraiseRound,
} from '#lib/fundraising/records.ts'

export type RoundRow = Row<'capitra_rounds'>
export type InvestorRow = Row<'capitra_investors'>
export type ActivityRow = Row<'capitra_activities'>

// The lists of a workspace, which go on without a connection.

export const roundRows = keptTable({
  table: 'capitra_rounds',
  scope: 'workspace_id',
  fields: [
    'name',
    'type',
    'status',
    'target_amount',
    'raised_amount',
    'pre_money_valuation',
    'post_money_valuation',
    'min_check_size',
    'max_check_size',
    'start_date',
    'target_close_date',
    'closed_date',
    'currency',
    'notes',
    'details',
    'deleted_at',
  ],
  parts: { details: 1 },
  texts: ['notes'],
  together: [['status', 'closed_date']],
  hiddenBy: 'deleted_at',
  // The newest first.
  order: (a, b) => (a.created_at < b.created_at ? 1 : Number(a.created_at > b.created_at) * -1),
})

/**
 * `reached`, `committed_total` and `wired_total` are left out of the fields, because the database
 * works them out itself.
 */
export const investorRows = keptTable({
  table: 'capitra_investors',
  scope: 'workspace_id',
  fields: [
    'round_id',
    'name',
    'firm',
    'title',
    'email',
    'phone',
    'type',
    'stage',
    'warmth',
    'thesis_fit_score',
    'check_size_min',
    'check_size_max',
    'committed_amount',
    'wired_amount',
    'sector_focus',
    'stage_focus',
    'portfolio_companies',
    'intro_source',
    'last_contact_date',
    'next_follow_up_date',
    'tags',
    'notes',
    'owner_id',
    'passed_on',
    'pass_reason',
    'details',
    'deleted_at',
  ],
  latestWins: ['last_contact_date'],
  parts: { details: 1 },
  texts: ['notes'],
  together: [['passed_on', 'pass_reason']],
  hiddenBy: 'deleted_at',
  // The oldest first, the other way round than rounds and activities; equal stamps give 0.
  order: (a, b) => (a.created_at < b.created_at ? -1 : Number(a.created_at > b.created_at)),
})

/**
 * The day of an activity decides before the time it was written: a call of the 10th that is logged
 * today stands behind one of the 12th that was logged yesterday.
 */
export const activityRows = keptTable({
  table: 'capitra_activities',
  scope: 'workspace_id',
  fields: [
    'round_id',
    'investor_id',
    'type',
    'title',
    'summary',
    'date',
    'status',
    'amount',
    'details',
  ],
  parts: { details: 1 },
  texts: ['summary'],
  // The newest first.
  order: (a, b) =>
    a.date === b.date
      ? a.created_at < b.created_at
        ? 1
        : Number(a.created_at > b.created_at) * -1
      : a.date < b.date
        ? 1
        : -1,
})

/** A row as the screens know it, the same object for as long as the row is. */
function reading<From extends object, Model>(more?: (row: From) => Partial<Model>) {
  // Keyed by the row object itself, so a changed row has to be a new object: one altered in place
  // would keep its old record. Records go when their rows do.
  const known = new WeakMap<From, Model>()
  return (row: From): Model => {
    let model = known.get(row)
    if (!model) {
      const fields: Record<string, unknown> = {}
      // Null becomes undefined, as the records mark an empty field by its absence.
      for (const column in row) fields[fieldOfColumn(column)] = row[column] ?? undefined
      // What `more` gives comes last and replaces the plain column, such as `committedAmount` for
      // an investor.
      model = Object.assign(fields, more?.(row)) as Model
      known.set(row, model)
    }
    return model
  }
}
/**
 * Replaces the time by its day. Activities are read without this, so their `createdAt` stays the
 * full time.
 */
const dayOfRow = (row: { created_at: string }) => ({ createdAt: dayOf(new Date(row.created_at)) })

/**
 * An investor's amounts, by what was entered with them and what was logged. What arrived was promised, too. Whoever said
 * no promises nothing any more, and is asked for it again once they are back.
 */
function amountsOf(
  { committed_amount, wired_amount, passed_on }: InvestorRow,
  logged?: LoggedMoney,
) {
  const entered = { committedAmount: committed_amount, wiredAmount: wired_amount }
  const { committedAmount: typedCommitment, wiredAmount } = moneyOf(entered, logged)
  // With 100 promised and 250 wired, `committedAmount` is 250. With 900 promised, 100 wired and a
  // no, it is 100. `typedCommitment` keeps the 100 or the 900 in both cases, so the promise isn't
  // lost.
  const isLess = passed_on || (wiredAmount ?? 0) > (typedCommitment ?? 0)
  return {
    committedAmount: isLess ? wiredAmount : typedCommitment,
    typedCommitment,
    firstCommitment: committed_amount ?? undefined,
    wiredAmount,
    typedWires: wired_amount ?? undefined,
  }
}

/**
 * The type leaves out `committedAmount`, as a round's row has no such column: it takes the
 * investors to know it.
 */
export const toRound = reading<RoundRow, Omit<FundraiseRound, 'committedAmount'>>(dayOfRow)
const readInvestor = reading<InvestorRow, FundraiseInvestor>((row) => ({
  ...dayOfRow(row),
  ...amountsOf(row),
}))
/**
 * Without logged money the same row gives the same object. With it each call makes a new one, so
 * callers have to hold on to the result themselves. The copy keeps the remembered record free of
 * logged amounts.
 */
export const toInvestor = (row: InvestorRow, logged?: LoggedMoney): FundraiseInvestor =>
  logged ? { ...readInvestor(row), ...amountsOf(row, logged) } : readInvestor(row)
export const toActivity = reading<ActivityRow, FundraiseActivity>()

/** Texts that are always there. All others are missing while they are empty. */
const neverMissing = new Set(['notes', 'summary', 'type'])

/** The columns of what was changed. */
export const columnsOf = (change: object): Fields =>
  Object.fromEntries(
    Object.entries(change).map(([field, value]) => {
      // `{ firm: '' }` gives `{ firm: null }`, and `{ notes: undefined }` gives `{ notes: '' }`.
      // Zero and false stay as they are. A field that is present but undefined therefore empties
      // its column; to leave a column alone, leave the field out.
      const column = columnOfField(field)
      return [
        column,
        neverMissing.has(column) ? (value ?? '') : value === '' ? null : (value ?? null),
      ]
    }),
  )

/**
 * The id is made here, so that an action can return it before anything is stored.
 */
const stampsOf = (workspace_id: string) => {
  // Cut to the second: 09:30:15.123 becomes 09:30:15+00:00. Rows made within one second get equal
  // stamps, which the `order` functions treat as a tie.
  const now = `${new Date().toISOString().slice(0, 19)}+00:00`
  return {
    id: crypto.randomUUID(),
    workspace_id,
    created_by: null,
    created_at: now,
    updated_at: now,
  }
}

/** New rows bring every column, so that they can be shown before they are stored. */
export const newRound = (workspaceId: string, round: object): RoundRow => ({
  ...stampsOf(workspaceId),
  name: '',
  type: '',
  status: 'active',
  target_amount: 0,
  raised_amount: null,
  pre_money_valuation: null,
  post_money_valuation: null,
  min_check_size: null,
  max_check_size: null,
  start_date: null,
  target_close_date: null,
  closed_date: null,
  currency: 'USD',
  notes: '',
  details: {},
  deleted_at: null,
  ...columnsOf(round),
})

/**
 * The given values come last and win over the defaults, also when they are undefined: `stage:
 * undefined` gives null and not `identified`. The sums stay null until the database has worked
 * them out.
 */
export const newInvestor = (
  workspaceId: string,
  roundId: string,
  investor: object,
): InvestorRow => ({
  ...stampsOf(workspaceId),
  round_id: roundId,
  name: '',
  firm: null,
  title: null,
  email: null,
  phone: null,
  type: 'angel',
  stage: 'identified',
  reached: {},
  warmth: 'cold',
  thesis_fit_score: null,
  check_size_min: null,
  check_size_max: null,
  committed_amount: null,
  wired_amount: null,
  committed_total: null,
  wired_total: null,
  sector_focus: [],
  stage_focus: [],
  portfolio_companies: [],
  intro_source: null,
  last_contact_date: null,
  next_follow_up_date: null,
  tags: [],
  notes: '',
  owner_id: null,
  passed_on: null,
  pass_reason: null,
  details: {},
  deleted_at: null,
  ...columnsOf(investor),
})

/**
 * The empty `date` is no day that the order could place, so the caller has to give one;
 * `addActivity` puts in today. `completed` suits what has already happened, and a meeting to come
 * needs its own status.
 */
export const newActivity = (
  workspaceId: string,
  roundId: string,
  activity: object,
): ActivityRow => ({
  ...stampsOf(workspaceId),
  round_id: roundId,
  investor_id: null,
  type: 'note',
  title: '',
  summary: '',
  date: '',
  status: 'completed',
  former_contact: null,
  ended_follow_up: null,
  amount: null,
  details: {},
  ...columnsOf(activity),
})
