/*
 * Holds the catalogue of shapes and works out their outlines as SVG path data in a box of 100 by
 * 100. Most outlines are fixed, while arrows, stars and callouts are computed from a few numbers
 * that a slide element may override in its content. shapePath reads the type and these numbers and
 * builds the path, or falls back to the catalogue. adjustmentHandlesFor places the handles from
 * the same numbers, so its positions have to follow any change to the geometry of the builders.
 */
import { readNumber, readText } from '#lib/read.ts'
import { starVertices } from '#lib/shapes/outlines.ts'
import type { StrokePoint } from '#lib/shapes/strokes.ts'
import type { SlideElement, Values } from './slide.ts'

export interface ShapeKind {
  id: string
  label: string
  group: 'Basic' | 'Arrows' | 'Stars and callouts' | 'Flow' | 'Lines' | 'Data'
  /** Its outline in a box of 100 by 100; a plain box without. */
  svgPath?: string
}

/**
 * Joins the corners with straight lines and closes the form: 50 0, 100 100 and 0 100 give "M 50 0
 * L 100 100 L 0 100 Z".
 */
const closed = (...points: readonly StrokePoint[]) =>
  `${points.map(([x, y], i) => `${i ? 'L' : 'M'} ${x} ${y}`).join(' ')} Z`
const regular = (sides: number) =>
  closed(
    ...Array.from({ length: sides }, (_, i): StrokePoint => {
      // The quarter turn taken off puts the first corner at the top, at 50 0, as y grows
      // downwards. For five sides the second one follows at 97.55 34.55.
      const angle = (i / sides) * 2 * Math.PI - Math.PI / 2
      const round = (value: number) => Math.round(value * 100) / 100
      return [round(50 + 50 * Math.cos(angle)), round(50 + 50 * Math.sin(angle))]
    }),
  )

/**
 * Both widths are whole widths around the middle line at 50. A head of 50 reaches from 25 to 75
 * and a shaft of 30 from 35 to 65. The head takes up the last 40 of the length.
 */
const arrowRight = (head: number, shaft: number): StrokePoint[] => [
  [0, 50 - shaft / 2],
  [60, 50 - shaft / 2],
  [60, 50 - head / 2],
  [100, 50],
  [60, 50 + head / 2],
  [60, 50 + shaft / 2],
  [0, 50 + shaft / 2],
]
const mirrored = (points: StrokePoint[]) => points.map(([x, y]): StrokePoint => [100 - x, y])
/**
 * Swapping x and y turns an arrow to the right into one pointing down. For one pointing up, it has
 * to be mirrored first: mirroring afterwards would only swap left and right and leave the tip at
 * the bottom.
 */
const upright = (points: StrokePoint[]) => points.map(([x, y]): StrokePoint => [y, x])

const arrows: Record<string, (head: number, shaft: number) => StrokePoint[]> = {
  'arrow-right': arrowRight,
  'arrow-left': (head, shaft) => mirrored(arrowRight(head, shaft)),
  'arrow-down': (head, shaft) => upright(arrowRight(head, shaft)),
  'arrow-up': (head, shaft) => upright(mirrored(arrowRight(head, shaft))),
}

/**
 * The inner value is a percentage of 45, not of the outer radius of 50: 40 gives an inner radius
 * of 18.
 */
const starPath = (points: number, inner: number) =>
  closed(
    ...starVertices(50, 50, 50, 0.45 * inner, points).map(
      ([x, y]): StrokePoint => [Math.round(x * 100) / 100, Math.round(y * 100) / 100],
    ),
  )

/** The body of a callout ends here, so that its tail has room below. */
const calloutEnd = 76

function calloutPath(kind: string, x: number, y: number): string {
  // The foot of the tail follows its tip but stays between 20 and 80. A tip at x 5 gives a foot
  // from 12 to 28, which keeps clear of the rounded corners that end at 10 and 90.
  const base = Math.min(80, Math.max(20, x))
  // The lower edge is drawn from right to left, so the right end of the foot comes first.
  const [from, to] = [base + 8, base - 8]
  if (kind === 'callout-oval') {
    // In the oval, the foot of the tail is fixed between 41 75 and 27 71, and only the tip moves
    // with x and y.
    return `M 50 0 C 78 0 100 17 100 38 C 100 59 78 ${calloutEnd} 50 ${calloutEnd} C 47 ${calloutEnd} 44 ${calloutEnd} 41 75 L ${x} ${y} L 27 71 C 11 65 0 53 0 38 C 0 17 22 0 50 0 Z`
  }
  // With a radius of 0 the corner pieces are empty texts and the straight edges meet in the
  // corners, so one path serves both forms.
  const r = kind === 'callout-round' ? 10 : 0
  const corner = (cx: number, cy: number, ex: number, ey: number) =>
    r ? ` Q ${cx} ${cy} ${ex} ${ey}` : ''
  return [
    `M ${r} 0 L ${100 - r} 0${corner(100, 0, 100, r)} L 100 ${calloutEnd - r}`,
    `${corner(100, calloutEnd, 100 - r, calloutEnd)} L ${from} ${calloutEnd} L ${x} ${y} L ${to} ${calloutEnd}`,
    ` L ${r} ${calloutEnd}${corner(0, calloutEnd, 0, calloutEnd - r)} L 0 ${r}${corner(0, 0, r, 0)} Z`,
  ].join('')
}

/**
 * The key svgPath is left out entirely for shapes that have no outline of their own.
 */
const kind = (
  group: ShapeKind['group'],
  id: string,
  label: string,
  svgPath?: string,
): ShapeKind => ({ id, label, group, ...(svgPath && { svgPath }) })

/**
 * Arrows, stars and callouts are entered here with the same numbers as in adjustments. Keep the
 * two alike, or a shape in the catalogue looks different from the one shapePath draws before
 * anybody adjusts it.
 */
const shapes: readonly ShapeKind[] = [
  kind('Basic', 'rectangle', 'Rectangle'),
  kind('Basic', 'rounded-rect', 'Rounded rectangle'),
  kind('Basic', 'circle', 'Circle'),
  kind('Basic', 'ellipse', 'Ellipse', 'M 50 0 A 50 50 0 1 1 50 100 A 50 50 0 1 1 50 0 Z'),
  kind('Basic', 'triangle', 'Triangle', closed([50, 0], [100, 100], [0, 100])),
  kind('Basic', 'right-triangle', 'Right triangle', closed([0, 0], [100, 100], [0, 100])),
  kind('Basic', 'diamond', 'Diamond', closed([50, 0], [100, 50], [50, 100], [0, 50])),
  kind('Basic', 'pentagon', 'Pentagon', regular(5)),
  kind(
    'Basic',
    'hexagon',
    'Hexagon',
    closed([25, 0], [75, 0], [100, 50], [75, 100], [25, 100], [0, 50]),
  ),
  kind(
    'Basic',
    'octagon',
    'Octagon',
    closed([29, 0], [71, 0], [100, 29], [100, 71], [71, 100], [29, 100], [0, 71], [0, 29]),
  ),
  kind('Basic', 'parallelogram', 'Parallelogram', closed([20, 0], [100, 0], [80, 100], [0, 100])),
  kind('Basic', 'trapezoid', 'Trapezoid', closed([20, 0], [80, 0], [100, 100], [0, 100])),
  kind(
    'Basic',
    'cross',
    'Cross',
    closed(
      [33, 0],
      [67, 0],
      [67, 33],
      [100, 33],
      [100, 67],
      [67, 67],
      [67, 100],
      [33, 100],
      [33, 67],
      [0, 67],
      [0, 33],
      [33, 33],
    ),
  ),
  kind(
    'Basic',
    'heart',
    'Heart',
    'M 50 100 C 15 72 0 52 0 30 C 0 12 12 0 27 0 C 37 0 46 6 50 16 C 54 6 63 0 73 0 C 88 0 100 12 100 30 C 100 52 85 72 50 100 Z',
  ),
  kind(
    'Basic',
    'cloud',
    'Cloud',
    'M 24 92 C 10 92 0 82 0 68 C 0 56 8 47 19 45 C 17 24 30 10 47 10 C 59 10 69 17 74 29 C 88 28 100 41 100 60 C 100 79 89 92 76 92 Z',
  ),
  kind(
    'Basic',
    'drop',
    'Drop',
    'M 50 0 C 70 28 88 46 88 66 C 88 86 71 100 50 100 C 29 100 12 86 12 66 C 12 46 30 28 50 0 Z',
  ),
  kind(
    'Arrows',
    'chevron',
    'Chevron',
    closed([0, 0], [70, 0], [100, 50], [70, 100], [0, 100], [30, 50]),
  ),
  kind('Arrows', 'pentagon-arrow', 'Step', closed([0, 0], [78, 0], [100, 50], [78, 100], [0, 100])),
  kind('Arrows', 'arrow-right', 'Arrow right', closed(...arrowRight(50, 30))),
  kind('Arrows', 'arrow-left', 'Arrow left', closed(...mirrored(arrowRight(50, 30)))),
  kind('Arrows', 'arrow-up', 'Arrow up', closed(...upright(mirrored(arrowRight(50, 30))))),
  kind('Arrows', 'arrow-down', 'Arrow down', closed(...upright(arrowRight(50, 30)))),
  kind(
    'Arrows',
    'arrow-left-right',
    'Both ways',
    closed(
      [0, 50],
      [25, 20],
      [25, 36],
      [75, 36],
      [75, 20],
      [100, 50],
      [75, 80],
      [75, 64],
      [25, 64],
      [25, 80],
    ),
  ),
  kind('Stars and callouts', 'star-4', 'Star, 4 points', starPath(4, 40)),
  kind('Stars and callouts', 'star-5', 'Star, 5 points', starPath(5, 40)),
  kind('Stars and callouts', 'star-6', 'Star, 6 points', starPath(6, 40)),
  kind('Stars and callouts', 'star-8', 'Star, 8 points', starPath(8, 40)),
  kind('Stars and callouts', 'star-12', 'Star, 12 points', starPath(12, 40)),
  kind('Stars and callouts', 'callout', 'Callout', calloutPath('callout', 30, 95)),
  kind(
    'Stars and callouts',
    'callout-round',
    'Rounded callout',
    calloutPath('callout-round', 30, 95),
  ),
  kind('Stars and callouts', 'callout-oval', 'Oval callout', calloutPath('callout-oval', 30, 95)),
  kind('Flow', 'document', 'Document', 'M 0 0 L 100 0 L 100 85 Q 75 70 50 85 Q 25 100 0 85 Z'),
  kind(
    'Flow',
    'cylinder',
    'Database',
    'M 0 14 C 0 -5 100 -5 100 14 L 100 86 C 100 105 0 105 0 86 Z M 0 17 C 0 36 100 36 100 17 L 100 14 C 100 33 0 33 0 14 Z',
  ),
  kind('Flow', 'delay', 'Delay', 'M 0 0 L 60 0 C 113 0 113 100 60 100 L 0 100 Z'),
  kind(
    'Flow',
    'terminator',
    'Start or end',
    'M 20 0 L 80 0 C 107 0 107 100 80 100 L 20 100 C -7 100 -7 0 20 0 Z',
  ),
  kind('Lines', 'line-h', 'Horizontal line', 'M 0 50 L 100 50'),
  kind('Lines', 'line-v', 'Vertical line', 'M 50 0 L 50 100'),
  kind('Lines', 'line', 'Line', 'M 0 100 L 100 0'),
  kind('Data', 'progress-ring', 'Progress ring'),
  kind('Data', 'progress-arc', 'Gauge'),
  kind('Data', 'progress-bar', 'Progress bar'),
  kind('Data', 'funnel', 'Funnel'),
  kind('Data', 'pyramid', 'Pyramid'),
  kind('Data', 'process', 'Process'),
]

/**
 * Ids must be unique: with a duplicate, the later entry would replace the earlier one.
 */
export const shapeCatalogue: ReadonlyMap<string, ShapeKind> = new Map(
  shapes.map((shape) => [shape.id, shape]),
)

export const isLineShape = (shapeType: string): boolean => /^line(-[hv])?$/.test(shapeType)

/** How far each value is by which a shape is adjusted, until somebody pulls its handle. */
export const adjustments = {
  adjustHeadWidth: 50,
  adjustShaftWidth: 30,
  adjustInnerRadius: 40,
  adjustTailX: 30,
  adjustTailY: 95,
}
export type Adjustment = keyof typeof adjustments

/**
 * Falls back to the default above, so outline and handles agree on a shape that was never
 * adjusted.
 */
export const adjustmentOf = (content: Values, name: Adjustment): number =>
  readNumber(content[name], adjustments[name])

/** Path data of a shape's outline in a box of 100 by 100, as it is adjusted; nothing for a plain box. */
export function shapePath({ content }: Pick<SlideElement, 'content'>): string | undefined {
  // An element without a shape type counts as a rectangle. The computed kinds are tried before the
  // catalogue, whose entries for them know only the default values.
  const type = readText(content.shapeType, 'rectangle')
  const at = (name: Adjustment) => adjustmentOf(content, name)
  if (type === 'freeform') return readText(content.freeformPath, '') || undefined
  const arrow = arrows[type]
  if (arrow) return closed(...arrow(at('adjustHeadWidth'), at('adjustShaftWidth')))
  // For "star-5" this is 5. Any other type gives NaN, which fails the test below and goes on to
  // the next kind.
  const points = Number(/^star-(\d{1,2})$/.exec(type)?.[1])
  // The number comes from the name, so "star-7" works without being in the catalogue. Fewer than
  // three points are raised to three.
  if (points) return starPath(Math.max(3, points), at('adjustInnerRadius'))
  if (type.startsWith('callout')) return calloutPath(type, at('adjustTailX'), at('adjustTailY'))
  // An unknown type has no path either and is therefore treated like a plain box.
  return shapeCatalogue.get(type)?.svgPath
}

export interface AdjustmentHandle {
  id: 'head' | 'shaft' | 'inner' | 'tail'
  param: Adjustment
  /** In percent of the box. */
  x: number
  y: number
  axis: 'x' | 'y' | 'both'
}

/** Where a shape is pulled into another form. */
export function adjustmentHandlesFor(shapeType: string, values: Values): AdjustmentHandle[] {
  const at = (name: Adjustment) => adjustmentOf(values, name)
  // Handles sit on the upper or left edge of the arrow, half a width from the middle: a head of 50
  // puts its handle at 25, a shaft of 30 at 35. A smaller coordinate thus means a wider arrow.
  const [head, shaft] = [50 - at('adjustHeadWidth') / 2, 50 - at('adjustShaftWidth') / 2]
  const pair = (
    axis: 'x' | 'y',
    headAt: readonly [number, number],
    shaftAt: readonly [number, number],
  ): AdjustmentHandle[] => [
    { id: 'head', param: 'adjustHeadWidth', x: headAt[0], y: headAt[1], axis },
    { id: 'shaft', param: 'adjustShaftWidth', x: shaftAt[0], y: shaftAt[1], axis },
  ]
  // The head's handle is at 60, where arrowRight begins the head, and the shaft's at 35, on the
  // shaft. The other directions mirror these to 40 and 65 or swap x and y, as the outlines do.
  if (shapeType === 'arrow-right') return pair('y', [60, head], [35, shaft])
  if (shapeType === 'arrow-left') return pair('y', [40, head], [65, shaft])
  if (shapeType === 'arrow-up') return pair('x', [head, 40], [shaft, 65])
  if (shapeType === 'arrow-down') return pair('x', [head, 60], [shaft, 35])
  if (shapeType.startsWith('star-')) {
    // The distance from the centre is the inner radius as in starPath, so the default of 40 puts
    // the handle at 68.
    const x = 50 + 0.45 * at('adjustInnerRadius')
    return [{ id: 'inner', param: 'adjustInnerRadius', x, y: 50, axis: 'x' }]
  }
  if (shapeType.startsWith('callout')) {
    // The handle is the tip of the tail itself. It stands for two values: param names just the
    // horizontal one, and the axis "both" tells that adjustTailY belongs to it as well.
    const [x, y] = [at('adjustTailX'), at('adjustTailY')]
    return [{ id: 'tail', param: 'adjustTailX', x, y, axis: 'both' }]
  }
  // Shapes without adjustable values have no handles.
  return []
}
