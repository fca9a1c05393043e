/** A point of a stroke, from the top left corner of what it belongs to. */
export type StrokePoint = readonly [x: number, y: number]

const distanceToSegment = (
  [x, y]: StrokePoint,
  [x1, y1]: StrokePoint,
  [x2, y2]: StrokePoint,
): number => {
  const [dx, dy] = [x2 - x1, y2 - y1]
  const length = dx * dx + dy * dy
  const t = length ? Math.min(1, Math.max(0, ((x - x1) * dx + (y - y1) * dy) / length)) : 0
  return Math.hypot(x - x1 - t * dx, y - y1 - t * dy)
}

/** A stroke without the points that lie on the way between others, by the rule of Ramer, Douglas and Peucker. */
export function simplifyStroke<P extends StrokePoint>(
  points: readonly P[],
  tolerance = 1,
): readonly P[] {
  if (points.length <= 2) return points
  const isKept = new Uint8Array(points.length)
  isKept[0] = 1
  isKept[points.length - 1] = 1
  // Not by calling itself: a long spiral would lie too deep.
  const open: [number, number][] = [[0, points.length - 1]]
  for (let part = open.pop(); part; part = open.pop()) {
    const [first, last] = part
    let farthest = 0
    let at = first
    for (let i = first + 1; i < last; i += 1) {
      const distance = distanceToSegment(points[i]!, points[first]!, points[last]!)
      if (distance <= farthest) continue
      farthest = distance
      at = i
    }
    if (farthest <= tolerance) continue
    isKept[at] = 1
    open.push([first, at], [at, last])
  }
  return points.filter((_, i) => isKept[i])
}

export const distanceToStroke = (point: StrokePoint, points: readonly StrokePoint[]): number => {
  let nearest = Infinity
  for (let i = 1; i < points.length; i += 1) {
    nearest = Math.min(nearest, distanceToSegment(point, points[i - 1]!, points[i]!))
  }
  return nearest
}

/** A curve through all points, as path data. */
export function smoothStrokePath(points: readonly StrokePoint[]): string {
  const [first] = points
  if (!first) return ''
  const start = `M ${first[0]} ${first[1]}`
  if (points.length === 1) return start
  if (points.length === 2) return `${start} L ${points[1]![0]} ${points[1]![1]}`
  const at = (i: number) => points[Math.min(points.length - 1, Math.max(0, i))]!
  const pair = (x: number, y: number) => `${x.toFixed(1)} ${y.toFixed(1)}`
  const curves = points.slice(1).map((to, i) => {
    const [before, from, after] = [at(i - 1), at(i), at(i + 2)]
    const out = pair(from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6)
    const into = pair(to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6)
    return `C ${out}, ${into}, ${pair(...to)}`
  })
  return [start, ...curves].join(' ')
}

/** Straight from point to point, as path data. */
export const strokePath = (points: readonly StrokePoint[]): string =>
  points.map(([x, y], i) => `${i ? 'L' : 'M'} ${x} ${y}`).join(' ')
