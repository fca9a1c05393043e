import type { Day } from '../day.ts'
import { rememberLast } from '../rememberLast.ts'

export const priorities = ['low', 'medium', 'high', 'urgent'] as const
export type Priority = (typeof priorities)[number]
export type Outcome = 'open' | 'won' | 'lost'

export interface Deal {
  id: string
  title: string
  value: number
  currency: string
  pipelineId: string
  stageId: string
  contactId?: string
  companyId?: string
  contactName: string
  contactEmail: string
  companyName: string
  /** From 0 to 100. */
  probability: number
  expectedCloseDate: Day | ''
  createdAt: string
  ownerId: string
  notes: string
  priority: Priority
  outcome: Outcome
  outcomeReason?: string
  closedAt?: string
  /** What one unit of its currency was worth when it was closed, in that currency. */
  closedRate?: number
  closedCurrency?: string
  /** Of a deal that is counted: its value in its own currency, for which no rate is known. It adds nothing to sums. */
  unrated?: number
  /** When it came into its stage, without the time in which it was closed. Of one from a file, often nobody knows. */
  stageEnteredAt?: string
  /** Where it stood when it was won or lost. */
  closedStageId?: string
  /** How likely it was then. */
  closedProbability?: number
  /** Of a reopened deal: when it had been closed. */
  formerClosedAt?: string
  position: number
  sourceId?: string
  labels: string[]
  /** Came with a file. */
  isImported?: boolean
}

export interface Stage {
  id: string
  pipelineId: string
  name: string
  color: string
  order: number
}

export interface Contact {
  id: string
  name: string
  email: string
  phone: string
  company: string
  companyId?: string
  avatarUrl?: string
  tags: string[]
  /** Since when, by the file that brought them. */
  knownSince?: string
  createdAt: string
}

export const loggedTypes = ['call', 'email', 'meeting', 'task', 'note'] as const
export type ActivityType = (typeof loggedTypes)[number] | 'stage_change'

export interface Activity {
  id: string
  /** Empty where it belongs to no deal. */
  dealId: string
  type: ActivityType
  title: string
  description: string
  scheduledAt: string
  completedAt: string | null
  /** Of a stage change: where the deal went. */
  stageId?: string
  createdAt: string
  createdBy: string
}

/** A deal's value in the currency of the sums; undefined where no rate is known. */
export type AmountOf = (
  deal: Pick<Deal, 'value' | 'currency'> & Partial<Deal>,
) => number | undefined

/** What one unit of each currency is worth, and in which one. */
export interface Rates {
  into: string
  of: Readonly<Record<string, number>>
}

/** Values in the currency of the sums: of a closed deal by the rate of its day, else by today's. */
export const amountsIn =
  (currency: string, rates: Rates | undefined): AmountOf =>
  (deal) => {
    if (deal.currency === currency) return deal.value
    const ofClosing = deal.closedCurrency === currency ? deal.closedRate : undefined
    // A colleague may have chosen another currency a moment ago, into which these don't lead.
    const rate = ofClosing ?? (rates?.into === currency ? rates.of[deal.currency] : undefined)
    return rate === undefined ? undefined : deal.value * rate
  }

export const plainAmount: AmountOf = (deal) => deal.value

export const sumOf = (deals: readonly Deal[], amountOf: AmountOf = plainAmount): number =>
  deals.reduce((sum, deal) => sum + (amountOf(deal) ?? 0), 0)

/** What is due today isn't overdue. */
export const isOverdue = (deal: Pick<Deal, 'outcome' | 'expectedCloseDate'>, today: Day): boolean =>
  deal.outcome === 'open' && deal.expectedCloseDate !== '' && deal.expectedCloseDate < today

const day = 86_400_000

/** Whole days from one moment to another. */
export const daysFrom = (from: string | number, to: number): number =>
  Math.floor((to - (typeof from === 'number' ? from : Date.parse(from))) / day)

/** When something was done, or else is planned. */
export const timeOf = ({
  completedAt,
  scheduledAt,
}: Pick<Activity, 'completedAt' | 'scheduledAt'>) => completedAt ?? scheduledAt

/** Each deal's activities, in the order given. */
export const byDeal = rememberLast(
  (activities: readonly Activity[]): ReadonlyMap<string, readonly Activity[]> =>
    Map.groupBy(activities, ({ dealId }) => dealId),
)

export const halfUp = (value: number): number => Math.floor(value + 0.5)

export const percentOf = (part: number, whole: number): number =>
  whole ? halfUp((part / whole) * 100) : 0
