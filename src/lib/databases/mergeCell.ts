import { isObject } from '#lib/read.ts'

const moment = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)$/

/**
 * Whether two stored cells say the same. The database keeps the keys of objects in an order of its own, and writes
 * "+00:00" where the page has "Z".
 */
export function sameCell(a: unknown, b: unknown): boolean {
  if (a === b || (isMissing(a) && isMissing(b))) return true
  if (typeof a === 'string' && typeof b === 'string') {
    return moment.test(a) && moment.test(b) && Date.parse(a) === Date.parse(b)
  }
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => sameCell(item, b[index]))
  }
  if (!isObject(a) || !isObject(b)) return false
  return [...new Set([...Object.keys(a), ...Object.keys(b)])].every((key) =>
    sameCell(a[key], b[key]),
  )
}

/** The same for lists whose places mean something, as the points of a line do: place by place, where none came or went. */
export function mergePlaces(
  before: unknown,
  own: unknown,
  theirs: unknown,
): { cell: unknown } | undefined {
  if (sameCell(theirs, before) || sameCell(theirs, own)) return { cell: own }
  if (sameCell(own, before)) return { cell: theirs }
  if (![before, own, theirs].every(Array.isArray)) return undefined
  const [was, mine, other] = [before, own, theirs] as [unknown[], unknown[], unknown[]]
  if (was.length !== mine.length || was.length !== other.length) return undefined
  const merged = was.map((item, place) => mergePlaces(item, mine[place], other[place]))
  return merged.every((one) => one !== undefined)
    ? { cell: merged.map(({ cell }) => cell) }
    : undefined
}

const isMissing = (cell: unknown) => cell === null || cell === undefined

const isList = (cell: unknown): cell is unknown[] | null => cell === null || Array.isArray(cell)

/**
 * A cell that two people changed, from what stood there before. Of lists both keep what they added and
 * what they took out; else nothing is answered where the two say different things.
 */
export function mergeCell(
  before: unknown,
  own: unknown,
  theirs: unknown,
): { cell: unknown } | undefined {
  if (sameCell(theirs, before) || sameCell(theirs, own)) return { cell: own }
  if (sameCell(own, before)) return { cell: theirs }
  const lists = [before ?? null, own ?? null, theirs ?? null]
  if (!lists.every(isList)) return undefined
  const [was, mine, other] = lists.map((list) => list ?? []) as [unknown[], unknown[], unknown[]]
  const holds = (list: readonly unknown[], item: unknown) => list.some((one) => sameCell(one, item))
  const merged = [
    ...other.filter((item) => holds(mine, item) || !holds(was, item)),
    ...mine.filter((item) => !holds(was, item) && !holds(other, item)),
  ]
  return { cell: merged.length ? merged : null }
}
