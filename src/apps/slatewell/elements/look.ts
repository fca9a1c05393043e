/*
 * Turns the loose style of an element into a complete Look, so that drawing code finds a usable
 * value in each field and need not check again. lookOf replaces what is absent or unusable with a
 * default and holds sizes and counts to a range. Some defaults depend on the element's type, and
 * the usual text colour depends on the fill worked out before it. Results are kept per element
 * object, so a changed style shows only when the element is replaced by a new object.
 */
import { fontFamily } from '#core/fonts/fonts.ts'
import { readBoolean, readNumber, readOneOf, readText } from '#lib/read.ts'
import type { BoardElement } from '../records/elements.ts'
import { cssColor, textOn } from './colors.ts'

/** How an element fills its shape. */
export interface FillModel {
  fillType: 'solid' | 'linear' | 'radial'
  fill: string
  gradientFrom: string
  gradientTo: string
  gradientAngle: number
}

export const fillPatterns = ['solid', 'hachure', 'cross-hatch', 'zigzag', 'dots'] as const
export const dashes = ['solid', 'dashed', 'dotted'] as const
export const alignments = ['left', 'center', 'right'] as const
export const heights = ['top', 'middle', 'bottom'] as const

/** Everything that a style says, and what it leaves open. */
export interface Look extends FillModel {
  stroke: string
  /**
   * Above 0 and at most 100: 250 becomes 100, while 0 or a negative width becomes 2, so a stroke
   * cannot be hidden by a zero width.
   */
  strokeWidth: number
  strokeDash: (typeof dashes)[number]
  fillPattern: (typeof fillPatterns)[number]
  roughness: string
  borderRadius: number
  /**
   * A whole number from 3 to 40, as with sides: 2 becomes 3 and 5.6 becomes 6.
   */
  starPoints: number
  sides: number
  opacity: number
  flipX: boolean
  flipY: boolean
  animation: string
  /**
   * A whole CSS shadow value, or empty when the shadow is switched off.
   */
  shadow: string
  fontSize: number
  fontColor: string
  fontFamily: string
  isBold: boolean
  isItalic: boolean
  isUnderlined: boolean
  isStruck: boolean
  textAlign: (typeof alignments)[number]
  verticalAlign: (typeof heights)[number]
}

/**
 * Keyed by the object itself, not by an id, so entries vanish with their elements and need no
 * clearing.
 */
const known = new WeakMap<object, Look>()

/** An element's style as it is drawn. Other people wrote it, so each value is looked at. */
export function lookOf(element: Pick<BoardElement, 'style' | 'type'>): Look {
  const found = known.get(element)
  if (found) return found
  const { style, type } = element
  const isOutlined = ['trapezoid', 'cross', 'callout'].includes(type)
  const usualFill = type === 'sticky' ? '#fef3c7' : isOutlined ? '#ffffff' : 'transparent'
  const fill = cssColor(style.fill, usualFill)
  // Offsets fall back to 2 and 2 and the blur to 6, matched by position, so a shadow that is
  // merely switched on reads "2px 2px 6px" and then its colour.
  const shadow = [style.shadowX, style.shadowY, style.shadowBlur].map((part, i) =>
    readNumber(part, [2, 2, 6][i]!),
  )
  const fillType = readOneOf(style.fillType, ['solid', 'linear', 'radial'], 'solid')
  const gradientFrom = cssColor(style.gradientFrom, '#3b82f6')
  // Text needs one colour to stand out from, so a gradient is judged by its first colour alone.
  const ground = fillType === 'solid' ? fill : gradientFrom
  const isHatched = (style.fillPattern ?? 'solid') !== 'solid'
  const look: Look = {
    fill,
    fillType,
    gradientFrom,
    gradientTo: cssColor(style.gradientTo, '#8b5cf6'),
    gradientAngle: readNumber(style.gradientAngle, 90),
    stroke: cssColor(style.stroke, isOutlined ? 'var(--foreground)' : 'var(--primary)'),
    strokeWidth: Math.min(100, Math.max(0, readNumber(style.strokeWidth, 0))) || 2,
    strokeDash: readBoolean(style.dashed, false)
      ? 'dashed'
      : readOneOf(style.strokeDash, dashes, 'solid'),
    fillPattern: readOneOf(style.fillPattern, fillPatterns, 'solid'),
    roughness: readText(style.roughness, 'architect'),
    borderRadius: Math.max(0, readNumber(style.borderRadius, 8)),
    starPoints: Math.round(Math.min(40, Math.max(3, readNumber(style.starPoints, 5)))),
    sides: Math.round(Math.min(40, Math.max(3, readNumber(style.sides, 6)))),
    opacity: Math.min(1, Math.max(0, readNumber(style.opacity, 1))),
    flipX: readBoolean(style.flipX, false),
    flipY: readBoolean(style.flipY, false),
    animation: readText(style.animation, 'none'),
    shadow: readBoolean(style.shadowEnabled, false)
      ? `${shadow.map((part) => `${part}px`).join(' ')} ${cssColor(style.shadowColor, 'rgba(0,0,0,0.15)')}`
      : '',
    fontSize: Math.min(400, Math.max(4, readNumber(style.fontSize, 14))),
    fontColor: cssColor(style.fontColor, isHatched ? 'var(--foreground)' : textOn(ground)),
    fontFamily: fontFamily(readText(style.fontFamily, 'Inter')),
    isBold: readBoolean(style.bold, false),
    isItalic: readBoolean(style.italic, false),
    isUnderlined: readBoolean(style.underline, false),
    isStruck: readBoolean(style.strikethrough, false),
    textAlign: readOneOf(style.textAlign, alignments, type === 'text' ? 'left' : 'center'),
    verticalAlign: readOneOf(style.verticalAlign, heights, type === 'text' ? 'top' : 'middle'),
  }
  known.set(element, look)
  return look
}
