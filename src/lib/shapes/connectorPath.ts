import { isWithin, middleOf, type Point, type TurnedBox, turned } from './box.ts'

export const ports = ['top', 'right', 'bottom', 'left'] as const
/** The side on which a connector leaves or enters. */
export type Port = (typeof ports)[number]

const ways: Record<Port, Point> = {
  top: { x: 0, y: -1 },
  right: { x: 1, y: 0 },
  bottom: { x: 0, y: 1 },
  left: { x: -1, y: 0 },
}

/** A point moved outwards from its side. */
export const pushed = ({ x, y }: Point, port: Port, by: number): Point => ({
  x: x + ways[port].x * by,
  y: y + ways[port].y * by,
})

/** The middle of a side, as the box is turned. */
export function portPoint(box: TurnedBox, port: Port): Point {
  const middle = middleOf(box)
  const { x, y } = ways[port]
  const upright = { x: middle.x + (x * box.width) / 2, y: middle.y + (y * box.height) / 2 }
  return turned(upright, middle, box.rotation ?? 0)
}

/** The side to which a port of a turned box looks. */
export const facing = (port: Port, rotation = 0): Port =>
  ports[(ports.indexOf(port) + Math.round((((rotation % 360) + 360) % 360) / 90)) % 4]!

export const nearestPort = (box: TurnedBox, { x, y }: Point): Port =>
  ports
    .map((port) => ({ port, at: portPoint(box, port) }))
    .reduce((best, each) =>
      Math.hypot(each.at.x - x, each.at.y - y) < Math.hypot(best.at.x - x, best.at.y - y)
        ? each
        : best,
    ).port

/** Where a connector ends that was let go over a box: in its middle no side was meant, and the one that it comes from is next. */
export const endPort = (box: TurnedBox, at: Point, from: Point): Port => {
  const inner = { width: box.width / 2, height: box.height / 2 }
  const core = { ...inner, x: box.x + inner.width / 2, y: box.y + inner.height / 2 }
  return nearestPort(box, isWithin({ ...core, rotation: box.rotation }, at) ? from : at)
}

const polyline = (points: readonly Point[]) =>
  points.map(({ x, y }, i) => `${i ? 'L' : 'M'} ${x} ${y}`).join(' ')

const isUpright = (port: Port) => port === 'top' || port === 'bottom'

function elbow(from: Point, to: Point, fromPort: Port, toPort: Port): Point[] {
  const [start, end] = [pushed(from, fromPort, 20), pushed(to, toPort, 20)]
  const middle = { x: (start.x + end.x) / 2, y: (start.y + end.y) / 2 }
  const corners =
    isUpright(fromPort) !== isUpright(toPort)
      ? [isUpright(fromPort) ? { x: start.x, y: end.y } : { x: end.x, y: start.y }]
      : isUpright(fromPort)
        ? [
            { x: start.x, y: middle.y },
            { x: end.x, y: middle.y },
          ]
        : [
            { x: middle.x, y: start.y },
            { x: middle.x, y: end.y },
          ]
  return [from, start, ...corners, end, to]
}

const between = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })

/** Straight to the middle of the first leg, and round each place that it is led through. */
function throughPoints(points: readonly Point[]): string {
  const [first, last] = [points[0]!, points.at(-1)!]
  const bends = points.slice(1, -1).map((at, i) => {
    const [before, after] = [between(points[i]!, at), between(at, points[i + 2]!)]
    const start = i === 0 ? `L ${before.x} ${before.y} ` : ''
    return `${start}Q ${at.x} ${at.y} ${after.x} ${after.y}`
  })
  return [`M ${first.x} ${first.y}`, ...bends, `L ${last.x} ${last.y}`].join(' ')
}

/**
 * A curve is drawn towards a waypoint and doesn't reach it: this is the place on the curve that a waypoint makes, between
 * the points before and after it, and `waypointFor` is the way back.
 */
export const bendOf = (at: Point, before: Point, after: Point): Point => ({
  x: 0.75 * at.x + (before.x + after.x) / 8,
  y: 0.75 * at.y + (before.y + after.y) / 8,
})
export const waypointFor = (bend: Point, before: Point, after: Point): Point => ({
  x: (bend.x - (before.x + after.x) / 8) / 0.75,
  y: (bend.y - (before.y + after.y) / 8) / 0.75,
})

/** The way of a connector between two points, as path data: "straight", "curved", or in right angles. */
export function computeConnectorPath(
  from: Point,
  to: Point,
  fromPort: Port,
  toPort: Port,
  style = 'curved',
  waypoints: readonly Point[] = [],
): string {
  if (waypoints.length) {
    const points = [from, ...waypoints, to]
    return style === 'straight' ? polyline(points) : throughPoints(points)
  }
  if (style === 'straight') return polyline([from, to])
  if (style !== 'curved') return polyline(elbow(from, to, fromPort, toPort))
  const reach = Math.min(0.4 * Math.hypot(to.x - from.x, to.y - from.y), 80)
  const [out, into] = [pushed(from, fromPort, reach), pushed(to, toPort, reach)]
  return `M ${from.x} ${from.y} C ${out.x} ${out.y}, ${into.x} ${into.y}, ${to.x} ${to.y}`
}

/** Where a connector's label stands. */
export function connectorMiddle(
  from: Point,
  to: Point,
  fromPort: Port,
  toPort: Port,
  style = 'curved',
  waypoints: readonly Point[] = [],
): Point {
  if (waypoints.length) {
    const points = [from, ...waypoints, to]
    const i = Math.ceil(waypoints.length / 2)
    return style === 'straight' ? points[i]! : bendOf(points[i]!, points[i - 1]!, points[i + 1]!)
  }
  if (style === 'straight') return between(from, to)
  if (style !== 'curved') {
    const points = elbow(from, to, fromPort, toPort)
    return points.length === 5 ? points[2]! : between(points[2]!, points[3]!)
  }
  const reach = Math.min(0.4 * Math.hypot(to.x - from.x, to.y - from.y), 80)
  const [out, into] = [pushed(from, fromPort, reach), pushed(to, toPort, reach)]
  return {
    x: (from.x + 3 * out.x + 3 * into.x + to.x) / 8,
    y: (from.y + 3 * out.y + 3 * into.y + to.y) / 8,
  }
}
