/** Colours as the theme's sheets write them, "217 91% 60%", and as people type them, "#3B82F6". */

/** Hue in degrees, saturation and lightness in percent, each a whole number. */
export interface Hsl {
  h: number
  s: number
  l: number
}

/** Six hexadecimal digits, read as hue, saturation and lightness. */
export function hslOfDigits(digits: string): Hsl {
  const [red = 0, green = 0, blue = 0] = [0, 2, 4].map(
    (at) => Number.parseInt(digits.slice(at, at + 2), 16) / 255,
  )
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const lightness = (max + min) / 2
  const spread = max - min
  let hue = 0
  let saturation = 0
  if (spread > 0) {
    saturation = spread / (lightness > 0.5 ? 2 - max - min : max + min)
    if (max === red) hue = (green - blue) / spread + (green < blue ? 6 : 0)
    else if (max === green) hue = (blue - red) / spread + 2
    else hue = (red - green) / spread + 4
  }
  return {
    h: Math.round((hue / 6) * 360),
    s: Math.round(saturation * 100),
    l: Math.round(lightness * 100),
  }
}

const writeTriple = (h: number, s: number, l: number) => `${h} ${s}% ${l}%`

export function hexToHslString(hex: string): string {
  let digits = hex.replace('#', '')
  if (digits.length === 3) digits = digits.replace(/./g, '$&$&')
  const { h, s, l } = hslOfDigits(digits.slice(0, 6))
  return writeTriple(h, s, l)
}

const twoDigits = (channel: number) =>
  Math.round(channel * 255)
    .toString(16)
    .padStart(2, '0')

export function hslStringToHex(triple: string): string {
  const numbers = triple.match(/-?\d+(?:\.\d+)?/g)?.map(Number) ?? []
  if (numbers.length < 3) return '#000000'
  const [h, s, l] = [numbers[0]! / 360, numbers[1]! / 100, numbers[2]! / 100]
  if (s === 0) return `#${twoDigits(l).repeat(3)}`
  const q = l < 0.5 ? l * (1 + s) : l + s - l * s
  const p = 2 * l - q
  const channel = (turn: number) => {
    const t = turn < 0 ? turn + 1 : turn > 1 ? turn - 1 : turn
    if (t < 1 / 6) return p + (q - p) * 6 * t
    if (t < 1 / 2) return q
    if (t < 2 / 3) return p + (q - p) * (2 / 3 - t) * 6
    return p
  }
  return `#${[h + 1 / 3, h, h - 1 / 3].map((turn) => twoDigits(channel(turn))).join('')}`
}

/** From the lightest to the darkest: how much more saturated than the base, and how light. */
const steps = {
  50: [5, 97],
  100: [5, 94],
  200: [0, 86],
  300: [0, 76],
  400: [0, 64],
  500: [0, 50],
  600: [0, 42],
  700: [0, 34],
  800: [0, 26],
  900: [-5, 18],
  950: [-10, 10],
} as const

export type ShadeStep = keyof typeof steps

/** Eleven shades of a colour's hue; nothing where the text holds no colour. */
export function generateShades(triple: string): Partial<Record<ShadeStep, string>> {
  const numbers = triple.match(/\d+(?:\.\d+)?/g)?.map(Number) ?? []
  if (numbers.length < 3) return {}
  const [h = 0, s = 0] = numbers
  return Object.fromEntries(
    Object.entries(steps).map(([step, [more, lightness]]) => {
      // The middle steps keep the saturation as it was written.
      const saturation = more === 0 ? s : Math.min(100, Math.max(0, s + more))
      return [step, writeTriple(h, saturation, lightness)]
    }),
  )
}

function luminance(hex: string): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const channel = Number.parseInt(hex.slice(at, at + 2), 16) / 255
    return channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** How far two colours of six digits stand apart, from 1 to 21, as WCAG 2 counts it. */
export function contrastOfHex(one: string, other: string): number {
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b)
  return (light + 0.05) / (dark + 0.05)
}

export const contrastRatio = (one: string, other: string): number =>
  contrastOfHex(hslStringToHex(one), hslStringToHex(other))

export const meetsContrast = (one: string, other: string, level = 'AA'): boolean =>
  contrastRatio(one, other) >= (level === 'AAA' ? 7 : 4.5)
