/** Colours as spreadsheet files write them: six capital hex digits. */

const hexOf = (channels: readonly number[]) =>
  channels
    .map((share) =>
      Math.round(share * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')
    .toUpperCase()

/** Takes "hsl(45, 100%, 85%)" and the bare numbers alike; white where there are none. */
export function hslToHex(text: string): string {
  const plain = text.replace(/hsl\(|\)/g, '').replaceAll(',', ' ')
  const [, h, s, l] =
    /(\d+(?:\.\d+)?)\s+(\d+(?:\.\d+)?)%?\s+(\d+(?:\.\d+)?)%?/.exec(plain)?.map(Number) ?? []
  if (h === undefined || s === undefined || l === undefined) return 'FFFFFF'
  const light = l / 100
  const reach = (s / 100) * Math.min(light, 1 - light)
  const channel = (offset: number) => {
    const place = (offset + h / 30) % 12
    return light - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1))
  }
  return hexOf([channel(0), channel(8), channel(4)])
}

/** The names under which options keep their colours. */
const named: Record<string, string> = {
  gray: '7F838C',
  brown: '97704F',
  orange: 'EE8A36',
  yellow: 'DDB321',
  green: '4CAF6B',
  blue: '3B82F6',
  purple: '9A63D8',
  pink: 'E66FB0',
  red: 'DF4A4A',
}

/** Nothing for a colour of another form, such as a gradient. */
export function colorToHex(color: string | undefined): string | undefined {
  if (!color) return undefined
  const hex = /^#([\da-f]{6})$/i.exec(color)?.[1]
  if (hex) return hex.toUpperCase()
  return /^hsl\([^()]*\)$|^[\d.]+[\s,]/.test(color) ? hslToHex(color) : named[color]
}

const mix = (hex: string, target: number, strength: number) =>
  hexOf(
    [0, 2, 4].map((at) => {
      const share = Number.parseInt(hex.slice(at, at + 2), 16) / 255
      return share + (target - share) * strength
    }),
  )
export const tint = (hex: string, strength: number): string => mix(hex, 1, strength)
export const shade = (hex: string, strength: number): string => mix(hex, 0, strength)
