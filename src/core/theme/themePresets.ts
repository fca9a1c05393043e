/*
 * Holds the themes that come with the suite, each written as its differences from defaultSkin.
 * preset merges those into a whole skin when the module loads and derives the small preview from
 * the result. The suite's look is then found by id through themePreset, so the ids are what ties
 * stored settings to this list.
 */
import { defaultSkin, type Skin } from './skins.ts'

export const themeCategories = {
  'built-in': 'Built-in',
  glass: 'Glass',
  minimal: 'Minimal',
  colorful: 'Colorful',
  premium: 'Premium',
}
export type ThemeCategory = keyof typeof themeCategories

/** A theme that comes with the suite, for the console, organisations and people alike. */
export interface ThemePreset {
  id: string
  name: string
  description: string
  category: ThemeCategory
  /** Its colours at a glance. */
  preview: { sidebar: string; background: string; primary: string }
  skin: Skin
}

/**
 * One level deep, so a theme can give a radius or a colour without its neighbours. preset reads
 * only iconPack and the four groups it merges; branding stays that of defaultSkin.
 */
type Differences = {
  [Key in keyof Skin]?: Skin[Key] extends object ? Partial<Skin[Key]> : Skin[Key]
}

/**
 * Used for previews alone; the page gets its surfaces from the hue and chroma in surfaceTones. A
 * tone added there won't compile until it has a pair here.
 */
const grounds: Record<Skin['colors']['surfaces'], [sidebar: string, background: string]> = {
  cool: ['#eef0f5', '#f9fafc'],
  neutral: ['#f0f0f0', '#fafafa'],
  warm: ['#f4f0e9', '#fcfaf6'],
  green: ['#e9f3ed', '#f6fbf8'],
  rose: ['#f7edee', '#fdf8f8'],
  violet: ['#f1edf8', '#faf8fd'],
}

function preset(
  id: string,
  category: ThemeCategory,
  name: string,
  description: string,
  differences: Differences = {},
): ThemePreset {
  // Each group is merged by itself, because a plain spread of the differences would replace it
  // whole. Frost gives only a primary colour and still keeps the "cool" surfaces.
  const skin: Skin = {
    ...defaultSkin,
    name,
    description,
    iconPack: differences.iconPack ?? defaultSkin.iconPack,
    colors: { ...defaultSkin.colors, ...differences.colors },
    typography: { ...defaultSkin.typography, ...differences.typography },
    radius: { ...defaultSkin.radius, ...differences.radius },
    effects: { ...defaultSkin.effects, ...differences.effects },
  }
  // Read from the merged skin, not the differences, so a theme that names no surfaces gets the
  // cool pair, #eef0f5 and #f9fafc.
  const [sidebar, background] = grounds[skin.colors.surfaces]
  const preview = { sidebar, background, primary: skin.colors.primary }
  return { id, category, name, description, preview, skin }
}

/**
 * Stands in when the console's settings name no theme, so it has to match an entry in
 * themePresets.
 */
export const defaultThemeId = 'orvane-default'

/** As the console proposes them. While the first stands, each theme keeps its own accent. */
export const usualBrandColors = {
  primary: '#6366f1',
  accent: '#8b5cf6',
  background: '#ffffff',
  foreground: '#0f172a',
}

/**
 * Settings refer to these ids: after a rename, a stored default would no longer be found and the
 * suite would fall back to defaultSkin. The first entry has no differences, so its style sheet is
 * empty. Where a radius is given, base and preset are set together to match an entry of
 * RADIUS_PRESETS, as nothing derives one from the other.
 */
export const themePresets: readonly ThemePreset[] = [
  preset(defaultThemeId, 'built-in', 'Orvane', 'Quiet surfaces and one blue accent'),
  preset('orvane-warm', 'built-in', 'Orvane Warm', 'The same calm, in the tone of paper', {
    colors: { surfaces: 'warm', primary: '#9a5b16' },
  }),
  preset('glass-frost', 'glass', 'Frost', 'Menus and dialogs let the page shine through', {
    colors: { primary: '#0e7490' },
    radius: { base: 10, preset: 'soft' },
    effects: { glass: true },
  }),
  preset('glass-dusk', 'glass', 'Dusk', 'Violet evening light behind glass', {
    colors: { primary: '#7c3aed', surfaces: 'violet' },
    radius: { base: 10, preset: 'soft' },
    effects: { glass: true, shadows: 'strong' },
  }),
  preset('minimal-ink', 'minimal', 'Ink', 'Black on white, sharp corners, no shadows', {
    colors: { primary: '#262626', surfaces: 'neutral' },
    radius: { base: 0, preset: 'sharp' },
    effects: { shadows: 'none' },
  }),
  preset('minimal-still', 'minimal', 'Still', 'Nothing moves, nothing casts a shadow', {
    colors: { primary: '#475569', surfaces: 'neutral' },
    radius: { base: 3, preset: 'subtle' },
    effects: { shadows: 'none', animations: false },
  }),
  preset('colorful-forest', 'colorful', 'Forest', 'Green all through', {
    colors: { primary: '#15803d', surfaces: 'green' },
  }),
  preset('colorful-rose', 'colorful', 'Rose', 'A friendly pink with round corners', {
    colors: { primary: '#db2777', surfaces: 'rose' },
    radius: { base: 16, preset: 'round' },
  }),
  preset('colorful-tangerine', 'colorful', 'Tangerine', 'Orange, with filled icons', {
    colors: { primary: '#ea580c', surfaces: 'warm' },
    radius: { base: 10, preset: 'soft' },
    iconPack: 'solid',
  }),
  preset('premium-letterpress', 'premium', 'Letterpress', 'A serif face on warm paper', {
    colors: { primary: '#7f1d1d', surfaces: 'warm' },
    typography: { font: 'serif', size: 14 },
    radius: { base: 3, preset: 'subtle' },
  }),
  preset('premium-royal', 'premium', 'Royal', 'Deep violet with two-tone icons', {
    colors: { primary: '#5b21b6', surfaces: 'violet' },
    effects: { shadows: 'strong' },
    iconPack: 'duotone',
  }),
]

/**
 * An unknown id gives undefined, and the caller chooses what to use instead.
 */
export const themePreset = (id: string): ThemePreset | undefined =>
  themePresets.find((theme) => theme.id === id)
