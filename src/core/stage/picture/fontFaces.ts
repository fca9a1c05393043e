/*
 * Finds the font pieces that the letters of a picture need and gives them back as font-face rules
 * that hold their data. The page's readable style sheets become a list of faces, neededFaces picks
 * from it by family list and code point, and fontFaces loads the picked ones side by side and
 * joins their rules. Loaded data is kept by address for as long as the module lives, so a later
 * picture doesn't load the same file again.
 */
import { toBase64 } from '#lib/base64.ts'

interface Face {
  family: string
  /** Bold, italic and the like. */
  cut: string
  ranges: readonly (readonly [from: number, to: number])[]
  text: string
  source: string
  base: string
}

const readRanges = (text: string): Face['ranges'] =>
  text
    ? text.split(',').map((part) => {
        // A single code point ends where it begins, and a question mark stands for any digit in
        // its place: U+4?? becomes 0x400 to 0x4FF, and U+26 becomes 0x26 to 0x26.
        const [from = '0', to = from] = part.trim().replace(/^U\+/i, '').split('-')
        return [
          Number.parseInt(from.replaceAll('?', '0'), 16),
          Number.parseInt(to.replaceAll('?', 'F'), 16),
        ] as const
      })
    : [[0, 0x10ffff]]

function facesOf(sheet: CSSStyleSheet): Face[] {
  let rules: CSSRuleList
  try {
    rules = sheet.cssRules
  } catch {
    // A sheet from elsewhere can't be read.
    return []
  }
  return [...rules].flatMap((rule) => {
    if (!(rule instanceof CSSFontFaceRule)) return []
    const { style } = rule
    const source = /url\(["']?([^"')]+\.woff2[^"')]*)["']?\)/.exec(
      style.getPropertyValue('src'),
    )?.[1]
    if (!source) return []
    return [
      {
        family: style.getPropertyValue('font-family').replace(/^["']|["']$/g, ''),
        cut: `${style.getPropertyValue('font-style')} ${style.getPropertyValue('font-weight')}`,
        ranges: readRanges(style.getPropertyValue('unicode-range')),
        text: ['font-family', 'font-style', 'font-weight', 'unicode-range']
          .map((name) => [name, style.getPropertyValue(name)] as const)
          .filter(([, value]) => value)
          .map(([name, value]) => `${name}:${value}`)
          .join(';'),
        source,
        base: sheet.href ?? document.baseURI,
      },
    ]
  })
}

const fetched = new Map<string, Promise<string>>()

function fetchFont(address: string): Promise<string> {
  const known = fetched.get(address)
  if (known) return known
  const work = fetch(address).then(async (response) =>
    toBase64(new Uint8Array(await response.arrayBuffer())),
  )
  fetched.set(address, work)
  // Calls for an address that is still loading share one promise. A rejected one is taken out, so
  // that a later picture tries again; callers that already wait still get the error.
  work.catch(() => fetched.delete(address))
  return work
}

/** Which pieces of fonts a browser takes: for each letter the first family that has it, and of its pieces the last. */
function neededFaces(
  faces: readonly Face[],
  used: ReadonlyMap<string, ReadonlySet<number>>,
): ReadonlySet<Face> {
  const needed = new Set<Face>()
  for (const [families, letters] of used) {
    const stack = families
      .split(',')
      .map((name) => name.trim().replace(/^["']|["']$/g, ''))
      .map((name) => faces.filter(({ family }) => family === name))
    for (const letter of letters) {
      const having = stack
        .map((pieces) =>
          pieces.filter(({ ranges }) =>
            ranges.some(([from, to]) => letter >= from && letter <= to),
          ),
        )
        .find((pieces) => pieces.length > 0)
      // A later piece overwrites an earlier one of the same cut, while regular and bold are both
      // kept. A letter that no family has adds nothing.
      const byCut = new Map(having?.map((piece) => [piece.cut, piece]))
      for (const piece of byCut.values()) needed.add(piece)
    }
  }
  return needed
}

/** The fonts that a picture needs, written into it, as far as the page brought them: the letters by list of families. */
export async function fontFaces(used: ReadonlyMap<string, ReadonlySet<number>>): Promise<string> {
  const faces = neededFaces([...document.styleSheets].flatMap(facesOf), used)
  const written = await Promise.all(
    [...faces].map(async ({ text, source, base }) => {
      try {
        const data = await fetchFont(new URL(source, base).href)
        return `@font-face{${text};src:url(data:font/woff2;base64,${data}) format("woff2")}`
      } catch {
        // Without it the texts stand in another font.
        return ''
      }
    }),
  )
  return written.join('')
}
