import { sameCell } from '#lib/databases/mergeCell.ts'
import { type FieldRules, groupOf } from './fieldRules.ts'

export interface KeptRow {
  id: string
}

/** Values by field. */
export type Fields = Readonly<Record<string, unknown>>

/** What one step of somebody's work does to a list. It is stored whole, whatever it touches. */
export interface KeptChange<Row extends KeptRow = KeptRow> {
  added?: readonly Row[]
  removed?: readonly string[]
  /** New values by row; a row's other fields stay. */
  changed?: ReadonlyMap<string, Fields>
  /** What the list's own server function takes along, such as a table's columns. */
  along?: Readonly<Record<string, unknown>>
}

/** A change that waits to be stored. */
export interface Waiting<Row extends KeptRow = KeptRow> {
  /** The same for each attempt, so that it counts once. */
  id: string
  change: KeptChange<Row>
  /** What its author saw in the fields that it changes, and in the rows that it removes. */
  before: ReadonlyMap<string, Fields>
  /** The items of JSON lists in which it writes, as its author saw them, by row. */
  items?: Readonly<Record<string, Fields>>
  /**
   * Nobody typed it: an undo, a file, a command for many rows. It leaves alone what somebody else changed since, and
   * is taken back where it is refused.
   */
  givesWay?: boolean
  /** Something is taken back, or done again: it sets off no rules. */
  isUndo?: boolean
  /** Of deleted rows that it would bring back, what its author wrote in them. */
  own?: Readonly<Record<string, Fields>>
  /** Of a row all of it is stored, or nothing where others changed any of these fields since. */
  isOne?: boolean
  /** Somebody else was faster. It waits for its author's word, and then goes out as a new change. */
  isDisputed?: boolean
  /** Why the backend didn't take it. It waits until its author tries again or gives it up. */
  refusal?: string
}

/** Whether a change waits for its author, and not for its turn. */
export const isAside = ({
  isDisputed,
  refusal,
}: Pick<Waiting, 'isDisputed' | 'refusal'>): boolean => isDisputed === true || refusal !== undefined

/** What the server says of a change that it stored. */
export interface Outcome {
  /** Fields that somebody else changed since, as they are now. Nothing was written there. */
  disputed: ReadonlyMap<string, Fields>
  /** Changed rows that somebody else removed. */
  gone: readonly string[]
  /** Rows that were to go, but somebody else wrote in them. */
  stayed: readonly string[]
}

/** How a list's rows hold their fields. */
export interface FieldAccess<Row extends KeptRow> {
  fieldOf: (row: Row, field: string) => unknown
  /** What people write in a row. */
  fieldsOf: (row: Row) => Fields
  patch: (row: Row, fields: Fields) => Row
}

/** What becomes of one row. */
interface Step<Row> {
  added?: Row
  isRemoved?: true
  fields?: Fields
}

const known = new WeakMap<object, ReadonlyMap<string, Step<KeptRow>>>()

/** A change by its rows, worked out once. */
export function stepsOf<Row extends KeptRow>(
  change: KeptChange<Row>,
): ReadonlyMap<string, Step<Row>> {
  const found = known.get(change)
  if (found) return found as ReadonlyMap<string, Step<Row>>
  const steps = new Map<string, Step<Row>>()
  for (const id of change.removed ?? []) steps.set(id, { isRemoved: true })
  for (const row of change.added ?? []) steps.set(row.id, { added: row })
  for (const [id, fields] of change.changed ?? []) steps.set(id, { ...steps.get(id), fields })
  known.set(change, steps)
  return steps
}

/** A row after a change; undefined where it isn't there. */
export function changedRow<Row extends KeptRow>(
  row: Row | undefined,
  id: string,
  change: KeptChange<Row>,
  { patch }: Pick<FieldAccess<Row>, 'patch'>,
): Row | undefined {
  const step = stepsOf(change).get(id)
  if (!step) return row
  const base = step.isRemoved ? undefined : (row ?? step.added)
  return base && step.fields ? patch(base, step.fields) : base
}

/** The change that takes another one back, by what stood there before it. */
export function inverseOf<Row extends KeptRow>(
  change: KeptChange<Row>,
  rowOf: (id: string) => Row | undefined,
  { fieldOf }: Pick<FieldAccess<Row>, 'fieldOf'>,
): KeptChange<Row> {
  const changed = new Map<string, Fields>()
  for (const [id, fields] of change.changed ?? []) {
    const row = rowOf(id)
    if (!row) continue
    const held = Object.keys(fields).map((field) => [field, fieldOf(row, field) ?? null] as const)
    changed.set(id, Object.fromEntries(held))
  }
  const added = (change.removed ?? []).flatMap((id) => rowOf(id) ?? [])
  return {
    ...(change.added?.length && { removed: change.added.map(({ id }) => id) }),
    ...(added.length && { added }),
    ...(changed.size && { changed }),
  }
}

/** A way back or forth where rows are never deleted: those that would go are hidden, and shown again. */
export function withHidden<Row extends KeptRow>(
  { added = [], removed = [], changed, ...change }: KeptChange<Row>,
  column: string | undefined,
): KeptChange<Row> {
  if (!column || added.length + removed.length === 0) return { ...change, added, removed, changed }
  const now = new Date().toISOString()
  return {
    ...change,
    changed: new Map([
      ...(changed ?? []),
      ...removed.map((id) => [id, { [column]: now }] as const),
      ...added.map(({ id }) => [id, { [column]: null }] as const),
    ]),
  }
}

/** The entries for which a test holds, without rows that have none left. */
export function someFields(
  held: ReadonlyMap<string, Fields>,
  isWanted: (id: string, field: string, value: unknown) => boolean,
): Map<string, Fields> {
  const some = new Map<string, Fields>()
  for (const [id, fields] of held) {
    const left = Object.entries(fields).filter(([field, value]) => isWanted(id, field, value))
    if (left.length) some.set(id, Object.fromEntries(left))
  }
  return some
}

/**
 * A change in two: what a test picks, and the rest; nothing where a part would be empty. Whole rows, added or removed,
 * are asked about without a field. The rest goes on under the change's own id.
 */
export function split<Row extends KeptRow>(
  one: Waiting<Row>,
  isPicked: (id: string, field?: string) => boolean,
): [picked: Waiting<Row> | undefined, rest: Waiting<Row> | undefined] {
  const { added = [], removed = [], changed = new Map<string, Fields>(), along } = one.change
  const part = (isIn: typeof isPicked): Waiting<Row> | undefined => {
    const change: KeptChange<Row> = {
      added: added.filter(({ id }) => isIn(id)),
      removed: removed.filter((id) => isIn(id)),
      changed: someFields(changed, isIn),
    }
    if (stepsOf(change).size === 0) return undefined
    const isRemoved = new Set(change.removed)
    const isAdded = new Set(change.added!.map(({ id }) => id))
    const before = someFields(
      one.before,
      (id, field) =>
        isRemoved.has(id) || isAdded.has(id) || (change.changed!.has(id) && isIn(id, field)),
    )
    // A removed row may have held nothing.
    for (const id of isRemoved) if (one.before.has(id) && !before.has(id)) before.set(id, {})
    return { ...one, change: { ...withoutEmpty(change), ...(along && { along }) }, before }
  }
  const picked = part(isPicked)
  const rest = part((id, field) => !isPicked(id, field))
  return [picked && rest ? { ...picked, id: crypto.randomUUID() } : picked, rest]
}

const withoutEmpty = <Row extends KeptRow>({ added, removed, changed }: KeptChange<Row>) => ({
  ...(added?.length && { added }),
  ...(removed?.length && { removed }),
  ...(changed?.size && { changed }),
})

/**
 * The way back without what somebody else changed since: only fields go back that still say what this change
 * wrote, and only rows leave that still are as it added them.
 */
export function withoutOthers<Row extends KeptRow>(
  inverse: KeptChange<Row>,
  change: KeptChange<Row>,
  rowOf: (id: string) => Row | undefined,
  kind: FieldRules & Pick<FieldAccess<Row>, 'fieldOf' | 'fieldsOf'>,
): { change: KeptChange<Row>; spared: number } {
  const { fieldOf, fieldsOf } = kind
  let spared = 0
  const isOwn = (id: string, written: Fields) => {
    const row = rowOf(id)
    return (
      !row || Object.entries(written).every(([key, value]) => sameCell(fieldOf(row, key), value))
    )
  }
  const changed = someFields(inverse.changed ?? new Map(), (id, field) => {
    const written = change.changed?.get(id) ?? {}
    const others = groupOf(kind, field).filter((name) => name in written)
    const all = [field, ...others].map((name) => [name, written[name]])
    const own = isOwn(id, Object.fromEntries(all))
    if (!own) spared += 1
    return own
  })
  const added = new Map(change.added?.map((row) => [row.id, row]))
  const removed = (inverse.removed ?? []).filter((id) => {
    const row = rowOf(id)
    const before = added.get(id)
    const all = { ...(before && fieldsOf(before)) }
    // A column that it had nothing in may have been filled since.
    for (const key of Object.keys(row ? fieldsOf(row) : {})) all[key] ??= null
    const own = isOwn(id, all)
    if (!own) spared += 1
    return own
  })
  return {
    change: {
      ...inverse,
      ...(inverse.changed && { changed }),
      ...(inverse.removed && { removed }),
    },
    spared,
  }
}

const toJson = (held: ReadonlyMap<string, unknown> | undefined) => held && Object.fromEntries(held)
const toMap = (stored: unknown) => new Map(Object.entries((stored ?? {}) as Record<string, Fields>))

/** As the device and the server take it. */
export const packed = <Row extends KeptRow>({ change, before, ...waiting }: Waiting<Row>) => ({
  ...waiting,
  change: { ...change, ...(change.changed && { changed: toJson(change.changed) }) },
  before: toJson(before),
})
export type PackedWaiting = ReturnType<typeof packed>

export function unpacked<Row extends KeptRow>(stored: PackedWaiting): Waiting<Row> {
  const { changed, ...change } = stored.change
  return {
    ...stored,
    change: { ...(change as KeptChange<Row>), ...(changed && { changed: toMap(changed) }) },
    before: toMap(stored.before),
  }
}
