/** The accent, as light or dark as text needs it to be read on the theme's surfaces. */
const readable = (hex: string, onLight: string, onDark: string) =>
  `light-dark(oklch(from ${hex} ${onLight} min(c, 0.12) h), oklch(from ${hex} ${onDark} min(c, 0.15) h))`

/** What the theme's accent is made of, for any colour that somebody likes: its text can always be read. */
export function accentTokens(hex: string): Record<string, string> {
  const tone = readable(hex, 'min(l, 0.48)', 'max(l, 0.74)')
  return {
    '--primary': tone,
    '--ring': tone,
    '--primary-fill': readable(hex, 'min(l, 0.48)', 'min(l, 0.5)'),
    '--primary-fill-hover': readable(hex, 'min(l, 0.43)', 'min(l, 0.45)'),
  }
}
