import { createContext } from 'react'
import type { Unstored } from '#core/live/KeptNotices.tsx'
import type { KeptState } from '#core/live/keptList.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { useRequired } from '#core/ui/useRequired.ts'
import type { Day } from '#lib/day.ts'
import type { DealFlowActions } from './actions.ts'
import type { EventEntry, PartnerEntry, ReportEntry } from './entries.ts'
import type {
  FundActivity,
  FundCompany,
  FundContact,
  FundDeal,
  FundStage,
  LimitedPartner,
  PortfolioHolding,
} from './records.ts'
import type { ActivityRow, CompanyRow, DealRow, HoldingRow, PersonRow } from './rows.ts'

/** What lies open beside the view. */
export type Opened = { kind: 'deal' | 'company' | 'person' | 'holding'; id: string }

/** A fund's deals with everything around them, in step with what colleagues do. */
export interface DealFlowState extends DealFlowActions {
  isLoading: boolean
  /** The frame waits for it, so that every screen has its rows. */
  query: QueryState<unknown>
  /** Nothing without an account. */
  workspaceId: string | undefined
  userId: string
  canEdit: boolean
  /** The workspace's day, and its zone. */
  today: Day
  zone: string | undefined
  activeView: string
  setActiveView: (view: string) => void
  /** The newest first, as all lists. */
  deals: readonly FundDeal[]
  stages: readonly FundStage[]
  companies: readonly FundCompany[]
  people: readonly FundContact[]
  /** By the time at which they happened. */
  activities: readonly FundActivity[]
  events: readonly EventEntry[]
  holdings: readonly PortfolioHolding[]
  partners: readonly (LimitedPartner & Pick<PartnerEntry, 'id'>)[]
  reports: readonly ReportEntry[]
  dealOf: (id: string | undefined) => FundDeal | undefined
  companyOf: (id: string | undefined) => FundCompany | undefined
  personOf: (id: string | undefined) => FundContact | undefined
  stageOf: (id: string) => FundStage | undefined
  /** As they are stored, for forms. */
  dealRowOf: (id: string) => DealRow | undefined
  companyRowOf: (id: string) => CompanyRow | undefined
  personRowOf: (id: string) => PersonRow | undefined
  activityRowOf: (id: string) => ActivityRow | undefined
  holdingRowOf: (id: string) => HoldingRow | undefined
  opened: Opened | undefined
  open: (opened: Opened | undefined) => void
  /** Opens a deal's panel, whichever view is in front. */
  handleDealClick: (id: string) => void
  sync: readonly { field: string; list: KeptState & Unstored }[] | undefined
}

export const DealFlowContext = createContext<DealFlowState | undefined>(undefined)

export const useDealFlowState = (): DealFlowState =>
  useRequired(DealFlowContext, 'useDealFlowState must be used within Purselo')
