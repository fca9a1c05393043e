import { shiftPoint } from '../number.ts'
import { currencyOfSign } from './amountCurrency.ts'
import type { Cell } from './cells.ts'
import { type DecimalMark, readNumber, scaleOf, withoutScale } from './numberText.ts'

/** What stands in brackets at a header's end, behind "in", or around the sign of a currency. */
const units = [/\(([^()]*)\)\s*$/, /\bin (.+)$/i, /(\S*\p{Sc}\S*)$/u]

/** What a header says of the amounts below it: those of "Check ($M)" are dollars in millions. */
export function unitOfHeader(header: string): { sign: string; zeros: number } {
  const unit = units.map((where) => where.exec(header)?.[1]).find(Boolean) ?? ''
  const words = unit.match(/\p{Sc}|\p{L}+/gu) ?? []
  const signs = words.filter((word) => !scaleOf(word))
  const isUnit = signs.length < 2 && signs.every((sign) => currencyOfSign(sign))
  if (!isUnit) return { sign: '', zeros: 0 }
  return { sign: signs[0] ?? '', zeros: Math.max(0, ...words.map(scaleOf)) }
}

/** More than any amount below a header that says "millions": those are written out. */
const tooMuch = 1e11

/** "$2.5M" is 2,500,000, and so is 2.5 below a header that says millions. */
export function readAmount(cell: Cell | undefined, decimal: DecimalMark, zerosBelow: number) {
  const { text, zeros } = typeof cell === 'string' ? withoutScale(cell) : { text: cell, zeros: 0 }
  const value = readNumber(text, decimal)
  if (!value) return value
  const whole = shiftPoint(value, zeros || zerosBelow)
  return zeros || Math.abs(whole) < tooMuch ? whole : value
}
