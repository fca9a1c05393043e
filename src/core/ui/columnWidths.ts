import { sum } from '#lib/number.ts'

interface Track {
  width?: number
  align?: 'left' | 'right'
}

/**
 * The pixels of each column in the room that there is. Those without a width of their own share the
 * rest; the first names the row, and gets twice as much. Too little room makes the table scroll.
 */
export function columnWidths(columns: readonly Track[], room: number): number[] {
  // A name may be cut short; an amount in the millions may not.
  const least = columns.map(
    ({ width, align }, i) => width ?? (i === 0 ? 180 : align === 'right' ? 124 : 104),
  )
  const shares = columns.map(({ width }, i) => (width !== undefined ? 0 : i === 0 ? 2 : 1))
  const rest = room - sum(least)
  const all = sum(shares)
  if (rest <= 0) return least
  // With every width given, the table still fills its place, in the same proportions.
  if (all === 0) return least.map((width) => (width * room) / (room - rest))
  return least.map((width, i) => width + (rest * shares[i]!) / all)
}
