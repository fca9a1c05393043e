import {
  type AmountOf,
  type Deal,
  type Outcome,
  type Priority,
  plainAmount,
  sumOf,
} from './deal.ts'

/** The labels that a deal can carry. "hot" and "cold" count for its health. */
export const dealLabels = [
  { key: 'hot', label: 'Hot', color: '#ef4444' },
  { key: 'warm', label: 'Warm', color: '#f59e0b' },
  { key: 'cold', label: 'Cold', color: '#38bdf8' },
  { key: 'enterprise', label: 'Enterprise', color: '#8b5cf6' },
  { key: 'renewal', label: 'Renewal', color: '#10b981' },
  { key: 'partner', label: 'Partner', color: '#ec4899' },
] as const

export const priorityLooks: Record<Priority, { rank: number; color: string }> = {
  urgent: { rank: 0, color: '#ef4444' },
  high: { rank: 1, color: '#f59e0b' },
  medium: { rank: 2, color: '#3b82f6' },
  low: { rank: 3, color: '#94a3b8' },
}

export type EngagementLevel = 'hot' | 'warm' | 'cold' | 'none'

export const engagementLevel = ({ probability = 0 }: Partial<Deal>): EngagementLevel =>
  probability >= 70 ? 'hot' : probability >= 40 ? 'warm' : probability > 0 ? 'cold' : 'none'

export interface BoardFilters {
  labels: string[]
  priorities: Priority[]
  outcomes: Outcome[]
  valueMin?: number
  valueMax?: number
  probabilityMin: number
  probabilityMax: number
  createdAfter: string
  createdBefore: string
  closeDateAfter: string
  closeDateBefore: string
  searchQuery: string
  engagementLevel: EngagementLevel[]
  /** Whose deals; everyone's where it is empty. */
  ownerId: string
}

export const noFilters: BoardFilters = {
  labels: [],
  priorities: [],
  outcomes: [],
  probabilityMin: 0,
  probabilityMax: 100,
  createdAfter: '',
  createdBefore: '',
  closeDateAfter: '',
  closeDateBefore: '',
  searchQuery: '',
  engagementLevel: [],
  ownerId: '',
}

/**
 * The deals that pass every filter that is set. Values are compared in the currency of the sums; a deal without a rate
 * is in none of them, and in no range.
 */
export function filterBoardDeals(
  deals: readonly Deal[],
  filters: BoardFilters,
  amountOf: AmountOf = plainAmount,
): readonly Deal[] {
  const { labels, priorities, outcomes, valueMin, valueMax, engagementLevel: levels } = filters
  const { probabilityMin, probabilityMax, searchQuery, ownerId } = filters
  const tests: ((deal: Deal) => boolean)[] = []
  if (labels.length) tests.push((deal) => deal.labels.some((label) => labels.includes(label)))
  if (priorities.length) tests.push((deal) => priorities.includes(deal.priority))
  if (outcomes.length) tests.push((deal) => outcomes.includes(deal.outcome))
  if (valueMin !== undefined) tests.push((deal) => (amountOf(deal) ?? Number.NaN) >= valueMin)
  if (valueMax !== undefined) tests.push((deal) => (amountOf(deal) ?? Number.NaN) <= valueMax)
  if (probabilityMin > 0 || probabilityMax < 100) {
    tests.push(({ probability: p }) => p >= probabilityMin && p <= probabilityMax)
  }
  const range = (field: 'createdAt' | 'expectedCloseDate', after: string, before: string) => {
    if (after) tests.push((deal) => deal[field] >= after)
    if (before) tests.push((deal) => deal[field] <= before)
  }
  range('createdAt', filters.createdAfter, filters.createdBefore)
  range('expectedCloseDate', filters.closeDateAfter, filters.closeDateBefore)
  if (searchQuery.trim()) {
    const wanted = searchQuery.toLowerCase()
    tests.push(({ title, companyName, contactName }) =>
      [title, companyName, contactName].some((text) => text.toLowerCase().includes(wanted)),
    )
  }
  if (levels.length) tests.push((deal) => levels.includes(engagementLevel(deal)))
  if (ownerId) tests.push((deal) => deal.ownerId === ownerId)
  return tests.length ? deals.filter((deal) => tests.every((test) => test(deal))) : deals
}

export const stageSorts = [
  { value: 'default', label: 'By hand' },
  { value: 'value-desc', label: 'Largest first' },
  { value: 'value-asc', label: 'Smallest first' },
  { value: 'date-asc', label: 'Closes first' },
  { value: 'date-desc', label: 'Closes last' },
  { value: 'priority', label: 'Priority' },
  { value: 'name', label: 'Name' },
  { value: 'engagement', label: 'Engagement' },
] as const
export type StageSort = (typeof stageSorts)[number]['value']

/** A stage's deals in the order that its reader chose. Those without a closing date come last. */
export function sortStageDeals(
  deals: readonly Deal[],
  sort: StageSort,
  engagementScores: ReadonlyMap<string, { score: number }> = new Map(),
  amountOf: AmountOf = plainAmount,
): readonly Deal[] {
  const amount = (deal: Deal) => amountOf(deal) ?? 0
  const score = (deal: Deal) => engagementScores.get(deal.id)?.score ?? 0
  const byDate = (sign: number) => (a: Deal, b: Deal) => {
    if (!a.expectedCloseDate || !b.expectedCloseDate) {
      return Number(!a.expectedCloseDate) - Number(!b.expectedCloseDate)
    }
    return sign * a.expectedCloseDate.localeCompare(b.expectedCloseDate)
  }
  const orders: Record<StageSort, ((a: Deal, b: Deal) => number) | undefined> = {
    default: undefined,
    'value-desc': (a, b) => amount(b) - amount(a),
    'value-asc': (a, b) => amount(a) - amount(b),
    'date-asc': byDate(1),
    'date-desc': byDate(-1),
    priority: (a, b) =>
      (priorityLooks[a.priority]?.rank ?? 9) - (priorityLooks[b.priority]?.rank ?? 9),
    name: (a, b) => a.title.localeCompare(b.title),
    engagement: (a, b) => score(b) - score(a),
  }
  const order = orders[sort]
  return order ? deals.toSorted(order) : deals
}

export interface DealGroup {
  key: string
  label: string
  color: string
  deals: Deal[]
  totalValue: number
}

/** Lanes in their own order; those without deals are left out. */
function lanes(
  deals: readonly Deal[],
  keyOf: (deal: Deal) => string,
  looks: readonly { key: string; label: string; color: string }[],
  amountOf: AmountOf,
): DealGroup[] {
  const held = Map.groupBy(deals, keyOf)
  return looks.flatMap((look) => {
    const own = held.get(look.key)
    return own ? [{ ...look, deals: own, totalValue: sumOf(own, amountOf) }] : []
  })
}

export const groupings = {
  label: (deals: readonly Deal[], amountOf: AmountOf = plainAmount) =>
    lanes(
      deals,
      ({ labels }) => labels[0] ?? '_unlabeled',
      [...dealLabels, { key: '_unlabeled', label: 'No Label', color: '#94a3b8' }],
      amountOf,
    ),
  outcome: (deals: readonly Deal[], amountOf: AmountOf = plainAmount) =>
    lanes(
      deals,
      ({ outcome }) => outcome,
      [
        { key: 'open', label: 'Open', color: '#3b82f6' },
        { key: 'won', label: 'Won', color: '#10b981' },
        { key: 'lost', label: 'Lost', color: '#ef4444' },
      ],
      amountOf,
    ),
  engagement: (deals: readonly Deal[], amountOf: AmountOf = plainAmount) =>
    lanes(
      deals,
      engagementLevel,
      [
        { key: 'hot', label: 'Hot Engagement', color: '#10b981' },
        { key: 'warm', label: 'Warm Engagement', color: '#f59e0b' },
        { key: 'cold', label: 'Cold Engagement', color: '#38bdf8' },
        { key: 'none', label: 'No Engagement', color: '#94a3b8' },
      ],
      amountOf,
    ),
}
