import type { KeptChange } from '#core/live/keptChange.ts'
import { isObject, readOneOf, readText } from '#lib/read.ts'
import { isWithin, middleOf, type Point, turned } from '#lib/shapes/box.ts'
import { endPort, type Port, portPoint, ports } from '#lib/shapes/connectorPath.ts'
import { pointsOf } from '../elements/LineElement.tsx'
import type { BoardElement } from '../records/elements.ts'

/** The side of an element at which an end of an arrow holds. */
export interface Hold {
  elementId: string
  port: Port
}

const isLine = (type: string) => ['line', 'arrow', 'pen'].includes(type)

/** What a connector can join. */
export const isJoined = ({ type }: Pick<BoardElement, 'type'>): boolean => !isLine(type)

/** Upon these people draw: an arrow into a picture or within a frame shows a place there. */
const isGround = ({ type, is_locked }: BoardElement) =>
  is_locked || type === 'frame' || type === 'image'

/** The topmost element at which an end holds that is put down at a point, on it or close to its edge. */
export function holderAt(
  elements: readonly BoardElement[],
  at: Point,
  zoom: number,
): BoardElement | undefined {
  const reach = 10 / zoom
  return elements.findLast(
    (each) =>
      each.is_visible &&
      isJoined(each) &&
      isWithin(each, at, reach) &&
      !(isGround(each) && isWithin(each, at, -reach)),
  )
}

export interface ArrowEnd {
  at: Point
  hold?: Hold
}

/** Where an arrow begins and ends that is drawn between two points. Within one element it is only drawn. */
export function arrowEnds(
  elements: readonly BoardElement[],
  from: Point,
  to: Point,
  zoom: number,
): readonly [ArrowEnd, ArrowEnd] {
  const [first, last] = [holderAt(elements, from, zoom), holderAt(elements, to, zoom)]
  const end = (element: BoardElement | undefined, at: Point, other: Point): ArrowEnd => {
    if (!element || first === last) return { at }
    const port = endPort(element, at, other)
    return { at: portPoint(element, port), hold: { elementId: element.id, port } }
  }
  const start = end(first, from, last ? middleOf(last) : to)
  return [start, end(last, to, start.at)]
}

const keys = ['startsAt', 'endsAt'] as const

/** Where the ends of an arrow hold. */
export const holdsOf = ({ content }: Pick<BoardElement, 'content'>): (Hold | undefined)[] =>
  keys.map((key) => {
    const hold = content[key]
    if (!isObject(hold)) return undefined
    return { elementId: readText(hold.elementId, ''), port: readOneOf(hold.port, ports, 'right') }
  })

export const withHolds = (holds: readonly (Hold | undefined)[]): Record<string, unknown> =>
  Object.fromEntries(keys.flatMap((key, i) => (holds[i] ? [[key, holds[i]]] : [])))

/** Where the points of a line stand on the board. */
export function placedPoints(element: BoardElement): Point[] {
  const { x, y, rotation } = element
  const middle = middleOf(element)
  return pointsOf(element).map(([px, py]) => turned({ x: x + px, y: y + py }, middle, rotation))
}

/** A line through other points: its box goes with them, and nothing of it is turned any more. */
export function throughPoints(
  { content }: Pick<BoardElement, 'content'>,
  points: readonly Point[],
): Partial<BoardElement> & Pick<BoardElement, 'x' | 'y' | 'content'> {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return {
    x,
    y,
    width: Math.max(1, Math.max(...xs) - x),
    height: Math.max(1, Math.max(...ys) - y),
    rotation: 0,
    content: { ...content, points: points.map((point) => [point.x - x, point.y - y]) },
  }
}

/** The points of an arrow once its ends are where they hold. */
export function heldPoints(
  line: BoardElement,
  element: (id: string) => BoardElement | undefined,
): Point[] {
  const points = placedPoints(line)
  holdsOf(line).forEach((hold, i) => {
    const holder = hold && element(hold.elementId)
    if (holder) points[i ? points.length - 1 : 0] = portPoint(holder, hold.port)
  })
  return points
}

const placeFields = ['x', 'y', 'width', 'height', 'rotation'] as const
const isNear = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y) < 1

/** A change with what it does to arrows: they follow what they hold, and let go of it when they are moved themselves. */
export function withHeldEnds(
  change: KeptChange<BoardElement>,
  elements: readonly BoardElement[],
): KeptChange<BoardElement> {
  const { changed } = change
  if (!changed?.size) return change
  const isMoved = (id: string) => {
    const fields = changed.get(id)
    return fields !== undefined && placeFields.some((field) => field in fields)
  }
  const lines = elements.filter((line) =>
    holdsOf(line).some((hold) => hold && (isMoved(hold.elementId) || isMoved(line.id))),
  )
  if (!lines.length) return change
  const byId = new Map(elements.map((each) => [each.id, each]))
  const now = (id: string) => {
    const each = byId.get(id)
    return each && ({ ...each, ...changed.get(id) } as BoardElement)
  }
  const all = new Map(changed)
  for (const { id } of lines) {
    const line = now(id)!
    if (!isMoved(id)) {
      all.set(id, { ...changed.get(id), ...throughPoints(line, heldPoints(line, now)) })
      continue
    }
    const points = placedPoints(line)
    const left = holdsOf(line).map((hold, i) => {
      const holder = hold && now(hold.elementId)
      const isHeld = holder && isNear(portPoint(holder, hold.port), points.at(i ? -1 : 0)!)
      return isHeld ? hold : undefined
    })
    if (holdsOf(line).every((hold, i) => hold === left[i] || !hold === !left[i])) continue
    const content = { ...line.content, startsAt: left[0] ?? null, endsAt: left[1] ?? null }
    all.set(id, { ...changed.get(id), content })
  }
  return { ...change, changed: all }
}

/** Copies hold copies: an end whose element wasn't copied along is loose. */
export function holdingCopies(
  content: BoardElement['content'],
  ids: ReadonlyMap<string | undefined, string>,
): BoardElement['content'] {
  if (!keys.some((key) => content[key])) return content
  const { startsAt: _, endsAt: __, ...rest } = content
  const holds = holdsOf({ content }).map((hold) => {
    const elementId = hold && ids.get(hold.elementId)
    return elementId ? { ...hold, elementId } : undefined
  })
  return { ...rest, ...withHolds(holds) }
}
