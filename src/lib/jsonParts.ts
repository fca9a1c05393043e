import { sameCell } from './databases/mergeCell.ts'
import { isObject } from './read.ts'

// A part of a stored JSON value goes by a name of its own: "settings.colour", or "elements.<id>.width" for an item of a
// list, which is found by its id. "elements.@order" is the order in which the items stand. The database reads and
// writes parts in the same way (app.json_part, app.with_json_part).

export const orderKey = '@order'

type Part = string | number
interface Item {
  id: Part
}

/** A part's name from the names that lead there, whatever signs these hold. */
export const partName = (...path: readonly Part[]): string =>
  path.map((name) => String(name).replaceAll('~', '~0').replaceAll('.', '~1')).join('.')

export const pathOf = (name: string): string[] =>
  name.split('.').map((part) => part.replaceAll('~1', '.').replaceAll('~0', '~'))

const isItem = (value: unknown): value is Item =>
  isObject(value) && (typeof value.id === 'string' || typeof value.id === 'number')
const isItemList = (value: unknown): value is Item[] => Array.isArray(value) && value.every(isItem)
const idsOf = (items: readonly unknown[]) => items.flatMap((item) => (isItem(item) ? item.id : []))

export function readPart(value: unknown, [name, ...rest]: readonly string[]): unknown {
  if (name === undefined) return value ?? null
  if (!Array.isArray(value)) return isObject(value) ? readPart(value[name], rest) : null
  if (name === orderKey) return idsOf(value)
  return readPart(
    value.find((item) => isItem(item) && String(item.id) === name),
    rest,
  )
}

/** The value with one part as it is wanted; null takes the part out. Nothing is written in an item that is gone. */
export function withPart(
  value: unknown,
  [name, ...rest]: readonly string[],
  part: unknown,
): unknown {
  if (name === undefined) return part
  if (!Array.isArray(value)) {
    const held = isObject(value) ? value : {}
    const { [name]: before, ...others } = held
    const next = withPart(before, rest, part)
    if (next === null || next === undefined) return others
    return { ...held, [name]: next }
  }
  if (name === orderKey) return inOrder(value, part as readonly Part[])
  const isIt = (item: unknown) => isItem(item) && String(item.id) === name
  if (rest.length === 0 && part === null) return value.filter((item) => !isIt(item))
  if (rest.length === 0 && !value.some(isIt)) return [...value, part]
  return value.map((item) => (isIt(item) ? withPart(item, rest, part) : item))
}

/** Items that the order doesn't know stay behind the one that they stand behind. */
function inOrder(items: readonly unknown[], order: readonly Part[]): unknown[] {
  const places = new Map(order.map((id, place) => [String(id), place]))
  let last = -1
  return items
    .map((item) => {
      const known = isItem(item) ? places.get(String(item.id)) : undefined
      if (known !== undefined) last = known
      return { item, place: last, isKnown: known !== undefined }
    })
    .sort((a, b) => a.place - b.place || Number(b.isKnown) - Number(a.isKnown))
    .map(({ item }) => item)
}

/**
 * What changed between two values, by its parts, as many steps down as they are merged. A value that isn't made of
 * parts on both sides is one by itself.
 */
export function changedParts(
  before: unknown,
  after: unknown,
  depth: number,
  path: readonly Part[],
): Record<string, unknown> {
  if (sameCell(before, after)) return {}
  const below = (name: Part, from: unknown, to: unknown) =>
    changedParts(from, to, depth - 1, [...path, name])
  if (
    depth > 0 &&
    isObject(after) &&
    (isObject(before) || before === null || before === undefined)
  ) {
    const held = before ?? {}
    const names = new Set([...Object.keys(held), ...Object.keys(after)])
    return Object.assign({}, ...[...names].map((name) => below(name, held[name], after[name])))
  }
  if (depth > 0 && isItemList(before) && isItemList(after)) {
    const [was, now] = [before, after].map((items) => new Map(items.map((item) => [item.id, item])))
    const parts = [...new Set([...was!.keys(), ...now!.keys()])].map((id) => {
      const [from, to] = [was!.get(id), now!.get(id)]
      return from && to ? below(id, from, to) : { [partName(...path, id)]: to ?? null }
    })
    const added = idsOf(after).filter((id) => !was!.has(id))
    const isInPlace = sameCell(idsOf(after), [...idsOf(before), ...added])
    const order = isInPlace ? {} : { [partName(...path, orderKey)]: idsOf(after) }
    return Object.assign({}, ...parts, order)
  }
  return { [partName(...path)]: after ?? null }
}
