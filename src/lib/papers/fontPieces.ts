/**
 * Letters that our own fonts lack are in the Noto fonts, which come in pieces of some hundred letters
 * each. A paper loads the pieces that its texts need, on the page as on the server.
 */
import { unzlibSync } from 'fflate'

/** Which letters are in which piece of a font, as in "U+4e00-4e0f,U+4e12". */
const lists = {
  jp: () => import('@fontsource/noto-sans-jp/unicode.json', { with: { type: 'json' } }),
  sc: () => import('@fontsource/noto-sans-sc/unicode.json', { with: { type: 'json' } }),
  tc: () => import('@fontsource/noto-sans-tc/unicode.json', { with: { type: 'json' } }),
  kr: () => import('@fontsource/noto-sans-kr/unicode.json', { with: { type: 'json' } }),
  thai: () => import('@fontsource/noto-sans-thai/unicode.json', { with: { type: 'json' } }),
  devanagari: () =>
    import('@fontsource/noto-sans-devanagari/unicode.json', { with: { type: 'json' } }),
  bengali: () => import('@fontsource/noto-sans-bengali/unicode.json', { with: { type: 'json' } }),
  gujarati: () => import('@fontsource/noto-sans-gujarati/unicode.json', { with: { type: 'json' } }),
  gurmukhi: () => import('@fontsource/noto-sans-gurmukhi/unicode.json', { with: { type: 'json' } }),
  tamil: () => import('@fontsource/noto-sans-tamil/unicode.json', { with: { type: 'json' } }),
  telugu: () => import('@fontsource/noto-sans-telugu/unicode.json', { with: { type: 'json' } }),
  kannada: () => import('@fontsource/noto-sans-kannada/unicode.json', { with: { type: 'json' } }),
  malayalam: () =>
    import('@fontsource/noto-sans-malayalam/unicode.json', { with: { type: 'json' } }),
  sinhala: () => import('@fontsource/noto-sans-sinhala/unicode.json', { with: { type: 'json' } }),
  georgian: () => import('@fontsource/noto-sans-georgian/unicode.json', { with: { type: 'json' } }),
  armenian: () => import('@fontsource/noto-sans-armenian/unicode.json', { with: { type: 'json' } }),
  lao: () => import('@fontsource/noto-sans-lao/unicode.json', { with: { type: 'json' } }),
  khmer: () => import('@fontsource/noto-sans-khmer/unicode.json', { with: { type: 'json' } }),
  myanmar: () => import('@fontsource/noto-sans-myanmar/unicode.json', { with: { type: 'json' } }),
  ethiopic: () => import('@fontsource/noto-sans-ethiopic/unicode.json', { with: { type: 'json' } }),
  emoji: () => import('@fontsource/noto-emoji/unicode.json', { with: { type: 'json' } }),
}
export type PieceFont = keyof typeof lists

/** A font and one of its pieces, as in "jp-17". */
export type PieceName = `${PieceFont}-${string}`

/** The pieces of each letter: an emoji that is part of others is in several. */
type Places = ReadonlyMap<string, string>

let known: ReadonlyMap<PieceFont, Places> | undefined

export const knowsPieces = () => known !== undefined

export async function loadPieceLists(): Promise<void> {
  known ??= new Map(
    await Promise.all(
      Object.entries(lists).map(
        async ([font, load]) => [font as PieceFont, placesOf((await load()).default)] as const,
      ),
    ),
  )
}

function placesOf(list: Record<string, string>): Places {
  const places = new Map<string, string>()
  for (const [name, ranges] of Object.entries(list)) {
    // Our own fonts have the letters of Europe.
    if (/latin|cyrillic|vietnamese/.test(name)) continue
    for (const range of ranges.split(',')) {
      const [first = 0, last = first] = range
        .replace('U+', '')
        .split('-')
        .map((code) => Number.parseInt(code, 16))
      for (let code = first; code <= last; code += 1) {
        const letter = String.fromCodePoint(code)
        const [before, piece] = [places.get(letter), name.replace(/[[\]]/g, '')]
        places.set(letter, before ? `${before} ${piece}` : piece)
      }
    }
  }
  return places
}

const eastAsian: readonly PieceFont[] = ['jp', 'sc', 'tc', 'kr']
/** Each has a script of its own. */
const others = (Object.keys(lists) as PieceFont[]).filter((font) => !eastAsian.includes(font))

/**
 * Chinese, Japanese and Korean share their characters, and each draws some in its own way. A text says
 * by its letters, else by its language, which way is meant.
 */
function fontsFor(text: string, language = ''): readonly PieceFont[] {
  const isInJapanese = (letter: string) => known?.get('jp')?.has(letter)
  const isChinese =
    /^zh/i.test(language) || !(text.match(/\p{Script=Han}/gu) ?? []).every(isInJapanese)
  const isTraditional = /^zh-(tw|hk|mo|hant)/i.test(language)
  if (/\p{Script=Hangul}/u.test(text)) return [...others, 'kr', 'jp', 'sc', 'tc']
  if (/[\u3040-\u30ff]/.test(text) || !isChinese) return [...others, 'jp', 'sc', 'tc', 'kr']
  return [...others, ...(isTraditional ? (['tc', 'sc'] as const) : (['sc', 'tc'] as const)), 'jp']
}

/** The pieces that may have a letter, best first: the lists also name letters that a font lacks. */
export function piecesFor(letter: string, text: string, language?: string): PieceName[] {
  const [first = ''] = letter
  return fontsFor(text, language).flatMap((font) => {
    const pieces = known?.get(font)?.get(first)?.split(' ') ?? []
    return pieces.map((piece) => `${font}-${piece}` as const)
  })
}

declare global {
  /** Reads a file of the fonts by its name. A page asks for it; whoever runs the functions says how. */
  var readFontFile: ((name: string) => Promise<Uint8Array>) | undefined
}

async function askForFile(name: string): Promise<Uint8Array> {
  const response = await fetch(`/fonts/${name}`)
  const type = response.headers.get('content-type') ?? ''
  // The page itself answers for whatever is no file.
  if (!response.ok || type.startsWith('text/html')) {
    throw new Error("A font for this document can't be reached. Try again.")
  }
  return new Uint8Array(await response.arrayBuffer())
}

/** Where the packages, and the built page, keep a piece. */
export const pieceFile = (name: PieceName) =>
  `noto-${name.startsWith('emoji') ? '' : 'sans-'}${name}-400-normal.woff`

export const loadPiece = async (name: PieceName): Promise<Uint8Array> =>
  unpackFont(await (globalThis.readFontFile ?? askForFile)(pieceFile(name)))

/** A font as the web packs it (WOFF) in its plain form: each table unpacked, one after the other. */
function unpackFont(packed: Uint8Array): Uint8Array {
  const from = new DataView(packed.buffer, packed.byteOffset, packed.length)
  const count = from.getUint16(12)
  const font = new Uint8Array(from.getUint32(16))
  const to = new DataView(font.buffer)
  to.setUint32(0, from.getUint32(4))
  to.setUint16(4, count)
  let end = 12 + 16 * count
  for (let i = 0; i < count; i += 1) {
    const [tag, start, size, fullSize, checksum] = [0, 4, 8, 12, 16].map((at) =>
      from.getUint32(44 + 20 * i + at),
    ) as [number, number, number, number, number]
    const table = packed.subarray(start, start + size)
    font.set(size < fullSize ? unzlibSync(table) : table, end)
    for (const [at, value] of [tag, checksum, end, fullSize].entries()) {
      to.setUint32(12 + 16 * i + 4 * at, value)
    }
    end += (fullSize + 3) & ~3
  }
  return font
}
