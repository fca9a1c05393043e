/*
 * Draws lines, arrows and pen strokes as SVG from the points kept in an element's content.
 * pointsOf yields at least two points, which become either one path or, by hand, a sketched stroke
 * for each segment. The last two points also give the direction of the arrow's head.
 */
import { useContext } from 'react'
import { seededRandom, sketchyLinePath, sketchyStroke } from '#lib/shapes/sketch.ts'
import { type StrokePoint, smoothStrokePath, strokePath } from '#lib/shapes/strokes.ts'
import type { BoardElement } from '../records/elements.ts'
import type { DrawnProps } from './elementKind.ts'
import { type Look, lookOf } from './look.ts'
import { SketchContext } from './sketchContext.ts'

const isPoint = (value: unknown): value is StrokePoint =>
  Array.isArray(value) && typeof value[0] === 'number' && typeof value[1] === 'number'

/**
 * Keyed by the stored array itself, so the same content gives the same filtered array on each
 * render, and an entry goes when its content does. An array changed in place would still give its
 * old points.
 */
const known = new WeakMap<object, readonly StrokePoint[]>()
const none: readonly unknown[] = []

/** The points of a line, an arrow or a pen stroke, from the element's top left corner. */
export function pointsOf({
  content,
  width,
  height,
}: Pick<BoardElement, 'content' | 'width' | 'height'>) {
  const points = Array.isArray(content.points) ? content.points : none
  const read = known.get(points) ?? points.filter(isPoint)
  known.set(points, read)
  // Fewer than two usable points make a level line through the middle: a box of 200 by 40 gives
  // 0,20 to 200,20.
  if (read.length > 1) return read
  return [
    [0, height / 2],
    [width, height / 2],
  ] as const
}

/** The tip and the two corners behind it. */
export function arrowHead(points: readonly StrokePoint[], size: number): readonly StrokePoint[] {
  // With a single point both are the same, and the angle comes out as 0.
  const [tip, before] = [points.at(-1)!, points.at(-2) ?? points[0]!]
  const angle = Math.atan2(tip[1] - before[1], tip[0] - before[0])
  // Steps back from the tip, 30 degrees to either side of the line. For a line from 0,0 to 100,0
  // and a size of 12 the corners are about 89.6,6 and 89.6,-6.
  const back = (by: number): StrokePoint => [
    tip[0] - size * Math.cos(angle + by),
    tip[1] - size * Math.sin(angle + by),
  ]
  return [tip, back(-Math.PI / 6), back(Math.PI / 6)]
}

/**
 * Widths up to 2 share the smallest head of 8; a width of 3 gives 12.
 */
export const headSize = ({ strokeWidth }: Look): number => Math.max(8, 4 * strokeWidth)

/** Path data of a stroke as it is drawn. */
export function linePath(type: string, points: readonly StrokePoint[]): string {
  return type === 'pen' ? smoothStrokePath(points) : strokePath(points)
}

const dashOf = { solid: undefined, dashed: '6 4', dotted: '2 3' }

/** A line through points, with a head at its end where it is an arrow. */
export function LineElement({ element }: DrawnProps) {
  const isSketchy = useContext(SketchContext)
  const { type, x, y, width, height, style } = element
  const look = lookOf(element)
  const points = pointsOf(element)
  const isArrow = type === 'arrow' || style.arrowEnd === true
  // Made of the element's own values, so a sketched line doesn't wobble anew with each render,
  // only once it is moved or resized.
  const seed = `${type}-${x}-${y}-${width}-${height}`
  const isByHand = isSketchy && type !== 'pen'
  // After slice(1), `to` is the end of a segment and points[i] its start: three points make two
  // strokes. A pen stroke stays as it was drawn, even in the sketchy look.
  const d = isByHand
    ? points
        .slice(1)
        .map((to, i) =>
          sketchyStroke(points[i]![0], points[i]![1], to[0], to[1], `${seed}${i || ''}`),
        )
        .join(' ')
    : linePath(type, points)
  const [tip, left, right] = arrowHead(points, headSize(look))
  const line = {
    fill: 'none',
    strokeLinecap: 'round',
    strokeLinejoin: 'round',
    strokeWidth: look.strokeWidth,
    style: { stroke: look.stroke },
  } as const
  // The overflow stays visible because a head reaches beyond the box of a flat line. Joining the
  // points as strings gives "x,y x,y x,y", the form a polygon takes.
  return (
    <svg
      aria-hidden
      className="pointer-events-none absolute inset-0 size-full overflow-visible"
      style={{ filter: look.shadow ? `drop-shadow(${look.shadow})` : undefined }}
    >
      <path
        d={d}
        {...line}
        strokeDasharray={isByHand || type === 'pen' ? undefined : dashOf[look.strokeDash]}
      />
      {isArrow &&
        (isByHand ? (
          <path
            d={[left!, right!]
              .map((corner, i) =>
                sketchyLinePath(
                  corner[0],
                  corner[1],
                  tip![0],
                  tip![1],
                  seededRandom(`${seed}_h${i + 1}`),
                ),
              )
              .join(' ')}
            {...line}
          />
        ) : (
          <polygon points={[tip, left, right].join(' ')} style={{ fill: look.stroke }} />
        ))}
    </svg>
  )
}
