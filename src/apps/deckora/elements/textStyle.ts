/*
 * Turns an element's stored style into the CSS for its text. textStyleFor puts it together:
 * shadowsOf gathers shadow, glow and depth into one list, gradientOf or a plain colour fills the
 * letters, and missing values get their defaults. slideFonts reads names through the same fontOf,
 * so the fonts it lists are those the text asks for.
 */
import type { CSSProperties } from 'react'
import { fontFamily } from '#core/fonts/fonts.ts'
import { readNumber, readText } from '#lib/read.ts'
import { colorOf, plainStyle } from '../model/plainStyle.ts'
import type { SlideElement, Values } from '../model/slide.ts'

/** The first of the fonts that a style names, which is the one that is meant. */
export const fontOf = (style: Values, usual = 'Inter'): string =>
  readText(style.fontFamily, '').split(',')[0]!.replace(/["']/g, '').trim() || usual

const neonRadii = [5, 10, 20, 40, 80]

/**
 * The order counts, since CSS paints the first shadow on top: the drop shadow lies above the glow,
 * and the glow above the 3D layers.
 */
function shadowsOf(style: Values): string[] {
  const figure = (key: string, usual: number) => readNumber(style[key], usual)
  const shadows: string[] = []
  if (style.textShadowEnabled) {
    const [x, y] = [figure('textShadowX', 2), figure('textShadowY', 2)]
    const color = colorOf(style.textShadowColor, '#00000066')
    shadows.push(`${x}px ${y}px ${figure('textShadowBlur', 4)}px ${color}`)
  }
  if (style.textGlowEnabled) {
    const color = colorOf(style.textGlowColor, '#3B82F6')
    // Neon stacks several glows of one colour: intensity 2 takes the radii 5, 10 and 20, and from
    // 4 on all five are used. Without neon there is one glow of the chosen size.
    const radii = style.textNeonEnabled
      ? neonRadii.slice(0, figure('textNeonIntensity', 2) + 1)
      : [figure('textGlowSize', 10)]
    shadows.push(...radii.map((radius) => `0 0 ${radius}px ${color}`))
  }
  if (style.text3dEnabled) {
    const color = colorOf(style.text3dColor, '#00000033')
    // Depth is built from unblurred copies, each a pixel further right and down, so depth 4 adds
    // four shadows. The limit of 40 bounds the length of the list.
    const depth = Math.min(40, figure('text3dDepth', 4))
    for (let i = 1; i <= depth; i += 1) shadows.push(`${i}px ${i}px 0 ${color}`)
  }
  return shadows
}

function gradientOf(style: Values): string {
  const stops = [
    colorOf(style.gradientStart, '#3B82F6'),
    ...(style.gradientMidEnabled ? [colorOf(style.gradientMid, '#EC4899')] : []),
    colorOf(style.gradientEnd, '#8B5CF6'),
  ].join(', ')
  // Has no effect on a radial gradient.
  const angle = readNumber(style.gradientAngle, 90)
  if (style.gradientType === 'radial') return `radial-gradient(circle, ${stops})`
  if (style.gradientType === 'conic') return `conic-gradient(from ${angle}deg, ${stops})`
  return `linear-gradient(${angle}deg, ${stops})`
}

/** Where nothing or 0 is stored, the usual value counts. */
const or = <T>(value: unknown, usual: T) => (value || usual) as T

/** How a text is written, with all its effects. */
export function textStyleFor({ style }: Pick<SlideElement, 'style'>): CSSProperties {
  const shadows = shadowsOf(style)
  const isGradient = style.fillMode === 'gradient'
  // The gradient is a background cut to the shape of the letters, and shows only because their own
  // fill is transparent. The shimmer's speed is set in this branch alone, so plain coloured text
  // never carries it.
  const gradient = isGradient
    ? {
        backgroundImage: gradientOf(style),
        backgroundClip: 'text',
        WebkitBackgroundClip: 'text',
        WebkitTextFillColor: 'transparent',
        ...(style.textShimmerEnabled === true && {
          '--shimmer-speed': `${readNumber(style.textShimmerSpeed, 3)}s`,
        }),
      }
    : { color: colorOf(style.color ?? style.fontColor, '#0F172A') }
  // React adds px to bare numbers such as fontSize, but leaves lineHeight, fontWeight and
  // columnCount without a unit. Entries left undefined set nothing, which is how a single column
  // or an empty shadow list stays out of the style.
  return {
    ...gradient,
    fontSize: or(style.fontSize, 24),
    fontWeight: or(style.fontWeight, 'normal'),
    fontStyle: or(style.fontStyle, 'normal'),
    textDecoration: or(plainStyle(style.textDecoration), 'none'),
    textAlign: or(style.textAlign, 'left'),
    fontFamily: fontFamily(fontOf(style)),
    lineHeight: or(style.lineHeight, 1.3),
    letterSpacing: or(style.letterSpacing, undefined),
    wordSpacing: or(style.wordSpacing, undefined),
    textTransform: or(style.textTransform, undefined),
    direction: or(style.direction, undefined),
    columnCount: or(style.columns, 1) > 1 ? Number(style.columns) : undefined,
    columnGap: or(style.columnGap, undefined),
    textShadow: shadows.length ? shadows.join(', ') : undefined,
    ...(style.textStrokeEnabled === true && {
      WebkitTextStroke: `${readNumber(style.textStrokeWidth, 1)}px ${colorOf(style.textStrokeColor, '#000000')}`,
    }),
  } as CSSProperties
}
