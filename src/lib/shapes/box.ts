export interface Point {
  x: number
  y: number
}

/** A box that stands upright: its top left corner and its size. */
export interface Box extends Point {
  width: number
  height: number
}

/** A box that may be turned about its middle, clockwise, in degrees. */
export interface TurnedBox extends Box {
  rotation?: number
}

export const middleOf = ({ x, y, width, height }: Box): Point => ({
  x: x + width / 2,
  y: y + height / 2,
})

/** The box between two corners, whichever they are. */
export const boxBetween = (a: Point, b: Point): Box => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(a.x - b.x),
  height: Math.abs(a.y - b.y),
})

export const grown = ({ x, y, width, height }: Box, by: number): Box => ({
  x: x - by,
  y: y - by,
  width: width + 2 * by,
  height: height + 2 * by,
})

/** Edges count as within. */
export const holds = (box: Box, { x, y }: Point): boolean =>
  x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height

export const meets = (a: Box, b: Box): boolean =>
  a.x <= b.x + b.width && b.x <= a.x + a.width && a.y <= b.y + b.height && b.y <= a.y + a.height

export function turned(point: Point, about: Point, degrees: number): Point {
  if (!degrees) return point
  const angle = (degrees * Math.PI) / 180
  const [dx, dy] = [point.x - about.x, point.y - about.y]
  return {
    x: about.x + dx * Math.cos(angle) - dy * Math.sin(angle),
    y: about.y + dx * Math.sin(angle) + dy * Math.cos(angle),
  }
}

/** The upright box around a turned one. */
export function around(box: TurnedBox): Box {
  if (!box.rotation) return box
  const angle = (box.rotation * Math.PI) / 180
  const [sin, cos] = [Math.abs(Math.sin(angle)), Math.abs(Math.cos(angle))]
  const width = box.width * cos + box.height * sin
  const height = box.width * sin + box.height * cos
  const { x, y } = middleOf(box)
  return { x: x - width / 2, y: y - height / 2, width, height }
}

/** Where a box that stands in another one, which may be turned, is on the whole. */
export function placedIn(outer: TurnedBox, inner: TurnedBox): Required<TurnedBox> {
  const { x, y } = middleOf(inner)
  const middle = turned({ x: outer.x + x, y: outer.y + y }, middleOf(outer), outer.rotation ?? 0)
  return {
    x: middle.x - inner.width / 2,
    y: middle.y - inner.height / 2,
    width: inner.width,
    height: inner.height,
    rotation: ((inner.rotation ?? 0) + (outer.rotation ?? 0)) % 360,
  }
}

/** Whether a point lies in a box, as it is turned. */
export const isWithin = (box: TurnedBox, point: Point, reach = 0): boolean =>
  holds(grown(box, reach), turned(point, middleOf(box), -(box.rotation ?? 0)))

/** The box around many; nothing around none. */
export function boundsOf(boxes: Iterable<TurnedBox>): Box | undefined {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const each of boxes) {
    const { x, y, width, height } = around(each)
    left = Math.min(left, x)
    top = Math.min(top, y)
    right = Math.max(right, x + width)
    bottom = Math.max(bottom, y + height)
  }
  if (left === Infinity) return undefined
  return { x: left, y: top, width: right - left, height: bottom - top }
}
