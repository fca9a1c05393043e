/*
 * Turns lines, rectangles, ellipses and polygons into SVG path data that trembles. A seed text
 * starts a number generator, and the path builders draw from it for every offset. Closed shapes
 * are traced twice, the second time with a seed of its own and a smaller amplitude, while a single
 * stroke is traced once.
 */
import type { StrokePoint } from './strokes.ts'

// Outlines as if drawn by hand. The same seed gives the same outline on every screen, so each number is drawn in a
// fixed order.

type Random = () => number

/** Numbers from 0 to below 1 that follow from a text. */
export function seededRandom(seed: string): Random {
  let state = 2166136261
  for (let i = 0; i < seed.length; i += 1) {
    // Math.imul keeps the low 32 bits exactly, which a plain product of this size could lose.
    state = Math.imul(state ^ seed.charCodeAt(i), 16777619)
  }
  return () => {
    // The state lives on between calls, so whoever shares a generator shifts the numbers that the
    // others get.
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)) ^ mixed
    // The unsigned shift rules out negative numbers, and dividing by 2 to the 32nd keeps the
    // result below 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

export const roughnesses = ['architect', 'artist', 'cartoonist'] as const
export type Roughness = (typeof roughnesses)[number]

const amplitudes: Record<string, number> = { architect: 1, artist: 2, cartoonist: 3.5 }
/**
 * An unknown name counts as the calmest, 1.
 */
export const roughnessAmplitude = (roughness: string): number => amplitudes[roughness] ?? 1

const pair = (x: number, y: number) => `${x.toFixed(1)} ${y.toFixed(1)}`

/** A straight stroke that trembles on its way and ends where it should. */
export function sketchyLinePath(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  random: Random,
  amplitude = 1.5,
): string {
  const length = Math.hypot(x2 - x1, y2 - y1)
  // At least two steps, so that even a very short stroke gets one bend.
  const steps = Math.max(2, Math.ceil(length / 20))
  // The direction square to the stroke, of length 1. Where both ends coincide, dividing by 1 gives
  // 0 instead of NaN.
  const [nx, ny] = [-(y2 - y1) / (length || 1), (x2 - x1) / (length || 1)]
  const at = (t: number) => [x1 + (x2 - x1) * t, y1 + (y2 - y1) * t] as const
  let path = `M ${pair(x1, y1)}`
  for (let k = 1; k < steps; k += 1) {
    // Moves the point by up to the amplitude to either side; the bend below moves by half of that
    // at most.
    const offset = (random() - 0.5) * amplitude * 2
    const [x, y] = at(k / steps)
    const [cx, cy] = at((k - 0.5) / steps)
    const bentX = cx + nx * (random() - 0.5) * amplitude
    const bentY = cy + ny * (random() - 0.5) * amplitude
    path += ` Q ${pair(bentX, bentY)} ${pair(x + nx * offset, y + ny * offset)}`
  }
  return `${path} L ${pair(x2, y2)}`
}

/** Strokes from corner to corner, as one line. */
const outline = (corners: readonly StrokePoint[], random: Random, amplitude: number) =>
  corners
    .map((from, i) => {
      const to = corners[(i + 1) % corners.length]!
      const edge = sketchyLinePath(...from, ...to, random, amplitude)
      // Later edges lose their leading M, so the outline stays one line instead of falling into
      // pieces.
      return i === 0 ? edge : edge.slice(edge.search(/[QL]/))
    })
    .join(' ')

export function sketchyRectPath(
  width: number,
  height: number,
  seed: string,
  amplitude = 1.5,
): string {
  const random = seededRandom(seed)
  // The corners are drawn from the same generator before the edges. With an amplitude of 1.5 the
  // inset runs from 1 to 1.75.
  const inset = () => 1 + random() * amplitude * 0.5
  const off = (at: number) => at - 1 + (random() - 0.5) * amplitude
  const corners: StrokePoint[] = [
    [inset(), inset()],
    [off(width), inset()],
    [off(width), off(height)],
    [inset(), off(height)],
  ]
  const first = outline(corners, random, amplitude)
  // Same corners, other trembling: the second pass runs close to the first.
  return `${first} ${outline(corners, seededRandom(`${seed}_2`), 0.6 * amplitude)}`
}

export function sketchyEllipsePath(
  width: number,
  height: number,
  seed: string,
  amplitude = 1.5,
): string {
  const steps = 24
  // Leaves 2 free on every side, enough for the default wobble of up to 1.5.
  const [rx, ry] = [(width - 4) / 2, (height - 4) / 2]
  const round = (random: Random, wobble: number) => {
    const at = (k: number, by: number) => {
      const angle = (k / steps) * 2 * Math.PI
      return pair(width / 2 + (rx + by) * Math.cos(angle), height / 2 + (ry + by) * Math.sin(angle))
    }
    let path = ''
    // The last point has the angle of the first but a wobble of its own, so the ends may not quite
    // meet.
    for (let k = 0; k <= steps; k += 1) {
      const point = at(k, (random() - 0.5) * wobble * 2)
      path += k ? ` Q ${at(k - 0.5, (random() - 0.5) * wobble)} ${point}` : `M ${point}`
    }
    return path
  }
  const second = round(seededRandom(`${seed}_2`), 0.5 * amplitude)
  return `${round(seededRandom(seed), amplitude)} ${second}`
}

export function sketchyPolygonPath(
  vertices: readonly StrokePoint[],
  seed: string,
  amplitude = 1.5,
): string {
  // Fewer than three corners enclose nothing.
  if (vertices.length < 3) return ''
  const first = outline(vertices, seededRandom(seed), amplitude)
  return `${first} ${outline(vertices, seededRandom(`${seed}_2`), 0.5 * amplitude)}`
}

export const sketchyStroke = (
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  seed: string,
): string => sketchyLinePath(x1, y1, x2, y2, seededRandom(seed))
