import type { Day } from '#lib/day.ts'
import { grantBudgetUnits, openGrantShares } from '#lib/grants/budgetUnits.ts'
import { percentOfWhole, splitWhole, sum, toNumber } from '#lib/number.ts'
import { conversionTerms } from './antiDilution.ts'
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
  /** What conversion adds: the shares of SAFEs and notes, and those that protected classes gained. */
  convertedShares: number
}

interface FullyDilutedGroup {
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
  /** The issued shares as the common ones that they convert into. */
  issuedAsCommon: number
  /** The pool's shares that nobody has been granted. */
  reservedShares: number
  /** What a holding, grant, warrant or convertible adds to the fully diluted shares, by its id. */
  sharesOf: (recordId: string) => number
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
  /** The day of the count: warrants that ran out before it are left out. */
  today: Day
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

/** Shares that a warrant still gives a right to. It can be exercised on the day that it expires. */
export function openWarrantShares(warrant: Warrant, today: Day): number {
  const isLive =
    !warrant.archived_at &&
    ['outstanding', 'partially_exercised'].includes(warrant.status) &&
    !(warrant.expiration_date && warrant.expiration_date < today)
  return isLive ? Math.max(0, toNumber(warrant.shares) - toNumber(warrant.shares_exercised)) : 0
}

/** The common shares that shares of a class turn into: a down round gives a protected one more. */
function inCommon(shares: number, shareClass: ShareClass | undefined): number {
  return shareClass ? Math.round(shares * conversionTerms(shareClass).conversionRatio) : shares
}

/** The same for each holder. Together they get exactly what their class as a whole turns into. */
function commonShares<Holder extends { shares: Numeric }>(
  holders: readonly Holder[],
  classOf: (holder: Holder) => ShareClass | undefined,
): Map<Holder, number> {
  const common = new Map<Holder, number>()
  for (const [shareClass, own] of Map.groupBy(holders, classOf)) {
    const shares = own.map((holder) => toNumber(holder.shares))
    const whole = sum(shares)
    const converted = inCommon(whole, shareClass)
    const parts = converted === whole ? shares : splitWhole(converted, shares)
    for (const [i, holder] of own.entries()) common.set(holder, parts[i]!)
  }
  return common
}

export const isPool = (shareClass: Pick<ShareClass, 'class_type' | 'archived_at'>): boolean =>
  shareClass.class_type.toLowerCase() === 'option_pool' && !shareClass.archived_at

/** The pool that a round adds to: the chosen one, or else the company's largest. */
export const poolToGrow = <Class extends ShareClass>(
  shareClasses: readonly Class[],
  chosenId: string | null | undefined,
): Class | undefined => {
  const pools = shareClasses.filter(isPool)
  const size = (pool: Class) => toNumber(pool.authorized_shares)
  return pools.find(({ id }) => id === chosenId) ?? pools.sort((a, b) => size(b) - size(a))[0]
}

/** The size of the classes that are pools; where there are none, what the company's profile says. */
export function poolSize(shareClasses: readonly ShareClass[], inProfile: Numeric): number {
  const pools = shareClasses.filter(isPool)
  return pools.length > 0
    ? sum(pools.map((pool) => toNumber(pool.authorized_shares)))
    : toNumber(inProfile)
}

/** The pool's shares that no grant has taken. */
function unallocatedPool(records: CapTableRecords): number {
  const taken = sum((records.grants ?? []).map((grant) => grantBudgetUnits(grant, records.today)))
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
  const classes = new Map(records.shareClasses?.map((shareClass) => [shareClass.id, shareClass]))
  const classOf = ({ share_class_id: id }: { share_class_id?: string | null }) =>
    classes.get(id ?? '')
  const holdings: Holding[] = []
  const people = new PeopleIndex<Holding>()
  const byRecord = new Map<string, { holding: Holding; shares: number }>()

  function holdingOf(person: Person, type: string, id?: string, shareholderId?: string): Holding {
    const known = people.first(person)
    if (known) return known
    const holding = noHolding(id ?? `${type}-${holdings.length}`, person, type, shareholderId)
    holdings.push(holding)
    people.add(holding)
    return holding
  }

  const holders = records.shareholders.filter((holder) => !holder.archived_at)
  const common = commonShares(holders, classOf)
  for (const holder of holders) {
    const holding = holdingOf(holder, holder.type, holder.id, holder.id)
    const shares = toNumber(holder.shares)
    const converted = common.get(holder) ?? shares
    holding.shares += shares
    holding.votes += shares * toNumber(classOf(holder)?.votes_per_share ?? 1)
    holding.converted += converted - shares
    if (holder.id) byRecord.set(holder.id, { holding, shares: converted })
  }
  for (const grant of records.grants ?? []) {
    const shares = openGrantShares(grant, records.today)
    if (shares === 0) continue
    const recipient = {
      name: grant.recipient_name ?? 'Option holders',
      email: grant.recipient_email,
    }
    const holding =
      byRecord.get(grant.shareholder_id ?? '')?.holding ?? holdingOf(recipient, 'option', grant.id)
    holding.options += shares
    if (grant.id) byRecord.set(grant.id, { holding, shares })
  }
  for (const warrant of records.warrants ?? []) {
    const shares = inCommon(openWarrantShares(warrant, records.today), classOf(warrant))
    if (shares === 0) continue
    const holder = { name: warrant.holder_name, email: warrant.holder_email }
    const holding =
      byRecord.get(warrant.holder_shareholder_id ?? '')?.holding ??
      holdingOf(holder, 'warrant', warrant.id)
    holding.options += shares
    byRecord.set(warrant.id, { holding, shares })
  }
  const pool = noHolding('pool', { name: 'Available option pool' }, 'pool')
  pool.reserved = unallocatedPool(records)
  holdings.push(pool)
  const issuedAsCommon = sum([...common.values()])

  if (records.asConverted) {
    const before = sum(holdings.map(securitiesOf))
    const { allocations } = estimateSafeConversions(
      records.convertibles ?? [],
      before,
      records.today,
    )
    for (const { safe, shares } of allocations) {
      const investor = { name: safe.investor_name, email: safe.investor_email }
      const holding = holdingOf(investor, 'investor', safe.id)
      holding.converted += shares
      byRecord.set(safe.id, { holding, shares })
    }
  } else {
    for (const safe of records.convertibles ?? []) {
      const holding = people.first({ name: safe.investor_name, email: safe.investor_email })
      if (holding) byRecord.set(safe.id, { holding, shares: 0 })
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
    issuedAsCommon,
    reservedShares: pool.reserved,
    sharesOf: (recordId) => byRecord.get(recordId)?.shares ?? 0,
    rowIdOf: (recordId) => byRecord.get(recordId)?.holding.id,
  }
}

/** What a holder's group is called: "Founders", "Investors". */
export const groupLabelOf = (holder: { type: string }): string => groupLabels[groupOf(holder)]!

function groupOf({ type }: { type: string }): string {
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
  const totalSecurities = securitiesOf(holding)
  return {
    id: holding.id,
    shareholderId: holding.shareholderId,
    name: holding.name,
    type: holding.type,
    totalSecurities,
    fullyDilutedPct: percentOfWhole(totalSecurities, securitiesOf(whole)),
    ownershipPct: percentOfWhole(holding.shares, whole.shares),
    votingPct: percentOfWhole(holding.votes, whole.votes),
    outstandingShares: holding.shares,
    outstandingOptions: holding.options,
    convertedShares: holding.converted,
  }
}
