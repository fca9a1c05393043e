/*
 * Collects, sorted and without duplicates, the names of the fonts to load before slides are drawn:
 * Inter, the theme's, and those of elements and the children nested in them.
 */
import type { SlideElement } from '../model/slide.ts'
import type { DeckTheme } from '../model/theme.ts'
import { fontOf } from './textStyle.ts'

/** The fonts in which slides are written. */
export function slideFonts(
  slides: Iterable<{ elements: readonly SlideElement[] }>,
  theme?: DeckTheme,
): string[] {
  const names = new Set(['Inter', ...(theme ? Object.values(theme.fonts) : [])])
  const visit = ({ style, content }: SlideElement) => {
    names.add(fontOf(style))
    if (Array.isArray(content.children)) content.children.forEach(visit)
  }
  for (const { elements } of slides) elements.forEach(visit)
  return [...names].toSorted()
}
