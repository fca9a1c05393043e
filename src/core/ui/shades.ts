/** The colours that people give to tags, choices and notes, by the names under which they are stored. */
export const shadeNames = [
  'gray',
  'brown',
  'orange',
  'yellow',
  'green',
  'blue',
  'purple',
  'pink',
  'red',
] as const

const shades: Record<string, string> = {
  gray: 'oklch(0.6 0.01 268)',
  brown: 'oklch(0.58 0.07 50)',
  orange: 'oklch(0.7 0.16 55)',
  yellow: 'oklch(0.8 0.15 90)',
  green: 'oklch(0.68 0.15 150)',
  blue: 'oklch(0.62 0.16 255)',
  purple: 'oklch(0.6 0.17 300)',
  pink: 'oklch(0.68 0.17 350)',
  red: 'oklch(0.63 0.2 25)',
}

const freeColor = /^(?:#[\da-f]{3,8}|hsl\([\d\s.,%/]+\))$/i

/** The shade for a stored colour: one of the names, or a colour that somebody chose freely. */
export const shadeOf = (color: string): string =>
  shades[color] ?? (freeColor.test(color) ? color : shades.gray!)
