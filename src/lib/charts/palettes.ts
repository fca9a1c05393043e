import type { ChartConfig } from './chartConfig.ts'

interface Palette {
  key: string
  label: string
  colors: readonly string[]
}

/**
 * Every colour stands out from the light and from the dark surface. Those of the first palette can all be
 * told from each other, by people who confuse red and green as well.
 */
export const palettes: readonly Palette[] = [
  {
    key: 'default',
    label: 'Standard',
    colors: [
      '#6969d2',
      '#c33c00',
      '#0096b4',
      '#f0691e',
      '#a53c87',
      '#00a52d',
      '#b478e1',
      '#00782d',
    ],
  },
  { key: 'ocean', label: 'Ocean', colors: ['#1f6fb5', '#2a9aa6', '#5b93cf', '#147a72', '#6a6fd8'] },
  {
    key: 'sunset',
    label: 'Sunset',
    colors: ['#b3541e', '#dc7637', '#a8483f', '#b97f12', '#8a5a9e'],
  },
  { key: 'slate', label: 'Slate', colors: ['#4d6a8f', '#7f93ad', '#5d7f6f', '#8d7f9f', '#9b8468'] },
]

/** What people choose colours of their own from. */
export const presetColors = palettes[0]!.colors

export const mostCustomColors = 8

export function chartPalette({
  customColors,
  colorScheme,
}: Pick<ChartConfig, 'customColors' | 'colorScheme'>): readonly string[] {
  if (customColors?.length) return customColors
  return (palettes.find(({ key }) => key === colorScheme) ?? palettes[0]!).colors
}

export const paletteColor = (palette: readonly string[], position: number): string =>
  palette[position % palette.length]!
