import { unzlibSync } from 'fflate'
import { knowsPieces, loadPiece, loadPieceLists, type PieceName, piecesFor } from './fontPieces.ts'
import { loadShaping } from './shapeText.ts'

/** Each font is loaded when the first text needs it, on the page as on the server. */
const files = {
  serifNormal: () => import('./fonts/serifNormal.ts'),
  serifBold: () => import('./fonts/serifBold.ts'),
  serifItalic: () => import('./fonts/serifItalic.ts'),
  serifBoldItalic: () => import('./fonts/serifBoldItalic.ts'),
  sansNormal: () => import('./fonts/sansNormal.ts'),
  sansBold: () => import('./fonts/sansBold.ts'),
  sansItalic: () => import('./fonts/sansItalic.ts'),
  sansBoldItalic: () => import('./fonts/sansBoldItalic.ts'),
  arabicNormal: () => import('./fonts/arabicNormal.ts'),
  arabicBold: () => import('./fonts/arabicBold.ts'),
  hebrewNormal: () => import('./fonts/hebrewNormal.ts'),
  hebrewBold: () => import('./fonts/hebrewBold.ts'),
  script: () => import('./fonts/script.ts'),
  mono: () => import('./fonts/mono.ts'),
  typewriter: () => import('./fonts/typewriter.ts'),
  plain: () => import('./fonts/plain.ts'),
}
/** For what is filled into a form: one weight, and Latin letters alone. */
const formFaces = ['script', 'mono', 'typewriter', 'plain'] as const
type FormFace = (typeof formFaces)[number]
/** The last two are no fonts, but what it takes to find and to use those that come in pieces. */
export type FontName = keyof typeof files | PieceName | 'lists' | 'shaping'

export interface FontStyle {
  face: 'serif' | 'sans' | FormFace
  bold?: boolean
  italic?: boolean
}

/** The font that writes a letter. Arabic letters come in their joined shapes, from E000 on. */
export function fontFor(letter: string, { face, bold, italic }: FontStyle): FontName {
  const weight = bold ? 'Bold' : 'Normal'
  if (/[\ue000-\ue4ff\ufdfc]/.test(letter)) return `arabic${weight}`
  if (/[\u0590-\u05ff\ufb1d-\ufb4f]/.test(letter)) return `hebrew${weight}`
  if (isFormFace(face)) return face
  return `${face}${italic ? (bold ? 'BoldItalic' : 'Italic') : weight}`
}

const isFormFace = (face: string): face is FormFace =>
  (formFaces as readonly string[]).includes(face)

/** The fonts that may have a letter which a text's own lacks, by the text that it stands in, best first. */
export const otherFontsFor = (
  letter: string,
  text: string,
  { face }: FontStyle,
  language?: string,
): FontName[] => [
  ...(isFormFace(face) ? (['sansNormal'] as const) : []),
  ...(knowsPieces() ? piecesFor(letter, text, language) : (['lists'] as const)),
]

/** Whether a font comes in pieces. They are of one weight: bold text is drawn thicker. */
export const isPiece = (name: FontName): name is PieceName => name.includes('-')

const loaded = new Map<FontName, string>()

/** A font's file, one character for each byte, once it is loaded. */
export const fontFile = (name: FontName): string | undefined => loaded.get(name)

export async function loadFonts(names: Iterable<FontName>): Promise<void> {
  await Promise.all(
    [...names].map(async (name) => {
      if (loaded.has(name)) return
      if (name === 'lists') return loadPieceLists()
      if (name === 'shaping') return loadShaping()
      const bytes = isPiece(name) ? await loadPiece(name) : await unpack(name)
      let text = ''
      for (let i = 0; i < bytes.length; i += 8192) {
        text += String.fromCharCode(...bytes.subarray(i, i + 8192))
      }
      loaded.set(name, text)
    }),
  )
}

async function unpack(name: keyof typeof files): Promise<Uint8Array> {
  const { deflated } = await files[name]()
  return unzlibSync(Uint8Array.from(atob(deflated), (c) => c.charCodeAt(0)))
}
