/*
 * Gathers the distinct pictures of a deck, loads them together with its fonts, and resolves when
 * all have settled or the patience has run out, whichever is first. A picture that fails does not
 * reject the result, so the show can start regardless.
 */
import { loadFonts } from '#core/fonts/fonts.ts'
import { readText } from '#lib/read.ts'
import { slideFonts } from '../elements/slideFonts.ts'
import type { SlideElement } from '../model/slide.ts'
import type { DeckTheme } from '../model/theme.ts'
import { slidePictureAddress } from '../records/pictures.ts'
import type { Slide } from '../records/slides.ts'

/** Nobody waits longer; what is still missing comes later. */
const patience = 8000

/** Brings all pictures and fonts of a deck. */
export async function prepareShow(slides: readonly Slide[], theme: DeckTheme): Promise<void> {
  const pictures = new Set<string>()
  const visit = ({ content }: SlideElement) => {
    const src = readText(content.src, '')
    if (src) pictures.add(src)
    // Elements inside others carry pictures too, at whatever depth.
    if (Array.isArray(content.children)) content.children.forEach(visit)
  }
  for (const { elements, background } of slides) {
    elements.forEach(visit)
    if (background?.type === 'image') pictures.add(background.value)
  }
  const all = [
    loadFonts(slideFonts(slides, theme)),
    ...[...pictures].map(async (stored) => {
      const address = await slidePictureAddress(stored)
      if (!address) return
      const picture = new Image()
      // Set before src, because assigning src starts the request.
      picture.crossOrigin = 'anonymous'
      picture.src = address
      // Waits until the picture can be painted, not just for its download.
      await picture.decode()
    }),
  ]
  const late = new Promise((done) => setTimeout(done, patience))
  await Promise.race([Promise.allSettled(all), late])
}
