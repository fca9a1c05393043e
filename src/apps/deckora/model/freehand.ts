/*
 * Turns the points of a pen stroke into a shape element with path data. The stroke's box is
 * measured first, then its points are scaled to a square of 100 by 100, thinned out, smoothed on
 * request and written as lines or curves. Whether the stroke is closed is judged by the drawn
 * points, before scaling.
 */
import { boundsOf } from '#lib/shapes/box.ts'
import { type StrokePoint, simplifyStroke } from '#lib/shapes/strokes.ts'
import type { NewElement } from './slide.ts'

export interface PenPoint {
  x: number
  y: number
  /** From 0 to 1. */
  pressure: number
}

/** Halves go away from zero. */
const oneDecimal = (value: number) =>
  ((Math.sign(value) * Math.round(Math.abs(value) * 10)) / 10).toFixed(1)
const pair = ([x, y]: StrokePoint) => `${oneDecimal(x)} ${oneDecimal(y)}`

/** Draws each inner point towards its neighbours. */
const smoothPoints = (points: readonly StrokePoint[]): readonly StrokePoint[] =>
  points.map(([x, y], i): StrokePoint => {
    // The point itself counts twice, its neighbours once: heights 0, 50, 0 turn the middle into
    // 25, and a second pass into 12.5. Both ends stay put.
    const [before, after] = [points[i - 1], points[i + 1]]
    if (!before || !after) return [x, y]
    return [(before[0] + 2 * x + after[0]) / 4, (before[1] + 2 * y + after[1]) / 4]
  })

/** A stroke as path data, in curves where it is to be smooth. */
export function buildFreeformPath(points: readonly StrokePoint[], smooth: boolean): string {
  const kept = simplifyStroke(points, 1.5)
  const all = smooth ? smoothPoints(smoothPoints(kept)) : kept
  const [first, ...others] = all
  if (!first) return ''
  // Beyond either end the end point stands in for the missing neighbour.
  const at = (i: number) => all[Math.min(all.length - 1, Math.max(0, i))]!
  const parts = others.map((to, i) => {
    if (!smooth || all.length < 3) return `L ${pair(to)}`
    const [before, from, after] = [at(i - 1), at(i), at(i + 2)]
    // Control points lie a sixth of the way between the neighbours' neighbours, so that curves
    // meet without a kink.
    const out: StrokePoint = [from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6]
    const into: StrokePoint = [to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6]
    return `C ${pair(out)}, ${pair(into)}, ${pair(to)}`
  })
  return [`M ${pair(first)}`, ...parts].join(' ')
}

export interface Pen {
  color: string
  width: number
  smoothing: boolean
}

/** A stroke that ends this near to its start is a closed shape. */
const closing = 15

/** What somebody drew by hand, as an element; nothing for a click. */
export function strokeElement(points: readonly PenPoint[], pen: Pen): NewElement | undefined {
  const [first, last] = [points[0], points.at(-1)]
  if (!first || !last || points.length < 2) return undefined
  const box = boundsOf(points.map(({ x, y }) => ({ x, y, width: 0, height: 0 })))!
  // A straight line has a box, too.
  const [width, height] = [Math.max(1, box.width), Math.max(1, box.height)]
  // Both axes are scaled apart: in a box 200 wide and 50 high, the point 50, 25 from its corner
  // becomes 25, 50.
  const within = points.map(
    ({ x, y }): StrokePoint => [((x - box.x) / width) * 100, ((y - box.y) / height) * 100],
  )
  const isClosed = Math.hypot(first.x - last.x, first.y - last.y) < closing
  // A steady pressure says nothing, and a mere drop to zero does not count.
  const hasPressureData = points.some(({ pressure }) => pressure !== first.pressure && pressure > 0)
  const path = buildFreeformPath(within, pen.smoothing)
  return {
    type: 'shape',
    x: Math.round(box.x),
    y: Math.round(box.y),
    width: Math.max(1, Math.round(width)),
    height: Math.max(1, Math.round(height)),
    rotation: 0,
    locked: false,
    content: {
      shapeType: 'freeform',
      freeformPath: isClosed ? `${path} Z` : path,
      isClosed,
      hasPressureData,
      ...(hasPressureData && { pressurePoints: points.map(({ pressure }) => pressure) }),
    },
    style: {
      fill: isClosed ? pen.color : 'none',
      borderColor: pen.color,
      borderWidth: pen.width,
      opacity: 1,
    },
  }
}
