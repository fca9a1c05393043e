import { mergeText } from '#lib/compare/mergeText.ts'
import { mergeCell, mergePlaces } from '#lib/databases/mergeCell.ts'
import { changedParts, orderKey, pathOf, readPart } from '#lib/jsonParts.ts'
import type { FieldAccess, Fields, KeptChange, KeptRow } from './keptChange.ts'

/** What a list's fields mean to each other, and to two people who write at once. */
export interface FieldRules {
  /** Of these the later value stands, whoever wrote it, and nobody is asked. */
  latestWins: readonly string[]
  /** Of these a colleague's stands who wrote since, and nobody is asked. */
  givesWay?: readonly string[]
  /** Fields that are only true with each other: none of them is stored where somebody changed another one since. */
  together?: readonly (readonly string[])[]
  /** JSON columns that are merged by their parts, and how many steps down. */
  parts?: Readonly<Record<string, number>>
  /** What two people wrote in one field, brought together; nothing where one of them has to choose. */
  merge?: (
    field: string,
    before: unknown,
    own: unknown,
    theirs: unknown,
  ) => { cell: unknown } | undefined
}

/** Brings texts together word by word, ordered lists place by place, and any other list as a set. */
export const merging =
  (texts: readonly string[], ordered: readonly string[] = []): NonNullable<FieldRules['merge']> =>
  (field, before, own, theirs) => {
    if (isNamed(ordered, field)) return mergePlaces(before, own, theirs)
    const all = [before, own, theirs]
    if (!isNamed(texts, field) || !all.every((text) => typeof text === 'string')) {
      return mergeCell(before, own, theirs)
    }
    const cell = mergeText(...(all as [string, string, string]))
    return cell === undefined ? undefined : { cell }
  }

/** Whether a field is one of these, or a part of one: "elements.*.x" is that of every item. */
export function isNamed(names: readonly string[] | undefined, field: string): boolean {
  if (!names?.length) return false
  if (names.includes(field)) return true
  const path = field.split('.')
  if (path.length === 1) return false
  return names.some((name) =>
    name.split('.').every((part, i) => part === path[i] || (part === '*' && path[i] !== undefined)),
  )
}

/** Whether the later value stands. Two people who sort a list need no question about it. */
export const isLatest = ({ latestWins }: FieldRules, field: string): boolean =>
  field.endsWith(`.${orderKey}`) || isNamed(latestWins, field)

export const mergeField = (
  { merge }: FieldRules,
  ...field: Parameters<NonNullable<FieldRules['merge']>>
): { cell: unknown } | undefined =>
  merge ? merge(...field) : mergeCell(field[1], field[2], field[3])

/** The fields with which one stands or falls, itself among them. Those of an item in a list are all of that item. */
export function groupOf({ together = [] }: FieldRules, field: string): readonly string[] {
  if (!together.length) return []
  const path = field.split('.')
  const ofThis = (name: string) => name.split('.').map((part, i) => (part === '*' ? path[i] : part))
  const group = together.find((names) => names.some((name) => ofThis(name).join('.') === field))
  return group?.map((name) => ofThis(name).join('.')) ?? []
}

/** What was written in a column as a whole, by the parts of it that changed. */
export function inParts(
  rules: FieldRules,
  fields: Fields,
  before: (column: string) => unknown,
): Fields {
  const { parts = {} } = rules
  if (!Object.keys(fields).some((field) => parts[field])) return fields
  const split = Object.entries(fields).map(([field, value]) => {
    const depth = parts[field]
    if (!depth) return { [field]: value }
    const changed = changedParts(before(field), value, depth, [field])
    // Whoever is asked later whose words stay has all that belongs to them.
    const others = Object.keys(changed).flatMap((name) => groupOf(rules, name))
    const also = others.map((name) => [name, readPart(value, pathOf(name).slice(1))])
    return { ...Object.fromEntries(also), ...changed }
  })
  return Object.assign({}, ...split)
}

/** A change as it is merged. What somebody began to write from is `seen`, where it isn't what stands there now. */
export function changeInParts<Row extends KeptRow>(
  rules: FieldRules & Pick<FieldAccess<Row>, 'fieldOf'>,
  change: KeptChange<Row>,
  rowOf: (id: string) => Row | undefined,
  seen?: ReadonlyMap<string, Fields>,
): KeptChange<Row> {
  if (!rules.parts || !change.changed) return change
  const changed = [...change.changed].map(([id, fields]) => {
    const row = rowOf(id)
    const began = seen?.get(id) ?? {}
    const before = (field: string) => (field in began ? began[field] : rules.fieldOf(row!, field))
    return [id, row ? inParts(rules, fields, before) : fields] as const
  })
  return { ...change, changed: new Map(changed) }
}

/** What somebody saw in a column, by the parts that they changed. */
export function seenInParts({ parts = {} }: FieldRules, seen: Fields, changed: Fields): Fields {
  const isWhole = (field: string) => parts[field] && !(field in changed)
  const split = Object.entries(seen).map(([field, value]) => {
    if (!isWhole(field)) return { [field]: value }
    const own = Object.keys(changed).filter((name) => name.startsWith(`${field}.`))
    return Object.fromEntries(own.map((name) => [name, readPart(value, pathOf(name).slice(1))]))
  })
  return Object.assign({}, ...split)
}

/**
 * The items of lists in which a row's fields lie, as they are: somebody may take one out meanwhile. Of one that is gone
 * already its author may have `seen` the last.
 */
export function itemsAround<Row extends KeptRow>(
  { fieldOf }: Pick<FieldAccess<Row>, 'fieldOf'>,
  row: Row,
  fields: Fields,
  seen: Fields = {},
): Fields {
  const items: Record<string, unknown> = {}
  for (const field of Object.keys(fields)) {
    const path = field.split('.')
    for (let end = 2; end < path.length; end += 1) {
      const name = path.slice(0, end).join('.')
      const isList = Array.isArray(fieldOf(row, path.slice(0, end - 1).join('.')))
      if (isList) items[name] ??= fieldOf(row, name) ?? seen[name]
    }
  }
  return items
}
