import { sum } from '#lib/number.ts'

interface Track {
  id?: string
  header?: string
  /** Any that sorts has an arrow in its heading. */
  sort?: unknown
  width?: number
  minWidth?: number
  align?: 'left' | 'right'
  /** What its widest figure takes, where that is more. */
  figure?: number
}

/** The room that a heading takes in its small capitals, with the cell's margins. */
const headingWidth = ({ header = '', sort }: Track) => header.length * 8 + (sort ? 42 : 26)

/** Of a name cut shorter than this nobody can tell whose it is. */
const leastName = 96

// A name may be cut short; an amount in the millions may not.
const leastWidths = (columns: readonly Track[]) =>
  columns.map(({ width, minWidth, align, figure = 0 }, i) =>
    Math.max(figure, width ?? minWidth ?? (i === 0 ? 180 : align === 'right' ? 124 : 104)),
  )

/** The same, with whole headings as far as there is room for them. */
function readableWidths(
  columns: readonly Track[],
  room: number,
  isSet: readonly boolean[],
): number[] {
  const least = leastWidths(columns).map((width, i) => (isSet[i] ? 0 : width))
  const missing = columns.map((column, i) =>
    isSet[i] ? 0 : Math.max(0, headingWidth(column) - least[i]!),
  )
  const spare = Math.max(0, room - sum(least))
  const part = Math.min(1, spare / (sum(missing) || 1))
  return least.map((width, i) => width + missing[i]! * part)
}

/** The columns that stay where there is too little room for all: the spare ones go, 1 before 2. */
export function columnsWithRoom<T extends Track & { spare?: number }>(
  columns: readonly T[],
  room: number,
): T[] {
  const left = [...columns]
  const spare = columns.filter((column) => column.spare).sort((a, b) => a.spare! - b.spare!)
  for (const column of spare) {
    if (sum(leastWidths(left)) <= room) break
    left.splice(left.indexOf(column), 1)
  }
  return left
}

/**
 * The pixels of each column in the room that there is. Those without a width of their own share the
 * rest; the first names the row, and gets twice as much. Too little room makes the table scroll, and the
 * name, which stays in view, leaves up to half of it to whole columns beside it. What somebody set stays as it is.
 */
export function columnWidths(
  columns: readonly Track[],
  room: number,
  set: Readonly<Record<string, number>> = {},
): number[] {
  const isSet = columns.map(({ id = '' }) => set[id] !== undefined)
  const taken = sum(columns.map(({ id = '' }) => set[id] ?? 0))
  const free = freeWidths(columns, room - taken, isSet)
  return columns.map(({ id = '' }, i) => set[id] ?? free[i]!)
}

/** What the columns take that fit whole: cut between two digits, an amount reads like another one. */
function wholeWithin(widths: readonly number[], room: number): number {
  let taken = 0
  for (const width of widths) {
    if (taken + width > room) break
    taken += width
  }
  return taken
}

function freeWidths(columns: readonly Track[], room: number, isSet: readonly boolean[]): number[] {
  const least = readableWidths(columns, room, isSet)
  const shares = columns.map(({ width }, i) =>
    width !== undefined || isSet[i] ? 0 : i === 0 ? 2 : 1,
  )
  const rest = room - sum(least)
  const all = sum(shares)
  if (rest <= 0) {
    const [name = 0, ...others] = least
    const needed = Math.min(name, Math.max(leastName, room / 2))
    return [room - wholeWithin(others, room - needed), ...others]
  }
  // With every width given, the table still fills its place, in the same proportions.
  if (all === 0) return least.map((width) => (width * room) / (room - rest))
  return least.map((width, i) => width + (rest * shares[i]!) / all)
}
