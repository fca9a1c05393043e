import { readObject } from '#lib/read.ts'
import { contrastOf, darkenColor, lightenColor } from './colors.ts'
import type { SlideBackground, SlideElement, Values } from './slide.ts'

export interface DeckTheme {
  colors: Record<ThemeColor, string>
  fonts: { heading: string; body: string }
}

export const themeColors = ['primary', 'secondary', 'accent', 'background', 'text'] as const
export type ThemeColor = (typeof themeColors)[number]

/** What an element has that says nothing else. */
export const defaultTheme: DeckTheme = {
  colors: {
    primary: '#3B82F6',
    secondary: '#1E293B',
    accent: '#F59E0B',
    background: '#FFFFFF',
    text: '#0F172A',
  },
  fonts: { heading: 'Inter', body: 'Inter' },
}

/** A font's name without what would end a style. */
export const sanitizeFontName = (name: string): string =>
  name
    .replace(/[{};<>\\]/g, '')
    .trim()
    .slice(0, 100)

const filled = (values: Values) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => typeof value === 'string'))

/** A stored theme with all that it leaves open. */
export function completeTheme(stored: unknown): DeckTheme {
  const { colors, fonts } = readObject(stored)
  return {
    colors: { ...defaultTheme.colors, ...filled(readObject(colors)) },
    fonts: { ...defaultTheme.fonts, ...filled(readObject(fonts)) },
  }
}

export interface ThemeChange {
  colors?: Partial<DeckTheme['colors']>
  fonts?: Partial<DeckTheme['fonts']>
}

export function changedTheme(theme: DeckTheme, { colors, fonts }: ThemeChange): DeckTheme {
  return {
    colors: { ...theme.colors, ...colors },
    fonts: fonts
      ? {
          heading: sanitizeFontName(fonts.heading ?? theme.fonts.heading),
          body: sanitizeFontName(fonts.body ?? theme.fonts.body),
        }
      : theme.fonts,
  }
}

/** Names that stand for a theme's colours in diagrams and templates. */
export function buildThemeTokens({ colors }: DeckTheme): Record<string, string> {
  const { primary, secondary, accent, text, background } = colors
  return {
    $primary: primary,
    $primaryLight: lightenColor(primary, 0.15),
    $primaryDark: darkenColor(primary, 0.15),
    $secondary: secondary,
    $accent: accent,
    $accentLight: lightenColor(accent, 0.15),
    $muted: '#94A3B8',
    $mutedDark: '#64748B',
    $text: text,
    $textLight: lightenColor(text, 0.35),
    $textOnPrimary: '#ffffff',
    $bgDark: darkenColor(background, 0.85),
    $connector: '#64748B',
    $success: '#10B981',
    $danger: '#EF4444',
    $warning: '#F59E0B',
  }
}

/** Every text within a value, changed. */
export function withTexts(value: unknown, change: (text: string, key: string) => string): unknown {
  const visit = (part: unknown, key: string): unknown => {
    if (typeof part === 'string') return change(part, key)
    if (Array.isArray(part)) return part.map((item) => visit(item, key))
    if (part && typeof part === 'object') {
      return Object.fromEntries(
        Object.entries(part).map(([name, item]) => [name, visit(item, name)]),
      )
    }
    return part
  }
  return visit(value, '')
}

/** What people read; a colour's digits in it are theirs. */
const words = new Set(['text', 'html', 'label', 'labels', 'code', 'rows', 'url', 'src', 'alt'])
const hex = /#[\da-f]{6}\b/gi
const written = new Set(['text', 'shape', 'table', 'chart'])

interface Themed {
  elements: readonly SlideElement[]
  background: SlideBackground | null
}

/** A slide in a new theme: what bore a colour or a font of the old one bears that of the new one. */
export function rethemed<S extends Themed>(slide: S, before: DeckTheme, after: DeckTheme): S {
  const [was, is] = [buildThemeTokens(before), buildThemeTokens(after)]
  const colors = new Map<string, string>()
  // The plain colours count before those that are made of them, and what every theme has stays.
  for (const name of ['$background', ...Object.keys(was)]) {
    const from = name === '$background' ? before.colors.background : was[name]!
    const to = name === '$background' ? after.colors.background : is[name]!
    if (!colors.has(from.toLowerCase())) colors.set(from.toLowerCase(), to)
  }
  const recolored = (text: string) =>
    text.replace(hex, (color) => colors.get(color.toLowerCase()) ?? color)
  const fontOf = (font: string, isHeading: boolean) => {
    const { heading, body } = before.fonts
    if (heading === body && font === heading) return after.fonts[isHeading ? 'heading' : 'body']
    return font === heading ? after.fonts.heading : font === body ? after.fonts.body : font
  }
  // Somebody's own grey, which a dark ground would swallow.
  const seen = (color: unknown) =>
    typeof color === 'string' &&
    contrastOf(color, before.colors.background) >= 3 &&
    contrastOf(color, after.colors.background) < 3
      ? after.colors.text
      : color
  const change = (element: SlideElement): SlideElement => {
    const { content, style } = element
    const { children, ...own } = content
    const isHeading = own.level === 'h1' || own.level === 'h2'
    // What names no font is written in the usual one.
    const font = written.has(element.type) && { fontFamily: defaultTheme.fonts.body }
    const next = withTexts({ ...font, ...style }, (text, key) =>
      key === 'fontFamily' ? fontOf(text, isHeading) : recolored(text),
    ) as Values
    return {
      ...element,
      content: {
        ...(withTexts(own, (text, key) => (words.has(key) ? text : recolored(text))) as Values),
        ...(Array.isArray(children) && { children: children.map(change) }),
      },
      style: {
        ...next,
        ...(next.color !== undefined && !next.backgroundColor && { color: seen(next.color) }),
      },
    }
  }
  // A slide without a ground of its own is white, and follows a theme that was.
  const isBare = !slide.background && /^#f{6}$/i.test(before.colors.background)
  const background: SlideBackground | null =
    isBare && !/^#f{6}$/i.test(after.colors.background)
      ? { type: 'solid', value: before.colors.background }
      : slide.background
  return {
    ...slide,
    elements: slide.elements.map(change),
    background:
      background && background.type !== 'image'
        ? { ...background, value: recolored(background.value) }
        : background,
  }
}
