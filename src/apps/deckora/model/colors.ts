/** Hue in degrees, the others from 0 to 1. */
export function hslToHex(hue: number, saturation: number, lightness: number): string {
  const h = hue / 360
  const q =
    lightness < 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation
  const p = 2 * lightness - q
  const channel = (at: number) => {
    const t = at < 0 ? at + 1 : at > 1 ? at - 1 : at
    const value =
      t < 1 / 6
        ? p + (q - p) * 6 * t
        : t < 1 / 2
          ? q
          : t < 2 / 3
            ? p + (q - p) * (2 / 3 - t) * 6
            : p
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, '0')
  }
  return `#${channel(h + 1 / 3)}${channel(h)}${channel(h - 1 / 3)}`
}

/** Red, green and blue from 0 to 255; nothing for what isn't written in hexadecimal digits. */
export function channelsOf(color: string): [number, number, number] | undefined {
  const digits = /^#?([\da-f]{3}|[\da-f]{6})(?:[\da-f]{2})?$/i.exec(color.trim())?.[1]
  if (!digits) return undefined
  const whole = digits.length === 3 ? [...digits].map((digit) => digit + digit).join('') : digits
  return [0, 2, 4].map((at) => Number.parseInt(whole.slice(at, at + 2), 16)) as [
    number,
    number,
    number,
  ]
}

function mixed(color: string, towards: number, amount: number): string {
  const channels = channelsOf(color)
  if (!channels) return color
  const parts = channels.map((part) =>
    Math.round(part + (towards - part) * amount)
      .toString(16)
      .padStart(2, '0'),
  )
  return `#${parts.join('')}`
}

export const lightenColor = (color: string, amount: number): string => mixed(color, 255, amount)
export const darkenColor = (color: string, amount: number): string => mixed(color, 0, amount)

function brightnessOf(color: string): number | undefined {
  const [r, g, b] = (channelsOf(color) ?? []).map((part) => {
    const share = part / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return r === undefined ? undefined : 0.2126 * r + 0.7152 * g! + 0.0722 * b!
}

/** Whether white letters are read better on it than dark ones. */
export const isDark = (color: string): boolean => (brightnessOf(color) ?? 1) < 0.4

/** How well one colour stands out from another: from 1, not at all, to 21. Large letters and drawings need 3. */
export function contrastOf(a: string, b: string): number {
  const [one, other] = [brightnessOf(a) ?? 0, brightnessOf(b) ?? 0]
  return (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05)
}
