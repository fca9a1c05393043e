import { shadeNames, shadeOf } from '#core/ui/shades.ts'

/** The backgrounds that a callout can have, in the order in which they are offered. */
export const calloutColors = ['default', ...shadeNames.filter((name) => name !== 'gray')] as const

/** What a callout's background is mixed from; a name that isn't in the palette counts as the first. */
export const calloutShade = (color: unknown): string =>
  calloutColors.some((name) => name === color) && color !== 'default'
    ? shadeOf(String(color))
    : 'var(--input)'
