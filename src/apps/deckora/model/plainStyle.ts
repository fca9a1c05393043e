/** What a style may call: nothing of it fetches anything. */
const harmless = new Set([
  'rgb',
  'rgba',
  'hsl',
  'hsla',
  'oklch',
  'oklab',
  'linear-gradient',
  'radial-gradient',
  'conic-gradient',
  'repeating-linear-gradient',
  'repeating-radial-gradient',
  'blur',
  'brightness',
  'contrast',
  'saturate',
  'grayscale',
  'sepia',
  'invert',
  'hue-rotate',
  'drop-shadow',
  'opacity',
])

/**
 * A colour, gradient, shadow or filter as it may be put on the page. Slides come from files and from colleagues, and an
 * address in a style would tell its owner who looks, and when.
 */
export function plainStyle(value: unknown): string | undefined {
  if (typeof value !== 'string' || value.length > 1000) return undefined
  if (!/^[\w\s#.,%()/+*-]+$/.test(value)) return undefined
  const calls = [...value.matchAll(/([\w-]*)\s*\(/g)]
  return calls.every(([, name]) => harmless.has(name!.toLowerCase())) ? value : undefined
}

export const colorOf = (value: unknown, fallback: string): string => plainStyle(value) ?? fallback

/** Where one colour has to do: that with which a gradient begins. */
export const firstColor = (fill: string): string =>
  fill.includes('gradient') ? (/#[\da-f]{3,8}/i.exec(fill)?.[0] ?? '#3B82F6') : fill
