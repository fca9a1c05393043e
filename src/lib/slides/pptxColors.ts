import type { XmlNode } from './xml.ts'

/** The colours of a theme by their names, and what a master calls them. */
export interface ColorScheme {
  colors: ReadonlyMap<string, string>
  map: ReadonlyMap<string, string>
}

type Rgb = [number, number, number]

const toHex = (rgb: Rgb) =>
  `#${rgb
    .map((part) =>
      Math.round(Math.min(255, Math.max(0, part)))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`
const toRgb = (hex: string): Rgb =>
  [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as Rgb

/** A colour made lighter or darker as files say it: by its lightness. */
function withLightness(rgb: Rgb, change: (lightness: number) => number): Rgb {
  const [r, g, b] = rgb.map((part) => part / 255) as Rgb
  const [most, least] = [Math.max(r, g, b), Math.min(r, g, b)]
  const span = most - least
  const lightness = (most + least) / 2
  const saturation = span === 0 ? 0 : span / (1 - Math.abs(2 * lightness - 1))
  const hue =
    span === 0
      ? 0
      : most === r
        ? ((g - b) / span + 6) % 6
        : most === g
          ? (b - r) / span + 2
          : (r - g) / span + 4
  const next = Math.min(1, Math.max(0, change(lightness)))
  const chroma = (1 - Math.abs(2 * next - 1)) * saturation
  const between = chroma * (1 - Math.abs((hue % 2) - 1))
  const bands: Rgb[] = [
    [chroma, between, 0],
    [between, chroma, 0],
    [0, chroma, between],
    [0, between, chroma],
    [between, 0, chroma],
    [chroma, 0, between],
  ]
  return bands[Math.floor(hue) % 6]!.map((part) => (part + next - chroma / 2) * 255) as Rgb
}

const presets: Record<string, string> = {
  black: '#000000',
  white: '#ffffff',
  red: '#ff0000',
  green: '#008000',
  blue: '#0000ff',
  yellow: '#ffff00',
  gray: '#808080',
  orange: '#ffa500',
}

/** The colour that an element names, as a style takes it. `own` is what "phClr" stands for. */
export function readColor(
  holder: XmlNode | undefined,
  { colors, map }: ColorScheme,
  own?: string,
): string | undefined {
  const node = holder?.children.find(({ name }) => /Clr$/.test(name))
  if (!node) return undefined
  const value = node.attr('val') ?? ''
  const base =
    node.name === 'srgbClr'
      ? `#${value}`
      : node.name === 'sysClr'
        ? `#${node.attr('lastClr') ?? (value === 'window' ? 'ffffff' : '000000')}`
        : node.name === 'schemeClr'
          ? value === 'phClr'
            ? own
            : colors.get(map.get(value) ?? value)
          : presets[value]
  if (!base || !/^#[\da-f]{6}/i.test(base)) return undefined
  let rgb = toRgb(base)
  let alpha = base.length === 9 ? Number.parseInt(base.slice(7), 16) / 255 : 1
  for (const change of node.children) {
    const share = (change.number('val') ?? 100_000) / 100_000
    if (change.name === 'lumMod') rgb = withLightness(rgb, (lightness) => lightness * share)
    else if (change.name === 'lumOff') rgb = withLightness(rgb, (lightness) => lightness + share)
    else if (change.name === 'shade') rgb = rgb.map((part) => part * share) as Rgb
    else if (change.name === 'tint')
      rgb = rgb.map((part) => part * share + 255 * (1 - share)) as Rgb
    else if (change.name === 'alpha') alpha = share
  }
  const digits = Math.round(alpha * 255)
    .toString(16)
    .padStart(2, '0')
  return toHex(rgb) + (alpha < 1 ? digits : '')
}

/** A colour or a gradient; "none" for nothing, and undefined where nothing is said. */
export function readFill(
  holder: XmlNode | undefined,
  scheme: ColorScheme,
  own?: string,
): string | undefined {
  for (const node of holder?.children ?? []) {
    if (node.name === 'noFill') return 'none'
    if (node.name === 'solidFill') return readColor(node, scheme, own)
    if (node.name === 'pattFill') return readColor(node.at('fgClr'), scheme, own)
    if (node.name !== 'gradFill') continue
    const stops = (node.at('gsLst')?.all('gs') ?? [])
      .map((stop) => ({
        at: (stop.number('pos') ?? 0) / 1000,
        color: readColor(stop, scheme, own),
      }))
      .filter(({ color }) => color)
      .toSorted((a, b) => a.at - b.at)
    if (!stops.length) return undefined
    const list = stops.map(({ at, color }) => `${color} ${at}%`).join(', ')
    if (node.at('path')) {
      const inner = node.at('path', 'fillToRect')
      const middle = (from: string, to: string) =>
        Math.round(((inner?.number(from) ?? 0) + 100_000 - (inner?.number(to) ?? 0)) / 2000)
      return `radial-gradient(circle at ${middle('l', 'r')}% ${middle('t', 'b')}%, ${list})`
    }
    return `linear-gradient(${Math.round((node.at('lin')?.number('ang') ?? 0) / 60_000) + 90}deg, ${list})`
  }
  return undefined
}
