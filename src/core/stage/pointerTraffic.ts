import type { Point } from '#lib/shapes/box.ts'

/** A place on the board, and how many milliseconds after the first one. */
export type TimedPoint = readonly [x: number, y: number, after: number]

/**
 * What one record's pointers may cost in a second, each delivery counted. A hosted project on the usual plan disconnects
 * everybody above 500, in all apps.
 */
const share = 200
const quickest = 50

/** How long to wait between two messages, by how many people are here and how many of them move. */
export const pauseFor = (people: number, moving: number): number =>
  Math.max(quickest, (1000 * Math.max(1, people) * Math.max(1, moving)) / share)

const mostPoints = 24

/** A way with no more points than a message should carry, its first and last among them. */
export function thinned(path: readonly TimedPoint[]): readonly TimedPoint[] {
  if (path.length <= mostPoints) return path
  const step = (path.length - 1) / (mostPoints - 1)
  return Array.from({ length: mostPoints }, (_, i) => path[Math.round(i * step)]!)
}

/** Where somebody is on a way that began so many milliseconds ago. */
export function placeOn(
  path: readonly TimedPoint[],
  elapsed: number,
): { at: Point; isDone: boolean } {
  const next = path.findIndex(([, , after]) => after > elapsed)
  const [x, y] = path.at(-1)!
  if (next < 0) return { at: { x, y }, isDone: true }
  const to = path[next]!
  const from = path[next - 1] ?? to
  const part = to[2] === from[2] ? 1 : (elapsed - from[2]) / (to[2] - from[2])
  return {
    at: { x: from[0] + (to[0] - from[0]) * part, y: from[1] + (to[1] - from[1]) * part },
    isDone: false,
  }
}
