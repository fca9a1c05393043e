/** How icons are named: "mdi:home", where the variants of one icon differ by the end of the name. */

export const iconStyles = ['auto', 'outline', 'solid', 'duotone', 'monochrome'] as const
export type IconStyle = (typeof iconStyles)[number]

/**
 * The second colour can stand without the first.
 */
export interface NamedIcon {
  iconName: string
  primaryColor?: string
  secondaryColor?: string
}

/** A colour alone: another value, such as an address, could make the page fetch something. */
const isColor = (text: string | undefined): text is string =>
  /^(#[\da-f]{3,8}|[a-z]+|(rgb|hsl|hwb|lab|lch|oklab|oklch)a?\([\d\s.,%/a-z-]*\))$/i.test(
    text ?? '',
  )

/** A named icon with the colours that it carries, as in "mdi:home|#3B82F6|#BFDBFE"; nothing for any other text. */
export function readNamedIcon(value: string): NamedIcon | undefined {
  // A part that isn't a colour is left out while the name is kept: "mdi:home||#BFDBFE" gives only
  // a secondary colour.
  const [iconName = '', primaryColor, secondaryColor] = value.split('|')
  // Lower-case letters and digits in parts joined by single hyphens, with exactly one colon. An
  // emoji or a bare word such as "folder" fails here.
  if (!/^[a-z\d]+(-[a-z\d]+)*:[a-z\d]+(-[a-z\d]+)*$/.test(iconName)) return undefined
  return {
    iconName,
    ...(isColor(primaryColor) && { primaryColor }),
    ...(isColor(secondaryColor) && { secondaryColor }),
  }
}

/**
 * The reverse of readNamedIcon. Only bars at the end are dropped, so "mdi:home||" becomes
 * "mdi:home", while a lone secondary colour keeps both bars and with them its place.
 */
export const writeNamedIcon = ({ iconName, primaryColor, secondaryColor }: NamedIcon): string =>
  [iconName, primaryColor ?? '', secondaryColor ?? ''].join('|').replace(/\|+$/, '')

/**
 * Splits at the first colon. A text without one gives two empty parts, which callers take as no
 * icon name.
 */
export const splitIconName = (name: string): [prefix: string, own: string] => {
  const at = name.indexOf(':')
  return at < 0 ? ['', ''] : [name.slice(0, at), name.slice(at + 1)]
}

/** What a collection puts at the end of a name for each style, the usual one first. */
const suffixes: Record<
  Exclude<IconStyle, 'auto'>,
  Record<string, string[]> & { default: string[] }
> = {
  outline: {
    default: ['-outline', '-line', '-regular'],
    'material-symbols': ['-outline'],
    mdi: ['-outline'],
    heroicons: ['-outline', ''],
    tabler: [''],
    lucide: [''],
    ph: ['-light', ''],
    ri: ['-line'],
    iconoir: [''],
  },
  solid: {
    default: ['-solid', '-filled', '-fill', '-bold'],
    'material-symbols': ['-rounded', ''],
    mdi: [''],
    heroicons: ['-solid', '-20-solid'],
    tabler: ['-filled'],
    lucide: [''],
    ph: ['-fill', '-bold'],
    ri: ['-fill'],
    iconoir: ['-solid'],
  },
  duotone: {
    default: ['-duotone', '-twotone', '-two-tone'],
    'material-symbols': ['-twotone'],
    ph: ['-duotone'],
  },
  monochrome: { default: [''] },
}

/**
 * Taken off the end of a name before another style's ending is put on.
 */
const endings = [
  '-outline',
  '-solid',
  '-filled',
  '-fill',
  '-line',
  '-regular',
  '-bold',
  '-duotone',
  '-twotone',
]

/**
 * The collection's own row, or the default one. Object.hasOwn keeps a prefix such as "constructor"
 * from finding something that every object inherits.
 */
function suffixesOf(prefix: string, style: Exclude<IconStyle, 'auto'>): string[] {
  const row = suffixes[style] ?? suffixes.outline
  return Object.hasOwn(row, prefix) ? row[prefix]! : row.default
}

/** The name of the icon in the style that somebody likes to see. The collection may not have drawn it. */
export function resolveIconStyle(name: string, style: IconStyle, preferFilled: boolean): string {
  // Expects a full name with its colon. The result is put together by rule and looked up nowhere,
  // so the caller needs something to fall back on. With 'auto' and no wish for filled icons the
  // name stays as it is.
  if (style === 'auto' && !preferFilled) return name
  const [prefix] = splitIconName(name)
  const base = endings.reduce((rest, ending) => rest.replace(new RegExp(`${ending}$`), ''), name)
  const [, own] = splitIconName(base)
  const named = (suffix: string) => `${prefix}:${own}${suffix}`
  // Takes the first solid name that differs from the given one: "mdi:home-outline" leads to
  // "mdi:home", while "mdi:home" has no other candidate and stays.
  if (style === 'auto') {
    return (
      suffixesOf(prefix, 'solid')
        .map(named)
        .find((candidate) => candidate !== name) ?? name
    )
  }
  // Only the first ending of the row counts here: "mdi:home" as outline becomes
  // "mdi:home-outline", and "tabler:star-filled" becomes "tabler:star". "lucide:star" as duotone
  // uses the default row and becomes "lucide:star-duotone".
  return named(suffixesOf(prefix, style)[0] ?? '')
}

type VariantName = 'Outline' | 'Solid' | 'Filled'

/**
 * An empty ending means that the plain name is that variant; a variant left out isn't offered for
 * the collection.
 */
const variantSuffixes: Record<string, Partial<Record<VariantName, string>>> = {
  heroicons: { Outline: '', Solid: '-solid' },
  iconoir: { Outline: '', Solid: '-solid' },
  'material-symbols': { Outline: '-outline', Filled: '' },
  mdi: { Outline: '-outline', Solid: '' },
  ph: { Outline: '', Filled: '-fill' },
  ri: { Outline: '-line', Filled: '-fill' },
  tabler: { Outline: '', Filled: '-filled' },
}

/**
 * Takes off one ending at most, and only at the very end of the name.
 */
const withoutStyle = (own: string) => own.replace(/-(solid|fill|filled|outline|duotone)$/, '')

/**
 * Lists the variants that a collection's naming allows, without checking that they were drawn.
 * "ph:star-fill" has the base "ph:star" and the variants Outline "ph:star" and Filled
 * "ph:star-fill". A name without a colon, or from a collection that isn't in the table, comes back
 * as its own base with no variants.
 */
export function getIconVariants(name: string): {
  base: string
  variants: { name: VariantName; icon: string }[]
} {
  const [prefix, own] = splitIconName(name)
  const known = Object.hasOwn(variantSuffixes, prefix) ? variantSuffixes[prefix] : undefined
  if (!own || !known) return { base: name, variants: [] }
  const base = `${prefix}:${withoutStyle(own)}`
  const variants = (['Outline', 'Solid', 'Filled'] as const).flatMap((variant) => {
    const suffix = known[variant]
    // Compared with undefined, because an empty ending is a valid one and a test for truth would
    // lose it.
    return suffix === undefined ? [] : [{ name: variant, icon: base + suffix }]
  })
  return { base, variants }
}

/** Words that people use for one and the same thing. */
const kin = [
  ['home', 'house', 'building', 'cottage'],
  ['user', 'person', 'account', 'people', 'profile', 'avatar'],
  ['settings', 'gear', 'cog', 'preferences', 'sliders', 'tune'],
  ['search', 'magnifying', 'magnify', 'find', 'zoom'],
  ['mail', 'email', 'envelope', 'inbox', 'letter'],
  ['bell', 'notification', 'alarm', 'alert'],
  ['calendar', 'event', 'schedule', 'date'],
  ['file', 'document', 'page', 'paper', 'note'],
  ['folder', 'directory', 'archive'],
  ['star', 'favorite', 'bookmark', 'heart'],
  ['money', 'cash', 'coin', 'dollar', 'wallet', 'bank', 'currency'],
  ['chart', 'graph', 'analytics', 'trending', 'stats'],
  ['phone', 'call', 'mobile', 'smartphone'],
  ['chat', 'message', 'comment', 'bubble'],
  ['lock', 'security', 'shield', 'key'],
  ['trash', 'delete', 'remove', 'bin'],
  ['edit', 'pencil', 'pen', 'write'],
  ['image', 'photo', 'picture', 'camera'],
  ['video', 'film', 'movie', 'play'],
  ['music', 'audio', 'sound', 'speaker'],
  ['map', 'location', 'pin', 'place', 'navigation'],
  ['cart', 'shop', 'store', 'bag', 'basket'],
  ['clock', 'time', 'watch', 'timer', 'history'],
  ['cloud', 'weather', 'rain', 'sun'],
  ['car', 'truck', 'vehicle', 'transport', 'bus'],
  ['rocket', 'launch', 'launchpad'],
  ['light', 'bulb', 'lamp', 'idea'],
  ['code', 'terminal', 'developer', 'brackets'],
  ['link', 'chain', 'attach', 'clip'],
  ['download', 'upload', 'export', 'import'],
]

/** Icons of a similar meaning, at most eight. */
export function findSimilarIcons(name: string, candidates: readonly string[]): string[] {
  const own = withoutStyle(splitIconName(name)[1].toLowerCase())
  if (!own) return []
  // A group counts as soon as one of its words occurs anywhere in the name, and then all its words
  // are sought. "home-heart" brings in both the group of "home" and that of "star". Without a
  // group nothing can match, and the result is empty.
  const words = kin.filter((group) => group.some((word) => own.includes(word))).flat()
  // A set, so a candidate listed twice takes up one of the eight places only. The order is that of
  // the candidates, not one of likeness.
  const found = new Set<string>()
  for (const candidate of candidates) {
    if (found.size === 8) break
    const other = withoutStyle(splitIconName(candidate)[1].toLowerCase())
    // Only the very same name is left out: for "mdi:home", both "mdi:home-outline" and "mdi:house"
    // can be found.
    if (candidate !== name && words.some((word) => other.includes(word))) found.add(candidate)
  }
  return [...found]
}
