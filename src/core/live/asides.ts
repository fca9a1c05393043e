import { mergeCell } from '#lib/databases/mergeCell.ts'
import {
  type FieldAccess,
  type Fields,
  isAside,
  type KeptChange,
  type KeptRow,
  type Outcome,
  someFields,
  split,
  stepsOf,
  type Waiting,
} from './keptChange.ts'

// What waits for its author's word, beside the queue: where somebody else was faster, and what the backend refused.

/** Somebody else wrote in the same field, or deleted the row. */
export interface Question {
  /** The change that waits for the answer. */
  changeId: string
  rowId: string
  /** The record's. */
  name: string
  /** Nothing where the row was deleted. */
  field?: string
  own?: unknown
  theirs?: unknown
}

/** A change that the backend didn't take. */
export interface Refusal {
  changeId: string
  /** The record, or the first of several. */
  rowId: string
  name: string
  count: number
  reason: string
}

type NameOf = (id: string) => string

export function questionsOf<Row extends KeptRow>(
  waiting: readonly Waiting<Row>[],
  nameOf: NameOf,
): Question[] {
  return waiting
    .filter(({ isDisputed }) => isDisputed)
    .flatMap(({ id: changeId, change, before }) => [
      ...[...(change.changed ?? [])].flatMap(([rowId, fields]) =>
        Object.entries(fields).map(([field, own]) => ({
          changeId,
          rowId,
          name: nameOf(rowId),
          field,
          own,
          theirs: before.get(rowId)?.[field] ?? null,
        })),
      ),
      ...(change.added ?? []).map(({ id }) => ({ changeId, rowId: id, name: nameOf(id) })),
    ])
}

export function refusalsOf<Row extends KeptRow>(
  waiting: readonly Waiting<Row>[],
  nameOf: NameOf,
): Refusal[] {
  return waiting.flatMap(({ id, change, refusal }) => {
    if (refusal === undefined) return []
    const rows = [...stepsOf(change).keys()]
    return [
      {
        changeId: id,
        rowId: rows[0]!,
        name: nameOf(rows[0]!),
        count: rows.length,
        reason: refusal,
      },
    ]
  })
}

/** Whether a change holds words, and not only a place, a mark or a deletion, which are easily done again. */
export const holdsWords = <Row extends KeptRow>(
  { added, changed }: KeptChange<Row>,
  latestWins: readonly string[],
): boolean =>
  Boolean(added?.length) ||
  [...(changed?.values() ?? [])].some((fields) =>
    Object.keys(fields).some((field) => !latestWins.includes(field)),
  )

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

/**
 * The queue after a row was set aside that the server doesn't have: what is written in it from then on goes into it,
 * since it could be stored nowhere else. Where that was refused, it is tried again with what is new.
 */
export function gathered<Row extends KeptRow>(
  waiting: readonly Waiting<Row>[],
  { patch }: Pick<FieldAccess<Row>, 'patch'>,
  isNew: boolean,
): readonly Waiting<Row>[] {
  const next: Waiting<Row>[] = []
  /** The place in the queue of the change that adds a row. */
  const places = new Map<string, number>()
  for (const one of waiting) {
    if (isAside(one)) {
      for (const { id } of one.change.added ?? []) places.set(id, next.length)
      next.push(one)
      continue
    }
    const touched = places.size ? [...stepsOf(one.change)].filter(([id]) => places.has(id)) : []
    if (touched.length === 0) {
      next.push(one)
      continue
    }
    for (const [id, step] of touched) {
      const place = places.get(id)!
      const { refusal, ...aside } = next[place]!
      const added = aside.change.added!.flatMap((row) => {
        if (row.id !== id) return row
        return step.isRemoved ? [] : patch(row, step.fields ?? {})
      })
      const isTried = isNew && refusal !== undefined
      next[place] = {
        ...aside,
        ...(isTried ? { id: crypto.randomUUID() } : refusal !== undefined && { refusal }),
        change: { ...aside.change, added },
      }
    }
    const [, rest] = split(one, (id) => places.has(id))
    if (rest) next.push(rest)
  }
  return next.filter(({ change }) => stepsOf(change).size > 0 || change.along)
}

/**
 * What waited aside, after its author has written in the same rows and that was stored: what they wrote there anew
 * counts, and what had been refused is tried again beside it.
 */
export function afterNewer<Row extends KeptRow>(
  old: Waiting<Row>,
  newer: ReadonlyMap<string, Fields>,
): Waiting<Row> | undefined {
  if (!isAside(old) || !old.change.changed) return old
  if (![...old.change.changed.keys()].some((id) => newer.has(id))) return old
  const [, rest] = split(old, (id, field) => field !== undefined && field in (newer.get(id) ?? {}))
  return rest && triedAgain(rest)
}

/** Under a new id: parts of the last try may have been stored and taken back. */
export const triedAgain = <Row extends KeptRow>({ refusal, ...one }: Waiting<Row>): Waiting<Row> =>
  refusal === undefined ? one : { ...one, id: crypto.randomUUID() }
