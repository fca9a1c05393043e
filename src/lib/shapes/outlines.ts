import type { StrokePoint } from './strokes.ts'

// The outlines of drawn shapes within a box of their own, from its top left corner.

const around = (
  count: number,
  x: number,
  y: number,
  rx: number,
  ry: number,
  factorOf: (i: number) => number = () => 1,
): StrokePoint[] =>
  Array.from({ length: count }, (_, i) => {
    const angle = (i / count) * 2 * Math.PI - Math.PI / 2
    return [x + Math.cos(angle) * rx * factorOf(i), y + Math.sin(angle) * ry * factorOf(i)]
  })

/** The first corner stands straight up. */
export const starVertices = (
  x: number,
  y: number,
  outer: number,
  inner: number,
  points: number,
): StrokePoint[] => around(2 * points, x, y, outer, outer, (i) => (i % 2 ? inner / outer : 1))

export const polygonVertices = (
  x: number,
  y: number,
  radius: number,
  sides: number,
): StrokePoint[] => around(sides, x, y, radius, radius)

export const pointsText = (points: readonly StrokePoint[]): string =>
  points.map(([x, y]) => `${x},${y}`).join(' ')

/** The value of a `points` attribute. */
export const starPoints = (x: number, y: number, rx: number, ry: number, n: number): string =>
  pointsText(around(2 * n, x, y, rx, ry, (i) => (i % 2 ? 0.4 : 1)))

export const polygonPoints = (x: number, y: number, rx: number, ry: number, n: number): string =>
  pointsText(around(n, x, y, rx, ry))

export const closedPath = (points: readonly StrokePoint[]): string =>
  `${points.map(([x, y], i) => `${i ? 'L' : 'M'} ${x} ${y}`).join(' ')} Z`

/** Corners of the shapes that have straight sides, half a stroke within the box where that is said. */
export const corners: Record<
  string,
  (
    w: number,
    h: number,
    stroke: number,
    style: { starPoints: number; sides: number },
  ) => StrokePoint[]
> = {
  diamond: (w, h, s) => [
    [w / 2, s / 2],
    [w - s / 2, h / 2],
    [w / 2, h - s / 2],
    [s / 2, h / 2],
  ],
  triangle: (w, h, s) => [
    [w / 2, s],
    [w - s, h - s],
    [s, h - s],
  ],
  star: (w, h, s, { starPoints: points }) => {
    const outer = Math.min(w / 2, h / 2) - s
    return starVertices(w / 2, h / 2, outer, 0.4 * outer, points)
  },
  hexagon: (w, h, s, { sides }) => polygonVertices(w / 2, h / 2, Math.min(w / 2, h / 2) - s, sides),
  trapezoid: (w, h) => [
    [0.15 * w, 0],
    [w - 0.15 * w, 0],
    [w, h],
    [0, h],
  ],
  cross: (w, h) => {
    const [a, b] = [w / 3, h / 3]
    return [
      [a, 0],
      [2 * a, 0],
      [2 * a, b],
      [w, b],
      [w, 2 * b],
      [2 * a, 2 * b],
      [2 * a, h],
      [a, h],
      [a, 2 * b],
      [0, 2 * b],
      [0, b],
      [a, b],
    ]
  },
  parallelogram: (w, h) => {
    const lean = Math.min(0.15 * w, 25)
    return [
      [lean, 0],
      [w, 0],
      [w - lean, h],
      [0, h],
    ]
  },
}

/** Path data of the shapes that have curves. */
export const curved: Record<string, (w: number, h: number) => string> = {
  document: (w, h) => {
    const depth = 0.12 * h
    return `M 0 0 L ${w} 0 L ${w} ${h - depth} Q ${0.5 * w} ${h + 0.6 * depth} 0 ${h - depth} Z`
  },
  delay: (w, h) => {
    const end = 0.7 * w
    return `M 0 0 L ${end} 0 Q ${w} 0 ${w} ${h / 2} Q ${w} ${h} ${end} ${h} L 0 ${h} Z`
  },
  callout: (w, h) => {
    const tail = Math.min(16, 0.15 * h)
    const d = h - tail
    const c = Math.min(12, 0.08 * w, 0.15 * d)
    const left = 0.18 * w
    const tip = left + 4
    const right = left + Math.min(20, 0.14 * w)
    return [
      `M ${c} 0 L ${w - c} 0 Q ${w} 0 ${w} ${c} L ${w} ${d - c} Q ${w} ${d} ${w - c} ${d}`,
      `L ${right} ${d} Q ${tip + 6} ${d} ${tip} ${h} Q ${tip - 2} ${d} ${left} ${d}`,
      `L ${c} ${d} Q 0 ${d} 0 ${d - c} L 0 ${c} Q 0 0 ${c} 0 Z`,
    ].join(' ')
  },
}
