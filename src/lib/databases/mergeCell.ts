export const sameCell = (a: unknown, b: unknown): boolean =>
  a === b || JSON.stringify(a ?? null) === JSON.stringify(b ?? null)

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
