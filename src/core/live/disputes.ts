import { mergeCell } from '#lib/databases/mergeCell.ts'
import {
  type FieldAccess,
  type Fields,
  type KeptRow,
  type Outcome,
  someFields,
  type Waiting,
} from './keptChange.ts'

/** What waits for its author's word. */
export interface Disputes {
  /** Rows in which somebody else changed the same fields. */
  changed: number
  /** Rows that somebody deleted while they were written in. */
  deleted: number
  /** Where it is about one field only: what stands there now. */
  theirs?: { field: string; value: unknown }
}

export function disputesOf(disputed: readonly Waiting[]): Disputes {
  const fields = disputed.flatMap(({ change, before }) =>
    [...(change.changed ?? [])].flatMap(([id, row]) =>
      Object.keys(row).map((field) => ({ id, field, value: before.get(id)?.[field] })),
    ),
  )
  return {
    changed: new Set(fields.map(({ id }) => id)).size,
    deleted: disputed.reduce((sum, { change }) => sum + (change.added?.length ?? 0), 0),
    ...(fields.length === 1 && { theirs: fields[0] }),
  }
}

/**
 * What is left to do after a change was stored without the fields that somebody else had changed: lists go out
 * again with what both put in, the rest waits for its author's word. So does a row that somebody deleted while it
 * was written in: it comes back if its author wants that.
 */
export function leftOver<Row extends KeptRow>(
  { change, before, givesWay }: Waiting<Row>,
  { disputed, gone }: Outcome,
  lastKnown: (id: string) => Row | undefined,
  { patch }: Pick<FieldAccess<Row>, 'patch'>,
): Waiting<Row>[] {
  if (givesWay) return []
  const merged = new Map<string, Fields>()
  const open = new Map<string, Fields>()
  for (const [id, fields] of disputed) {
    for (const [field, theirs] of Object.entries(fields)) {
      const own = change.changed?.get(id)?.[field]
      const both = mergeCell(before.get(id)?.[field], own, theirs)
      const target = both ? merged : open
      target.set(id, { ...target.get(id), [field]: both ? both.cell : own })
    }
  }
  const again = (changed: ReadonlyMap<string, Fields>): Waiting<Row> => ({
    id: crypto.randomUUID(),
    change: { changed },
    // Theirs is known now, and no reason to ask once more.
    before: someFields(disputed, (id, field) => field in (changed.get(id) ?? {})),
  })
  const added = gone.flatMap((id) => {
    const row = lastKnown(id)
    return row ? patch(row, change.changed?.get(id) ?? {}) : []
  })
  return [
    ...(merged.size ? [again(merged)] : []),
    ...(open.size ? [{ ...again(open), isDisputed: true }] : []),
    ...(added.length
      ? [{ id: crypto.randomUUID(), change: { added }, before: new Map(), isDisputed: true }]
      : []),
  ]
}

/** An older dispute without the fields that its author has written again since; nothing where none are left. */
export function withoutNewer<Row extends KeptRow>(
  old: Waiting<Row>,
  newer: ReadonlyMap<string, Fields>,
): Waiting<Row> | undefined {
  if (!old.isDisputed || !old.change.changed) return old
  const isOpen = (id: string, field: string) => !(field in (newer.get(id) ?? {}))
  const changed = someFields(old.change.changed, isOpen)
  if (changed.size === 0) return undefined
  return { ...old, change: { changed }, before: someFields(old.before, isOpen) }
}
