import { toNumber } from '#lib/number.ts'
import { estimateSafeConversions } from './conversion.ts'
import { holderType, PeopleIndex, type Person } from './holders.ts'
import type {
  Convertible,
  Numeric,
  OptionGrant,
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
}

export interface CapTableRecords {
  shareholders: readonly (Pick<Shareholder, 'name' | 'type' | 'shares'> & Partial<Shareholder>)[]
  shareClasses?: readonly ShareClass[]
  grants?: readonly (Omit<OptionGrant, 'id'> & { id?: string })[]
  warrants?: readonly Warrant[]
  convertibles?: readonly Convertible[]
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

const closedGrants = new Set(['cancelled', 'canceled', 'expired', 'declined', 'terminated'])

export const isLiveGrant = (grant: Pick<OptionGrant, 'status' | 'archived_at'>): boolean =>
  !closedGrants.has(grant.status.toLowerCase()) && !grant.archived_at

const isLiveWarrant = (warrant: Warrant): boolean =>
  !warrant.archived_at && ['outstanding', 'partially_exercised'].includes(warrant.status)

export const isPool = (shareClass: Pick<ShareClass, 'class_type' | 'archived_at'>): boolean =>
  shareClass.class_type.toLowerCase() === 'option_pool' && !shareClass.archived_at

/** The pool's shares that no living grant has taken; exercised ones are issued shares by now. */
function unallocatedPool(records: CapTableRecords): number {
  const pools = (records.shareClasses ?? []).filter(isPool)
  const authorized =
    pools.length > 0
      ? pools.reduce((sum, pool) => sum + toNumber(pool.authorized_shares), 0)
      : toNumber(records.optionPoolAuthorized)
  const granted = (records.grants ?? [])
    .filter(isLiveGrant)
    .reduce((sum, grant) => sum + toNumber(grant.shares_granted), 0)
  return Math.max(0, authorized - granted)
}

/**
 * Who owns the company when every option, warrant and, if asked for, every convertible has become
 * shares. People who hold several rows or instruments stand in one line.
 */
export function buildCapTable(records: CapTableRecords): FullyDilutedCapTable {
  const votesPerShare = new Map(
    records.shareClasses?.map(({ id, votes_per_share: votes }) => [id, toNumber(votes ?? 1)]),
  )
  const rows: FullyDilutedRow[] = []
  const byShareholder = new Map<string, FullyDilutedRow>()
  const people = new PeopleIndex<Person & { row: FullyDilutedRow }>()
  const votes = new Map<FullyDilutedRow, number>()

  function rowOf(person: Person, type: string, id?: string, shareholderId?: string) {
    const known = people.find(person)[0]?.row
    if (known) return known
    const row = emptyRow(id ?? `${type}-${rows.length}`, person.name, type, shareholderId)
    rows.push(row)
    people.add({ ...person, row })
    return row
  }

  for (const holder of records.shareholders) {
    if (holder.archived_at) continue
    const row = rowOf(holder, holder.type, holder.id, holder.id)
    const shares = toNumber(holder.shares)
    row.outstandingShares += shares
    votes.set(
      row,
      (votes.get(row) ?? 0) + shares * (votesPerShare.get(holder.share_class_id ?? '') ?? 1),
    )
    if (holder.id) byShareholder.set(holder.id, row)
  }
  for (const grant of records.grants ?? []) {
    const options = toNumber(grant.shares_granted) - toNumber(grant.shares_exercised)
    if (!isLiveGrant(grant) || options <= 0) continue
    const recipient = {
      name: grant.recipient_name ?? 'Option holders',
      email: grant.recipient_email,
    }
    const row =
      byShareholder.get(grant.shareholder_id ?? '') ?? rowOf(recipient, 'option', grant.id)
    row.outstandingOptions += options
  }
  for (const warrant of records.warrants ?? []) {
    const open = toNumber(warrant.shares) - toNumber(warrant.shares_exercised)
    if (!isLiveWarrant(warrant) || open <= 0) continue
    const holder = { name: warrant.holder_name, email: warrant.holder_email }
    const row =
      byShareholder.get(warrant.holder_shareholder_id ?? '') ?? rowOf(holder, 'warrant', warrant.id)
    row.outstandingOptions += open
  }

  const pool = emptyRow('pool', 'Available option pool', 'pool')
  pool.totalSecurities = unallocatedPool(records)
  if (pool.totalSecurities > 0) rows.push(pool)

  if (records.asConverted) {
    const before = rows.reduce(
      (sum, row) => sum + row.outstandingShares + row.outstandingOptions,
      pool.totalSecurities,
    )
    const { allocations } = estimateSafeConversions(records.convertibles ?? [], before)
    for (const { safe, shares } of allocations) {
      const investor = { name: safe.investor_name, email: safe.investor_email }
      rowOf(investor, 'investor', safe.id).convertedShares += shares
    }
  }

  for (const row of rows) {
    row.totalSecurities += row.outstandingShares + row.outstandingOptions + row.convertedShares
  }
  const total = sumOf('total', 'Total', rows)
  const allVotes = [...votes.values()].reduce((sum, count) => sum + count, 0)
  const percent = (part: number, whole: number) => (whole > 0 ? (part / whole) * 100 : 0)
  for (const row of [...rows, total]) {
    row.fullyDilutedPct = percent(row.totalSecurities, total.totalSecurities)
    row.ownershipPct = percent(row.outstandingShares, total.outstandingShares)
    row.votingPct = percent(row === total ? allVotes : (votes.get(row) ?? 0), allVotes)
  }

  const members = Map.groupBy(rows, groupOf)
  const groups = Object.entries(groupLabels).flatMap(([key, label]) => {
    const own = members.get(key)?.filter((row) => row.totalSecurities > 0)
    if (!own?.length) return []
    own.sort((a, b) => b.totalSecurities - a.totalSecurities)
    return [{ key, label, rows: own, subtotal: sumOf(key, 'Subtotal', own) }]
  })
  return {
    groups,
    total,
    fullyDilutedShares: total.totalSecurities,
    issuedShares: total.outstandingShares,
  }
}

function groupOf({ type }: FullyDilutedRow): string {
  if (type === 'option' || type === 'warrant') return 'rights'
  return type === 'pool' ? 'pool' : (holderType(type)?.group ?? 'others')
}

const emptyRow = (
  id: string,
  name: string,
  type: string,
  shareholderId: string | null = null,
): FullyDilutedRow => ({
  id,
  shareholderId,
  name,
  type,
  totalSecurities: 0,
  fullyDilutedPct: 0,
  ownershipPct: 0,
  votingPct: 0,
  outstandingShares: 0,
  outstandingOptions: 0,
  convertedShares: 0,
})

function sumOf(id: string, name: string, rows: FullyDilutedRow[]): FullyDilutedRow {
  const sum = emptyRow(id, name, id)
  for (const row of rows) {
    sum.totalSecurities += row.totalSecurities
    sum.fullyDilutedPct += row.fullyDilutedPct
    sum.ownershipPct += row.ownershipPct
    sum.votingPct += row.votingPct
    sum.outstandingShares += row.outstandingShares
    sum.outstandingOptions += row.outstandingOptions
    sum.convertedShares += row.convertedShares
  }
  return sum
}
