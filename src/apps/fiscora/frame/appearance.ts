import { useLayoutEffect, useMemo } from 'react'
import { readStored } from '#core/frame/useStoredValue.ts'
import { accentTokens } from '#core/theme/accentTokens.ts'
import { useTheme } from '#core/theme/ThemeProvider.tsx'
import { isObject, readBoolean, readNumber, readObject, readOneOf } from '#lib/read.ts'
import type { FinanceCompany } from './companies.ts'

/** Where this device keeps the appearance that counts while there is no company. */
export const appearanceKey = 'fiscora-appearance'

export const defaultAccent = '#16a34a'

/** The colour as "#rrggbb", or the product's own for anything that is none. */
function readAccent(value: unknown): string {
  const text = typeof value === 'string' ? value.trim().toLowerCase() : ''
  if (/^#[0-9a-f]{6}$/.test(text)) return text
  return /^#[0-9a-f]{3}$/.test(text) ? text.replace(/[0-9a-f]/g, '$&$&') : defaultAccent
}

/** A stored appearance, made whole. */
export function readAppearance(stored: unknown) {
  const from = readObject(stored)
  return {
    theme: readOneOf(from.theme, ['system', 'light', 'dark'], 'system'),
    accent: readAccent(from.accent),
    font_scale: Math.min(150, Math.max(75, readNumber(from.font_scale, 100))),
    density: readOneOf(from.density, ['comfortable', 'cozy', 'compact'], 'cozy'),
    animation: readOneOf(from.animation, ['full', 'reduced', 'off'], 'full'),
    sidebar_default: readOneOf(from.sidebar_default, ['expanded', 'collapsed'], 'expanded'),
    sidebar_show_numbers: readBoolean(from.sidebar_show_numbers, true),
    topbar_show_search: readBoolean(from.topbar_show_search, true),
    topbar_show_ai: readBoolean(from.topbar_show_ai, true),
    topbar_show_notifications: readBoolean(from.topbar_show_notifications, true),
    topbar_show_currency: readBoolean(from.topbar_show_currency, true),
  }
}
export type Appearance = ReturnType<typeof readAppearance>

const channels = (hex: string) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16))

/** The shade under the pointer: a seventh darker. */
const hoverOf = (hex: string) =>
  `#${channels(hex)
    .map((channel) =>
      Math.round(channel * 0.86)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`

/** "142 76% 36%" */
function hslOf(hex: string): string {
  const [r = 0, g = 0, b = 0] = channels(hex).map((channel) => channel / 255)
  const high = Math.max(r, g, b)
  const range = high - Math.min(r, g, b)
  const light = high - range / 2
  const turn =
    range === 0
      ? 0
      : high === r
        ? ((g - b) / range + 6) % 6
        : high === g
          ? (b - r) / range + 2
          : (r - g) / range + 4
  const saturation = range === 0 ? 0 : range / (1 - Math.abs(2 * light - 1))
  return `${Math.round(turn * 60)} ${Math.round(saturation * 100)}% ${Math.round(light * 100)}%`
}

function stylesOf({ accent, font_scale }: Appearance): Record<string, string> {
  return {
    '--fiscora-accent': accent,
    '--fiscora-accent-hover': hoverOf(accent),
    '--fiscora-accent-rgb': channels(accent).join(' '),
    '--fiscora-accent-hsl': hslOf(accent),
    '--fiscora-accent-foreground': '255 255 255',
    '--fiscora-font-scale': String(font_scale / 100),
    ...accentTokens(accent),
  }
}

const shown = (flag: boolean) => (flag ? 'visible' : 'hidden')

const marksOf = (appearance: Appearance): Record<string, string> => ({
  'data-fiscora-density': appearance.density,
  'data-fiscora-animation': appearance.animation,
  'data-fiscora-sidebar-numbers': shown(appearance.sidebar_show_numbers),
  'data-fiscora-topbar-search': shown(appearance.topbar_show_search),
  'data-fiscora-topbar-ai': shown(appearance.topbar_show_ai),
  'data-fiscora-topbar-notifications': shown(appearance.topbar_show_notifications),
  'data-fiscora-topbar-currency': shown(appearance.topbar_show_currency),
})

/** Writes the appearance to the document. Returns how to take it back, for whoever leaves the app. */
export function applyAppearance(appearance: Appearance): () => void {
  const root = document.documentElement
  const styles = Object.entries(stylesOf(appearance))
  const marks = Object.entries(marksOf(appearance))
  for (const [name, value] of styles) root.style.setProperty(name, value)
  for (const [name, value] of marks) root.setAttribute(name, value)
  return () => {
    for (const [name] of styles) root.style.removeProperty(name)
    for (const [name] of marks) root.removeAttribute(name)
  }
}

/** Shows the app as its company likes it, for as long as the app is open. */
export function useAppearance(company: FinanceCompany | null): Appearance {
  const { lendTheme, isChosen } = useTheme()
  const own = readObject(company?.settings).appearance
  const stored = isObject(own) ? own : readStored(appearanceKey)
  const text = JSON.stringify(stored ?? null)
  const appearance = useMemo(() => readAppearance(JSON.parse(text)), [text])
  useLayoutEffect(() => applyAppearance(appearance), [appearance])

  // A company that never chose a theme leaves everyone with their own, where they have one.
  const theme = text === 'null' && isChosen ? undefined : appearance.theme
  useLayoutEffect(() => {
    lendTheme(theme)
    return () => lendTheme(undefined)
  }, [theme, lendTheme])
  return appearance
}
