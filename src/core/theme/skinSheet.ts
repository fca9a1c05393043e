import { accentTokens } from './accentTokens.ts'
import { defaultSkin, type Skin, shadowLooks, skinFonts, surfaceTones } from './skins.ts'

const px = (value: number) => `${value}px`

/** Only what differs from the suite's usual look, by the names of the theme's tokens. */
export function tokensOf({ colors, typography, radius, effects }: Skin): Record<string, string> {
  const usual = defaultSkin
  const { hue, chroma } = surfaceTones[colors.surfaces]
  const { base } = radius
  return {
    ...(colors.primary.toLowerCase() !== usual.colors.primary && accentTokens(colors.primary)),
    ...(colors.surfaces !== usual.colors.surfaces && {
      '--surface-hue': String(hue),
      '--surface-chroma': String(chroma),
    }),
    ...(typography.font !== usual.typography.font && {
      '--font-sans': skinFonts[typography.font].family,
    }),
    // Everything is given in rem, and so grows with it.
    ...(typography.size !== usual.typography.size && {
      'font-size': `${(typography.size / usual.typography.size) * 100}%`,
    }),
    ...(base !== usual.radius.base && {
      // Fields and buttons become round; what holds text keeps it off its corners.
      '--radius-sm': px(Math.min(Math.round(base * 0.67), 10)),
      '--radius-md': px(Math.min(base, 16)),
      '--radius-lg': px(Math.min(Math.round(base * 1.33), 18)),
      '--radius-xl': px(Math.min(base * 2, 24)),
    }),
    ...(effects.shadows !== usual.effects.shadows && {
      '--shadow-scale': String(shadowLooks[effects.shadows]),
    }),
  }
}

const still = `*:not(.animate-spin), ::before, ::after { animation-duration: 1ms !important; animation-iteration-count: 1 !important; transition-duration: 0s !important }`
const glass = `[data-overlay], .dialog-panel { background: color-mix(in oklab, var(--popover) 86%, transparent); backdrop-filter: blur(18px) saturate(1.5) }`

/** A skin as the page's own sheet, made of checked values; empty for the usual look. */
export function skinSheet(skin: Skin): string {
  const tokens = Object.entries(tokensOf(skin)).map(([name, value]) => `${name}: ${value}`)
  return [
    // Both themes name their tokens once; this outweighs them.
    tokens.length > 0 && `:root:root { ${tokens.join('; ')} }`,
    skin.effects.glass && glass,
    !skin.effects.animations && still,
  ]
    .filter(Boolean)
    .join('\n')
}
