import type { Font } from 'fontkit'

/** A sign of a font where it stands in a syllable, in thousandths of the text's size. */
export interface Glyph {
  id: number
  /** The first letter that it stands for, or FFFD where that has no short code. */
  letter: number
  x: number
  y: number
  /** Stands above or below another one, and takes no room of its own. */
  isMark: boolean
}

type Shape = (text: string) => { glyphs: Glyph[]; width: number }

let create: ((font: Uint8Array) => Font) | undefined

export async function loadShaping(): Promise<void> {
  create ??= (await import('fontkit')).create as unknown as typeof create
}

/** How a font writes syllables, whose signs change, join and move; undefined until that is loaded. */
export function shapingOf(font: Uint8Array): Shape | undefined {
  const opened = create?.(font)
  return (
    opened &&
    ((text) => {
      const { glyphs, positions } = opened.layout(text)
      const scale = 1000 / opened.unitsPerEm
      let width = 0
      const placed = glyphs.map(({ id, codePoints }, i) => {
        const { xAdvance, xOffset, yOffset } = positions[i]!
        const x = (width + xOffset) * scale
        width += xAdvance
        const [first = 0] = codePoints
        const letter = first > 0xffff ? 0xfffd : first
        return { id, letter, x, y: yOffset * scale, isMark: xAdvance === 0 }
      })
      return { glyphs: placed, width: width * scale }
    })
  )
}

const joining =
  '\\u094d\\u09cd\\u0a4d\\u0acd\\u0b4d\\u0bcd\\u0c4d\\u0ccd\\u0d4d\\u0dca\\u1039\\u17d2'
const letter = '(?!\\p{M})[\\u0900-\\u0eff\\u1000-\\u109f\\u1780-\\u17ff]'
/** A flag, a colour of skin, or several that are drawn as one. */
const person = '\\p{Extended_Pictographic}(?:\\ufe0f|\\p{EMod})?'
const emoji = `\\p{RI}{2}|\\u{1f3f4}[\\u{e0020}-\\u{e007f}]+|${person}(?:\\u200d${person})+|\\p{Extended_Pictographic}\\p{EMod}`
const syllable = new RegExp(
  `(?:${letter}\\p{M}*?[${joining}][\\u200c\\u200d]?)*${letter}[\\p{M}\\u0e33\\u0eb3\\u200c\\u200d]*|${emoji}|.`,
  'gsu',
)

/** A text's letters; those of a syllable or an emoji whose signs depend on each other stay together. */
export const lettersOf = (text: string): string[] =>
  /[\u0900-\u0eff\u1000-\u109f\u1780-\u17ff]|\p{Extended_Pictographic}|\p{RI}/u.test(text)
    ? (text.match(syllable) ?? [])
    : [...text]
