/*
 * Checks the geometry of shapes with numbers small enough to work out by hand: pulling, snapping,
 * aligning, connecting, smoothing, laying out, recognizing and reading in order. The functions are
 * called directly on plain boxes and points, and no case hands state to another. Several
 * expectations compare path data as exact text, so a change in rounding or spacing fails there
 * just as a change in shape does.
 */
import { describe, expect, it } from 'vitest'
import { aligned } from './alignment.ts'
import { computeConnectorPath, endPort, facing, nearestPort } from './connectorPath.ts'
import { arrangePyramid, computeSelectionLayout, tidyUp } from './layouts.ts'
import { curved, polygonPoints, starPoints } from './outlines.ts'
import { readingOrder } from './readingOrder.ts'
import { pointInPolygon, recognizeShape } from './recognizeShape.ts'
import { computeResize, heldInPlace, turnedBy } from './resize.ts'
import { sketchyLinePath, sketchyPolygonPath, sketchyRectPath } from './sketch.ts'
import { snapToElements } from './snapping.ts'
import { type StrokePoint, simplifyStroke, smoothStrokePath } from './strokes.ts'

/**
 * Without an id a box is named after its place, so two boxes at the same spot need ids of their
 * own to be told apart.
 */
const box = (x: number, y: number, width: number, height: number, id = `${x} ${y}`) => ({
  id,
  x,
  y,
  width,
  height,
})

describe('resizing', () => {
  it.each([
    // A side that is pushed past the least size stops, and the one across from it stays.
    ['w', [0, 0, 60, 60], [50, 0], false, [40, 0, 20, 60]],
    ['n', [0, 0, 60, 60], [0, 100], false, [0, 40, 60, 20]],
    ['se', [0, 0, 200, 100], [100, 10], true, [0, 0, 220, 110]],
    ['se', [0, 0, 200, 100], [10, 100], true, [0, 0, 210, 105]],
    ['nw', [0, 0, 200, 100], [-100, -10], true, [-20, -10, 220, 110]],
    ['n', [0, 0, 200, 100], [0, -50], true, [0, -50, 200, 150]],
  ] as const)(
    'pulls %s of %j by %j',
    (handle, [x, y, w, h], [dx, dy], isHeld, [rx, ry, rw, rh]) => {
      const result = { x: rx, y: ry, width: rw, height: rh }
      // The least size is left at its default of 20. With the aspect held, pulling 'se' by 100 and
      // 10 first gives 300 by 110; that is wider than 2 to 1, so the width falls back to 110 * 2 =
      // 220. The 'n' row shows that a side handle ignores the aspect.
      expect(computeResize(handle, x, y, w, h, dx, dy, isHeld)).toEqual(result)
    },
  )

  it('keeps the corner across in its place while a turned box grows', () => {
    const before = { x: 0, y: 0, width: 100, height: 100, rotation: 90 }
    // The top left corner is at (100, 0) once the old box is turned about (50, 50). The wider box
    // turns about (100, 50), which would put that corner at (150, -50), so the box has to move by
    // -50 and 50.
    const after = heldInPlace('se', before, { x: 0, y: 0, width: 200, height: 100 })
    // Its top left corner stands at the top right of the screen, and grows downwards from there.
    expect(after.x).toBeCloseTo(-50)
    expect(after.y).toBeCloseTo(50)
  })

  it.each([
    [0, 22, 15, 15],
    [0, 23, 15, 30],
    [0, -10, 0, 350],
  ])('turns %d by %d in steps of %d to %d', (start, by, step, end) => {
    // 22 / 15 rounds to one step and 23 / 15 to two. A step of 0 means no rounding, and -10 comes
    // round to 350.
    expect(turnedBy(start, by, step)).toBe(end)
  })
})

describe('snapping', () => {
  it('pulls a box to the edge of another and draws one line through both', () => {
    // The left edges are 3 apart, which is under the threshold of 6, while nothing is near enough
    // vertically. The guide spans both boxes, from 0 to 340, with 10 more at either end.
    const { x, y, guides } = snapToElements(box(103, 300, 50, 40), [box(100, 0, 80, 40)])
    expect([x, y]).toEqual([100, 300])
    expect(guides).toEqual([{ type: 'vertical', position: 100, from: -10, to: 350 }])
  })

  it('measures the gap to a neighbour up to 200, and only beside it', () => {
    // A threshold of 0 switches the pull off, so the gaps are measured from exactly the given
    // place. Guides that merely show a level carry no distance and drop out here.
    const gaps = (x: number, y: number) =>
      snapToElements(box(x, y, 50, 30), [box(0, 0, 100, 100)], 0).guides.flatMap(
        ({ distance }) => distance?.value ?? [],
      )
    expect(gaps(250, 20)).toEqual([150])
    // 300 - 100 is exactly 200, and the limit itself no longer counts as a gap.
    expect(gaps(300, 20)).toEqual([])
    expect(gaps(250, 140)).toEqual([])
  })
})

it('aligns and distributes by the edges of the selection', () => {
  const boxes = [box(0, 0, 10, 10, 'a'), box(50, 0, 20, 10, 'b'), box(200, 0, 30, 10, 'c')]
  // The boxes fill 60 of the 230 from first to last edge, which leaves two gaps of 85: 'b' starts
  // at 10 + 85 = 95.
  expect([...aligned('distribute-h', boxes)].map(([, { x }]) => x)).toEqual([0, 95, 200])
  // 'a' already stands at the left edge and is missing from the result, which names the boxes that
  // have to move.
  expect([...aligned('left', boxes)]).toEqual([
    ['b', { x: 0 }],
    ['c', { x: 0 }],
  ])
})

describe('connectors', () => {
  const at = (x: number, y: number) => ({ x, y })
  it.each([
    [at(100, 0), 'right', 'left', 'curved', [], 'M 0 0 C 40 0, 60 0, 100 0'],
    [at(500, 0), 'right', 'left', 'curved', [], 'M 0 0 C 80 0, 420 0, 500 0'],
    [at(100, 50), 'right', 'left', 'elbow', [], 'M 0 0 L 20 0 L 50 0 L 50 50 L 80 50 L 100 50'],
    [at(100, 100), 'bottom', 'left', 'elbow', [], 'M 0 0 L 0 20 L 0 100 L 80 100 L 100 100'],
    [
      at(200, 0),
      'right',
      'left',
      'curved',
      [at(100, 100)],
      'M 0 0 L 50 50 Q 100 100 150 50 L 200 0',
    ],
  ] as const)('goes to %j from %s to %s, %s', (to, fromPort, toPort, style, through, path) => {
    // The curves reach out 40 over a distance of 100 but 80 over 500, so the reach does not keep
    // growing in proportion. Elbows leave and arrive with a straight piece of 20. A point on the
    // way replaces the plain curve by a bend around that point.
    expect(computeConnectorPath(at(0, 0), to, fromPort, toPort, style, through)).toBe(path)
  })

  it('ends at the side that is nearest, also of a turned element', () => {
    const turned = { ...box(0, 0, 200, 20), rotation: 90 }
    // Turned by 90 degrees about (100, 10), the middle of the right side comes to (100, 110), 10
    // away from the point.
    expect(nearestPort(turned, at(100, 120))).toBe('right')
    expect(facing('right', 90)).toBe('bottom')
  })

  it('ends on the side that it comes from, unless another one was meant', () => {
    const wide = box(200, 0, 140, 40)
    // Both ends lie inside the box. The first is 18 from the nearest side and falls back to the
    // side towards the start; the second is 2 from the bottom, which counts as meant.
    expect(endPort(wide, at(275, 22), at(100, 20))).toBe('left')
    expect(endPort(wide, at(275, 38), at(100, 20))).toBe('bottom')
  })
})

describe('strokes', () => {
  it('leaves out what lies on the way, and keeps a loop that ends where it began', () => {
    expect(
      simplifyStroke([
        [0, 0],
        [5, 0.5],
        [10, 0],
      ]),
    ).toEqual([
      [0, 0],
      [10, 0],
    ])
    const loop: StrokePoint[] = [
      [0, 0],
      [10, 0],
      [10, 10],
      [0, 0],
    ]
    // First and last point coincide, so distances are measured to that one point instead of a
    // line. (10, 10) is farthest and is kept, and then (10, 0) stands out from the diagonal.
    expect(simplifyStroke(loop)).toEqual(loop)
  })

  it('leads a curve through each point', () => {
    // The start is written unrounded, the curves to one decimal. The first control point is 0.25 +
    // (30 - 0.25) / 6, about 5.2, because the missing neighbour before the start is replaced by
    // the start itself.
    expect(
      smoothStrokePath([
        [0.25, 0],
        [30, 30],
        [60, 0],
      ]),
    ).toBe('M 0.25 0 C 5.2 5.0, 20.0 30.0, 30.0 30.0 C 40.0 30.0, 55.0 5.0, 60.0 0.0')
  })

  it('draws the same trembling line each time, which ends where it should', () => {
    // A constant 0.5 cancels the trembling. A length of 100 makes five steps: four curves and the
    // straight end.
    const line = sketchyLinePath(0, 0, 100, 0, () => 0.5)
    expect(line.match(/Q/g)).toHaveLength(4)
    expect(line).toMatch(/L 100\.0 0\.0$/)
    expect(sketchyRectPath(80, 40, 'a')).toBe(sketchyRectPath(80, 40, 'a'))
    expect(sketchyRectPath(80, 40, 'a')).not.toBe(sketchyRectPath(80, 40, 'b'))
    expect(
      sketchyPolygonPath(
        [
          [0, 0],
          [1, 1],
        ],
        'a',
      ),
    ).toBe('')
  })
})

it('draws outlines from the top', () => {
  expect(starPoints(0, 0, 10, 20, 5).split(' ')).toHaveLength(10)
  expect(polygonPoints(0, 0, 10, 20, 6)).toMatch(/^\S+,-20 /)
  // A bubble of 280 by 100 has a tail of 15, which ends at 54.4.
  expect(curved.callout!(280, 100)).toContain('54.4 100')
})

describe('layouts', () => {
  // The squares overlap and no two share an x or y, so equal columns and rows can come from the
  // layout alone.
  const squares = (count: number) =>
    Array.from({ length: count }, (_, i) => box(i * 7, i, 100, 100, String(i)))
  it.each([
    [2, 2, 1],
    [3, 2, 2],
    [7, 3, 3],
  ])('tidies %d into %d columns and %d rows', (count, columns, rows) => {
    const places = tidyUp(squares(count))
    expect(new Set(places.map(({ x }) => x)).size).toBe(columns)
    expect(new Set(places.map(({ y }) => y)).size).toBe(rows)
  })

  it('doubles each row of a pyramid', () => {
    const places = arrangePyramid(squares(8), { gap: 10, centerX: 0, centerY: 0 })
    const rows = Map.groupBy(places, ({ y }) => y)
    // Rows of 1, 2 and 4 use up seven of the eight, and the last row takes the one left over.
    expect([...rows.values()].map(({ length }) => length)).toEqual([1, 2, 4, 1])
  })

  it('puts a circle around the middle, and a tree under its topmost', () => {
    const four = squares(4)
    const circle = [...computeSelectionLayout('circle', four).values()]
    // Of four places on a circle the first and third lie opposite, so their distance is the
    // diameter.
    expect(circle[2]!.y - circle[0]!.y).toBeCloseTo(300)
    const tree = computeSelectionLayout('tree', four)
    expect(Math.min(...[...tree.values()].map(({ y }) => y))).toBe(tree.get('0')!.y)
    // An unknown layout gives an empty map and does not throw.
    expect(computeSelectionLayout('spiral', four).size).toBe(0)
  })
})

describe('what a stroke was meant to be', () => {
  /** Drawn through corners in small steps, with a hand that trembles. */
  const drawn = (corners: readonly StrokePoint[]): StrokePoint[] =>
    corners.slice(1).flatMap(([x, y], i) => {
      // The slice shifts the index by one, so corners[i] is the corner before this one.
      const [fromX, fromY] = corners[i]!
      // k stops at 19, so a stroke ends just short of its last corner and a closed outline keeps a
      // small opening, as by hand.
      return Array.from({ length: 20 }, (_, k): StrokePoint => {
        // A sine instead of chance keeps the strokes the same on every run.
        const tremble = Math.sin(k * 2.1 + i) * 0.8
        return [fromX + ((x - fromX) * k) / 20 + tremble, fromY + ((y - fromY) * k) / 20 - tremble]
      })
    })
  const circle = Array.from({ length: 60 }, (_, k): StrokePoint => {
    const angle = (k / 60) * 2 * Math.PI
    return [100 + 50 * Math.cos(angle), 100 + 50 * Math.sin(angle)]
  })
  it.each([
    [
      'line',
      [
        [0, 0],
        [200, 30],
      ],
    ],
    [
      'rectangle',
      [
        [0, 0],
        [200, 0],
        [200, 120],
        [0, 120],
        [0, 0],
      ],
    ],
    [
      'rectangle',
      [
        [100, 0],
        [200, 0],
        [200, 120],
        [0, 120],
        [0, 0],
        [100, 0],
      ],
    ],
    [
      'triangle',
      [
        [80, 0],
        [160, 100],
        [0, 100],
        [80, 0],
      ],
    ],
    [
      'triangle',
      [
        [50, 0],
        [100, 220],
        [0, 220],
        [50, 0],
      ],
    ],
    [
      'diamond',
      [
        [100, 0],
        [200, 80],
        [100, 160],
        [0, 80],
        [100, 0],
      ],
    ],
  ] as const)('takes it for a %s: %j', (type, corners) => {
    // The second rectangle begins in the middle of a side, so its start must not be taken for a
    // corner.
    expect(recognizeShape(drawn(corners))?.type).toBe(type)
  })

  it('takes a round one for an ellipse, and little for nothing', () => {
    expect(recognizeShape(circle)).toMatchObject({ type: 'ellipse', x: 50, width: 100 })
    expect(recognizeShape(circle.slice(0, 4))).toBeUndefined()
    expect(
      recognizeShape(
        drawn([
          [0, 0],
          [20, 0],
        ]),
      ),
    ).toBeUndefined()
  })

  it('knows what a lasso holds', () => {
    const lasso: StrokePoint[] = [
      [0, 0],
      [10, 0],
      [10, 10],
      [5, 5],
      [0, 10],
    ]
    // (5, 8) lies within the bounds of the lasso but in the notch that ends at (5, 5).
    expect([pointInPolygon(2, 5, lasso), pointInPolygon(5, 8, lasso)]).toEqual([true, false])
  })
})

it('reads boxes row by row, and a frame with what lies in it', () => {
  const frame = box(0, 200, 400, 300, 'frame')
  const boxes = [
    box(200, 310, 100, 60, 'inside right'),
    box(500, 320, 100, 60, 'beside'),
    box(300, 0, 100, 60, 'top right'),
    frame,
    box(0, 12, 100, 60, 'top left'),
    box(20, 300, 100, 60, 'inside left'),
  ]
  // Tops 12 apart still make one row, read from the left. What lies in the frame comes before
  // 'beside', though that stands at nearly the same height.
  expect(readingOrder(boxes, (each) => each === frame).map(({ id }) => id)).toEqual([
    'top left',
    'top right',
    'frame',
    'inside left',
    'inside right',
    'beside',
  ])
})
