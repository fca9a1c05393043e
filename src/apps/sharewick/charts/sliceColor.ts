import type { Slice } from './slices.ts'

const steps = 10
const grey = (strength: number) =>
  `color-mix(in oklab, var(--muted-foreground) ${strength}%, var(--card))`

/**
 * The accent and its neighbours around the colour wheel, equally light, so that no holder looks
 * more important than another; a second round is lighter. What is no single holder's is grey.
 */
export function sliceColor(
  { isPool, isRest }: Pick<Slice, 'isPool' | 'isRest'>,
  position: number,
): string {
  if (isPool) return grey(35)
  if (isRest) return grey(70)
  const lightness = 0.12 + Math.floor(position / steps) * 0.14
  const turn = (position % steps) * (360 / steps)
  return `oklch(from var(--chart-1) calc(l + ${lightness}) 0.125 calc(h - ${turn}))`
}
