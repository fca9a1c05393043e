/*
 * Works out how a shape or a box is filled. For shapes, fillOf tries a pattern first, then a
 * gradient, then a plain colour. The first two give a url(#…) reference together with the
 * definition it points to, so the caller has to draw defs along with fill. Both ids are built from
 * the element's id. Boxes need no definitions: boxFill hands them the style value itself, or the
 * usual one.
 */
import type { ReactNode } from 'react'
import { readNumber, readText } from '#lib/read.ts'
import { colorOf, firstColor, plainStyle } from '../model/plainStyle.ts'
import type { SlideElement } from '../model/slide.ts'

/**
 * Keep in step with the marks in FillPatternDefs: a name listed only here gets a fill whose
 * definition is never drawn.
 */
export const patternTypes = [
  'diagonal',
  'dots',
  'crosshatch',
  'horizontal',
  'vertical',
  'checkerboard',
] as const

interface FillPatternProps {
  elementId: string
  patternType: string
  patternColor: string
  patternBg: string
  patternScale: number
}

/** A pattern in two colours, to which a fill refers as "pat-" and the element's id. */
export function FillPatternDefs(props: FillPatternProps): ReactNode {
  const { elementId, patternType, patternColor: color, patternBg, patternScale } = props
  // Side of the repeated tile: scale 1 gives 10, and scale 0.1 would give 1 but is held at 4.
  const c = Math.max(4, Math.round(10 * patternScale))
  const line = (x1: number, y1: number, x2: number, y2: number, width: number) => (
    <line {...{ x1, y1, x2, y2 }} stroke={color} strokeWidth={width} />
  )
  const wide = Math.max(1, c / 4)
  const thin = Math.max(0.5, c / 10)
  // The diagonal is an upright line on the tile's left edge; patternTransform turns the whole
  // pattern by 45 degrees.
  const marks: Record<string, ReactNode> = {
    diagonal: line(0, 0, 0, c, wide),
    dots: <circle cx={c / 2} cy={c / 2} r={Math.max(0.5, c / 5)} fill={color} />,
    crosshatch: (
      <>
        {line(0, 0, c, c, thin)}
        {line(c, 0, 0, c, thin)}
      </>
    ),
    horizontal: line(0, c / 2, c, c / 2, wide),
    vertical: line(c / 2, 0, c / 2, c, wide),
    checkerboard: (
      <>
        <rect width={c / 2} height={c / 2} fill={color} />
        <rect x={c / 2} y={c / 2} width={c / 2} height={c / 2} fill={color} />
      </>
    ),
  }
  if (!(patternType in marks)) return null
  return (
    <pattern
      id={`pat-${elementId}`}
      width={c}
      height={c}
      patternUnits="userSpaceOnUse"
      patternTransform={patternType === 'diagonal' ? 'rotate(45)' : undefined}
    >
      <rect width={c} height={c} fill={patternBg} />
      {marks[patternType]}
    </pattern>
  )
}

/** What fills a shape that is drawn as a path: a colour, a pattern or a gradient, with what it refers to. */
export function fillOf({ id, style, width }: SlideElement): { fill: string; defs: ReactNode } {
  const patternType = readText(style.patternType, 'none')
  const plain = colorOf(style.fill, '#3B82F6')
  if (patternTypes.includes(patternType as 'dots')) {
    // Dividing by the width cancels the stretching of the drawing. At width 200 the tile is 10
    // units, each shown 2 pixels wide; at 400 it is 5 units of 4 pixels, so 20 pixels both times.
    // Widths below 50 count as 50.
    return {
      fill: `url(#pat-${id})`,
      defs: (
        <FillPatternDefs
          elementId={id}
          patternType={patternType}
          patternColor={colorOf(style.patternColor, '#ffffff')}
          patternBg={firstColor(plain)}
          // The drawing's box is 100 wide, whatever the element's is.
          patternScale={(readNumber(style.patternScale, 1) * 200) / Math.max(50, width)}
        />
      ),
    }
  }
  const gradient = /^(linear|radial)-gradient\((.*)\)$/.exec(plain)
  if (!gradient) return { fill: plain, defs: null }
  // Takes the colours alone, without their positions; below they are spread evenly, three of them
  // at 0%, 50% and 100%.
  const stops = gradient[2]!.match(/(?:rgba?|hsla?)\([^)]*\)|#[\da-f]{3,8}\b/gi) ?? []
  const angle = Number(/(-?[\d.]+)deg/.exec(gradient[2]!)?.[1] ?? 180)
  const name = `gradient-${id}`
  // The lower limit of 1 keeps a single colour from dividing 0 by 0; it lands at 0%.
  const marks = stops.map((color, i) => (
    <stop
      // biome-ignore lint/suspicious/noArrayIndexKey: stops have an order and no names
      key={i}
      offset={`${(100 * i) / Math.max(1, stops.length - 1)}%`}
      stopColor={color}
    />
  ))
  // CSS counts angles from upwards, while an SVG gradient runs left to right by default, hence the
  // 90 taken off: 180deg becomes a turn of 90, which runs downwards.
  return {
    fill: `url(#${name})`,
    defs:
      gradient[1] === 'radial' ? (
        <radialGradient id={name}>{marks}</radialGradient>
      ) : (
        <linearGradient id={name} gradientTransform={`rotate(${angle - 90} 0.5 0.5)`}>
          {marks}
        </linearGradient>
      ),
  }
}

/** A fill as a box takes it. */
export const boxFill = (value: unknown, usual: string): string => plainStyle(value) ?? usual
