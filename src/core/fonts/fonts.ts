import { useEffect } from 'react'

/**
 * The fonts that people choose from for what they make: a slide, a form, a board, a brand. They come with the system, so
 * nobody outside learns who looks, and halls without a network show them, too. What is stored is a font's name.
 */
export interface Font {
  name: string
  kind: 'sans-serif' | 'serif' | 'cursive' | 'monospace'
  /** Its name in its own style sheet. */
  family: string
  load: () => Promise<unknown>
}

const font = (
  name: string,
  kind: Font['kind'],
  load: Font['load'],
  family = `${name} Variable`,
): Font => ({ name, kind, family, load })

/** Stands behind each of the others, which lack its letters. A browser fetches it with the first text that has them. */
const arabic = 'Noto Sans Arabic'

export const fonts: readonly Font[] = [
  font('Inter', 'sans-serif', () => import('@fontsource-variable/inter/wght.css')),
  font('Open Sans', 'sans-serif', () => import('@fontsource-variable/open-sans/wght.css')),
  font('Roboto', 'sans-serif', () => import('@fontsource-variable/roboto/wght.css')),
  font('Source Sans 3', 'sans-serif', () => import('@fontsource-variable/source-sans-3/wght.css')),
  font('IBM Plex Sans', 'sans-serif', () => import('@fontsource-variable/ibm-plex-sans/wght.css')),
  font('Work Sans', 'sans-serif', () => import('@fontsource-variable/work-sans/wght.css')),
  font('Nunito', 'sans-serif', () => import('@fontsource-variable/nunito/wght.css')),
  font('Montserrat', 'sans-serif', () => import('@fontsource-variable/montserrat/wght.css')),
  font('Outfit', 'sans-serif', () => import('@fontsource-variable/outfit/wght.css')),
  font(
    'Plus Jakarta Sans',
    'sans-serif',
    () => import('@fontsource-variable/plus-jakarta-sans/wght.css'),
  ),
  font('Space Grotesk', 'sans-serif', () => import('@fontsource-variable/space-grotesk/wght.css')),
  font('Poppins', 'sans-serif', () => import('./poppins.css'), 'Poppins'),
  font('Lato', 'sans-serif', () => import('./lato.css'), 'Lato'),
  // As wide as Calibri, in which most slides from elsewhere are set.
  font('Carlito', 'sans-serif', () => import('./carlito.css'), 'Carlito'),
  font('Merriweather', 'serif', () => import('@fontsource-variable/merriweather/wght.css')),
  font('Lora', 'serif', () => import('@fontsource-variable/lora/wght.css')),
  font('Playfair Display', 'serif', () => import('@fontsource-variable/playfair-display/wght.css')),
  font('Fraunces', 'serif', () => import('@fontsource-variable/fraunces/wght.css')),
  font('Caveat', 'cursive', () => import('@fontsource-variable/caveat/wght.css')),
  font('IBM Plex Mono', 'monospace', () => import('./ibm-plex-mono.css'), 'IBM Plex Mono'),
  font(arabic, 'sans-serif', () => import('@fontsource-variable/noto-sans-arabic/wght.css')),
]
const byName = new Map(fonts.map((each) => [each.name, each]))

/** A font's name as styles take it. One that isn't ours is looked for on the reader's own device. */
export function fontFamily(name: string): string {
  const known = byName.get(name)
  const names = [...new Set([known?.family ?? name, name, byName.get(arabic)!.family])]
  return [...names.map((each) => JSON.stringify(each)), known?.kind ?? 'sans-serif'].join(', ')
}

/** Brings fonts, and says when they are there: before a talk begins, or a picture is taken. */
export async function loadFonts(names: readonly string[]): Promise<void> {
  await Promise.all([
    byName.get(arabic)!.load(),
    ...names.map(async (name) => {
      const known = byName.get(name)
      if (!known) return
      await known.load()
      const looks = ['400', '700'].map((weight) => `${weight} 1em ${JSON.stringify(known.family)}`)
      // Other alphabets come with the first text that has them: each of their files has the blank, which is the usual sample.
      await Promise.all(looks.map((look) => document.fonts.load(look, 'a')))
    }),
  ])
}

/** Has the fonts brought that a screen shows. Until they come, its texts stand in another one. */
export function useFonts(names: readonly string[]): void {
  const list = names.join()
  useEffect(() => {
    // Without them the texts can be read all the same.
    loadFonts(list.split(',')).catch(() => {})
  }, [list])
}
