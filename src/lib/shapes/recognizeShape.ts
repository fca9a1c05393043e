import type { Point } from './box.ts'
import { type StrokePoint, simplifyStroke } from './strokes.ts'

/** A clean shape in place of a stroke that was drawn by hand. */
export interface Recognized extends Point {
  type: 'line' | 'ellipse' | 'rectangle' | 'triangle' | 'diamond'
  width: number
  height: number
  /** From 0 to 1. */
  confidence: number
  startPoint?: StrokePoint
  endPoint?: StrokePoint
}

type Stroke = readonly StrokePoint[]

const distance = ([x1, y1]: StrokePoint, [x2, y2]: StrokePoint) => Math.hypot(x2 - x1, y2 - y1)
const mean = (values: readonly number[]) =>
  values.reduce((sum, value) => sum + value, 0) / values.length

function pathLength(points: Stroke): number {
  let length = 0
  for (let i = 1; i < points.length; i += 1) length += distance(points[i - 1]!, points[i]!)
  return length
}

function boxOf(points: Stroke) {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const [x, y] of points) {
    left = Math.min(left, x)
    top = Math.min(top, y)
    right = Math.max(right, x)
    bottom = Math.max(bottom, y)
  }
  return { x: left, y: top, width: right - left, height: bottom - top }
}

const diagonalOf = ({ width, height }: { width: number; height: number }) =>
  Math.hypot(width, height)

/** Small where a stroke ends near its beginning. */
export function closureRatio(points: Stroke): number {
  const diagonal = diagonalOf(boxOf(points))
  return diagonal ? distance(points[0]!, points.at(-1)!) / diagonal : 0
}

/** How uneven the distances from the middle are. */
export function radialVariation(points: Stroke): number {
  const center: StrokePoint = [mean(points.map(([x]) => x)), mean(points.map(([, y]) => y))]
  const radii = points.map((point) => distance(point, center))
  const average = mean(radii)
  const deviation = Math.sqrt(mean(radii.map((radius) => (radius - average) ** 2)))
  return average ? deviation / average : deviation
}

/**
 * The places where a stroke turns, with its first and last point. A closed stroke may begin in the middle of a side or
 * in a corner; that corner then counts among those within.
 */
export function detectCorners(points: Stroke): number[] {
  const last = points.length - 1
  const diagonal = diagonalOf(boxOf(points))
  const kept = new Set(simplifyStroke(points, 0.08 * diagonal))
  const found = points.flatMap((point, i) => (kept.has(point) ? i : []))
  const isClosed = closureRatio(points) < 0.25
  if (!isClosed) return found
  const inner = found.slice(1, -1)
  const sharp = (before: StrokePoint, at: StrokePoint, after: StrokePoint) => {
    const [a, b] = [
      Math.atan2(at[1] - before[1], at[0] - before[0]),
      Math.atan2(after[1] - at[1], after[0] - at[0]),
    ]
    const turn = Math.abs(a - b) % (2 * Math.PI)
    return Math.min(turn, 2 * Math.PI - turn) > Math.PI / 6
  }
  const corners = inner.filter((i, k) =>
    sharp(points[inner[k - 1] ?? 0]!, points[i]!, points[inner[k + 1] ?? last]!),
  )
  const isStartSharp =
    corners.length > 1 && sharp(points[corners.at(-1)!]!, points[0]!, points[corners[0]!]!)
  // Where the stroke began in a corner, the point after it stands for that corner.
  if (isStartSharp && corners[0]! > 1) corners.unshift(1)
  return [0, ...corners, last]
}

export function recognizeLine(points: Stroke): Recognized | undefined {
  const chord = distance(points[0]!, points.at(-1)!)
  if (chord < 30) return undefined
  const straightness = pathLength(points) / chord
  if (straightness > 1.25) return undefined
  const confidence = Math.max(0, 1 - 4 * (straightness - 1))
  const [startPoint, endPoint] = [points[0]!, points.at(-1)!]
  return { type: 'line', ...boxOf(points), confidence, startPoint, endPoint }
}

export function recognizeEllipse(points: Stroke): Recognized | undefined {
  if (closureRatio(points) > 0.25) return undefined
  const variation = radialVariation(points)
  if (variation > 0.25) return undefined
  const box = boxOf(points)
  const [a, b] = [box.width / 2, box.height / 2]
  const expected = Math.PI * (3 * (a + b) - Math.sqrt((3 * a + b) * (a + 3 * b)))
  const ratio = pathLength(points) / (expected || 1)
  if (ratio < 0.6 || ratio > 1.6) return undefined
  const confidence = Math.max(0, 1 - 2 * variation - 0.5 * Math.abs(ratio - 1))
  return confidence < 0.3 ? undefined : { type: 'ellipse', ...box, confidence }
}

const isSmall = ({ width, height }: { width: number; height: number }) => width < 20 || height < 20

/** How far corners lie from where they should, by the size of the whole. */
function offBy(points: Stroke, corners: readonly number[], wanted: readonly StrokePoint[]): number {
  const nearest = corners.map((i) => Math.min(...wanted.map((at) => distance(points[i]!, at))))
  return mean(nearest) / diagonalOf(boxOf(points))
}

const isFourSided = (points: Stroke, inner: readonly number[]) =>
  inner.length >= 3 && inner.length <= 5 && closureRatio(points) <= 0.25 && !isSmall(boxOf(points))

const sidesOf = ({ x, y, width, height }: ReturnType<typeof boxOf>): StrokePoint[] => [
  [x + width / 2, y],
  [x + width, y + height / 2],
  [x + width / 2, y + height],
  [x, y + height / 2],
]

export function recognizeRectangle(
  points: Stroke,
  corners: readonly number[],
): Recognized | undefined {
  const inner = corners.slice(1, -1)
  if (!isFourSided(points, inner)) return undefined
  const box = boxOf(points)
  const { x, y, width, height } = box
  const off = offBy(points, inner, [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
  ])
  if (off > 0.2) return undefined
  const confidence = Math.max(0, 1 - 3 * off - (inner.length > 4 ? 0.2 : 0))
  return confidence < 0.3 ? undefined : { type: 'rectangle', ...box, confidence }
}

export function recognizeTriangle(
  points: Stroke,
  corners: readonly number[],
): Recognized | undefined {
  const inner = corners.slice(1, -1)
  const box = boxOf(points)
  if (inner.length !== 3 || closureRatio(points) > 0.25 || isSmall(box)) return undefined
  const [a, b, c] = inner.map((i) => points[i]!) as [StrokePoint, StrokePoint, StrokePoint]
  const sides = [distance(a, b), distance(b, c), distance(c, a)]
  if (Math.min(...sides) / Math.max(...sides) < 0.2) return undefined
  return { type: 'triangle', ...box, confidence: 0.65 }
}

export function recognizeDiamond(
  points: Stroke,
  corners: readonly number[],
): Recognized | undefined {
  const inner = corners.slice(1, -1)
  if (!isFourSided(points, inner)) return undefined
  const box = boxOf(points)
  const off = offBy(points, inner, sidesOf(box))
  if (off > 0.2) return undefined
  const confidence = Math.max(0, 0.8 - 3 * off)
  return confidence < 0.3 ? undefined : { type: 'diamond', ...box, confidence }
}

/** Of three corners one lies in the middle of a side: no rectangle has that, however well the others fit. */
function isPointed(points: Stroke, corners: readonly number[]): boolean {
  const inner = corners.slice(1, -1)
  if (inner.length !== 3) return false
  const box = boxOf(points)
  const reach = 0.2 * Math.min(box.width, box.height)
  return inner.some((i) => sidesOf(box).some((side) => distance(points[i]!, side) < reach))
}

export function recognizeShape(points: Stroke, least = 0.4): Recognized | undefined {
  if (points.length < 5) return undefined
  const corners = detectCorners(points)
  const found =
    closureRatio(points) < 0.2
      ? [
          recognizeEllipse(points),
          isPointed(points, corners) ? undefined : recognizeRectangle(points, corners),
          recognizeTriangle(points, corners),
          recognizeDiamond(points, corners),
        ]
      : [recognizeLine(points)]
  const best = found
    .filter((each) => each !== undefined)
    .reduce<Recognized | undefined>(
      (first, each) => (first && first.confidence >= each.confidence ? first : each),
      undefined,
    )
  return best && best.confidence >= least ? best : undefined
}

/** Whether a point lies within a line that closes itself. */
export function pointInPolygon(x: number, y: number, polygon: Stroke): boolean {
  let isInside = false
  for (const [i, [x1, y1]] of polygon.entries()) {
    const [x2, y2] = polygon.at(i - 1)!
    if (y1 > y !== y2 > y && x < ((x2 - x1) * (y - y1)) / (y2 - y1) + x1) isInside = !isInside
  }
  return isInside
}
