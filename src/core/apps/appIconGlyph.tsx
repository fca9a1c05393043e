import type { LucideIcon, LucideProps } from 'lucide-react'
import { type CSSProperties, type FunctionComponent, useState } from 'react'

export interface AppIconProps {
  size?: number | string
  className?: string
  style?: CSSProperties
}
export type AppIconComponent = FunctionComponent<AppIconProps>

let drawings = 0

/** A number of its own for every drawing: icons that shared a gradient would vanish together. */
export const useDrawingNumber = () => useState(() => ++drawings)[0]

/** What every drawn app icon stands on and in: a square of 24 units, of which the size is given in pixels. */
export const frameOf = ({ size = 24, className, style }: AppIconProps) => {
  const side = typeof size === 'number' ? size : 24
  return { width: side, height: side, viewBox: '0 0 24 24', fill: 'none', className, style }
}

export const tileShape = { x: 1, y: 1, width: 22, height: 22, rx: 6 }

interface GradientTileProps {
  /** What the gradient's id begins with. */
  name: string
  /** First colour at the top centre, second at the rim. */
  colors: readonly [string, string]
}

export function GradientTile({ name, colors }: GradientTileProps) {
  const id = name + useDrawingNumber()
  return (
    <>
      <defs>
        <radialGradient
          id={id}
          cx="0"
          cy="0"
          r="1"
          gradientUnits="userSpaceOnUse"
          gradientTransform="translate(12 1) rotate(90) scale(22 11)"
        >
          <stop offset="0" stopColor={colors[0]} />
          <stop offset="1" stopColor={colors[1]} />
        </radialGradient>
      </defs>
      <rect {...tileShape} fill={`url(#${id})`} />
    </>
  )
}

interface GlyphProps extends AppIconProps, Omit<LucideProps, keyof AppIconProps | 'ref'> {
  innerIcon: LucideIcon
  gradientColors?: readonly [string, string]
  /** One plain colour, for a tile without a gradient. With neither it is a tint of the text. */
  hexFill?: string
}

/** The suite's app icon: a rounded tile with a line icon on it. */
export function appIconGlyph({
  innerIcon: InnerIcon,
  gradientColors,
  hexFill,
  size,
  className,
  style,
  ...innerProps
}: GlyphProps) {
  return (
    <svg aria-hidden {...frameOf({ size, className, style })}>
      {gradientColors ? (
        <GradientTile name="hex-grad-" colors={gradientColors} />
      ) : (
        <rect {...tileShape} fill={hexFill ?? 'currentColor'} opacity={hexFill ? 1 : 0.18} />
      )}
      <g transform="translate(5.5 5.5) scale(0.54)">
        <InnerIcon
          size={24}
          strokeWidth={1.6}
          color={gradientColors ? 'white' : 'currentColor'}
          {...innerProps}
        />
      </g>
    </svg>
  )
}
