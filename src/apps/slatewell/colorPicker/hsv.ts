/*
 * Converts between RGB channels of 0 to 255 and hue, saturation and brightness, so the picker can
 * work in the latter and still store the former.
 */
import type { RgbaColor } from '../elements/colors.ts'
import type { Hsv } from './SaturationValueArea.tsx'

export function toHsv({ r, g, b }: RgbaColor): Hsv {
  const [red, green, blue] = [r / 255, g / 255, b / 255]
  const most = Math.max(red, green, blue)
  const spread = most - Math.min(red, green, blue)
  let turn = 0
  if (spread > 0) {
    // The strongest channel picks a third of the circle. Adding 6 keeps the turn from going
    // negative when blue exceeds green: (255, 0, 128) gives about 5.5, a hue near 330.
    if (most === red) turn = ((green - blue) / spread + 6) % 6
    else if (most === green) turn = (blue - red) / spread + 2
    else turn = (red - green) / spread + 4
  }
  // Black has no strongest channel to divide by and gets saturation 0. Greys have no spread and
  // get hue 0.
  return { h: turn * 60, s: most ? spread / most : 0, v: most }
}

export function fromHsv({ h, s, v }: Hsv, a: number): RgbaColor {
  // Full red (h 0, s 1, v 1) gives k = 5, 3 and 1 for red, green and blue, hence 255, 0 and 0. The
  // remainder makes a hue of 360 the same as 0. Results aren't rounded.
  const part = (n: number) => {
    const k = (n + h / 60) % 6
    return (v - v * s * Math.max(0, Math.min(k, 4 - k, 1))) * 255
  }
  return { r: part(5), g: part(3), b: part(1), a }
}
