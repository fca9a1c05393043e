import { normalizeCurrencyCode } from '../currency.ts'
import { endOfHead, type Notes } from './blocks.ts'

export type RoundType = 'convertible' | 'priced'

const roundTypeLine = /^Round type:\s*(convertible|priced)\s*$/i
const currencyLine = /^Currency:\s*([A-Za-z]{3})\s*$/

/**
 * Puts the line where the first one of its kind stood, or on top when there was none, and removes
 * the others. Without a line it only removes.
 */
function setLine(text: string, kind: RegExp, line: string | undefined): string {
  const lines = text.split('\n')
  const others = (part: string[]) => part.filter((each) => !kind.test(each))
  if (line === undefined) return others(lines).join('\n')
  const first = lines.findIndex((each) => kind.test(each))
  if (first < 0) return `${line}\n${text.replace(/^[\r\n]+/, '')}`
  return [...lines.slice(0, first), line, ...others(lines.slice(first))].join('\n')
}

/** Without trailing line breaks; null when nothing but blanks is left. */
const orNothing = (text: string) => (text.trim() ? text.replace(/[\r\n]+$/, '') : null)

/** The last round-type line decides; a round without one is priced. */
export function readRoundType(notes: Notes): RoundType {
  const last = (notes ?? '').split('\n').findLast((line) => roundTypeLine.test(line))
  return last && /convertible/i.test(last) ? 'convertible' : 'priced'
}

export const isConvertibleRound = (notes: Notes) => readRoundType(notes) === 'convertible'

export function setRoundTypeTag(notes: Notes, type: RoundType) {
  const line = type === 'convertible' ? 'Round type: convertible' : undefined
  return orNothing(setLine(notes ?? '', roundTypeLine, line))
}

export const stripRoundTypeTag = (notes: Notes) =>
  setLine(notes ?? '', roundTypeLine, undefined).replace(/^[\r\n]+|[\r\n]+$/g, '')

/** The currency of a record that differs from its company's. */
export function readNotesCurrency(notes: Notes): string | undefined {
  const text = notes ?? ''
  const lines = text.slice(0, endOfHead(text)).split('\n')
  return normalizeCurrencyCode(lines.map((line) => currencyLine.exec(line)?.[1]).find(Boolean))
}

/** Sets the currency line of the free text, or removes it when there is no usable code. */
export function setNotesCurrencyLine(notes: Notes, currency: string | null | undefined) {
  const text = notes ?? ''
  const end = endOfHead(text)
  const code = normalizeCurrencyCode(currency)
  const head = setLine(text.slice(0, end), currencyLine, code && `Currency: ${code}`)
  const tail = text.slice(end)
  return orNothing(tail ? `${head.replace(/[\r\n]+$/, '')}\n\n${tail}` : head)
}
