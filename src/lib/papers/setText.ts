import {
  inVisualOrder,
  isRightToLeft,
  isRightToLeftLanguage,
  levelsOf,
  mirror,
} from './direction.ts'
import { type FontName, type FontStyle, fontFor, otherFontsFor } from './fonts.ts'
import { joinArabic } from './joinArabic.ts'
import type { Run } from './paper.ts'
import { lettersOf } from './shapeText.ts'

export interface Look extends FontStyle {
  /** In points. */
  size: number
  /** As "#1f2937". */
  colour?: string
}

/** What a text needs to know of the fonts: a letter's width in thousandths of its size. */
type Measure = (font: FontName, shape: string) => number | undefined

export interface Letter {
  /** As the font has it; '' when nothing is drawn. */
  shape: string
  font: FontName
  /** In millimetres. */
  width: number
  level: number
  run: Run
  isSpace: boolean
}

export interface Line {
  /** From left to right. */
  letters: Letter[]
  width: number
  rightToLeft: boolean
  /** Whether the text goes on in the next line, so that this one may be spread to both edges. */
  goesOn: boolean
}

export const millimetresPerPoint = 25.4 / 72

/** They steer the letters around them and are never seen; nor is the key around a digit. */
const invisible = /^(?:\p{Default_Ignorable_Code_Point}|\u20e3)+$/u
const spaces = /\s/
/** Stands for a field among the letters around it. */
const placeholder = '\ufffc'

/**
 * Sets a text in lines of the given width. Letters that no font has stand as "[?]" and are told to
 * `onUnwritten`.
 */
export function setText(
  runs: Run[],
  look: Look,
  width: number,
  measure: Measure,
  { language, onUnwritten }: { language?: string; onUnwritten?: (letter: string) => void } = {},
): Line[] {
  const lettersIn = (run: Run) => (run.field ? [placeholder] : lettersOf(run.text))
  const text = runs.flatMap(lettersIn)
  const rightToLeft = isRightToLeft(text.join(''), isRightToLeftLanguage(language))
  const levels = levelsOf(
    text.map(([first = '']) => first),
    rightToLeft,
  )
  const shapes = joinArabic(text)

  const letters: Letter[] = []
  let wasWritten = true
  let at = 0
  for (const run of runs) {
    const style = { ...look, bold: look.bold || run.bold, italic: look.italic || run.italic }
    const scale = ((run.size ?? look.size) * millimetresPerPoint) / 1000
    const add = (shape: string, level: number) => {
      let font = fontFor(shape, style)
      let units = shape && shape !== '\n' ? measure(font, shape) : 0
      const others = units === undefined ? otherFontsFor(shape, run.text, style, language) : []
      for (const other of others) {
        font = other
        units = measure(font, shape)
        if (units !== undefined) break
      }
      if (units === undefined) return false
      const isSpace = spaces.test(shape)
      letters.push({ shape, font, width: units * scale, level, run, isSpace })
      return true
    }
    for (const letter of lettersIn(run)) {
      const level = levels[at]!
      if (run.field) {
        const font = fontFor('a', style)
        letters.push({
          shape: '',
          font,
          width: Math.min(run.field.width, width),
          level,
          run,
          isSpace: false,
        })
        at += 1
        continue
      }
      const shape = level % 2 ? mirror(shapes[at]!) : shapes[at]!
      const isWritten = add(invisible.test(letter) ? '' : shape, level)
      if (!isWritten) {
        onUnwritten?.(letter)
        // One sign stands for a whole word that can't be written.
        const signs = level % 2 ? ']?[' : '[?]'
        if (wasWritten) for (const sign of signs) add(sign, level)
      }
      wasWritten = isWritten
      at += 1
    }
  }

  return breakLines(letters, width).map(({ line, goesOn }) => ({
    letters: inVisualOrder(line),
    width: line.reduce((sum, letter) => sum + letter.width, 0),
    rightToLeft,
    goesOn,
  }))
}

const mayBreakAfter = ({ shape, isSpace }: Letter, next?: Letter) =>
  (isSpace && !/[\u00a0\u202f]/.test(shape)) ||
  // Chinese and Japanese go on anywhere, but not with a closing sign, nor after an opening one.
  (/[\u3001-\u30ff\u3400-\u9fff\uff01-\uff5e]/.test(shape) &&
    !/[\p{Ps}]/u.test(shape) &&
    !/^[\p{Pe}\p{Po}\u3005\u30fc\u3041-\u3049\u3063\u3083-\u3087\u30a1-\u30a9\u30c3\u30e3-\u30e7]/u.test(
      next?.shape ?? '',
    )) ||
  (/[-\u2010\u2013\u2014/]/.test(shape) && /\p{L}/u.test(next?.shape ?? ''))

function breakLines(letters: Letter[], width: number): { line: Letter[]; goesOn: boolean }[] {
  const lines: { line: Letter[]; goesOn: boolean }[] = []
  let start = 0
  let breakAt = 0
  let used = 0
  const end = (at: number, goesOn: boolean) => {
    const line = letters.slice(start, at)
    while (line.at(-1)?.isSpace) line.pop()
    lines.push({ line, goesOn })
    start = at
    used = 0
  }
  for (let i = 0; i < letters.length; i += 1) {
    const letter = letters[i]!
    if (letter.shape === '\n') {
      end(i, false)
      start = i + 1
      continue
    }
    used += letter.width
    if (!letter.isSpace && used > width + 0.01 && i > start) {
      end(breakAt > start ? breakAt : i, true)
      i = start - 1
    } else if (mayBreakAfter(letter, letters[i + 1])) breakAt = i + 1
  }
  end(letters.length, false)
  return lines
}
