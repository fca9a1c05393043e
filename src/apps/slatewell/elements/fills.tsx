/*
 * Makes the SVG definitions for shapes filled with two colours or with hatching. A gradient is
 * returned under the id the caller gives, so the caller also has to point the fill at it; a
 * pattern names itself and comes with the matching fill value. Either definition must be rendered
 * in the page for the reference to find it.
 */
import type { ReactNode } from 'react'
import type { FillModel } from './look.ts'

/** The colours between which a shape is filled, if it has two. */
export function gradientDefinition(
  id: string,
  { fillType, gradientFrom, gradientTo, gradientAngle }: FillModel,
): ReactNode {
  const stops = (
    <>
      <stop offset="0%" style={{ stopColor: gradientFrom }} />
      <stop offset="100%" style={{ stopColor: gradientTo }} />
    </>
  )
  if (fillType === 'radial') {
    return (
      <radialGradient id={id} cx="50%" cy="50%" r="50%">
        {stops}
      </radialGradient>
    )
  }
  if (fillType !== 'linear') return null
  // Angles count as in CSS, where 0 points up, while cosine and sine start at the right. So 90
  // becomes 0 and runs from x 0% to 100%, and 0 runs from y 100% to 0%.
  const angle = ((gradientAngle - 90) * Math.PI) / 180
  // Half of a number's last digits would make a straight line lean.
  const at = (share: number) => `${Number((50 + 50 * share).toFixed(3))}%`
  const [dx, dy] = [Math.cos(angle), Math.sin(angle)]
  return (
    <linearGradient id={id} x1={at(-dx)} y1={at(-dy)} x2={at(dx)} y2={at(dy)}>
      {stops}
    </linearGradient>
  )
}

const tiles: Record<string, { size: number; line: number }> = {
  cartoonist: { size: 10, line: 2 },
  artist: { size: 8, line: 1.5 },
  architect: { size: 6, line: 1 },
}

export const tileOf = (roughness: string) => tiles[roughness] ?? tiles.architect!

/** Hatching in place of a fill. `seed` makes its name the element's own. */
export function fillPatternFor(
  kind: string | undefined,
  color: string | undefined,
  seed: string,
  roughness = 'architect',
): { patternDef: ReactNode; fillValue: string } {
  const { size: s, line } = tileOf(roughness)
  const stroke = color || 'currentColor'
  const lines = (d: string) => <path d={d} fill="none" style={{ stroke }} strokeWidth={line} />
  const drawn: Record<string, ReactNode> = {
    hachure: lines(`M 0 ${s} L ${s} 0`),
    'cross-hatch': lines(`M 0 ${s} L ${s} 0 M 0 0 L ${s} ${s}`),
    zigzag: lines(`M 0 ${s} L ${s / 2} 0 L ${s} ${s} L ${1.5 * s} 0 L ${2 * s} ${s}`),
    dots: <circle cx={s / 2} cy={s / 2} r={line} style={{ fill: stroke }} />,
  }
  const content = drawn[kind ?? '']
  // With no kind, or an unknown one, the plain colour is the fill.
  if (!content) return { patternDef: null, fillValue: color || 'none' }
  const id = `fill-pattern-${seed}-${kind}`
  // A zigzag draws two peaks, up to 2 * s, so its tile is twice as large.
  const size = kind === 'zigzag' ? 2 * s : s
  return {
    patternDef: (
      <pattern id={id} x={0} y={0} width={size} height={size} patternUnits="userSpaceOnUse">
        {content}
      </pattern>
    ),
    fillValue: `url(#${id})`,
  }
}
