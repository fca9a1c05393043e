import { grantBudgetUnits } from '#lib/grants/grant.ts'
import { sum, toNumber } from '#lib/number.ts'
import { estimateSafeConversions } from './conversion.ts'
import { holderType, PeopleIndex, type Person } from './holders.ts'
import type {
  Numeric,
  OptionGrant,
  SafeInstrument,
  ShareClass,
  Shareholder,
  Warrant,
} from './records.ts'

export interface FullyDilutedRow {
  /** The record that the row opens: a holder's, or the grant, SAFE or warrant of someone else. */
  id: string
  shareholderId: string | null
  name: string
  type: string
  totalSecurities: number
  fullyDilutedPct: number
  ownershipPct: number
  votingPct: number
  outstandingShares: number
  /** Rights to buy shares: options and warrants. */
  outstandingOptions: number
  convertedShares: number
}

export interface FullyDilutedGroup {
  key: string
  label: string
  rows: FullyDilutedRow[]
  subtotal: FullyDilutedRow
}

export interface FullyDilutedCapTable {
  groups: FullyDilutedGroup[]
  total: FullyDilutedRow
  fullyDilutedShares: number
  issuedShares: number
  /** The row that counts a holding, grant, warrant or convertible, by its id. */
  rowIdOf: (recordId: string) => string | undefined
}

export const allRows = ({ groups }: FullyDilutedCapTable): FullyDilutedRow[] =>
  groups.flatMap(({ rows }) => rows)

export interface CapTableRecords {
  shareholders: readonly (Pick<Shareholder, 'name' | 'type' | 'shares'> & Partial<Shareholder>)[]
  shareClasses?: readonly ShareClass[]
  grants?: readonly (Omit<OptionGrant, 'id'> & { id?: string })[]
  warrants?: readonly Warrant[]
  convertibles?: readonly SafeInstrument[]
  /** Counts outstanding SAFEs and notes as converted at their caps. */
  asConverted?: boolean
  /** The size of the pool where no share class stands for it. */
  optionPoolAuthorized?: Numeric
}

const groupLabels: Record<string, string> = {
  founders: 'Founders',
  investors: 'Investors',
  employees: 'Employees',
  advisors: 'Advisors',
  entities: 'Entities',
  others: 'Others',
  rights: 'Option and warrant holders',
  pool: 'Option pool',
}

/** Shares that a grant still gives a right to; exercised ones are issued shares by now. */
export const openGrantShares = (grant: Omit<OptionGrant, 'id'>): number =>
  Math.max(0, grantBudgetUnits(grant) - toNumber(grant.shares_exercised))

export function openWarrantShares(warrant: Warrant): number {
  const isLive =
    !warrant.archived_at && ['outstanding', 'partially_exercised'].includes(warrant.status)
  return isLive ? Math.max(0, toNumber(warrant.shares) - toNumber(warrant.shares_exercised)) : 0
}

export const isPool = (shareClass: Pick<ShareClass, 'class_type' | 'archived_at'>): boolean =>
  shareClass.class_type.toLowerCase() === 'option_pool' && !shareClass.archived_at

/** The size of the classes that are pools; where there are none, what the company's profile says. */
export function poolSize(shareClasses: readonly ShareClass[], inProfile: Numeric): number {
  const pools = shareClasses.filter(isPool)
  return pools.length > 0
    ? sum(pools.map((pool) => toNumber(pool.authorized_shares)))
    : toNumber(inProfile)
}

/** The pool's shares that no grant has taken. */
function unallocatedPool(records: CapTableRecords): number {
  const taken = sum((records.grants ?? []).map(grantBudgetUnits))
  return Math.max(0, poolSize(records.shareClasses ?? [], records.optionPoolAuthorized) - taken)
}

/** What one person or the pool holds, before it is set against the whole. */
interface Holding extends Person {
  id: string
  shareholderId: string | null
  type: string
  shares: number
  votes: number
  options: number
  converted: number
  /** Shares of the pool that nobody has been granted. */
  reserved: number
}

const securitiesOf = (holding: Holding) =>
  holding.shares + holding.options + holding.converted + holding.reserved

/**
 * Who owns the company when every option, warrant and, if asked for, every convertible has become
 * shares. People who hold several rows or instruments stand in one line.
 */
export function buildCapTable(records: CapTableRecords): FullyDilutedCapTable {
  const votesPerShare = new Map(
    records.shareClasses?.map(({ id, votes_per_share: votes }) => [id, toNumber(votes ?? 1)]),
  )
  const holdings: Holding[] = []
  const people = new PeopleIndex<Holding>()
  const byRecord = new Map<string, Holding>()

  function holdingOf(person: Person, type: string, id?: string, shareholderId?: string): Holding {
    const known = people.first(person)
    if (known) return known
    const holding = noHolding(id ?? `${type}-${holdings.length}`, person, type, shareholderId)
    holdings.push(holding)
    people.add(holding)
    return holding
  }

  for (const holder of records.shareholders) {
    if (holder.archived_at) continue
    const holding = holdingOf(holder, holder.type, holder.id, holder.id)
    const shares = toNumber(holder.shares)
    holding.shares += shares
    holding.votes += shares * (votesPerShare.get(holder.share_class_id ?? '') ?? 1)
    if (holder.id) byRecord.set(holder.id, holding)
  }
  for (const grant of records.grants ?? []) {
    const open = openGrantShares(grant)
    if (open === 0) continue
    const recipient = {
      name: grant.recipient_name ?? 'Option holders',
      email: grant.recipient_email,
    }
    const holding =
      byRecord.get(grant.shareholder_id ?? '') ?? holdingOf(recipient, 'option', grant.id)
    holding.options += open
    if (grant.id) byRecord.set(grant.id, holding)
  }
  for (const warrant of records.warrants ?? []) {
    const open = openWarrantShares(warrant)
    if (open === 0) continue
    const holder = { name: warrant.holder_name, email: warrant.holder_email }
    const holding =
      byRecord.get(warrant.holder_shareholder_id ?? '') ?? holdingOf(holder, 'warrant', warrant.id)
    holding.options += open
    byRecord.set(warrant.id, holding)
  }
  const pool = noHolding('pool', { name: 'Available option pool' }, 'pool')
  pool.reserved = unallocatedPool(records)
  holdings.push(pool)

  if (records.asConverted) {
    const before = sum(holdings.map(securitiesOf))
    const { allocations } = estimateSafeConversions(records.convertibles ?? [], before)
    for (const { safe, shares } of allocations) {
      const investor = { name: safe.investor_name, email: safe.investor_email }
      const holding = holdingOf(investor, 'investor', safe.id)
      holding.converted += shares
      byRecord.set(safe.id, holding)
    }
  }

  const whole = sumOf('total', 'Total', holdings)
  const members = Map.groupBy(holdings, groupOf)
  const groups = Object.entries(groupLabels).flatMap(([key, label]) => {
    const own = members.get(key)?.filter((holding) => securitiesOf(holding) > 0)
    if (!own?.length) return []
    return {
      key,
      label,
      rows: own
        .map((holding) => rowOf(holding, whole))
        .sort((a, b) => b.totalSecurities - a.totalSecurities),
      subtotal: rowOf(sumOf(key, 'Subtotal', own), whole),
    }
  })
  const total = rowOf(whole, whole)
  return {
    groups,
    total,
    fullyDilutedShares: total.totalSecurities,
    issuedShares: total.outstandingShares,
    rowIdOf: (recordId) => byRecord.get(recordId)?.id,
  }
}

function groupOf({ type }: Holding): string {
  if (type === 'option' || type === 'warrant') return 'rights'
  return type === 'pool' ? 'pool' : (holderType(type)?.group ?? 'others')
}

const noHolding = (
  id: string,
  { name, email }: Person,
  type: string,
  shareholderId: string | null = null,
): Holding => ({
  id,
  shareholderId,
  name,
  email,
  type,
  shares: 0,
  votes: 0,
  options: 0,
  converted: 0,
  reserved: 0,
})

function sumOf(id: string, name: string, holdings: Holding[]): Holding {
  const sum = noHolding(id, { name }, id)
  for (const holding of holdings) {
    sum.shares += holding.shares
    sum.votes += holding.votes
    sum.options += holding.options
    sum.converted += holding.converted
    sum.reserved += holding.reserved
  }
  return sum
}

function rowOf(holding: Holding, whole: Holding): FullyDilutedRow {
  const percent = (part: number, all: number) => (all > 0 ? (part / all) * 100 : 0)
  const totalSecurities = securitiesOf(holding)
  return {
    id: holding.id,
    shareholderId: holding.shareholderId,
    name: holding.name,
    type: holding.type,
    totalSecurities,
    fullyDilutedPct: percent(totalSecurities, securitiesOf(whole)),
    ownershipPct: percent(holding.shares, whole.shares),
    votingPct: percent(holding.votes, whole.votes),
    outstandingShares: holding.shares,
    outstandingOptions: holding.options,
    convertedShares: holding.converted,
  }
}
