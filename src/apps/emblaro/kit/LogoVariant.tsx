/*
 * Draws a company's logo in one of five forms, made of the mark, the name or both, from one set of
 * settings. LogoVariant first prepares the pieces, a mark that may sit in a filled box and the
 * name as text, and the switch at the end puts them together. The small mode halves the mark but
 * uses fixed font sizes for the text.
 */
import type { CSSProperties } from 'react'
import { BrandMark } from './BrandMark.tsx'
import { schemes, shapes, type VariantSettings } from './brandLook.ts'

export const logoVariants = [
  { id: 'primary', label: 'Side by side' },
  { id: 'vertical', label: 'Stacked' },
  { id: 'logomark', label: 'Mark' },
  { id: 'wordmark', label: 'Name' },
  { id: 'favicon', label: 'Favicon' },
] as const
/**
 * Derived from the list above, so a new form there widens the type; without a case of its own it
 * would be drawn as the mark alone.
 */
export type VariantId = (typeof logoVariants)[number]['id']

interface LogoVariantProps {
  id: VariantId
  settings: VariantSettings
  markup: string | undefined
  /** Any other than "full" draws it at half its size. */
  mode?: 'full' | 'small'
}

/** The company's logo in one of its forms. */
export function LogoVariant({ id, settings, markup, mode = 'full' }: LogoVariantProps) {
  const { brandName, size, markScale, letterSpacing, fontWeight, backgroundMode, backgroundColor } =
    settings
  const isFull = mode === 'full'
  // The wider type allows iconColor to be read even from a scheme that leaves it out; a logo then
  // keeps its own colours.
  const scheme: { iconColor?: string; textColor: string } = schemes[settings.scheme]
  const isFilled = backgroundMode !== 'none'

  // markScale is a percentage of the box: size 120, share 0.5 and scale 80 give a mark of 48
  // pixels.
  const mark = (share: number, strokeWidth: number) => (
    <BrandMark
      markup={markup}
      // The drawing that stands in has no colours of its own, and its ground isn't that of the page.
      color={scheme.iconColor ?? (markup ? undefined : scheme.textColor)}
      size={(size * share * markScale) / 100}
      strokeWidth={strokeWidth}
    />
  )
  // The favicon gets its box even without a fill, so it takes up the same room either way. Other
  // forms without a fill are just the mark, which markScale may make smaller than size * share.
  const boxed = (share: number, strokeWidth = 1.5) =>
    isFilled || id === 'favicon' ? (
      <span
        style={{
          ...shapes[settings.shape]?.style,
          width: size * share,
          height: size * share,
          background: isFilled ? backgroundColor : 'transparent',
        }}
        className="grid shrink-0 place-items-center"
      >
        {mark(share, strokeWidth)}
      </span>
    ) : (
      mark(share, strokeWidth)
    )
  const type: CSSProperties = { color: scheme.textColor, fontWeight, lineHeight: 1 }
  const name = (
    <span
      style={{ ...type, fontSize: isFull ? 28 : 14, letterSpacing }}
      className="whitespace-nowrap"
    >
      {brandName}
    </span>
  )
  const whole = isFull ? 1 : 0.5
  switch (id) {
    case 'primary':
      return (
        <span className="flex items-center gap-4">
          {boxed(whole)}
          {name}
        </span>
      )
    case 'vertical':
      return (
        <span className="flex flex-col items-center gap-3">
          {boxed(whole)}
          {name}
        </span>
      )
    case 'wordmark':
      return (
        <span
          style={{ ...type, fontSize: isFull ? 42 : 18, letterSpacing: letterSpacing + 4 }}
          className="whitespace-nowrap uppercase"
        >
          {brandName}
        </span>
      )
    case 'favicon':
      return boxed(0.6 * whole, 2)
    default:
      return boxed(whole)
  }
}
