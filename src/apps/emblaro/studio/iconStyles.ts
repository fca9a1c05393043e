import type { LucideIcon } from 'lucide-react'
import { type CSSProperties, useState } from 'react'

/** An app as the studio shows it. */
export interface StudioApp {
  id: string
  name: string
  icon: LucideIcon
  brandColor: string
  /** Its colour as a ground, faintly. */
  brandBgColor?: string
}

/** The look of the apps' signs. */
export interface IconStyle {
  /** "none", "circle", "squircle" or another square. */
  backgroundShape: string
  backgroundFill: boolean
  /** In pixels. */
  cornerRadius: number
  /** "brand", "mono-dark", "mono-light" or another that has a colour of its own. */
  colorMode: string
  opacity: number
  strokeWidth: number
}

export const defaultIconStyle: IconStyle = {
  backgroundShape: 'squircle',
  backgroundFill: true,
  cornerRadius: 8,
  colorMode: 'brand',
  opacity: 1,
  strokeWidth: 1.6,
}

export interface StylePreset {
  id: string
  label: string
  config: Partial<IconStyle>
}

export const stylePresets: readonly StylePreset[] = [
  { id: 'usual', label: 'Usual', config: defaultIconStyle },
  {
    id: 'line',
    label: 'Fine lines',
    config: { backgroundShape: 'none', strokeWidth: 1.2, colorMode: 'brand', opacity: 1 },
  },
  {
    id: 'round',
    label: 'Round',
    config: { backgroundShape: 'circle', backgroundFill: true, strokeWidth: 1.8 },
  },
  {
    id: 'ink',
    label: 'Ink',
    config: { backgroundShape: 'square', cornerRadius: 4, colorMode: 'mono-light', strokeWidth: 2 },
  },
  { id: 'quiet', label: 'Quiet', config: { colorMode: 'gray', opacity: 0.8 } },
]

const modeColors: Record<string, string> = {
  'mono-dark': '#ffffff',
  'mono-light': '#171717',
  gray: '#737373',
}

export const colorModes = [
  { value: 'brand', label: 'Of the app' },
  { value: 'mono-light', label: 'Black' },
  { value: 'mono-dark', label: 'White' },
  { value: 'gray', label: 'Grey' },
]

/** The sign's own colour; none where it has that of its app. */
export const glyphColor = ({ colorMode }: IconStyle): string | undefined => modeColors[colorMode]

const cornerOf = ({ backgroundShape, cornerRadius }: IconStyle): string => {
  if (backgroundShape === 'circle') return '50%'
  return `${cornerRadius + (backgroundShape === 'squircle' ? 4 : 0)}px`
}

/** The ground that a sign stands on, if any. */
export function iconBackgroundStyle(
  style: IconStyle,
  brandBgColor: string | undefined,
): CSSProperties | undefined {
  if (style.backgroundShape === 'none' || !style.backgroundFill) return undefined
  const grounds: Record<string, string> = {
    'mono-dark': 'rgba(255,255,255,0.1)',
    'mono-light': 'rgba(0,0,0,0.06)',
  }
  return {
    borderRadius: cornerOf(style),
    background:
      grounds[style.colorMode] ??
      brandBgColor ??
      'color-mix(in srgb, var(--muted) 40%, transparent)',
  }
}

type PartialStyles = Readonly<Record<string, Partial<IconStyle>>>

/** The look of all signs together, and what differs for single ones. */
export function useIconStyles() {
  const [globalStyle, setGlobalStyle] = useState(defaultIconStyle)
  const [perIconOverrides, setOverrides] = useState<PartialStyles>({})
  const without = (held: PartialStyles, appId: string): PartialStyles =>
    Object.fromEntries(Object.entries(held).filter(([id]) => id !== appId))
  return {
    globalStyle,
    perIconOverrides,
    getStyleForIcon: (appId: string): IconStyle => ({ ...globalStyle, ...perIconOverrides[appId] }),
    updateGlobalStyle: (changed: Partial<IconStyle>) =>
      setGlobalStyle((held) => ({ ...held, ...changed })),
    updateIconStyle: (appId: string, changed: Partial<IconStyle>) =>
      setOverrides((held) => ({ ...held, [appId]: { ...held[appId], ...changed } })),
    resetIconStyle: (appId: string) => setOverrides((held) => without(held, appId)),
    applyPreset: ({ config }: StylePreset) => {
      setGlobalStyle((held) => ({ ...held, ...config }))
      setOverrides({})
    },
    resetAll: () => {
      setGlobalStyle(defaultIconStyle)
      setOverrides({})
    },
  }
}
