import { publicFileAddress } from '#core/files/publicFileAddress.ts'
/** Marks a stored cover as a gradient, and not the address of a picture. */
export const gradientMarker = 'gradient:'

export interface GradientCover {
  type: 'linear' | 'radial'
  /** In degrees; of a linear one alone. */
  angle: number
  from: string
  to: string
}

export const defaultGradient: GradientCover = {
  type: 'linear',
  angle: 135,
  from: '#667eea',
  to: '#764ba2',
}

/** A typed colour as "#" and six or eight digits in small letters, or the fallback. */
export function normalizeColor(typed: string, fallback: string): string {
  const digits = typed.trim().replace(/^#/, '').toLowerCase()
  if (!/^[0-9a-f]+$/.test(digits)) return fallback
  if (digits.length === 3 || digits.length === 4) return `#${digits.replace(/./g, '$&$&')}`
  return digits.length === 6 || digits.length === 8 ? `#${digits}` : fallback
}

const normalizeAngle = (angle: number) =>
  angle === 360 ? 360 : ((Math.round(angle) % 360) + 360) % 360

const linear =
  /^linear-gradient\(\s*(-?\d+(?:\.\d+)?)deg\s*,\s*(#[0-9a-f]{3,8})[^,]*,\s*(#[0-9a-f]{3,8})[^)]*\)$/i
const radial = /^radial-gradient\([^,]*,\s*(#[0-9a-f]{3,8})[^,]*,\s*(#[0-9a-f]{3,8})[^)]*\)$/i

/** The settings of a stored cover; those of the default gradient where it is none. */
export function parseGradientCover(cover: string | null | undefined): GradientCover {
  const css = (cover ?? '').replace(new RegExp(`^${gradientMarker}`), '').trim()
  const colors = (from = '', to = '') => ({
    from: normalizeColor(from, defaultGradient.from),
    to: normalizeColor(to, defaultGradient.to),
  })
  const [, angle, ...line] = linear.exec(css) ?? []
  if (angle) return { type: 'linear', angle: normalizeAngle(Number(angle)), ...colors(...line) }
  const [, ...rings] = radial.exec(css) ?? []
  if (rings.length > 0) return { ...defaultGradient, type: 'radial', ...colors(...rings) }
  return defaultGradient
}

export const gradientCss = ({ type, angle, from, to }: GradientCover): string =>
  type === 'linear'
    ? `linear-gradient(${angle}deg, ${from} 0%, ${to} 100%)`
    : `radial-gradient(circle, ${from} 0%, ${to} 100%)`

/** The background that shows a cover. What isn't a gradient of ours or a web address shows nothing. */
export function coverBackground(cover: string): string | undefined {
  if (cover.startsWith(gradientMarker)) return gradientCss(parseGradientCover(cover))
  return /^https?:\/\//.test(cover)
    ? `center / cover url(${JSON.stringify(publicFileAddress(cover))})`
    : undefined
}

export const gradientPresets = [
  gradientCss(defaultGradient),
  'linear-gradient(135deg, #f6d365 0%, #fda085 100%)',
  'linear-gradient(135deg, #84fab0 0%, #8fd3f4 100%)',
  'linear-gradient(135deg, #a18cd1 0%, #fbc2eb 100%)',
  'linear-gradient(120deg, #2b5876 0%, #4e4376 100%)',
  'linear-gradient(160deg, #0093e9 0%, #80d0c7 100%)',
  'linear-gradient(90deg, #ff9a9e 0%, #fad0c4 100%)',
  'radial-gradient(circle, #fddb92 0%, #d1fdff 100%)',
]

export const colorPresets = [
  '#1f2937',
  '#6b7280',
  '#ef4444',
  '#f97316',
  '#f59e0b',
  '#eab308',
  '#84cc16',
  '#22c55e',
  '#10b981',
  '#14b8a6',
  '#06b6d4',
  '#0ea5e9',
  '#3b82f6',
  '#6366f1',
  '#8b5cf6',
  '#a855f7',
  '#d946ef',
  '#ec4899',
  '#f43f5e',
  '#ffffff',
]
