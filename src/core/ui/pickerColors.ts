import { deviceRecord } from '#core/data/deviceRecord.ts'
import { type Hsl, hslOfDigits } from '#lib/colorUtils.ts'
import { isObject, readList, readNumber, readText } from '#lib/read.ts'

export const PRESET_PALETTES = [
  {
    id: 'brand',
    name: 'Brand',
    colors: '#171717 #374151 #6B7280 #9CA3AF #D1D5DB #3B82F6 #2563EB #1D4ED8 #1E40AF #1E3A8A'.split(
      ' ',
    ),
  },
  {
    id: 'pastel',
    name: 'Pastel',
    colors:
      '#FEE2E2 #FECACA #FED7AA #FEF08A #D9F99D #BBF7D0 #A7F3D0 #99F6E4 #A5F3FC #BAE6FD #C7D2FE #DDD6FE #E9D5FF #FBCFE8 #FCE7F3'.split(
        ' ',
      ),
  },
  {
    id: 'vibrant',
    name: 'Vibrant',
    colors:
      '#EF4444 #F97316 #F59E0B #EAB308 #84CC16 #22C55E #10B981 #14B8A6 #06B6D4 #0EA5E9 #3B82F6 #6366F1 #8B5CF6 #A855F7 #D946EF #EC4899 #F43F5E'.split(
        ' ',
      ),
  },
  {
    id: 'neutral',
    name: 'Neutral',
    colors: '#000000 #171717 #262626 #404040 #525252 #737373 #A3A3A3 #D4D4D4 #E5E5E5 #FFFFFF'.split(
      ' ',
    ),
  },
] as const

export const isValidHex = (text: string): boolean => /^#?(?:[\da-f]{3}|[\da-f]{6})$/i.test(text)

export function normalizeHex(text: string): string {
  const digits = text.replace('#', '')
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`.toUpperCase()
}

export function hexToHsl(hex: string): Hsl {
  const digits = /^#?([\da-f]{6})$/i.exec(hex)?.[1]
  return digits ? hslOfDigits(digits) : { h: 0, s: 0, l: 0 }
}

export function hslToHex(h: number, s: number, l: number): string {
  const light = l / 100
  const chroma = ((1 - Math.abs(2 * light - 1)) * s) / 100
  const between = chroma * (1 - Math.abs(((h / 60) % 2) - 1))
  const bands = [
    [chroma, between, 0],
    [between, chroma, 0],
    [0, chroma, between],
    [0, between, chroma],
    [between, 0, chroma],
    [chroma, 0, between],
  ]
  // A red with a trace of blue is rounded up to a whole turn.
  const channels = bands[Math.floor(h / 60) % 6] ?? [0, 0, 0]
  const digits = channels.map((channel) =>
    Math.round((channel + light - chroma / 2) * 255)
      .toString(16)
      .padStart(2, '0'),
  )
  return `#${digits.join('')}`.toUpperCase()
}

export const recentColors = deviceRecord<string[]>({
  key: 'orvane-recent-icon-colors',
  read: (stored) =>
    readList(stored)
      .filter((color): color is string => typeof color === 'string' && isValidHex(color))
      .slice(0, 10),
})

export function rememberColor(color: string): void {
  const others = recentColors.get().filter((other) => other.toUpperCase() !== color.toUpperCase())
  recentColors.set([color, ...others].slice(0, 10))
}

/** A colour that somebody keeps under a name. */
export interface ColorPreset {
  id: string
  name: string
  hex: string
  createdAt: number
}

const mostPresets = 20

export const colorPresets = deviceRecord<ColorPreset[]>({
  key: 'icon-color-presets',
  read: (stored) =>
    readList(stored).flatMap((entry) => {
      if (!isObject(entry) || !isValidHex(readText(entry.hex, ''))) return []
      const { id, name, hex, createdAt } = entry
      return [
        {
          id: readText(id, String(hex)),
          name: readText(name, String(hex)),
          hex: String(hex),
          createdAt: readNumber(createdAt, 0),
        },
      ]
    }),
})

const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

export const hasPreset = (hex: string): boolean =>
  colorPresets.get().some((preset) => isSame(preset.hex, hex))

export function addPreset(name: string, hex: string): ColorPreset {
  const createdAt = Date.now()
  const preset = {
    id: `preset-${createdAt}`,
    name: name.trim() || hex,
    hex: hex.toLowerCase(),
    createdAt,
  }
  if (!hasPreset(hex)) colorPresets.set([preset, ...colorPresets.get()].slice(0, mostPresets))
  return preset
}

export const removePreset = (id: string): void =>
  colorPresets.set(colorPresets.get().filter((preset) => preset.id !== id))

export const renamePreset = (id: string, name: string): void =>
  colorPresets.set(
    colorPresets
      .get()
      .map((preset) =>
        preset.id === id ? { ...preset, name: name.trim() || preset.hex } : preset,
      ),
  )
