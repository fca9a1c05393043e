import { createContext } from 'react'
import type { Unstored } from '#core/live/KeptNotices.tsx'
import type { KeptChange, KeptRow } from '#core/live/keptChange.ts'
import type { ChangeOptions, KeptState } from '#core/live/keptList.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { useRequired } from '#core/ui/useRequired.ts'
import type { Activity, AmountOf, Contact, Deal, Stage } from '#lib/deals/deal.ts'
import type { CrmSettings } from '#lib/deals/dealSettings.ts'
import type { DealActions } from './dealActions.ts'

export interface Pipeline {
  id: string
  name: string
}

/** Rows that can be changed, each change with its way back. */
export interface ChangingRows<Row extends KeptRow> {
  rows: readonly Row[]
  change: (
    change: KeptChange<Row>,
    options?: ChangeOptions,
  ) => {
    undo: () => unknown
    /** Settles once it is stored; samples never are. */
    stored?: Promise<void>
  }
}

/** What waits of a list, and the questions about it. */
interface SyncedList {
  field: string
  list: KeptState & Unstored
}

/** The customers and deals of a workspace, or the samples of whoever has no account yet. */
export interface Crm extends DealActions {
  isSample: boolean
  /** Nothing in the samples. */
  workspaceId: string | undefined
  userId: string
  canEdit: boolean
  canManage: boolean
  /** For the four faces. */
  query: QueryState<unknown>
  /** The activities are many, and come after the deals. */
  activityQuery: QueryState<unknown>
  pipelines: readonly Pipeline[]
  pipeline: Pipeline | undefined
  choosePipeline: (id: string) => void
  /** Of the active pipeline, in order. */
  stages: readonly Stage[]
  allStages: readonly Stage[]
  /** Of the active pipeline. */
  pipelineDeals: readonly Deal[]
  /** Of all pipelines. */
  deals: readonly Deal[]
  /** Those that can still come back. */
  deletedDeals: readonly (Deal & { deletedAt: string })[]
  dealOf: (id: string | undefined) => Deal | undefined
  contacts: readonly Contact[]
  activities: readonly Activity[]
  settings: CrmSettings
  amountOf: AmountOf
  /** Currencies that no rate is known for: their deals are missing in the sums. */
  missingRates: readonly string[]
  /** Whose days and months count in figures. */
  zone: string
  /** Not there for samples, which nobody else sees. */
  sync?: readonly SyncedList[]
}

export const CrmContext = createContext<Crm | undefined>(undefined)

export const useCrm = (): Crm => useRequired(CrmContext, 'useCrm must be used within Dealwright')
