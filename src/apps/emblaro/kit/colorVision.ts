/*
 * Simulates how colours look with four kinds of colour blindness and measures the contrast that
 * remains. checkVision puts the unchanged pair first, runs both colours through
 * simulateColorVision for each entry of visionTypes, and then rates all the pairs in the same way.
 */
import { contrastOfHex } from '#lib/colorUtils.ts'

/** Shares of red, green and blue in each new channel. */
const matrices = {
  protanopia: [0.567, 0.433, 0, 0.558, 0.442, 0, 0, 0.242, 0.758],
  deuteranopia: [0.625, 0.375, 0, 0.7, 0.3, 0, 0, 0.3, 0.7],
  tritanopia: [0.95, 0.05, 0, 0, 0.433, 0.567, 0, 0.475, 0.525],
  achromatopsia: [0.299, 0.587, 0.114, 0.299, 0.587, 0.114, 0.299, 0.587, 0.114],
}
export type VisionType = keyof typeof matrices

/** A colour as people with this kind of vision see it. */
export function simulateColorVision(hex: string, type: string): string | undefined {
  // Looks at own keys only, so an inherited name such as toString is refused like any other
  // unknown type.
  if (!Object.hasOwn(matrices, type)) return undefined
  const matrix = matrices[type as VisionType]
  // Skips the hash and reads two digits per channel, so the colour has to be written with six
  // digits.
  const channels = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16))
  // Each row of three weights makes one new channel. For #ff0000 with achromatopsia every row
  // gives 255 × 0.299 = 76.2, which rounds to 76, or 4c in hex. The weights of a row add up to 1,
  // so greys stay as they are.
  const seen = [0, 3, 6].map((row) =>
    channels.reduce((sum, channel, at) => sum + channel * matrix[row + at]!, 0),
  )
  return `#${seen.map((channel) => Math.min(255, Math.round(channel)).toString(16).padStart(2, '0')).join('')}`
}

export const visionTypes: {
  id: VisionType
  label: string
  description: string
  prevalence: string
}[] = [
  {
    id: 'protanopia',
    label: 'Protanopia',
    description: 'Sees no red',
    prevalence: 'about 1 in 100 men',
  },
  {
    id: 'deuteranopia',
    label: 'Deuteranopia',
    description: 'Sees no green',
    prevalence: 'about 1 in 100 men',
  },
  { id: 'tritanopia', label: 'Tritanopia', description: 'Sees no blue', prevalence: 'very rare' },
  {
    id: 'achromatopsia',
    label: 'Achromatopsia',
    description: 'Sees no colours',
    prevalence: 'about 1 in 30,000 people',
  },
]

export interface VisionCheck {
  /**
   * A plain string, because the first check has the id usual, which is no VisionType.
   */
  id: string
  bg: string
  fg: string
  label: string
  description: string
  prevalence: string
  ratio: number
}

/** Two colours as everyone sees them, and whether they can still be told apart. */
export function checkVision(background: string, foreground: string): VisionCheck[] {
  const usual = {
    id: 'usual',
    bg: background,
    fg: foreground,
    label: 'Full colour vision',
    description: 'Sees all three',
    prevalence: 'most people',
  }
  // The simulation cannot give undefined here, as the ids of visionTypes are keys of matrices.
  const seen = visionTypes.map((type) => ({
    ...type,
    bg: simulateColorVision(background, type.id)!,
    fg: simulateColorVision(foreground, type.id)!,
  }))
  // The ratio is taken from the simulated colours, so a pair can pass for one kind of vision and
  // fail for another.
  return [usual, ...seen].map((check) => ({ ...check, ratio: contrastOfHex(check.bg, check.fg) }))
}
