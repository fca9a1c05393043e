import { sameCell } from '#lib/databases/mergeCell.ts'
import { pathOf, withPart } from '#lib/jsonParts.ts'
import { isObject, readObject } from '#lib/read.ts'
import {
  type FieldRules,
  groupOf,
  inParts,
  isLatest,
  isNamed,
  mergeField,
  seenInParts,
} from './fieldRules.ts'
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

/** Somebody else wrote in the same place, or deleted it. */
export interface Question {
  /** The change that waits for the answer. */
  changeId: string
  rowId: string
  /** The record's. */
  name: string
  /** The field, or several that stand or fall together; none where the row was deleted. */
  fields: readonly { field: string; own?: unknown; theirs: unknown }[]
  /** Whether the row, or the item of a list in it, is gone. */
  isDeleted: boolean
}

/** A change that the backend didn't take. */
export interface Refusal {
  changeId: string
  /** The record, or the first of several. */
  rowId: string
  name: string
  count: number
  reason: string
  /** What its author wrote, for where the record can't show it any more. */
  words: string
}

type NameOf = (id: string) => string

export function questionsOf<Row extends KeptRow>(
  waiting: readonly Waiting<Row>[],
  nameOf: NameOf,
  rules: FieldRules,
): Question[] {
  return waiting
    .filter(({ isDisputed }) => isDisputed)
    .flatMap(({ id: changeId, change, before }) => {
      const about = (rowId: string) => ({ changeId, rowId, name: nameOf(rowId) })
      const changed = [...(change.changed ?? [])].flatMap(([rowId, written]) => {
        const theirs = { ...before.get(rowId) }
        const groups = Object.keys(written).map((field) => {
          const group = groupOf(rules, field).filter((each) => each in written || each in theirs)
          return group.length ? group : [field]
        })
        // Each group once, by its first field.
        const byFirst = new Map(groups.map((group) => [group[0], group]))
        return [...byFirst.values()].map((group) => ({
          ...about(rowId),
          fields: group.map((field) => ({
            field,
            ...(field in written && { own: written[field] }),
            theirs: theirs[field] ?? null,
          })),
          isDeleted: isItem(group[0]!, written) && (theirs[group[0]!] ?? null) === null,
        }))
      })
      const added = (change.added ?? []).map(({ id }) => ({
        ...about(id),
        fields: [],
        isDeleted: true,
      }))
      return [...changed, ...added]
    })
}

const isItem = (field: string, written: Fields) =>
  field.includes('.') && readObject(written[field]).id !== undefined

export function refusalsOf<Row extends KeptRow>(
  waiting: readonly Waiting<Row>[],
  nameOf: NameOf,
  kind: FieldRules & Pick<FieldAccess<Row>, 'fieldsOf'>,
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
        words: wordsOf(change, kind),
      },
    ]
  })
}

function wordsOf<Row extends KeptRow>(
  { added = [], changed = new Map() }: KeptChange<Row>,
  kind: FieldRules & Pick<FieldAccess<Row>, 'fieldsOf'>,
): string {
  const written = [...added.map(kind.fieldsOf), ...changed.values()].slice(0, 20)
  const words = written.flatMap((fields) =>
    Object.entries(fields).flatMap(([field, value]) => {
      const isId = field.endsWith('_id') || !isAsked(kind, field)
      return isId || (typeof value !== 'string' && typeof value !== 'number') ? [] : String(value)
    }),
  )
  return words.filter(Boolean).join(' · ').slice(0, 1000)
}

/** Whether a change holds words, and not only a place, a mark or a deletion, which are easily done again. */
export const holdsWords = <Row extends KeptRow>(
  { added, changed }: KeptChange<Row>,
  rules: FieldRules,
): boolean =>
  Boolean(added?.length) ||
  [...(changed?.values() ?? [])].some((fields) =>
    Object.keys(fields).some((field) => isAsked(rules, field)),
  )

/** Whether somebody is asked about a field in which others wrote. */
const isAsked = (rules: FieldRules, field: string) =>
  !isLatest(rules, field) && !isNamed(rules.givesWay, field)

/**
 * What is left to do after a change was stored without the fields that somebody else had changed: lists go out
 * again with what both put in, the rest waits for its author's word. So does a row that somebody deleted while it
 * was written in: it comes back if its author wants that.
 */
export function leftOver<Row extends KeptRow>(
  one: Waiting<Row>,
  { disputed, gone }: Outcome,
  lastKnown: (id: string) => Row | undefined,
  kind: FieldRules & Pick<FieldAccess<Row>, 'patch'>,
): Waiting<Row>[] {
  const { change, before, givesWay } = one
  if (givesWay) return []
  const merged = new Map<string, Fields>()
  const open = new Map<string, Fields>()
  /** Columns that an older version sent whole: their parts may not be disputed. */
  const parted = { changed: new Map<string, Fields>(), before: new Map<string, Fields>() }
  const add = (to: Map<string, Fields>, id: string, fields: Fields) =>
    to.set(id, { ...to.get(id), ...fields })
  for (const [id, fields] of disputed) {
    const own = change.changed?.get(id) ?? {}
    for (const field of Object.keys(fields)) {
      if (!isAsked(kind, field)) continue
      const seen = before.get(id)?.[field]
      if (!(field in own)) {
        const item = itemWith(one.items?.[id]?.[field], field, own, kind)
        if (item) add(open, id, { [field]: item })
      } else if (kind.parts?.[field]) {
        const parts = inParts(kind, { [field]: own[field] }, () => seen)
        // Where it has no parts, it is one value.
        if (field in parts) add(open, id, parts)
        else {
          add(parted.changed, id, parts)
          add(parted.before, id, seenInParts(kind, { [field]: seen }, parts))
        }
      } else {
        const both = mergeTogether(kind, field, before.get(id) ?? {}, own, fields)
        if (both) add(merged, id, { [field]: both.cell })
        else add(open, id, { [field]: own[field] })
      }
    }
  }
  const again = (changed: ReadonlyMap<string, Fields>): Waiting<Row> => ({
    id: crypto.randomUUID(),
    change: { changed },
    // Theirs is known now, and no reason to ask once more.
    before: someFields(disputed, (id, field) =>
      [field, ...groupOf(kind, field)].some((each) => each in (changed.get(id) ?? {})),
    ),
  })
  const added = gone.flatMap((id) => {
    const row = lastKnown(id)
    return row ? kind.patch(row, change.changed?.get(id) ?? {}) : []
  })
  return [
    ...(merged.size ? [again(merged)] : []),
    ...(parted.changed.size ? [{ ...again(parted.changed), before: parted.before }] : []),
    ...(open.size ? [{ ...again(open), isDisputed: true }] : []),
    ...(added.length
      ? [
          {
            id: crypto.randomUUID(),
            change: { added },
            before: new Map([...before].filter(([id]) => gone.includes(id))),
            own: Object.fromEntries(gone.map((id) => [id, change.changed?.get(id) ?? {}])),
            isDisputed: true,
          },
        ]
      : []),
  ]
}

/**
 * What two people wrote in a field, brought together. Of fields that stand or fall together only one may say different
 * things: two options are renamed, but not one renamed while another goes.
 */
function mergeTogether(
  rules: FieldRules,
  field: string,
  before: Fields,
  own: Fields,
  theirs: Fields,
): { cell: unknown } | undefined {
  const [mine, now] = [
    { ...before, ...own },
    { ...before, ...theirs },
  ]
  const merge = (name: string) => mergeField(rules, name, before[name], mine[name], now[name])
  const open = groupOf(rules, field).filter((name) => !sameCell(mine[name], now[name]))
  return open.length > 1 || !open.every(merge) ? undefined : merge(field)
}

/** An item that somebody took out of its list, with the words that were written in it meanwhile. */
function itemWith(item: unknown, name: string, own: Fields, rules: FieldRules): unknown {
  const words = Object.keys(own).filter((field) => field.startsWith(`${name}.`))
  if (!isObject(item) || !words.some((field) => isAsked(rules, field))) return undefined
  const depth = name.split('.').length
  return words.reduce<unknown>(
    (held, field) => withPart(held, pathOf(field).slice(depth), own[field]),
    item,
  )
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
      const seen = { ...one.before.get(id), ...aside.before.get(id) }
      next[place] = {
        ...aside,
        ...(aside.own && {
          own: { ...aside.own, [id]: { ...aside.own[id], ...step.fields } },
          before: new Map([...aside.before, [id, seen]]),
        }),
        ...(isTried ? { id: crypto.randomUUID() } : refusal !== undefined && { refusal }),
        change: { ...aside.change, added },
      }
    }
    const [, rest] = split(one, (id) => places.has(id))
    if (rest) next.push(rest)
  }
  return next.filter(({ change }) => stepsOf(change).size > 0 || change.along)
}

/** Words written in a deleted row go into it once it is back, and nobody needs to be asked. */
export function intoRestored<Row extends KeptRow>(
  one: Waiting<Row>,
  isBack: (id: string) => boolean,
): Waiting<Row>[] {
  if (!one.isDisputed || !one.own) return [one]
  const [restored, rest] = split(one, (id, field) => field === undefined && isBack(id))
  if (!restored) return [one]
  const ids = restored.change.added!.map(({ id }) => id)
  const changed = new Map(ids.map((id) => [id, one.own![id] ?? {}]))
  return [
    ...(rest ? [rest] : []),
    { id: crypto.randomUUID(), change: { changed }, before: restored.before },
  ]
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
