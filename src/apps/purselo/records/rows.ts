/*
 * Declares how the tables of a workspace are kept on the client, and translates between their rows
 * and the records that screens use. On the way in, readers such as `dealsOn` and `holdingOf` turn
 * a row into a record once and remember it. On the way out, the `new…Row` functions lay what a
 * screen filled in over a full set of defaults and fresh stamps. Where the converters of
 * `records.ts` would replace a stored 0, the readers put it back.
 */
import type { Row } from '#core/data/client.ts'
import type { Fields } from '#core/live/keptChange.ts'
import { keptTable } from '#core/live/keptTable.ts'
import { columnOfField } from '#lib/columnNames.ts'
import { type Day, daysBetween } from '#lib/day.ts'
import { dayIn } from '#lib/zone.ts'
import {
  type FundActivity,
  type FundCompany,
  type FundContact,
  type FundDeal,
  type FundStage,
  type PortfolioHolding,
  toFundActivity,
  toFundCompany,
  toFundContact,
  toFundDeal,
  toPortfolioHolding,
} from './records.ts'

export type StageRow = Row<'purselo_stages'>
export type CompanyRow = Row<'purselo_companies'>
export type PersonRow = Row<'purselo_people'>
export type DealRow = Row<'purselo_deals'>
export type ActivityRow = Row<'purselo_activities'>
export type HoldingRow = Row<'purselo_holdings'>

/**
 * Compares the timestamps as texts, which works because they are written in the same format and
 * zone. Equal ones give 0.
 */
const byCreation = (a: { created_at: string }, b: { created_at: string }) =>
  a.created_at < b.created_at ? -1 : Number(a.created_at > b.created_at)
const newestFirst = (a: { created_at: string }, b: { created_at: string }) => byCreation(b, a)

// The lists of a workspace, which go on without a connection.

export const stageRows = keptTable({
  table: 'purselo_stages',
  scope: 'workspace_id',
  fields: ['key', 'name', 'color', 'default_probability', 'position'],
  latestWins: ['position'],
  // Ascending, so the stage at position 0 comes first.
  order: (a, b) => a.position - b.position,
})

export const companyRows = keptTable({
  table: 'purselo_companies',
  scope: 'workspace_id',
  fields: [
    'name',
    'domain',
    'sector',
    'stage',
    'headcount',
    'founded',
    'hq',
    'funding_total',
    'last_round',
    'logo_url',
    'linkedin_url',
    'description',
    'tags',
    'deleted_at',
  ],
  texts: ['description'],
  hiddenBy: 'deleted_at',
  order: newestFirst,
})

/**
 * A person carries the company's name beside its id. The two are declared together, since a name
 * with another company's id would be wrong.
 */
export const personRows = keptTable({
  table: 'purselo_people',
  scope: 'workspace_id',
  fields: [
    'name',
    'email',
    'phone',
    'title',
    'company_id',
    'company_name',
    'role_type',
    'relationship_score',
    'warmth',
    'last_contacted',
    'avatar_url',
    'notes',
    'tags',
    'deleted_at',
  ],
  latestWins: ['last_contacted'],
  together: [['company_id', 'company_name']],
  texts: ['notes'],
  hiddenBy: 'deleted_at',
  order: newestFirst,
})

/**
 * `stage_since`, `closed_at` and the columns on who decided are not among the fields, because the
 * database sets them when a stage, an outcome or a committee status changes.
 */
export const dealRows = keptTable({
  table: 'purselo_deals',
  scope: 'workspace_id',
  fields: [
    'title',
    'company_id',
    'company_name',
    'round_type',
    'check_size',
    'valuation',
    'lead_investor',
    'stage_id',
    'probability',
    'probability_judged',
    'thesis_tags',
    'memo',
    'drafted_memo',
    'ic_status',
    'outcome',
    'outcome_reason',
    'expected_close_date',
    'sector',
    'contact_name',
    'ai_score',
    'ai_details',
    'deleted_at',
  ],
  latestWins: ['ai_score', 'ai_details', 'drafted_memo'],
  together: [
    ['company_id', 'company_name'],
    ['probability', 'probability_judged'],
    ['outcome', 'outcome_reason'],
  ],
  texts: ['memo'],
  hiddenBy: 'deleted_at',
  order: newestFirst,
})

/**
 * Activities have no `deleted_at`, so there is no `hiddenBy` as there is for deals, people and
 * companies.
 */
export const activityRows = keptTable({
  table: 'purselo_activities',
  scope: 'workspace_id',
  fields: [
    'deal_id',
    'person_id',
    'company_id',
    'type',
    'title',
    'description',
    'scheduled_at',
    'follow_up_at',
    'completed_at',
    'details',
  ],
  latestWins: ['completed_at'],
  texts: ['description'],
  // The latest scheduled first. Those at the same moment fall back on their creation, the newest
  // first.
  order: (a, b) =>
    a.scheduled_at < b.scheduled_at ? 1 : a.scheduled_at > b.scheduled_at ? -1 : newestFirst(a, b),
})

export const holdingRows = keptTable({
  table: 'purselo_holdings',
  scope: 'workspace_id',
  fields: [
    'deal_id',
    'company_id',
    'company_name',
    'sector',
    'round_type',
    'invested_amount',
    'ownership_pct',
    'board_seat',
    'status',
    'invested_at',
    'exited_on',
    'current_valuation',
    'moic',
    'irr',
    'logo_url',
    'notes',
  ],
  texts: ['notes'],
  order: newestFirst,
  // A holding has neither a name nor a title of its own, so it goes by its company.
  nameOf: ({ company_name }) => company_name,
})

/** Reads a row once: the same object for as long as the row is. */
export function reading<From extends object, Model>(
  read: (row: From) => Model,
): (row: From) => Model {
  // Keyed by the row object, so a record is let go together with its row. This relies on a changed
  // row arriving as a new object: one changed in place would keep its old record. Each call of
  // `reading` starts an empty store, so the result of `dealsOn` should be held for as long as its
  // day and zone stay the same.
  const known = new WeakMap<From, Model>()
  return (row) => {
    let model = known.get(row)
    if (!model) {
      model = read(row)
      known.set(row, model)
    }
    return model
  }
}

/** A deal as the screens know it on a day. What is stored as 0 is 0. */
export const dealsOn = (today: Day, zone = 'UTC') =>
  reading<DealRow, FundDeal>((row) => ({
    ...toFundDeal(row),
    probability: row.probability,
    aiScore: row.ai_score ?? undefined,
    // Whatever is decided waits no longer.
    daysInStage: Math.max(
      0,
      daysBetween(row.stage_since, row.closed_at ? dayIn(zone, row.closed_at) : today),
    ),
  }))

export const companyOf = reading<CompanyRow, FundCompany>(toFundCompany)

/**
 * The stored score replaces the converter's, which turns 0 into 50.
 */
export const personOf = reading<PersonRow, FundContact>((row) => ({
  ...toFundContact(row),
  relationshipScore: row.relationship_score,
}))

/**
 * Whether an activity is done follows from `completed_at` alone; `columnsOf` drops `isCompleted`
 * again on the way back.
 */
export const activityOf = reading<ActivityRow, FundActivity>((row) => ({
  ...toFundActivity(row),
  followUpAt: row.follow_up_at ?? undefined,
  isCompleted: row.completed_at !== null,
}))

/**
 * Here only null means not known. A multiple of 0, a total loss, stays 0, where
 * `toPortfolioHolding` alone would make it undefined.
 */
export const holdingOf = reading<HoldingRow, PortfolioHolding>((row) => ({
  ...toPortfolioHolding(row),
  currentValuation: row.current_valuation ?? undefined,
  moic: row.moic ?? undefined,
  irr: row.irr ?? undefined,
  exitedOn: row.exited_on ?? undefined,
}))

/**
 * The id becomes the stage's key, such as 'sourced', because that is what a deal's `stage_id`
 * holds.
 */
export const stageOf = reading<StageRow, FundStage>(
  ({ key, name, color, default_probability, position }) => ({
    id: key,
    name,
    color,
    defaultProbability: default_probability,
    order: position,
  }),
)

const stampsOf = (workspace_id: string) => {
  // Cuts off the milliseconds and writes the zone as the backend does: "2026-12-01T10:00:00.123Z"
  // becomes "2026-12-01T10:00:00+00:00". With a "Z" the text comparison in `byCreation` could
  // misplace new rows among stored ones.
  const now = `${new Date().toISOString().slice(0, 19)}+00:00`
  return {
    id: crypto.randomUUID(),
    workspace_id,
    created_by: null,
    created_at: now,
    updated_at: now,
  }
}

/** The columns of a record that a screen has completed. */
const columnsOf = (record: object): Fields =>
  Object.fromEntries(
    Object.entries(record)
      // Which stand in no column of their own.
      .filter(([field]) => !['daysInStage', 'createdAt', 'isCompleted'].includes(field))
      .map(([field, value]) => [columnOfField(field), value ?? null]),
  )

// New rows bring every column, so that they can be shown before they are stored.

export const newDealRow = (workspaceId: string, today: Day, deal: FundDeal): DealRow => ({
  ...stampsOf(workspaceId),
  title: '',
  company_name: '',
  round_type: 'Seed',
  check_size: 0,
  valuation: null,
  lead_investor: false,
  stage_id: 'sourced',
  stage_since: today,
  former_stage: null,
  former_since: null,
  probability: 5,
  probability_judged: false,
  thesis_tags: [],
  memo: null,
  drafted_memo: null,
  ic_status: 'pending',
  ic_decided_by: null,
  ic_decided_at: null,
  outcome: 'active',
  outcome_reason: null,
  closed_at: null,
  expected_close_date: null,
  sector: 'Other',
  contact_name: null,
  ai_score: null,
  ai_details: {},
  deleted_at: null,
  ...columnsOf(deal),
  company_id: deal.companyId || null,
})

/**
 * What the screen gives is spread last and wins over the defaults. A field that is present but
 * undefined becomes null, so `sector: undefined` stores null and not 'Other'. To get the default,
 * the field has to be left out.
 */
export const newCompanyRow = (workspaceId: string, company: object): CompanyRow => ({
  ...stampsOf(workspaceId),
  name: '',
  domain: null,
  sector: 'Other',
  stage: 'Seed',
  headcount: null,
  founded: null,
  hq: null,
  funding_total: null,
  last_round: null,
  logo_url: null,
  linkedin_url: null,
  description: null,
  tags: [],
  deleted_at: null,
  ...columnsOf(company),
})

export const newPersonRow = (workspaceId: string, person: object): PersonRow => ({
  ...stampsOf(workspaceId),
  name: '',
  email: null,
  phone: null,
  title: null,
  company_id: null,
  company_name: null,
  role_type: 'Founder',
  relationship_score: 50,
  warmth: 'warm',
  last_contacted: null,
  avatar_url: null,
  notes: null,
  tags: [],
  deleted_at: null,
  ...columnsOf(person),
})

export const newActivityRow = (workspaceId: string, activity: object): ActivityRow => {
  // Held in a variable because the creation time is used twice: an activity without a time of its
  // own counts as happening now.
  const stamps = stampsOf(workspaceId)
  return {
    ...stamps,
    deal_id: null,
    person_id: null,
    company_id: null,
    type: 'note',
    title: '',
    description: '',
    scheduled_at: stamps.created_at,
    follow_up_at: null,
    completed_at: null,
    details: {},
    ...columnsOf(activity),
  }
}

/**
 * `written_at` starts as null, as it does for a holding in which nobody has written yet.
 */
export const newHoldingRow = (workspaceId: string, holding: object): HoldingRow => ({
  ...stampsOf(workspaceId),
  deal_id: null,
  company_id: null,
  company_name: '',
  sector: 'Other',
  round_type: 'Seed',
  invested_amount: 0,
  ownership_pct: null,
  board_seat: false,
  status: 'on_track',
  invested_at: null,
  exited_on: null,
  current_valuation: null,
  moic: null,
  irr: null,
  logo_url: null,
  notes: null,
  written_at: null,
  ...columnsOf(holding),
})

/**
 * Takes columns rather than the fields of a screen, so `stage` is spread as it is. The key
 * defaults to the new row's id, which keeps it apart from the keys of other stages.
 */
export const newStageRow = (workspaceId: string, stage: Partial<StageRow>): StageRow => {
  const stamps = stampsOf(workspaceId)
  return {
    ...stamps,
    key: stamps.id,
    name: '',
    color: '#64748b',
    default_probability: 50,
    position: 0,
    ...stage,
  }
}
