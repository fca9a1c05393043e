/*
 * Works out how a cap table differs between two sets of snapshot data, and filters and counts
 * snapshots by trigger. compareSnapshots finds two snapshots by id, reads their data with dataOf
 * and passes it to diffSnapshots, which can also be called directly with bare data. Each list is
 * matched by record id in pairs, given a status by statusOf and sorted by status and name, while
 * summarizeSnapshots puts the totals of both sides next to each other. Side A is the earlier state
 * throughout, so a delta is B minus A. The functions keep no state and leave their input as it is.
 */
import type { SnapshotData } from '#lib/equity/snapshot.ts'
import { percentOfWhole, sum, toNumber } from '#lib/number.ts'
import { readObject } from '#lib/read.ts'
import type { CapTableSnapshot } from '../../records/snapshots.ts'

/** Snapshots from elsewhere may lack lists and figures. */
type Stored = Partial<SnapshotData>

/**
 * The order matters: byStatusAndName sorts by the position in this list, so added records come
 * first and unchanged ones last.
 */
const diffStatuses = ['added', 'removed', 'changed', 'unchanged'] as const
export type DiffStatus = (typeof diffStatuses)[number]

/**
 * A side that lacks the holder has zero shares and zero percent, so the status is what tells a
 * newcomer from someone who held none before.
 */
export interface ShareholderDiff {
  id: string
  name: string
  type: string
  status: DiffStatus
  sharesA: number
  sharesB: number
  sharesDelta: number
  pctA: number
  pctB: number
  pctDelta: number
}

export interface RoundDiff {
  id: string
  name: string
  status: DiffStatus
  /**
   * The round's own status as recorded, not the outcome of the diff. Undefined when that side
   * lacks the round.
   */
  statusA?: string
  statusB?: string
  raisedA: number
  raisedB: number
  raisedDelta: number
  valuationA: number
  valuationB: number
  valuationDelta: number
}

export interface GrantDiff {
  id: string
  recipient: string
  status: DiffStatus
  statusA?: string
  statusB?: string
  grantedA: number
  grantedB: number
  grantedDelta: number
  vestedA: number
  vestedB: number
  vestedDelta: number
}

/** The records of both sides by id: those of A in their order, then those that only B has. */
function pairs<Item extends { id: string }>(
  listA: readonly Item[] = [],
  listB: readonly Item[] = [],
): [id: string, a: Item | undefined, b: Item | undefined][] {
  // If an id occurs twice in a list, the later record wins but keeps the place of the first.
  const inA = new Map(listA.map((item) => [item.id, item]))
  const inB = new Map(listB.map((item) => [item.id, item]))
  // With x and y in A and y and z in B, the result is x with no b, y with both, and z with no a.
  // An id comes from at least one list, so a and b are never both undefined.
  return [...new Set([...inA.keys(), ...inB.keys()])].map((id) => [id, inA.get(id), inB.get(id)])
}

/**
 * The compared callback lists the values that count as a change. They are matched by position with
 * strict equality, so it must return plain values in a fixed order; a fresh object in the list
 * would always count as changed.
 */
function statusOf<Item>(
  a: Item | undefined,
  b: Item | undefined,
  compared: (item: Item) => unknown[],
): DiffStatus {
  if (!a) return 'added'
  if (!b) return 'removed'
  const before = compared(a)
  return compared(b).some((value, i) => value !== before[i]) ? 'changed' : 'unchanged'
}

/**
 * Added against changed gives 0 - 2, so added goes first. Equal statuses give 0, which is falsy,
 * and the names decide.
 */
const byStatusAndName =
  <Diff extends { status: DiffStatus }>(nameOf: (diff: Diff) => string) =>
  (a: Diff, b: Diff) =>
    diffStatuses.indexOf(a.status) - diffStatuses.indexOf(b.status) ||
    nameOf(a).localeCompare(nameOf(b))

/**
 * The status rests on the share count alone. Someone who keeps 250 shares while the total grows
 * from 1,000 to 1,250 is unchanged, although their part falls from 25 to 20 percent and pctDelta
 * shows it.
 */
export function diffShareholders(a: Stored, b: Stored): ShareholderDiff[] {
  // Each side is measured against its own total. A total of zero is replaced by 1, so that the
  // share is never taken of nothing.
  const pct = (shares: number, data: Stored) =>
    percentOfWhole(shares, toNumber(data.totalShares) || 1)
  return pairs(a.shareholders, b.shareholders)
    .map(([id, before, after]) => {
      const sharesA = toNumber(before?.shares)
      const sharesB = toNumber(after?.shares)
      const pctA = pct(sharesA, a)
      const pctB = pct(sharesB, b)
      return {
        id,
        name: after?.name ?? before?.name ?? 'Unknown',
        type: after?.type ?? before?.type ?? 'unknown',
        status: statusOf(before, after, ({ shares }) => [shares ?? 0]),
        sharesA,
        sharesB,
        sharesDelta: sharesB - sharesA,
        pctA,
        pctB,
        pctDelta: pctB - pctA,
      }
    })
    .sort(byStatusAndName(({ name }) => name))
}

/**
 * A round counts as changed when its amount raised, its valuation or its own status differs; a new
 * name alone does not. The name shown is that of B, or of A if the round is gone.
 */
export function diffRounds(a: Stored, b: Stored): RoundDiff[] {
  return pairs(a.rounds, b.rounds)
    .map(([id, before, after]) => {
      const [raisedA, raisedB] = [toNumber(before?.raised), toNumber(after?.raised)]
      const [valuationA, valuationB] = [toNumber(before?.valuation), toNumber(after?.valuation)]
      return {
        id,
        name: after?.name ?? before?.name ?? 'Unknown',
        status: statusOf(before, after, ({ raised, valuation, status }) => [
          toNumber(raised),
          toNumber(valuation),
          status,
        ]),
        statusA: before?.status,
        statusB: after?.status,
        raisedA,
        raisedB,
        raisedDelta: raisedB - raisedA,
        valuationA,
        valuationB,
        valuationDelta: valuationB - valuationA,
      }
    })
    .sort(byStatusAndName(({ name }) => name))
}

/**
 * Follows the same pattern as diffRounds, with the granted and vested amounts and the grant's own
 * status as the values that decide.
 */
export function diffGrants(a: Stored, b: Stored): GrantDiff[] {
  return pairs(a.grants, b.grants)
    .map(([id, before, after]) => {
      const [grantedA, grantedB] = [toNumber(before?.granted), toNumber(after?.granted)]
      const [vestedA, vestedB] = [toNumber(before?.vested), toNumber(after?.vested)]
      return {
        id,
        recipient: after?.recipient ?? before?.recipient ?? 'Unknown',
        status: statusOf(before, after, ({ granted, vested, status }) => [
          toNumber(granted),
          toNumber(vested),
          status,
        ]),
        statusA: before?.status,
        statusB: after?.status,
        grantedA,
        grantedB,
        grantedDelta: grantedB - grantedA,
        vestedA,
        vestedB,
        vestedDelta: vestedB - vestedA,
      }
    })
    .sort(byStatusAndName(({ recipient }) => recipient))
}

/**
 * The figures of one side. The keys returned here also make up SnapshotSummary, so a new figure
 * reaches both the type and the summary without further edits.
 */
function figuresOf({ shareholders = [], totalShares, rounds = [], grants = [] }: Stored) {
  return {
    shareholders: shareholders.length,
    shares: toNumber(totalShares),
    rounds: rounds.length,
    grants: grants.length,
    capitalRaised: sum(rounds.map(({ raised }) => toNumber(raised))),
    optionsGranted: sum(grants.map(({ granted }) => toNumber(granted))),
    optionsVested: sum(grants.map(({ vested }) => toNumber(vested))),
  }
}

type Figures = ReturnType<typeof figuresOf>
/**
 * Each figure appears twice, once for each side: shares becomes sharesA and sharesB.
 */
export type SnapshotSummary = {
  [Figure in keyof Figures as `${Figure}${'A' | 'B'}`]: number
}

export function summarizeSnapshots(a: Stored, b: Stored): SnapshotSummary {
  const sides = { A: figuresOf(a), B: figuresOf(b) }
  // The cast is needed because Object.fromEntries loses the exact keys. It holds as long as the
  // key is joined as figure and then side, just as in the type above.
  return Object.fromEntries(
    Object.entries(sides).flatMap(([side, figures]) =>
      Object.entries(figures).map(([figure, value]) => [figure + side, value]),
    ),
  ) as SnapshotSummary
}

export interface SnapshotDiff {
  summary: SnapshotSummary
  shareholders: ShareholderDiff[]
  rounds: RoundDiff[]
  grants: GrantDiff[]
}

/**
 * The order of the arguments sets the direction: swapping them turns added into removed and
 * reverses the sign of each delta.
 */
export const diffSnapshots = (a: Stored, b: Stored): SnapshotDiff => ({
  summary: summarizeSnapshots(a, b),
  shareholders: diffShareholders(a, b),
  rounds: diffRounds(a, b),
  grants: diffGrants(a, b),
})

/** What the comparison needs of a snapshot; the cap table of today can stand in for one. */
export type ComparedSnapshot = Pick<
  CapTableSnapshot,
  'id' | 'label' | 'created_at' | 'snapshot_data'
>

/**
 * The cast checks nothing, and fields may be missing; readers give defaults or go through
 * toNumber.
 */
export const dataOf = ({ snapshot_data }: Pick<CapTableSnapshot, 'snapshot_data'>): Stored =>
  readObject(snapshot_data) as Stored

export interface SnapshotComparison<Snapshot extends ComparedSnapshot = ComparedSnapshot> {
  snapA: Snapshot
  snapB: Snapshot
  dataA: Stored
  dataB: Stored
  full: SnapshotDiff
  /**
   * This and the lists below repeat parts of full. The three diff lists are the very same arrays,
   * so sorting one in place would reorder full too.
   */
  shareholderDiffs: ShareholderDiff[]
  roundDiffs: RoundDiff[]
  grantDiffs: GrantDiff[]
  added: ShareholderDiff[]
  removed: ShareholderDiff[]
  changed: ShareholderDiff[]
  summary: Pick<
    SnapshotSummary,
    'shareholdersA' | 'shareholdersB' | 'sharesA' | 'sharesB' | 'roundsA' | 'roundsB'
  >
}

/** How the cap table went from one snapshot to another; nothing unless both are in the list. */
export function compareSnapshots<Snapshot extends ComparedSnapshot>(
  snapshots: readonly Snapshot[],
  idA: string | undefined,
  idB: string | undefined,
): SnapshotComparison<Snapshot> | undefined {
  const snapA = snapshots.find(({ id }) => id === idA)
  const snapB = snapshots.find(({ id }) => id === idB)
  // The same id on both sides is allowed and gives a diff without differences.
  if (!snapA || !snapB) return undefined
  const [dataA, dataB] = [dataOf(snapA), dataOf(snapB)]
  const full = diffSnapshots(dataA, dataB)
  // Filtering keeps the order, so each of these lists stays sorted by name.
  const withStatus = (status: DiffStatus) =>
    full.shareholders.filter((diff) => diff.status === status)
  const { shareholdersA, shareholdersB, sharesA, sharesB, roundsA, roundsB } = full.summary
  return {
    snapA,
    snapB,
    dataA,
    dataB,
    full,
    shareholderDiffs: full.shareholders,
    roundDiffs: full.rounds,
    grantDiffs: full.grants,
    added: withStatus('added'),
    removed: withStatus('removed'),
    changed: withStatus('changed'),
    summary: { shareholdersA, shareholdersB, sharesA, sharesB, roundsA, roundsB },
  }
}

type Triggered = Pick<CapTableSnapshot, 'trigger_type'>

/**
 * The word all is reserved for no filter, in line with the key that countSnapshotsByTrigger uses
 * for the total.
 */
export const filterSnapshotsByTrigger = <Snapshot extends Triggered>(
  snapshots: readonly Snapshot[],
  filter: string,
): Snapshot[] =>
  snapshots.filter(({ trigger_type: trigger }) => filter === 'all' || trigger === filter)

/** How many there are in all, and of each trigger that occurs. */
export function countSnapshotsByTrigger(snapshots: readonly Triggered[]): Record<string, number> {
  // Triggers x, x and y give all 3, x 2 and y 1. The total is entered first and so leads the
  // options built from these counts.
  const counts: Record<string, number> = { all: snapshots.length }
  for (const { trigger_type: trigger } of snapshots) counts[trigger] = (counts[trigger] ?? 0) + 1
  return counts
}
