import { svgAddress } from '#core/files/svgAddress.ts'

/** A drawing in one colour alone, whatever it was drawn in. */
export const inOneColor = (markup: string, color: string): string =>
  markup
    .replace(/\b(fill|stroke|stop-color)="(?!none|transparent)[^"]*"/gi, `$1="${color}"`)
    .replace(/<svg\b(?![^>]*\sfill=)/i, `<svg fill="${color}"`)

interface BrandMarkProps {
  /** The company's logo; without one a drawing stands in. */
  markup: string | undefined
  /** For a mark in one colour; without it a logo keeps its own. */
  color?: string
  size: number
  strokeWidth?: number
  filter?: string
}

export function BrandMark({ markup, color, size, strokeWidth = 1.5, filter }: BrandMarkProps) {
  const style = { width: size, height: size, filter }
  if (markup) {
    const drawn = color ? inOneColor(markup, color) : markup
    return <img src={svgAddress(drawn)} alt="" style={{ ...style, objectFit: 'contain' }} />
  }
  return (
    <svg
      aria-hidden
      viewBox="0 0 24 24"
      fill="none"
      stroke={color ?? 'currentColor'}
      strokeWidth={strokeWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
      style={style}
    >
      <path d="M12 2L2 7l10 5 10-5-10-5z" />
      <path d="M2 17l10 5 10-5" />
      <path d="M2 12l10 5 10-5" />
    </svg>
  )
}
