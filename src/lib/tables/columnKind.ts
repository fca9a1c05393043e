import { type Cell, textOf } from './cells.ts'
import type { Conventions } from './conventions.ts'
import { readCellDay } from './dayText.ts'
import { readNumber } from './numberText.ts'

/** A postcode, a phone number or an account: as a number it would lose its first sign, or its last digits. */
const isCode = (text: string) => /^(0\d|\+)|\d{16}/.test(text)

export type ColumnKind = 'text' | 'number' | 'day'

/** What a column holds, by all of its cells: one that is no number makes it texts, or days where each is one. */
export function columnKind(
  cells: readonly (Cell | undefined)[],
  { decimal, dayOrder }: Conventions,
): ColumnKind {
  const filled = cells.filter((cell) => textOf(cell) !== '')
  const isNumber = (cell: Cell | undefined) =>
    !isCode(textOf(cell)) && readNumber(cell, decimal) !== undefined
  if (filled.length === 0) return 'text'
  if (filled.every(isNumber)) return 'number'
  return filled.every((cell) => readCellDay(cell, dayOrder)) ? 'day' : 'text'
}
