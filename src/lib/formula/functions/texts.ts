import { sum } from '#lib/number.ts'
import { type Operand, readClock, readDate, single, toNumber, toText } from '../values.ts'
import { readPattern, type Sign } from './criteria.ts'
import {
  define,
  type FormulaFunction,
  type FunctionTable,
  fail,
  longestText,
  many,
  numberOf,
  overCells,
  textOf,
  valuesOf,
  wholeOf,
} from './define.ts'
import { formatValue } from './pattern.ts'

const of = (run: (text: string) => Operand) => define(1, 1, ([text]) => run(textOf(text)))

/** Counts the letters before it joins them, since the whole may not fit into the memory. */
function join(texts: readonly string[], between = ''): string {
  const length = sum(texts.map((text) => text.length)) + between.length * (texts.length - 1)
  return length > longestText ? fail('#VALUE!', 'The text is too long') : texts.join(between)
}

const countOf = (operand: Operand | undefined, missing: number) => {
  const count = wholeOf(operand, missing)
  return count < 0 ? fail('#VALUE!', 'A length can’t be negative') : count
}

const find: FormulaFunction = define(2, 3, ([wanted, text, start]) => {
  const from = wholeOf(start, 1)
  const at = from < 1 ? -1 : textOf(text).indexOf(textOf(wanted), from - 1)
  return at < 0 ? fail('#VALUE!', `“${textOf(wanted)}” is not in the text`) : at + 1
})

/** Where a passage with stars and question marks first stands, from a place on. */
function placeOf(text: string, signs: readonly Sign[], from: number): number {
  const isAt = (part: readonly Sign[], place: number) =>
    place + part.length <= text.length &&
    part.every((sign, i) => sign === '?' || (sign !== '*' && sign.letter === text[place + i]))
  let [first, next] = [-1, from]
  for (let start = 0; start <= signs.length; ) {
    const star = signs.indexOf('*', start)
    const part = signs.slice(start, star < 0 ? undefined : star)
    // The earliest place leaves the most room for what follows.
    while (next <= text.length && !isAt(part, next)) next += 1
    if (next > text.length) return -1
    if (first < 0) first = next
    next += part.length
    if (star < 0) break
    start = star + 1
  }
  return first
}

const search: FormulaFunction = define(2, 3, ([wanted, text, start]) => {
  const from = wholeOf(start, 1)
  const [part, whole] = [textOf(wanted), textOf(text).toLowerCase()]
  const signs = readPattern(part)
  const at =
    from < 1
      ? -1
      : signs
        ? placeOf(whole, signs, from - 1)
        : whole.indexOf(part.toLowerCase(), from - 1)
  return at < 0 ? fail('#VALUE!', `“${part}” is not in the text`) : at + 1
})

const grouped = /^\s*[-+]?\d{1,3}(?:,\d{3})+(?:\.\d+)?\s*$/

const joined: FormulaFunction = overCells(1, many, (args) => join(valuesOf(args).map(toText)))

export const textFunctions = {
  CHAR: define(1, 1, ([code]) => {
    const number = wholeOf(code)
    return number > 0 && number <= 0xffff
      ? String.fromCharCode(number)
      : fail('#VALUE!', 'There is no such sign')
  }),
  LEN: of((text) => text.length),
  UPPER: of((text) => text.toUpperCase()),
  LOWER: of((text) => text.toLowerCase()),
  PROPER: of((text) =>
    text.toLowerCase().replace(/\p{L}+/gu, (word) => word.charAt(0).toUpperCase() + word.slice(1)),
  ),
  TRIM: of((text) => text.trim().replace(/ {2,}/g, ' ')),
  LEFT: define(1, 2, ([text, count]) => textOf(text).slice(0, countOf(count, 1))),
  RIGHT: define(1, 2, ([text, count]) => {
    const whole = textOf(text)
    return whole.slice(Math.max(0, whole.length - countOf(count, 1)))
  }),
  MID: define(3, 3, ([text, start, count]) => {
    const from = wholeOf(start) - 1
    if (from < 0) return fail('#VALUE!', 'The first letter is number 1')
    return textOf(text).slice(from, from + countOf(count, 0))
  }),
  CONCAT: joined,
  CONCATENATE: joined,
  TEXTJOIN: overCells(3, many, ([between, skipsEmpty, ...parts]) => {
    const texts = valuesOf(parts).map(toText)
    return join(numberOf(skipsEmpty) ? texts.filter(Boolean) : texts, textOf(between))
  }),
  SUBSTITUTE: define(3, 4, ([text, old, by, which]) => {
    const [whole, wanted, replacement] = [textOf(text), textOf(old), textOf(by)]
    if (!wanted) return whole
    const parts = whole.split(wanted)
    if (which === undefined) return join(parts, replacement)
    const place = wholeOf(which)
    if (place < 1) return fail('#VALUE!', 'The first occurrence is number 1')
    if (place >= parts.length) return whole
    return parts.slice(0, place).join(wanted) + replacement + parts.slice(place).join(wanted)
  }),
  REPLACE: define(4, 4, ([text, start, count, by]) => {
    const [whole, from] = [textOf(text), Math.max(0, wholeOf(start) - 1)]
    return whole.slice(0, from) + textOf(by) + whole.slice(from + countOf(count, 0))
  }),
  FIND: find,
  SEARCH: search,
  REPT: define(2, 2, ([text, count]) => {
    const [part, times] = [textOf(text), countOf(count, 0)]
    return part.length * times > longestText
      ? fail('#VALUE!', 'The text is too long')
      : part.repeat(times)
  }),
  EXACT: define(2, 2, ([one, other]) => textOf(one) === textOf(other)),
  VALUE: define(1, 1, ([text]) => {
    const date = typeof text === 'string' && (readDate(text) ?? readClock(text))
    if (date) return date.serial
    if (typeof text !== 'string') return toNumber(text!)
    const bare = text.replace(/^(\s*[-+]?)\s*\p{Sc}\s*/u, '$1').replace(/(?<=\d)\s*\p{Sc}\s*$/u, '')
    return toNumber(grouped.test(bare) ? bare.replaceAll(',', '') : bare)
  }),
  TEXT: define(2, 2, ([value, pattern]) => formatValue(single(value!), textOf(pattern))),
} satisfies FunctionTable
