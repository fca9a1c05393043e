/** A colour as numbers: three from 0 to 255, and how much it covers from 0 to 1. */
export interface RgbaColor {
  r: number
  g: number
  b: number
  a: number
}

const within = (value: number, least: number, most: number) =>
  Math.min(most, Math.max(least, value))

/** A colour that was written as digits or as rgb(); the fallback for names, themes and everything else. */
export function parseColor(text: string | null | undefined, fallback: RgbaColor): RgbaColor {
  const trimmed = text?.trim() ?? ''
  const digits = /^#((?:[\da-f]{3}){1,2}|[\da-f]{8})$/i.exec(trimmed)?.[1]
  if (digits) {
    const pairs = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
    const at = (i: number) => Number.parseInt(pairs.slice(2 * i, 2 * i + 2), 16)
    return { r: at(0), g: at(1), b: at(2), a: pairs.length === 8 ? at(3) / 255 : 1 }
  }
  const found = /rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*(?:,\s*(\d*\.?\d+)\s*)?\)/i.exec(trimmed)
  if (!found) return { ...fallback }
  const [r, g, b] = found.slice(1, 4).map((part) => within(Number(part), 0, 255)) as [
    number,
    number,
    number,
  ]
  return { r, g, b, a: found[4] === undefined ? 1 : within(Number(found[4]), 0, 1) }
}

/** As styles keep it: digits, and rgba() where something shows through. */
export function formatColorText({ r, g, b, a }: RgbaColor): string {
  if (a < 0.999)
    return `rgba(${Math.round(r)}, ${Math.round(g)}, ${Math.round(b)}, ${Number(a.toFixed(2))})`
  return `#${[r, g, b].map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')}`
}

const plain =
  /^(?:#[\da-f]{3,8}|(?:rgb|hsl|oklch|oklab)a?\([\d\s.,%/+-]*(?:deg)?[\d\s.,%/+-]*\)|[a-z]{3,20}|var\(--[\w-]+\))$/i

/**
 * A stored colour as the page takes it. The theme's colours are stored as "hsl(var(--primary))", but are whole colours
 * here. Other people wrote it, so nothing that names an address passes: it would tell them who looks.
 */
export function cssColor(stored: unknown, fallback = 'transparent'): string {
  if (typeof stored !== 'string' || !stored) return fallback
  const theme = /^hsl\((var\(--[\w-]+\))\)$/.exec(stored.trim())?.[1]
  const color = theme ?? stored.trim()
  return plain.test(color) ? color : fallback
}

const nowhere = { r: 0, g: 0, b: 0, a: 0 }

/** From 0 for black to 1 for white, as the eye takes it. */
function lightness({ r, g, b }: RgbaColor): number {
  const [red, green, blue] = [r, g, b].map((part) => {
    const share = part / 255
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

export const isLight = (color: string): boolean => lightness(parseColor(color, nowhere)) > 0.55

/** Letters that can be read on a ground; those of the theme where it is the theme's, or shows through. */
export function textOn(ground: string): string {
  const color = parseColor(ground, nowhere)
  if (color.a < 0.5) return 'var(--foreground)'
  return lightness(color) > 0.3 ? '#1e293b' : '#f8fafc'
}

/** A colour as text in both themes: yellow letters on white can't be read. */
export const legible = (color: string): string =>
  `color-mix(in oklab, ${color} 55%, var(--foreground))`
