import { readNumber, readText } from '#lib/read.ts'
import type { SlideElement } from './slide.ts'

// How much room a text takes, near enough to choose its size before it is drawn: no letter may stand outside its box.

const widthOf = (letter: string): number => {
  if (/[\u2e80-\u9fff\uac00-\ud7af\uff00-\uffef]/.test(letter)) return 1
  if (/[ijlI.,:;|!'’()[\]]/.test(letter)) return 0.32
  if (/[mwMW@%]/.test(letter)) return 0.92
  if (/[A-Z&]/.test(letter)) return 0.7
  if (/\d/.test(letter)) return 0.63
  if (letter === ' ') return 0.29
  return 0.57
}

const lineWidth = (text: string) => [...text].reduce((sum, letter) => sum + widthOf(letter), 0)

/** As many lines as a text takes whose letters are so large. */
export function countLines(text: string, width: number, size: number, isBold = false): number {
  const most = width / size / (isBold ? 1.07 : 1)
  return text.split('\n').reduce((lines, paragraph) => {
    let [count, used] = [1, 0]
    for (const word of paragraph.split(' ')) {
      const wide = lineWidth(word)
      if (used && used + 0.29 + wide > most) {
        count += 1
        used = 0
      }
      used += (used ? 0.29 : 0) + wide
      // A word that is longer than its line is broken.
      while (used > most && most > 1) {
        count += 1
        used -= most
      }
    }
    return lines + count
  }, 0)
}

interface Room {
  width: number
  height: number
}

/** The largest size up to `most` at which a text stands in its box. */
export function fittingSize(
  text: string,
  { width, height }: Room,
  most: number,
  { isBold = false, lineHeight = 1.3, least = 12 } = {},
): number {
  let size = most
  // Rather smaller letters than a word or a figure in two parts.
  const longest = Math.max(...text.split(/\s+/).map(lineWidth)) * (isBold ? 1.07 : 1)
  const isBroken = () => size > 32 && longest * size > width
  while (
    size > least &&
    (isBroken() || countLines(text, width, size, isBold) * size * lineHeight > height)
  ) {
    size -= size > 40 ? 4 : size > 24 ? 2 : 1
  }
  return size
}

/**
 * New words in a text that was laid out to fit: its letters get smaller where the words need it, and as large as they were
 * once there is room again. Whoever chose another size keeps it.
 */
export function refitted(
  { type, content, style, width, height }: SlideElement,
  words: string,
): { fontSize: number; fullSize: number } | undefined {
  if (type !== 'text' || !content.slot) return undefined
  const room = { width: width - (content.listType ? 40 : 4), height }
  const size = readNumber(style.fontSize, 24)
  const sizeOf = (text: string, most: number) =>
    fittingSize(text, room, most, {
      isBold: style.fontWeight === 'bold',
      lineHeight: readNumber(style.lineHeight, 1.3),
    })
  const before = readText(content.text, '')
  const stored = readNumber(content.fullSize, size)
  const fullSize = sizeOf(before, stored) === size ? stored : size
  const fontSize = sizeOf(words, fullSize)
  if (fontSize === size || sizeOf(before, size) !== size) return undefined
  return { fontSize, fullSize }
}

/** The height that a text needs at its width, where its box is lower. */
export function heightForText(
  { type, content, style, width, height }: SlideElement,
  words = readText(content.text, ''),
): number | undefined {
  if (type !== 'text') return undefined
  const size = readNumber(style.fontSize, 24)
  const padding = 2 * readNumber(style.padding, 0)
  const room = width - padding - (content.listType ? 40 : 4)
  const lines = countLines(words, room, size, style.fontWeight === 'bold')
  const needed = Math.ceil(lines * size * readNumber(style.lineHeight, 1.3) + padding)
  return needed > height ? needed : undefined
}
