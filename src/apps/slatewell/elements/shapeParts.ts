/*
 * Turns a shape's type, size and look into path strings with their stroke widths, and works out
 * how far a text has to stay from the shape's sides. A type is looked up first among the shapes
 * drawn here, then among those given by corners, then among the curved ones; the first that
 * answers decides. The sketched variant replaces the outline of some types by a trembling one made
 * from a seed, and passes all others on to the plain way. The insets repeat some proportions of
 * the drawings, so a change to a cylinder's cap or a predefined shape's bars has to be made in
 * both places.
 */
import { closedPath, corners, curved } from '#lib/shapes/outlines.ts'
import {
  roughnessAmplitude,
  sketchyEllipsePath,
  sketchyPolygonPath,
  sketchyRectPath,
} from '#lib/shapes/sketch.ts'
import type { Look } from './look.ts'

/** A line of a shape, as path data from the element's top left corner. The page and the canvas draw the same. */
export interface ShapePart {
  d: string
  /**
   * Left out for parts that are only stroked, such as the sides of a cylinder.
   */
  isFilled?: boolean
  /** How wide it is drawn; not at all for 0. */
  width: number
}

interface Inset {
  top: number
  right: number
  bottom: number
  left: number
}

const rect = (x: number, y: number, w: number, h: number, radius: number) => {
  // A corner can take at most half of the shorter side, or the straight pieces between the arcs
  // would turn negative. For 100 by 40 a radius of 30 becomes 20, and the upright pieces get the
  // length 0. Negative radii end as 0 and take the plain path.
  const r = Math.max(0, Math.min(radius, w / 2, h / 2))
  if (!r) return `M ${x} ${y} H ${x + w} V ${y + h} H ${x} Z`
  const arc = `a ${r} ${r} 0 0 1`
  // Runs clockwise from the end of the top left corner. The signs of each arc's end say which way
  // that corner turns, so they have to change together with the straight pieces.
  return `M ${x + r} ${y} h ${w - 2 * r} ${arc} ${r} ${r} v ${h - 2 * r} ${arc} ${-r} ${r} h ${2 * r - w} ${arc} ${-r} ${-r} v ${2 * r - h} ${arc} ${r} ${-r} Z`
}

/**
 * Two half turns, because an SVG arc that ends where it starts draws nothing.
 */
const ellipse = (x: number, y: number, rx: number, ry: number) =>
  `M ${x - rx} ${y} A ${rx} ${ry} 0 1 1 ${x + rx} ${y} A ${rx} ${ry} 0 1 1 ${x - rx} ${y} Z`

const own: Record<string, (w: number, h: number, look: Look) => ShapePart[]> = {
  // A stroke lies half on each side of its path, so the path is moved in by half the stroke. With
  // a width of 100 and a stroke of 4 it runs from 2 to 98 and the ink fills 0 to 100. The radius
  // shrinks by the same half, which leaves the outer edge with the radius of the look.
  rectangle: (w, h, { strokeWidth: s, borderRadius }) => [
    { d: rect(s / 2, s / 2, w - s, h - s, borderRadius - s / 2), isFilled: true, width: s },
  ],
  ellipse: (w, h, { strokeWidth: s }) => [
    {
      d: ellipse(w / 2, h / 2, Math.max(0, (w - s) / 2), Math.max(0, (h - s) / 2)),
      isFilled: true,
      width: s,
    },
  ],
  cylinder: (w, h, { strokeWidth: s }) => {
    // Half the height of a cap: 15 for a height of 100, but 20 and not 30 for a height of 200.
    const r = Math.min(0.15 * h, 20)
    const cap = (y: number) => ellipse(w / 2, y, Math.max(0, (w - s) / 2), r)
    // The body is filled without a stroke, so its upper and lower edges leave no lines across the
    // caps; the sides follow as lines of their own. The filled upper cap comes after the body, to
    // lie over it when the parts are drawn in turn.
    return [
      { d: rect(s / 2, r, w - s, h - 2 * r, 0), isFilled: true, width: 0 },
      { d: `M ${s / 2} ${r} V ${h - r} M ${w - s / 2} ${r} V ${h - r}`, width: s },
      { d: cap(r), isFilled: true, width: s },
      { d: cap(h - r), width: s },
    ]
  },
  predefined: (w, h, { strokeWidth: s, borderRadius }) => {
    // A tenth of the width, up to 14: a width of 120 gives 12, a width of 200 gives 14.
    const bar = Math.min(0.1 * w, 14)
    const [top, bottom] = [s / 2, h - s / 2]
    return [
      { d: rect(s / 2, s / 2, w - s, h - s, borderRadius), isFilled: true, width: s },
      { d: `M ${bar} ${top} V ${bottom} M ${w - bar} ${top} V ${bottom}`, width: 0.75 * s },
    ]
  },
}

/** Whether a type is drawn as an outline with a text in it. */
export const isShape = (type: string): boolean => type in own || type in corners || type in curved

/** Shapes that can be drawn as if by hand. */
const isSketched = (type: string) =>
  ['rectangle', 'ellipse', 'diamond', 'triangle', 'star', 'hexagon'].includes(type)

interface Size {
  width: number
  height: number
}

export function shapeParts(type: string, { width: w, height: h }: Size, look: Look): ShapePart[] {
  const { strokeWidth } = look
  if (own[type]) return own[type](w, h, look)
  // Corners may depend on the stroke and the look, while curved outlines get the size alone.
  const vertices = corners[type]?.(w, h, strokeWidth, look)
  const d = vertices ? closedPath(vertices) : curved[type]?.(w, h)
  // A type that no table knows gives an empty list, so nothing is drawn and nothing is thrown.
  return d ? [{ d, isFilled: true, width: strokeWidth }] : []
}

/** The same by hand: where an element stands and how large it is decides how the hand trembles. */
export function sketchParts(
  type: string,
  { x, y, width: w, height: h }: Size & { x: number; y: number },
  look: Look,
): ShapePart[] {
  if (!isSketched(type)) return shapeParts(type, { width: w, height: h }, look)
  const names: Record<string, string> = { rectangle: 'rect', triangle: 'tri', hexagon: 'hex' }
  // The position is part of the seed, so a moved element gets another one. A rectangle of 100 by
  // 50 at 10, 20 has "rect-10-20-100-50"; a type without a short name keeps its own.
  const seed = `${names[type] ?? type}-${x}-${y}-${w}-${h}`
  const amplitude = roughnessAmplitude(look.roughness)
  // What is neither a rectangle nor an ellipse must have an entry in `corners`, so a type added to
  // the sketched ones needs corners too.
  const d =
    type === 'rectangle'
      ? sketchyRectPath(w, h, seed, amplitude)
      : type === 'ellipse'
        ? sketchyEllipsePath(w, h, seed, amplitude)
        : sketchyPolygonPath(corners[type]!(w, h, look.strokeWidth, look), seed, amplitude)
  return [{ d, isFilled: true, width: look.strokeWidth }]
}

/** Room for the text, away from what a shape draws. */
export function textInset(type: string, { width: w, height: h }: Size): Inset {
  const even = { top: 8, right: 8, bottom: 8, left: 8 }
  const sides = (by: number) => ({ ...even, left: by, right: by })
  // Functions, so that only the inset asked for is worked out.
  const insets: Record<string, () => Inset> = {
    document: () => ({ ...even, bottom: 0.12 * h + 4 }),
    // Clears the whole upper cap, which is twice its half height, and 4 more: 34 for a height of
    // 100.
    cylinder: () => ({ ...even, top: 2 * Math.min(0.15 * h, 20) + 4 }),
    // The same bar width as in the drawing, and 4 beside it: 16 on each side for a width of 120.
    predefined: () => sides(Math.min(0.1 * w, 14) + 4),
    delay: () => ({ ...even, right: 0.15 * w }),
    parallelogram: () => sides(Math.min(0.15 * w, 25) + 4),
    trapezoid: () => sides(0.15 * w),
    callout: () => ({ ...even, bottom: Math.min(16, 0.15 * h) + 6 }),
    // Leaves the middle 60% of the width and of the height.
    diamond: () => ({ top: h / 5, right: w / 5, bottom: h / 5, left: w / 5 }),
    triangle: () => ({ top: 0.4 * h, right: w / 5, bottom: 8, left: w / 5 }),
    star: () => ({ top: 0.3 * h, right: 0.28 * w, bottom: 0.25 * h, left: 0.28 * w }),
    ellipse: () => ({ top: 0.1 * h, right: 0.1 * w, bottom: 0.1 * h, left: 0.1 * w }),
  }
  // Types without an entry, the rectangle among them, keep 8 on each side.
  return insets[type]?.() ?? even
}
