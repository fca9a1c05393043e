/*
 * Ties the rows of the deal tables to the models that screens work with. The kept tables name the
 * columns of each list, the readers turn a row into its model, and `columnsOf` goes the other way,
 * from a changed model to columns. A model is made once for each row object and then shared, so
 * neither a row nor its model may be altered in place. The id of a company is worked out from its
 * name in both directions.
 */
import type { Row } from '#core/data/client.ts'
import type { Fields } from '#core/live/keptChange.ts'
import { keptTable } from '#core/live/keptTable.ts'
import type { Activity, Contact, Deal, Stage } from '#lib/deals/deal.ts'
import { cleanCompanyName, companyIdFromName } from '#lib/deals/names.ts'

export type DealRow = Row<'dealwright_deals'>
export type ContactRow = Row<'dealwright_contacts'>
export type ActivityRow = Row<'dealwright_activities'>

// The lists of a workspace, which go on without a connection.

export const dealRows = keptTable({
  table: 'dealwright_deals',
  scope: 'workspace_id',
  fields: [
    'pipeline_id',
    'stage_id',
    'title',
    'value',
    'currency',
    'contact_id',
    'company_id',
    'contact_name',
    'contact_email',
    'company_name',
    'probability',
    'expected_close_date',
    'owner_id',
    'notes',
    'priority',
    'outcome',
    'outcome_reason',
    'closed_at',
    'position',
    'source_id',
    'labels',
    'is_imported',
    'deleted_at',
  ],
  latestWins: ['pipeline_id', 'stage_id', 'position'],
  texts: ['notes'],
  hiddenBy: 'deleted_at',
  // Ascending, so a deal at position 2 stands before one at 5.
  order: (a, b) => a.position - b.position,
})

export const contactRows = keptTable({
  table: 'dealwright_contacts',
  scope: 'workspace_id',
  fields: [
    'name',
    'email',
    'phone',
    'company',
    'company_id',
    'avatar_url',
    'tags',
    'known_since',
    'deleted_at',
  ],
  hiddenBy: 'deleted_at',
  // Calls all rows equal, so this list sets no order of its own.
  order: () => 0,
})

export const activityRows = keptTable({
  table: 'dealwright_activities',
  scope: 'workspace_id',
  fields: [
    'deal_id',
    'type',
    'title',
    'description',
    'scheduled_at',
    'completed_at',
    'stage_id',
    'created_by',
  ],
  texts: ['description'],
  order: () => 0,
})

export const commentRows = keptTable({
  table: 'dealwright_deal_comments',
  scope: 'workspace_id',
  fields: ['deal_id', 'parent_id', 'content', 'is_resolved'],
  texts: ['content'],
  // Compares the moments as texts, which puts the oldest first as long as they are written in one
  // format. Equal moments give 0.
  order: (a, b) => (a.created_at < b.created_at ? -1 : a.created_at > b.created_at ? 1 : 0),
  nameOf: ({ content }) => content,
})

export const customValueRows = keptTable({
  table: 'dealwright_deal_custom_values',
  scope: 'workspace_id',
  fields: ['deal_id', 'field_id', 'value'],
  order: () => 0,
})

/** A moment as the database writes it, so that what was written is known again. */
export const storedMoment = (moment = new Date()): string =>
  `${moment.toISOString().slice(0, 19)}+00:00`

/** Reads a row once, however often its list is shown anew. */
function reading<R extends object, T>(read: (row: R) => T): (row: R) => T {
  // Held by the row object, not by its id: a row that arrives as a new object is read again, and
  // the entry of one that nobody holds any more can be collected.
  const known = new WeakMap<R, T>()
  return (row) => {
    let model = known.get(row)
    if (!model) {
      model = read(row)
      known.set(row, model)
    }
    // The same object comes back for the same row, so a list or a memo that compares by identity
    // sees no change where the row didn't change.
    return model
  }
}

/**
 * Columns that may be null become an empty text where a field shows text, and undefined where it
 * is left out. `closed_rate` is tested for null before it is converted, as `Number(null)` would
 * make it a rate of 0. The company id comes from the name, not from the row's own `company_id`.
 */
export const toDeal = reading(
  (row: DealRow): Deal => ({
    id: row.id,
    title: row.title,
    value: Number(row.value),
    currency: row.currency,
    pipelineId: row.pipeline_id,
    stageId: row.stage_id,
    contactId: row.contact_id ?? undefined,
    companyId: companyIdFromName(row.company_name ?? ''),
    contactName: row.contact_name ?? '',
    contactEmail: row.contact_email ?? '',
    companyName: row.company_name ?? '',
    probability: row.probability,
    expectedCloseDate: row.expected_close_date ?? '',
    createdAt: row.created_at,
    ownerId: row.owner_id ?? '',
    notes: row.notes ?? '',
    priority: row.priority as Deal['priority'],
    outcome: row.outcome as Deal['outcome'],
    outcomeReason: row.outcome_reason ?? undefined,
    closedAt: row.closed_at ?? undefined,
    closedRate: row.closed_rate === null ? undefined : Number(row.closed_rate),
    closedCurrency: row.closed_currency ?? undefined,
    // A file rarely says when: its deals would all seem to have stood there since they began.
    stageEnteredAt:
      row.is_imported && row.stage_entered_at === row.created_at
        ? undefined
        : (row.stage_entered_at ?? undefined),
    isImported: row.is_imported,
    closedStageId: row.closed_stage_id ?? undefined,
    closedProbability: row.closed_probability ?? undefined,
    formerClosedAt: row.former_closed_at ?? undefined,
    position: row.position,
    sourceId: row.source_id ?? undefined,
    labels: row.labels,
  }),
)

/**
 * The date a contact has been known since goes before the one on which its row was made.
 */
export const toContact = reading(
  (row: ContactRow): Contact => ({
    id: row.id,
    name: row.name,
    email: row.email,
    phone: row.phone,
    company: row.company,
    companyId: companyIdFromName(row.company),
    avatarUrl: row.avatar_url ?? undefined,
    tags: row.tags,
    createdAt: row.known_since ?? row.created_at,
  }),
)

export const toActivity = reading(
  (row: ActivityRow): Activity => ({
    id: row.id,
    dealId: row.deal_id ?? '',
    type: row.type as Activity['type'],
    title: row.title,
    description: row.description,
    scheduledAt: row.scheduled_at,
    completedAt: row.completed_at,
    stageId: row.stage_id ?? undefined,
    createdAt: row.created_at,
    createdBy: row.created_by ?? '',
  }),
)

export const toStage = reading(
  (row: Row<'dealwright_stages'>): Stage => ({
    id: row.id,
    pipelineId: row.pipeline_id,
    name: row.name,
    color: row.color,
    order: row.position,
  }),
)

/**
 * `expectedCloseDate` becomes `expected_close_date`. It has to undo the names the readers give, or
 * the change would go to a column that doesn't exist.
 */
const columnOf = (field: string) => field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)

/** What stands empty on screen and isn't there in the database. */
const optional = new Set([
  'contact_id',
  'expected_close_date',
  'owner_id',
  'source_id',
  'outcome_reason',
  'closed_at',
  'deal_id',
  'avatar_url',
])

/** The columns of what was changed. A company's id follows from its name. */
export function columnsOf(change: object): Fields {
  const fields = Object.fromEntries(
    Object.entries(change).map(([field, value]) => {
      const column = columnOf(field)
      // For the columns in `optional` an emptied field, '', is written as null. Elsewhere '' stays
      // '', and just undefined turns into null.
      return [column, optional.has(column) ? value || null : (value ?? null)]
    }),
  )
  // Deals hold the name in `company_name`, contacts in `company`. A change that touches neither
  // leaves `company_id` out, so the stored one stays.
  const key = ['company_name', 'company'].find((column) => column in fields)
  if (!key) return fields
  // The id is made from the cleaned name, the same text that is stored, so the two can't drift
  // apart. It replaces any `company_id` the change brought along, and is null where the name gives
  // none.
  const name = cleanCompanyName(String(fields[key] ?? ''))
  return { ...fields, [key]: name, company_id: companyIdFromName(name) ?? null }
}
