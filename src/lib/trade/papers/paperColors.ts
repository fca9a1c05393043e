/** Colours are "#16a34a", or short as in "#1a4". */
const partsOf = (color: string): number[] => {
  const hex = color.slice(1)
  const whole = hex.length === 3 ? [...hex].map((digit) => digit + digit).join('') : hex
  return [0, 2, 4].map((at) => Number.parseInt(whole.slice(at, at + 2), 16))
}

const write = (parts: readonly number[]) =>
  `#${parts.map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')}`

/** So much of a colour on white paper, from 0 to 1. */
export const mixColors = (color: string, share: number): string =>
  write(partsOf(color).map((part) => 255 - (255 - part) * share))

/** How bright it is to the eye, from 0 to 1. */
function brightness(color: string): number {
  const [red = 0, green = 0, blue = 0] = partsOf(color).map((part) => {
    const share = part / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** The colour itself, or as much darker as text on white paper has to be. */
export function readableOnWhite(color: string): string {
  let parts = partsOf(color)
  // A contrast of 4.5 to 1.
  while (brightness(write(parts)) > 0.183) parts = parts.map((part) => part * 0.95)
  return write(parts)
}

/** White, or black where that reads better. */
export const textOn = (color: string): string => (brightness(color) > 0.183 ? '#16191f' : '#ffffff')
