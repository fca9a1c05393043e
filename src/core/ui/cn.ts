import { type ClassValue, clsx } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

// The sizes and shadows that the theme adds; unknown to the merger, it would take them for colours.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['2xs'],
      shadow: ['raised', 'popover', 'dialog'],
      animate: ['appear', 'appear-late', 'shimmer', 'sweep', 'rise', 'draw', 'grow', 'pop'],
    },
  },
})

/** Joins class names; a later utility overrides an earlier one of the same group. */
export function cn(...classes: ClassValue[]): string {
  return merge(clsx(classes))
}
