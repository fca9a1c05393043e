import { findCurrency } from '#lib/currency.ts'
import { type Cell, textOf } from './cells.ts'

export type DecimalMark = '.' | ','

/** Groups of two are how Indian amounts are written: 12,34,567. No group begins with a zero. */
const bodyWith = (decimal: string, groups: string) =>
  new RegExp(
    String.raw`^(?:\d+|[1-9]\d{0,2}(${groups})\d{3}(?:\1\d{3})*|[1-9]\d?(${groups})\d{2}(?:\2\d{2})*\2\d{3})?(?:${decimal}\d+)?$`,
  )

const bodies: Record<DecimalMark, RegExp> = {
  '.': bodyWith('\\.', "[,' ]"),
  ',': bodyWith(',', "[.' ]"),
}

/** Arabic and Persian digits, and the wide ones of Japanese and Chinese keyboards. */
const easternDigits = /[\u0660-\u0669\u06F0-\u06F9\uFF10-\uFF19]/g
/** They turn the direction of writing around a currency, and are never seen. */
const turns = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g

/** "٣١" is 31. */
export const latinDigits = (text: string): string =>
  text.replace(easternDigits, (digit) => String(digit.charCodeAt(0) & 15))

/** One spelling for digits, blanks, apostrophes and minus signs, whatever the keyboard. */
function plainMarks(text: string): string {
  if (/^[\d.,-]*$/.test(text)) return text
  return latinDigits(text)
    .replace(turns, '')
    .replace(/[\u066B\uFF0E]/g, '.')
    .replace(/[\u066C\uFF0C]/g, ',')
    .replace(/[\s\u00A0\u2007\u2009\u202F]+/g, ' ')
    .replace(/[’‘`´]/g, "'")
    .replace(/[−–]/g, '-')
    .trim()
}

/**
 * What a number may be while it is typed, in the digits of any keyboard: a minus sign, digits, grouped or not, and
 * one decimal mark. A comma or a point may be either; what people mean is read in the end, since a key that is
 * ignored makes 125 of 12,5.
 */
export const isNumberBegun = (text: string): boolean =>
  !/\s/.test(text) && /^-?(?:\d*|\d{1,3}(?:[.,]\d{2,3})*)[.,]?\d*$/.test(plainMarks(text))

/** Currencies as people shorten them; an Arabic one has a point between its two letters. */
const shortened =
  /^(\p{L}{0,3}\p{Sc}\p{L}{0,2}|rs|kr|s?fr|zł|kč|ft|lei|dhs?|rm|rp|sr|qr|kd|bd|tl|ksh|円|元|원|\p{Script=Arabic}\.\p{Script=Arabic})\.?$/iu

const isMoneyWord = (word: string) =>
  shortened.test(word) || (word.length === 3 && findCurrency(word) !== undefined)

interface Figure {
  negative: boolean
  /** Digits with their marks. */
  body: string
  /** The currency beside them, as it is written there. */
  sign?: string
}

/**
 * Sign and digits with what stands around them. The point behind a shortened currency belongs to it:
 * "Rs.500" is no half.
 */
const parts = /^((?:[^\d.,]|(?<=\p{L})\.)*)([\d.,' ]*\d[.,]?)(\D*)$/u

const scales: [RegExp, zeros: number][] = [
  [/^(k|t|tsd|tausend|thousand)$/i, 3],
  [/^(m|mm|mn|mio|mln|millions?|millionen)$/i, 6],
  [/^(b|bn|mrd|billions?|milliarden?)$/i, 9],
]

/** How many zeros a word stands for: 6 for "Mio", none for others. */
export const scaleOf = (word: string): number =>
  scales.find(([words]) => words.test(word))?.[1] ?? 0

/** "€2.5M" is "€2.5" with six zeros more. */
export function withoutScale(text: string): { text: string; zeros: number } {
  const word = /(?<=\d\s?)\p{L}+\.?/u.exec(text)
  const zeros = word ? scaleOf(word[0].replace('.', '')) : 0
  if (!word || !zeros) return { text, zeros: 0 }
  return { text: text.slice(0, word.index) + text.slice(word.index + word[0].length), zeros }
}

/** Parts a text into sign and digits, or gives nothing when it holds anything but an amount. */
export function figureOf(text: string): Figure | undefined {
  const plain = plainMarks(text)
  if (/^\d+$/.test(plain)) return { negative: false, body: plain }
  // "$(1,250.00)" as well.
  const [, outside = '', within] = /^([^\d()]*)\((.*)\)$/.exec(plain) ?? []
  const bracketed = within === undefined ? undefined : outside + within
  const match = parts.exec(bracketed ?? plain)
  if (!match) return undefined
  const [, before = '', figures = '', after = ''] = match
  // "1200.-" leaves out the cents; in "1200-" the sign stands behind the amount.
  const isRound = /[.,]$/.test(figures) && /^-/.test(after)
  const behind = isRound ? after.slice(1) : after
  const signs = (before + behind).match(/[+-]/g) ?? []
  const words = [before.replace(/[+-]/, ''), behind.replace('-', '').replace(/^ ?%/, '')]
  const extra = words.map((word) => word.trim()).filter(Boolean)
  if (signs.length > 1 || extra.length > 1 || !extra.every(isMoneyWord)) return undefined
  if (bracketed !== undefined && signs.length > 0) return undefined
  return {
    negative: bracketed !== undefined || signs[0] === '-',
    body: isRound ? figures.trim().slice(0, -1) : figures.trim(),
    ...(extra[0] && { sign: extra[0] }),
  }
}

/** "1234.5" for digits whose decimals are marked by this sign, or by none. */
export function plainDigits(body: string, decimal: DecimalMark): string | undefined {
  if (!bodies[decimal].test(body)) return undefined
  return body.replace(decimal === '.' ? /[,' ]/g : /[.' ]/g, '').replace(',', '.')
}

/**
 * Whether a text with one mark before three digits could be a thousand times more or less: "1000,500", where
 * a comma groups.
 */
export const couldBeThousands = (text: string): boolean =>
  /^\D*[1-9]\d*[.,]\d{3}\D*$/.test(plainMarks(text))

/**
 * The number that a cell shows: with grouping, a currency, a percent sign (15% is 15), or in brackets
 * where it is below zero. Null for an empty cell, and undefined for what can't be read for certain;
 * nothing is guessed from its first digits.
 */
export function readNumber(
  cell: Cell | undefined,
  decimal: DecimalMark,
): number | null | undefined {
  if (typeof cell === 'object' && 'number' in cell) {
    return cell.text.endsWith('%') ? Number((cell.number * 100).toPrecision(15)) : cell.number
  }
  if (typeof cell === 'object') return undefined
  const text = textOf(cell)
  // A dash is how ledgers leave a figure out.
  if (/^[-–—]?$/.test(text)) return null
  const figure = figureOf(text)
  const digits = figure && plainDigits(figure.body, decimal)
  if (!digits) return undefined
  const value = Number(digits)
  return figure.negative && value !== 0 ? -value : value
}

/**
 * Which decimal mark a text proves, if it is a number at all. "1.234" proves nothing and answers
 * "open": it is one and a bit, or more than a thousand.
 */
export function provenDecimalMark(text: string): DecimalMark | 'open' | undefined {
  if (!/[.,]/.test(text) || text.length > 40) return undefined
  const body = figureOf(withoutScale(text).text)?.body
  if (!body) return undefined
  const [point, comma] = [bodies['.'].test(body), bodies[','].test(body)]
  if (point && comma) return 'open'
  return point ? '.' : comma ? ',' : undefined
}
