import { type shadeNames, shadeOf } from '#core/ui/shades.ts'

/** The colours of views, tags and macros, by the names under which they are stored. */
export const colorChoices = [
  { name: 'violet', label: 'Violet' },
  { name: 'blue', label: 'Blue' },
  { name: 'green', label: 'Green' },
  { name: 'yellow', label: 'Yellow' },
  { name: 'orange', label: 'Orange' },
  { name: 'red', label: 'Red' },
  { name: 'pink', label: 'Pink' },
  { name: 'gray', label: 'Gray' },
] as const

/** Of a name that isn't among them, violet's. */
export const colorOf = (name: string): string =>
  shadeOf(
    name !== 'violet' && colorChoices.some((choice) => choice.name === name) ? name : 'purple',
  )

type Shade = (typeof shadeNames)[number]

export const statusColors: Partial<Record<string, Shade>> = {
  new: 'blue',
  open: 'yellow',
  pending: 'orange',
  on_hold: 'gray',
  resolved: 'green',
}

export const priorityColors: Partial<Record<string, Shade>> = {
  medium: 'blue',
  high: 'yellow',
  urgent: 'orange',
  critical: 'red',
}

/** A wash of a colour with letters that can be read on it, in light and dark. */
export const washOf = (shade: Shade | undefined) =>
  shade && {
    background: `color-mix(in oklab, ${shadeOf(shade)} 18%, transparent)`,
    color: `color-mix(in oklab, ${shadeOf(shade)} 35%, var(--foreground))`,
  }
