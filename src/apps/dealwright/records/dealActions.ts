/*
 * Turns edits of deals, contacts and activities into row changes and hands them to the `change` of
 * the three lists in `sources`. New records pass through builders that lay the caller's values
 * over a set of defaults, while edits go straight through `columnsOf`, which turns fields into
 * columns. Imports use the same builders, batch by batch, with ids from `importedIds` in place of
 * random ones. Where an action offers a way back, it passes the `undo` that `change` returned on
 * to `offerUndo`.
 */
import { leaveOut, offerUndo } from '#core/live/offerUndo.ts'
import { counted } from '#core/ui/notation.ts'
import { placesAt } from '#lib/databases/sheetChange.ts'
import type { Activity, Contact, Deal, Outcome, Stage } from '#lib/deals/deal.ts'
import { findContactAfterEdit, linkDealContact } from '#lib/deals/names.ts'
import type { ChangingRows } from './crm.ts'
import { importedIds } from './importedIds.ts'
import {
  type ActivityRow,
  type ContactRow,
  columnsOf,
  type DealRow,
  storedMoment,
  toDeal,
} from './rows.ts'

/**
 * The three lists hold rows with column names such as `stage_id`, while `stages` and
 * `visibleContacts` hold converted objects with names such as `pipelineId`. `stages` may span
 * several pipelines, and its order matters: `closeDeal` takes the last one of a pipeline.
 */
interface Sources {
  workspaceId: string
  userId: string
  currency: string
  deals: ChangingRows<DealRow>
  contacts: ChangingRows<ContactRow>
  activities: ChangingRows<ActivityRow>
  stages: readonly Stage[]
  visibleContacts: readonly Contact[]
}

/**
 * Only a title and a stage are required. `newDeals` fills in the rest and takes the pipeline from
 * the stage, whatever `pipelineId` says.
 */
export type NewDeal = Pick<Deal, 'title' | 'stageId'> & Partial<Deal>
export type DealActions = ReturnType<typeof dealActions>

type Progress = (done: number) => void
/**
 * Rows in one batch of `bringIn`: 2500 new rows go out as 1000, 1000 and 500, and progress is
 * reported as 0, 1000, 2000 and 2500.
 */
const atOnce = 1000

/** A row of a file, and the text by which it is known when it comes again. */
export interface Imported<Values> {
  key: string
  values: Values
}

/** Everything that people do to customers and deals. It shows at once and is stored when that is possible. */
export function dealActions(sources: Sources) {
  const { workspaceId, userId, currency, deals, contacts, activities, stages, visibleContacts } =
    sources
  // Spread first in each builder, so a value that comes later from `columnsOf` wins over these.
  const stamps = () => {
    const now = storedMoment()
    return { workspace_id: workspaceId, created_at: now, updated_at: now }
  }
  // Keeps the order of `deals.rows`, which `moveDeal` relies on when it turns a neighbour into an
  // index.
  const inStage = (stageId: string) =>
    deals.rows.filter((row) => row.stage_id === stageId && !row.deleted_at)
  // The cast lets partial rows of different shapes into one change, so the compiler doesn't check
  // the column names put in here.
  const change = (changed: Map<string, object>) =>
    deals.change({ changed: changed as Map<string, Record<string, unknown>> })

  /** Stores the rows of a file, so many at once. Those that are here already are left alone. */
  async function bringIn<Values, Row extends ContactRow | DealRow | ActivityRow>(
    list: ChangingRows<Row>,
    wanted: readonly Imported<Values>[],
    build: (values: readonly Values[], before: number) => Row[],
    onProgress: Progress = () => {},
  ) {
    const keys = wanted.map(({ key }) => key)
    const ids = importedIds(workspaceId, keys, list.rows)
    // `ids` runs parallel to `wanted`. A place without an id is a row to leave out, so 10 rows
    // with 3 such places give 7 added and 3 known.
    const fresh = wanted.flatMap(({ values }, i) => (ids[i] ? { id: ids[i], values } : []))
    for (let start = 0; start < fresh.length; start += atOnce) {
      onProgress(start)
      const part = fresh.slice(start, start + atOnce)
      const rows = build(
        part.map(({ values }) => values),
        start,
      )
      // The builder's random id gives way to the one chosen for the row's key. This matches by
      // index, so `build` must return one row per value, in the same order.
      const added = rows.map((row, i) => ({ ...row, id: part[i]!.id }))
      // Waiting for `stored` sends the batches one after another. If it rejects, the loop ends
      // there and the caller gets the error, with the earlier batches already handed over. Samples
      // have no `stored`, so the loop goes straight on.
      await leaveOut(() => list.change({ added }, { givesWay: true })).stored
    }
    onProgress(fresh.length)
    return { added: fresh.length, known: wanted.length - fresh.length }
  }

  /** `before`: how many of the same file were stored already, which `deals` doesn't know yet. */
  const newDeals = (wanted: readonly NewDeal[], isImported = false, before = 0) => {
    // Counts on from the last row, which must therefore hold the highest position. With 12 there
    // and 1000 rows of the file before, the next deal gets 1013; in an empty list the first gets
    // 1.
    let place = (deals.rows.at(-1)?.position ?? 0) + before
    return wanted.map((deal): DealRow => {
      place += 1
      const stage = stages.find(({ id }) => id === deal.stageId)
      // Later entries win: the defaults, then the caller's deal once `linkDealContact` has
      // compared it with the visible contacts, and last the stage's pipeline. A deal given only a
      // value of 500 keeps that and gets the priority 'medium'.
      return {
        ...stamps(),
        id: crypto.randomUUID(),
        value: 0,
        currency,
        probability: 50,
        priority: 'medium',
        outcome: 'open',
        labels: [],
        owner_id: userId || null,
        contact_id: null,
        contact_name: null,
        contact_email: null,
        company_id: null,
        company_name: null,
        expected_close_date: null,
        notes: null,
        outcome_reason: null,
        closed_at: null,
        closed_rate: null,
        closed_currency: null,
        closed_stage_id: null,
        closed_probability: null,
        closed_rates: {},
        former_closed_at: null,
        stage_entered_at: null,
        source_id: null,
        deleted_at: null,
        outcome_when_deleted: null,
        merged_into: null,
        is_imported: isImported,
        position: place,
        ...(columnsOf(
          linkDealContact(
            { contactName: '', contactEmail: '', companyName: '', ...deal },
            visibleContacts,
          ),
        ) as Partial<DealRow>),
        pipeline_id: stage?.pipelineId ?? '',
      } as DealRow
    })
  }

  // `bringIn` also passes the number of rows before, which is ignored here because contacts have
  // no position.
  const newContacts = (wanted: readonly Partial<Contact>[]) =>
    wanted.map(
      (contact) =>
        ({
          ...stamps(),
          id: crypto.randomUUID(),
          name: '',
          email: '',
          phone: '',
          company: '',
          company_id: null,
          avatar_url: null,
          tags: [],
          known_since: null,
          deleted_at: null,
          merged_into: null,
          ...columnsOf(contact),
        }) as ContactRow,
    )

  // Without a time of its own an activity is scheduled for now, and without a deal it stands
  // alone.
  const newActivities = (wanted: readonly Partial<Activity>[]) =>
    wanted.map(
      (activity) =>
        ({
          ...stamps(),
          id: crypto.randomUUID(),
          deal_id: null,
          type: 'task',
          title: 'Untitled',
          description: '',
          scheduled_at: storedMoment(),
          completed_at: null,
          stage_id: null,
          created_by: userId || null,
          deleted_at: null,
          ...columnsOf(activity),
        }) as ActivityRow,
    )

  // Marks rows as deleted instead of removing them, which is why `restoreDeals` only has to clear
  // the mark. All ids share one moment.
  const hide = (rows: Pick<typeof deals, 'change'>, ids: readonly string[]) => {
    const deleted_at = storedMoment()
    return rows.change({ changed: new Map(ids.map((id) => [id, { deleted_at }])) })
  }

  return {
    // The id is made here, so the caller can use it at once, without waiting for the deal to be
    // stored.
    addDeal(deal: NewDeal): string {
      const added = newDeals([deal])
      deals.change({ added })
      return added[0]!.id
    },

    /** Old customers get no mail because of a file: nothing follows from these. */
    importDeals: (wanted: readonly Imported<NewDeal>[], onProgress?: Progress) =>
      bringIn(deals, wanted, (values, before) => newDeals(values, true, before), onProgress),

    /** `seen`: what stood there when its author began to type, where a colleague has written since. */
    updateDeal(id: string, changed: Partial<Deal>, seen?: Partial<Deal>) {
      const row = deals.rows.find((each) => each.id === id)
      const isOther = 'contactName' in changed || 'contactEmail' in changed
      // A typed name or address may point to another contact. The search needs both, so the half
      // that wasn't edited comes from the stored row. When nobody fits, `contactId` is passed on
      // as undefined; a `contactId` given by the caller is left as it is.
      const contact =
        row && isOther && !('contactId' in changed)
          ? { contactId: findContactAfterEdit(visibleContacts, { ...toDeal(row), ...changed })?.id }
          : {}
      // `seen` goes through the same `columnsOf` as the change, so both speak of the same columns.
      return deals.change(
        { changed: new Map([[id, columnsOf({ ...changed, ...contact })]]) },
        { seen: seen && new Map([[id, columnsOf(seen)]]) },
      )
    },

    // `changeOf` gets each deal as it stands, so the change may differ from deal to deal. All go
    // into one change and come back with one undo. Ids that aren't in the list are dropped, and if
    // none is left, no undo is offered.
    updateDeals(ids: readonly string[], label: string, changeOf: (deal: Deal) => Partial<Deal>) {
      const wanted = new Set(ids)
      const rows = deals.rows.filter(({ id }) => wanted.has(id))
      if (rows.length === 0) return
      const { undo } = change(
        new Map(rows.map((row) => [row.id, columnsOf(changeOf(toDeal(row)))])),
      )
      offerUndo(label, undo)
    },

    /** Puts a deal before another one, or at the stage's end. */
    moveDeal(id: string, stageId: string, before?: string) {
      const row = deals.rows.find((each) => each.id === id)
      const stage = stages.find((each) => each.id === stageId)
      if (!row || !stage) return
      // The deal itself must not count among its neighbours, or a move within its stage would be
      // off by one.
      const others = inStage(stageId).filter((each) => each.id !== id)
      // With A, B and C there, `before` B gives 1. An unknown or absent one gives -1, which the
      // next line turns into 3, the end.
      const next = others.findIndex((each) => each.id === before)
      const { places, positions } = placesAt(others, next < 0 ? others.length : next, 1)
      // Neighbours that need new positions go into the same change as the deal, so one undo puts
      // them all back.
      const changed = new Map<string, object>(
        [...(positions ?? [])].map(([each, position]) => [each, { position }]),
      )
      // Reordering within a stage offers no undo; only a change of stage does, and it takes the
      // new stage's pipeline along.
      const hasMoved = row.stage_id !== stageId
      changed.set(id, {
        position: places[0],
        ...(hasMoved && { stage_id: stageId, pipeline_id: stage.pipelineId }),
      })
      const { undo } = change(changed)
      if (hasMoved) offerUndo(`Moved "${row.title}" to ${stage.name}`, undo)
    },

    /** Wins, loses or reopens a deal. The database does the same, and what follows from it. */
    closeDeal(id: string, outcome: Outcome, reason = '', closedAt = storedMoment()) {
      const row = deals.rows.find((each) => each.id === id)
      if (!row) return
      // A won deal moves to the last stage of its own pipeline. A lost one stays where it is.
      const last = stages.findLast(({ pipelineId }) => pipelineId === row.pipeline_id)
      // Winning sets the probability to 100 and losing to 0. A deal closed at 70 reopens at 70,
      // and returns to its former stage only if that still exists.
      const { undo } = change(
        new Map([
          [
            id,
            outcome === 'open'
              ? // As likely as before or, where nobody knows, as a new deal: 100 % would fill the forecast.
                {
                  outcome,
                  outcome_reason: null,
                  closed_at: null,
                  probability: row.closed_probability ?? 50,
                  ...(stages.some(({ id: each }) => each === row.closed_stage_id) && {
                    stage_id: row.closed_stage_id,
                  }),
                }
              : {
                  outcome,
                  outcome_reason: reason || null,
                  closed_at: closedAt,
                  probability: outcome === 'won' ? 100 : 0,
                  ...(outcome === 'won' && last && { stage_id: last.id }),
                },
          ],
        ]),
      )
      const word = { open: 'Reopened', won: 'Won', lost: 'Lost' }[outcome]
      offerUndo(`${word} "${row.title}"`, undo)
    },

    duplicateDeal(deal: Deal): string {
      // These three are taken out so that `newDeals` gives the copy its own. A copied `id` would
      // override the random one and collide with the original.
      const { id: _, createdAt, position, ...copied } = deal
      // What the closing left behind is blanked, so that the copy of a closed deal starts open.
      const isOpen = {
        outcome: 'open' as const,
        outcomeReason: undefined,
        closedAt: undefined,
        closedRate: undefined,
        closedCurrency: undefined,
        closedStageId: undefined,
        closedProbability: undefined,
        formerClosedAt: undefined,
        stageEnteredAt: undefined,
      }
      const added = newDeals([
        { ...copied, ...isOpen, title: `${deal.title} (copy)`, ownerId: userId },
      ])
      deals.change({ added })
      return added[0]!.id
    },

    /** They are hidden with all that belongs to them, and gone for good 30 days later. */
    deleteDeals(ids: readonly string[]) {
      const { undo } = hide(deals as never, ids)
      // The title appears only for a single deal that the list knows. Otherwise the notice gives
      // the number.
      const only = ids.length === 1 && deals.rows.find(({ id }) => id === ids[0])
      offerUndo(only ? `Deleted "${only.title}"` : `Deleted ${counted(ids.length, 'deal')}`, undo)
    },

    // Undoing this hides the deals again.
    restoreDeals(ids: readonly string[]) {
      const { undo } = change(new Map(ids.map((id) => [id, { deleted_at: null }])))
      const only = ids.length === 1 && deals.rows.find(({ id }) => id === ids[0])
      offerUndo(only ? `“${only.title}” is back` : `${counted(ids.length, 'deal')} are back`, undo)
    },

    // The ids come back in the order of `wanted`, so callers can match them by index.
    addContacts(wanted: readonly Partial<Contact>[]) {
      const added = newContacts(wanted)
      contacts.change({ added })
      return added.map(({ id }) => id)
    },

    importContacts: (wanted: readonly Imported<Partial<Contact>>[], onProgress?: Progress) =>
      bringIn(contacts, wanted, newContacts, onProgress),

    // Changes the contact's own row only; the names and addresses copied onto deals aren't touched
    // here.
    updateContact: (id: string, changed: Partial<Contact>, seen?: Partial<Contact>) =>
      contacts.change(
        { changed: new Map([[id, columnsOf(changed)]]) },
        { seen: seen && new Map([[id, columnsOf(seen)]]) },
      ),

    deleteContacts(ids: readonly string[]) {
      const only = ids.length === 1 && contacts.rows.find(({ id }) => id === ids[0])
      const { undo } = hide(contacts as never, ids)
      offerUndo(
        only ? `Deleted contact "${only.name}"` : `Deleted ${counted(ids.length, 'contact')}`,
        undo,
      )
    },

    addActivities: (wanted: readonly Partial<Activity>[]) =>
      activities.change({ added: newActivities(wanted) }),

    importActivities: (wanted: readonly Imported<Partial<Activity>>[], onProgress?: Progress) =>
      bringIn(activities, wanted, newActivities, onProgress),

    updateActivity: (id: string, changed: Partial<Activity>) =>
      activities.change({ changed: new Map([[id, columnsOf(changed)]]) }),

    // Completing again replaces the earlier moment, and reopening clears it.
    completeActivity(id: string, isDone: boolean) {
      const completed_at = isDone ? storedMoment() : null
      return activities.change({ changed: new Map([[id, { completed_at }]]) })
    },

    // Activities are removed from the list, not marked like deals and contacts, so the way back
    // rests on the list's `undo` alone.
    deleteActivity(id: string) {
      const { undo } = activities.change({ removed: [id] })
      offerUndo('Deleted activity', undo)
    },
  }
}
