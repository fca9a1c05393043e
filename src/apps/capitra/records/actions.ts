import { callDatabase } from '#core/data/functions.ts'
import { leaveOut, offerUndo } from '#core/live/offerUndo.ts'
import { counted } from '#core/ui/notation.ts'
import type { Day } from '#lib/day.ts'
import type {
  FundraiseActivity,
  FundraiseInvestor,
  FundraiseRound,
  StageId,
} from '#lib/fundraising/records.ts'
import type { ChangingRows } from './fundraise.ts'
import {
  type ActivityRow,
  columnsOf,
  type InvestorRow,
  newActivity,
  newInvestor,
  newRound,
  type RoundRow,
} from './rows.ts'
import type { LoggedOf } from './useStateOf.ts'

interface Sources {
  /** The samples' while these are in front. */
  workspaceId: string
  /** A new round is always the workspace's own, also when it is set up from the samples. */
  own: { workspaceId: string; rounds: ChangingRows<RoundRow> }
  roundId: string
  today: Day
  loggedOf: LoggedOf
  rounds: ChangingRows<RoundRow>
  investors: ChangingRows<InvestorRow>
  activities: ChangingRows<ActivityRow>
}

export type NewInvestor = Pick<FundraiseInvestor, 'name'> & Partial<FundraiseInvestor>
export type NewActivity = Pick<FundraiseActivity, 'title' | 'type'> & Partial<FundraiseActivity>
export type NewRound = Pick<FundraiseRound, 'name'> & Partial<FundraiseRound>
export type FundraiseActions = ReturnType<typeof fundraiseActions>

/** What somebody typed of an investor, in its columns. */
function enteredColumns(changed: Partial<FundraiseInvestor>, isCommitmentLogged: boolean) {
  const { typedCommitment, typedWires, ...others } = changed
  return columnsOf({
    ...others,
    ...('typedCommitment' in changed &&
      !isCommitmentLogged && { committedAmount: typedCommitment }),
    ...('typedWires' in changed && { wiredAmount: typedWires }),
  })
}

/** A file's rows go out in parts. */
const atOnce = 1000

/** Everything that people do to a round. It shows at once, and is stored when that is possible. */
export function fundraiseActions({
  workspaceId,
  own,
  roundId,
  today,
  loggedOf,
  rounds,
  investors,
  activities,
}: Sources) {
  const changeInvestors = (ids: readonly string[], changed: Partial<FundraiseInvestor>) =>
    investors.change({ changed: new Map(ids.map((id) => [id, columnsOf(changed)])) })

  return {
    /** Without a connection, too. The next round after another one is `beginRound`. */
    addRound(round: NewRound): string {
      const row = newRound(own.workspaceId, { startDate: today, ...round })
      own.rounds.change({ added: [row] })
      return row.id
    },

    /** The next round, with those investors from the first stage and without their amounts. */
    beginRound: (round: NewRound, investorIds: readonly string[]): Promise<string> =>
      callDatabase('begin_capitra_round', {
        p_workspace_id: own.workspaceId,
        p_round: columnsOf(round) as never,
        p_investors: [...investorIds],
      }),

    /** `seen`: what stood there when its author began to type. */
    updateRound: (id: string, changed: Partial<FundraiseRound>, seen?: Partial<FundraiseRound>) =>
      rounds.change(
        { changed: new Map([[id, columnsOf(changed)]]) },
        { seen: seen && new Map([[id, columnsOf(seen)]]) },
      ),

    removeRound: (id: string) =>
      rounds.change({ changed: new Map([[id, { deleted_at: new Date().toISOString() }]]) }),

    restoreRound: (id: string) =>
      own.rounds.change({ changed: new Map([[id, { deleted_at: null }]]) }),

    addInvestor(investor: NewInvestor): string {
      const row = newInvestor(workspaceId, roundId, investor)
      investors.change({ added: [row] })
      return row.id
    },

    /** The rows of a file. */
    async importInvestors(wanted: readonly NewInvestor[]) {
      for (let start = 0; start < wanted.length; start += atOnce) {
        const added = wanted
          .slice(start, start + atOnce)
          .map((investor) => newInvestor(workspaceId, roundId, investor))
        await leaveOut(() => investors.change({ added }, { givesWay: true })).stored
      }
    },

    /**
     * Changes the fields that are given, and leaves the others to whoever writes in them. A commitment that was logged is
     * corrected where it was logged: two people who mend the same mistake mend it once.
     */
    updateInvestor(
      { id, ...changed }: Pick<FundraiseInvestor, 'id'> & Partial<FundraiseInvestor>,
      seen?: Partial<FundraiseInvestor>,
    ) {
      const logged = 'typedCommitment' in changed ? loggedOf(id)?.commitment : undefined
      const amountOf = (typed: Partial<FundraiseInvestor>) => ({
        amount: typed.typedCommitment ?? 0,
      })
      if (logged) {
        activities.change(
          { changed: new Map([[logged.id, amountOf(changed)]]) },
          { seen: seen && new Map([[logged.id, amountOf(seen)]]) },
        )
      }
      const columns = enteredColumns(changed, logged !== undefined)
      if (Object.keys(columns).length === 0) return
      investors.change(
        { changed: new Map([[id, columns]]) },
        { seen: seen && new Map([[id, enteredColumns(seen, logged !== undefined)]]) },
      )
    },

    updateInvestors: changeInvestors,

    moveInvestorToStage: (id: string, stage: StageId) => changeInvestors([id], { stage }),

    /** Hidden, so that they can come back. */
    removeInvestors(ids: readonly string[]) {
      const deleted_at = new Date().toISOString()
      const only = ids.length === 1 && investors.rows.find(({ id }) => id === ids[0])
      const { undo } = investors.change({
        changed: new Map(ids.map((id) => [id, { deleted_at }])),
      })
      offerUndo(
        only ? `Deleted “${only.name}”` : `Deleted ${counted(ids.length, 'investor')}`,
        undo,
      )
    },

    restoreInvestor: (id: string) =>
      investors.change({ changed: new Map([[id, { deleted_at: null }]]) }),

    /** Logs what happened. The database moves the day of the last contact, and ends a follow-up that was due. */
    addActivity(activity: NewActivity): string {
      const row = newActivity(workspaceId, roundId, { date: today, ...activity })
      activities.change({ added: [row] })
      return row.id
    },

    updateActivity: (
      { id, ...changed }: Pick<FundraiseActivity, 'id'> & Partial<FundraiseActivity>,
      seen?: Partial<FundraiseActivity>,
    ) =>
      activities.change(
        { changed: new Map([[id, columnsOf(changed)]]) },
        { seen: seen && new Map([[id, columnsOf(seen)]]) },
      ),

    removeActivity: (id: string) => activities.change({ removed: [id] }),
  }
}
