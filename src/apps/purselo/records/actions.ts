import type { Fields, KeptChange, KeptRow } from '#core/live/keptChange.ts'
import type { ChangeOptions } from '#core/live/keptList.ts'
import { leaveOut } from '#core/live/offerUndo.ts'
import type { Day } from '#lib/day.ts'
import type { CloseKind } from './choices.ts'
import type { FundDeal, FundStage } from './records.ts'
import {
  type ActivityRow,
  type CompanyRow,
  type DealRow,
  newActivityRow,
  newCompanyRow,
  newDealRow,
  newPersonRow,
  type PersonRow,
} from './rows.ts'

interface Changing<Row extends KeptRow> {
  change: (change: KeptChange<Row>, options?: ChangeOptions) => { stored: Promise<void> }
}

interface Sources {
  workspaceId: string
  today: Day
  stageOf: (id: string) => FundStage | undefined
  dealRowOf: (id: string) => DealRow | undefined
  deals: Changing<DealRow>
  companies: Changing<CompanyRow>
  people: Changing<PersonRow>
  activities: Changing<ActivityRow>
}

export interface NewActivity {
  type: string
  title: string
  description?: string
  dealId?: string
  personId?: string
  companyId?: string
  scheduledAt?: string
  followUpAt?: string
}

export type DealFlowActions = ReturnType<typeof dealFlowActions>

/** A file's rows go out in parts. */
const atOnce = 1000

const changing = (ids: readonly string[], fields: Fields) => ({
  changed: new Map(ids.map((id) => [id, fields])),
})

/** What stood in these fields when somebody began to type. */
const seenIn = (id: string, fields: Fields, row: Fields | undefined) =>
  row && {
    seen: new Map([[id, Object.fromEntries(Object.keys(fields).map((key) => [key, row[key]]))]]),
  }

/** Everything that people do to a fund's deals. It shows at once, and is stored when that is possible. */
export function dealFlowActions({
  workspaceId,
  today,
  stageOf,
  dealRowOf,
  deals,
  companies,
  people,
  activities,
}: Sources) {
  async function addAll<Row extends KeptRow>(list: Changing<Row>, rows: readonly Row[]) {
    for (let start = 0; start < rows.length; start += atOnce) {
      const added = rows.slice(start, start + atOnce)
      await leaveOut(() => list.change({ added }, { givesWay: true })).stored
    }
  }

  return {
    addDeal(deal: FundDeal) {
      deals.change({ added: [newDealRow(workspaceId, today, deal)] })
    },

    /** Changes these columns, and leaves the others to whoever writes in them. `seen`: what stood there before. */
    changeDeal: (id: string, fields: Partial<DealRow>, seen?: Partial<DealRow>) =>
      deals.change(changing([id], fields), seenIn(id, fields, seen)),

    /** The chance of closing follows the stage, unless somebody has judged it for a deal. */
    moveDeals(ids: readonly string[], stageId: string) {
      const next = stageOf(stageId)
      const moved = ids.flatMap((id): [string, Fields][] => {
        const deal = dealRowOf(id)
        if (!deal || deal.stage_id === stageId) return []
        const usual = next &&
          !deal.probability_judged && {
            probability: next.defaultProbability,
            probability_judged: false,
          }
        return [[id, { stage_id: stageId, ...usual }]]
      })
      // Each move is noted, which takes its time.
      for (let start = 0; start < moved.length; start += 500) {
        deals.change({ changed: new Map(moved.slice(start, start + 500)) })
      }
    },

    /** Invests in a deal or passes on it. The database adds the day, and begins the holding of an investment. */
    closeDeal: (id: string, outcome: CloseKind, reason: string) =>
      deals.change(changing([id], { outcome, outcome_reason: reason.trim() || null })),

    /** Takes the decision back, and the holding with it unless somebody has written in it since. */
    reopenDeal: (id: string) =>
      deals.change(changing([id], { outcome: 'active', outcome_reason: null })),

    /** Hidden, so that they can come back. */
    removeDeals: (ids: readonly string[]) =>
      deals.change(changing(ids, { deleted_at: new Date().toISOString() })),

    addActivity(activity: NewActivity) {
      activities.change({ added: [newActivityRow(workspaceId, activity)] })
    },

    changeActivity: (id: string, fields: Partial<ActivityRow>, seen?: Partial<ActivityRow>) =>
      activities.change(changing([id], fields), seenIn(id, fields, seen)),

    removeActivity: (id: string) => activities.change({ removed: [id] }),

    changePerson: (id: string, fields: Partial<PersonRow>) => people.change(changing([id], fields)),

    removeCompany: (id: string) =>
      companies.change(changing([id], { deleted_at: new Date().toISOString() })),

    removePerson: (id: string) =>
      people.change(changing([id], { deleted_at: new Date().toISOString() })),

    /** The records of a file, companies first: what follows names them. */
    async addImported(found: {
      companies: readonly object[]
      deals: readonly FundDeal[]
      people: readonly object[]
    }) {
      await addAll(
        companies,
        found.companies.map((company) => newCompanyRow(workspaceId, company)),
      )
      await addAll(
        deals,
        found.deals.map((deal) => newDealRow(workspaceId, today, deal)),
      )
      await addAll(
        people,
        found.people.map((person) => newPersonRow(workspaceId, person)),
      )
    },
  }
}
