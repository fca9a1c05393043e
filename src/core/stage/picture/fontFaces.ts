import { toBase64 } from '#lib/base64.ts'

interface Face {
  family: string
  ranges: readonly (readonly [from: number, to: number])[]
  text: string
  source: string
  base: string
}

const readRanges = (text: string): Face['ranges'] =>
  text
    ? text.split(',').map((part) => {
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
  work.catch(() => fetched.delete(address))
  return work
}

/** The fonts that a picture needs, written into it, as far as the page brought them: by family, the letters in each. */
export async function fontFaces(used: ReadonlyMap<string, ReadonlySet<number>>): Promise<string> {
  const faces = [...document.styleSheets].flatMap(facesOf).filter(({ family, ranges }) => {
    const letters = used.get(family)
    return (
      letters &&
      [...letters].some((letter) => ranges.some(([from, to]) => letter >= from && letter <= to))
    )
  })
  const written = await Promise.all(
    faces.map(async ({ text, source, base }) => {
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
