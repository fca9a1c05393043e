import { createContext } from 'react'
import type { Unstored } from '#core/live/KeptNotices.tsx'
import type { KeptChange, KeptRow } from '#core/live/keptChange.ts'
import type { ChangeOptions, KeptState, Step } from '#core/live/keptList.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { useRequired } from '#core/ui/useRequired.ts'
import type { Day } from '#lib/day.ts'
import type {
  FundraiseActivity,
  FundraiseInvestor,
  FundraiseRound,
  StageId,
} from '#lib/fundraising/records.ts'
import type { FundraiseActions } from './actions.ts'

/** Rows that can be changed, each change with its way back. */
export interface ChangingRows<Row extends KeptRow> {
  rows: readonly Row[]
  change: (change: KeptChange<Row>, options?: ChangeOptions) => Step
}

interface SyncedList {
  field: string
  list: KeptState & Unstored
}

/** The round in front with all that belongs to it: a workspace's own, or the samples. */
export interface FundraiseState extends FundraiseActions {
  /** Nothing of a sample is stored, and none leaves in a file or a letter. */
  isSample: boolean
  /** Nothing without an account. */
  workspaceId: string | undefined
  /** Whose entries a list of the company shows: the workspace's, or the samples. */
  scopeId: string
  userId: string
  /** The company keeps its rounds from this person, who is shown no samples in their place. */
  isClosed: boolean
  canEdit: boolean
  canManage: boolean
  /** The frame waits for it, so that every screen has its rows. */
  query: QueryState<unknown>
  /** The workspace's own, the newest first; the samples aren't among them. */
  rounds: readonly FundraiseRound[]
  /** Rounds, and investors of the round in front, that somebody deleted: the database keeps them for 30 days. */
  deleted: {
    rounds: readonly { id: string; name: string }[]
    investors: readonly { id: string; name: string }[]
  }
  activeRound: FundraiseRound
  /** Opens a round by its id, or the samples by theirs. */
  setActiveRound: (id: string) => void
  /** Of the round, in the order in which they were added. Those who said no are among them (`passedOn`). */
  investors: readonly FundraiseInvestor[]
  /** Without those who said no. */
  openInvestors: readonly FundraiseInvestor[]
  investorOf: (id: string | undefined) => FundraiseInvestor | undefined
  investorsByStage: Readonly<Record<StageId, readonly FundraiseInvestor[]>>
  /** What happened in the round, the newest first. */
  activities: readonly FundraiseActivity[]
  /** Those of one investor: a score needs no more, and reading all for each would take seconds. */
  activitiesOf: (investorId: string) => readonly FundraiseActivity[]
  /** Meetings to come, held, cancelled and missed, by their days. */
  meetings: readonly FundraiseActivity[]
  totalCommitted: number
  totalWired: number
  /** Of the target, from 0 to 100; not rounded. */
  progressPercent: number
  investorCount: number
  /** The workspace's day. */
  today: Day
  /** Its beginning, for whatever counts days from 00:00 UTC: what is due today isn't overdue. */
  now: Date
  /** Up to where the round's own figures count: today, or the day of its close. */
  lastDay: Day
  lastMoment: Date
  selectedInvestor: FundraiseInvestor | undefined
  /** Opens an investor's panel, whichever view is in front; without an id it closes. */
  setSelectedInvestorId: (id: string | undefined) => void
  /** Not there for samples, which nobody else sees. */
  sync?: readonly SyncedList[]
}

export const FundraiseContext = createContext<FundraiseState | undefined>(undefined)

export const useFundraiseState = (): FundraiseState =>
  useRequired(FundraiseContext, 'useFundraiseState must be used within Capitra')
