/*
 * Defines what a look may consist of, and turns unknown data into a complete Skin. The tables of
 * tones, fonts and shadows serve twice: their keys make up the types, and readSkin accepts only
 * those keys. defaultSkin fills in for what is missing or invalid, and the style sheet leaves out
 * whatever equals it, so changing it alters both the fallback and what gets written.
 */
import { type IconStyle, iconStyles, readNamedIcon } from '#core/icons/iconNames.ts'
import { parseStoredIconRef } from '#core/icons/storedIcons.ts'
import { clamp } from '#lib/number.ts'
import { readBoolean, readNumber, readObject, readOneOf, readText } from '#lib/read.ts'

/** The tones that the neutral surfaces can have: a hue, and how much of it shows. */
export const surfaceTones = {
  cool: { label: 'Cool', hue: 268, chroma: 1 },
  neutral: { label: 'Neutral', hue: 268, chroma: 0 },
  warm: { label: 'Warm', hue: 72, chroma: 1.8 },
  green: { label: 'Green', hue: 158, chroma: 1.6 },
  rose: { label: 'Rose', hue: 12, chroma: 1.5 },
  violet: { label: 'Violet', hue: 305, chroma: 1.8 },
}
export type SurfaceTone = keyof typeof surfaceTones

/** Fonts that come along or that every device has: none is fetched. */
export const skinFonts = {
  inter: { label: 'Inter', family: '"Inter Variable", system-ui, sans-serif' },
  system: { label: 'The device’s own', family: 'system-ui, sans-serif' },
  humanist: {
    label: 'Humanist',
    family:
      'Seravek, "Gill Sans Nova", Ubuntu, Calibri, "DejaVu Sans", source-sans-pro, sans-serif',
  },
  serif: { label: 'Serif', family: 'Charter, "Bitstream Charter", Cambria, Georgia, serif' },
  mono: { label: 'IBM Plex Mono', family: '"IBM Plex Mono", ui-monospace, monospace' },
}
export type SkinFont = keyof typeof skinFonts

export const shadowLooks = { none: 0, soft: 1, strong: 2.2 }
export type ShadowLook = keyof typeof shadowLooks

/**
 * The style sheet caps the radii it derives from these: 9999 comes out as 10, 16, 18 and 24 px,
 * from the small radius to the extra large.
 */
export const RADIUS_PRESETS = [
  { id: 'sharp', label: 'Sharp', value: 0 },
  { id: 'subtle', label: 'Subtle', value: 3 },
  { id: 'rounded', label: 'Rounded', value: 6 },
  { id: 'soft', label: 'Soft', value: 10 },
  { id: 'round', label: 'Round', value: 16 },
  { id: 'pill', label: 'Pill', value: 9999 },
]

/** A look of the suite, as values alone: each is checked, and none can fetch anything. */
export interface Skin {
  name: string
  description?: string
  colors: { primary: string; surfaces: SurfaceTone }
  /**
   * readSkin keeps the size between 12 and 16. The sheet writes it as a share of the usual 13, so
   * 14 gives about 107.7%.
   */
  typography: { font: SkinFont; size: number }
  /**
   * Only base shapes the page; preset is kept as whatever text was stored and isn't compared with
   * base.
   */
  radius: { base: number; preset: string }
  effects: { glass: boolean; shadows: ShadowLook; animations: boolean }
  branding: { appName: string; tagline: string; logo: string }
  iconPack: IconStyle
}

/**
 * The accent must stay in lower case: tokensOf lowers a skin's colour before comparing it with
 * this one, but not this one.
 */
export const defaultSkin: Skin = {
  name: 'Orvane',
  colors: { primary: '#2f55b7', surfaces: 'cool' },
  typography: { font: 'inter', size: 13 },
  radius: { base: 6, preset: 'rounded' },
  effects: { glass: false, shadows: 'soft', animations: true },
  branding: { appName: 'Orvane', tagline: '', logo: '' },
  iconPack: 'auto',
}

/**
 * Object.keys is typed as plain strings; the cast holds because the tables passed in are literals
 * with no further keys.
 */
const keysOf = <Key extends string>(of: Record<Key, unknown>) => Object.keys(of) as Key[]

/** A sign, an icon that comes along, or a picture of the workspace's own; nothing from elsewhere. */
const readLogo = (value: unknown): string => {
  const logo = readText(value, '')
  // One to sixteen characters, none of them ASCII: an emoji passes, the letter A doesn't.
  const isSign = /^\P{ASCII}{1,16}$/u.test(logo)
  // Text that begins with a scheme, such as "https:", is turned away before it is tried as a
  // stored icon. What passes is returned unchanged, the rest becomes empty.
  return isSign || readNamedIcon(logo) || (!/^\w+:/.test(logo) && parseStoredIconRef(logo))
    ? logo
    : ''
}

/** A whole skin of whatever was stored or is in a file. */
export function readSkin(stored: unknown): Skin {
  const from = readObject(stored)
  // The names on the left and the fields in the list must keep the same order, as the casts would
  // hide a mix-up.
  const [colors, typography, radius, effects, branding] = [
    from.colors,
    from.typography,
    from.radius,
    from.effects,
    from.branding,
  ].map(readObject) as [object, object, object, object, object] as Record<string, unknown>[]
  const usual = defaultSkin
  const primary = readText(colors!.primary, '')
  const description = readText(from.description, '')
  // Only the fields listed here survive. Names are trimmed before they are cut, so one of spaces
  // alone falls back to the usual name. A size of 20 becomes 16, a base of -3 becomes 0 and one of
  // 4.6 becomes 5.
  return {
    name: readText(from.name, '').trim().slice(0, 100) || usual.name,
    ...(description && { description }),
    colors: {
      primary: /^#[\da-f]{6}$/i.test(primary) ? primary : usual.colors.primary,
      surfaces: readOneOf(colors!.surfaces, keysOf(surfaceTones), usual.colors.surfaces),
    },
    typography: {
      font: readOneOf(typography!.font, keysOf(skinFonts), usual.typography.font),
      size: clamp(readNumber(typography!.size, usual.typography.size), 12, 16),
    },
    radius: {
      base: Math.max(0, Math.round(readNumber(radius!.base, usual.radius.base))),
      preset: readText(radius!.preset, usual.radius.preset),
    },
    effects: {
      glass: readBoolean(effects!.glass, false),
      shadows: readOneOf(effects!.shadows, keysOf(shadowLooks), 'soft'),
      animations: readBoolean(effects!.animations, true),
    },
    branding: {
      appName: readText(branding!.appName, '').trim().slice(0, 40) || usual.branding.appName,
      tagline: readText(branding!.tagline, '').trim().slice(0, 80),
      logo: readLogo(branding!.logo),
    },
    iconPack: readOneOf(from.iconPack, iconStyles, 'auto'),
  }
}
