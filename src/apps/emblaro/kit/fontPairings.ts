/** Two fonts that go together, as the catalogue of web fonts spells them. */
export interface FontPairing {
  /** In a word or two. */
  mood: string
  /**
   * The bare family name, which goes into the address of the fonts. The css fields hold the quoted
   * name with its fallback.
   */
  display: string
  body: string
  cssDisplay: string
  cssBody: string
}

/** Where websites load such fonts from. */
const fontService = 'https://fonts.googleapis.com'

/**
 * Builds the css values from the names, so the two cannot drift apart. Playfair Display with the
 * kind serif becomes "Playfair Display", serif. The body font falls back to sans-serif in every
 * pair.
 */
const pairing = (
  mood: string,
  display: string,
  body: string,
  displayKind = 'sans-serif',
): FontPairing => ({
  mood,
  display,
  body,
  cssDisplay: `"${display}", ${displayKind}`,
  cssBody: `"${body}", sans-serif`,
})

export const fontPairings: readonly FontPairing[] = [
  pairing('Clear and modern', 'Inter', 'Inter'),
  pairing('Elegant', 'Playfair Display', 'Source Sans 3', 'serif'),
  pairing('Friendly', 'Poppins', 'Nunito'),
  pairing('Editorial', 'Fraunces', 'Work Sans', 'serif'),
  pairing('Technical', 'Space Grotesk', 'IBM Plex Sans'),
  pairing('Trustworthy', 'Merriweather', 'Open Sans', 'serif'),
]

/**
 * A plus stands for a space in the query: Source Sans 3 becomes Source+Sans+3.
 */
const familyOf = (name: string) => name.replaceAll(' ', '+')

export const fontPairingCss = ({ mood, display, body, cssDisplay, cssBody }: FontPairing): string =>
  [
    `/* Font Pairing: ${mood} */`,
    `@import url('${fontService}/css2?family=${familyOf(display)}:wght@400;600;700&family=${familyOf(body)}:wght@300;400;500&display=swap');`,
    '',
    ':root {',
    `  --font-display: ${cssDisplay};`,
    `  --font-body: ${cssBody};`,
    '}',
    '',
    'h1, h2, h3, h4 { font-family: var(--font-display); }',
    'body, p, span { font-family: var(--font-body); }',
  ].join('\n')
