import { columnIndex, columnLetters } from './reference.ts'
import { columnToken, deletedReference, type Token, tokenize, type Vocabulary } from './tokenize.ts'

/** A column or row that came, went or was moved. Indexes count from 0; a moved one stands at `to` afterwards. */
type Shift = { of: 'columns' | 'rows' } & (
  | { kind: 'insert'; index: number }
  | { kind: 'delete'; index: number }
  | { kind: 'move'; from: number; to: number }
)

/** What happened to a table, as far as its formulas care. */
export type TableChange = Shift | { kind: 'rename'; from: string; to: string }

/** Where a column or row stands after the change; nothing when it is gone. */
function placeAfter(index: number, change: Shift): number | undefined {
  if (change.kind === 'insert') return index >= change.index ? index + 1 : index
  if (change.kind === 'delete') {
    return index === change.index ? undefined : index > change.index ? index - 1 : index
  }
  const { from, to } = change
  if (index === from) return to
  if (index > from && index <= to) return index - 1
  return index < from && index >= to ? index + 1 : index
}

/** A range keeps the others when the one at its edge is moved away or deleted. */
function edgesAfter(first: number, last: number, change: Shift): (number | undefined)[] {
  const leaving = change.kind === 'move' ? change.from : change.kind === 'delete' && change.index
  const isWide = first < last
  return [
    placeAfter(isWide && leaving === first ? first + 1 : first, change),
    placeAfter(isWide && leaving === last ? last - 1 : last, change),
  ]
}

const cellParts = /^(\$?)([a-z]+)(\$?)(\d+)$/i

const indexOf = ({ text }: Token, of: Shift['of']): number => {
  const [, , letters = '', , row] = cellParts.exec(text)!
  return of === 'columns' ? columnIndex(letters) : Number(row) - 1
}

const movedTo = ({ text }: Token, of: Shift['of'], index: number) =>
  text.replace(cellParts, (_, fixedColumn, letters, fixedRow, row) =>
    of === 'columns'
      ? `${fixedColumn}${columnLetters(index)}${fixedRow}${row}`
      : `${fixedColumn}${letters}${fixedRow}${index + 1}`,
  )

/** The same for "B:D", which rows don't concern. */
function wholeColumnsAfter(text: string, change: Shift): string {
  const sides = text.split(':')
  const [first, last] = sides.map((side) => columnIndex(side.replace('$', '')))
  const places = edgesAfter(first!, last!, change)
  if (places.includes(undefined)) return deletedReference
  return places
    .map((place, side) => (sides[side]!.startsWith('$') ? '$' : '') + columnLetters(place!))
    .join(':')
}

/**
 * The formula that means the same after a change of its table; all else stays as it was typed. What can't
 * be read is left alone.
 */
export function rewriteFormula(
  formula: string,
  change: TableChange,
  vocabulary: Vocabulary,
): string {
  let tokens: Token[]
  try {
    tokens = tokenize(formula)
  } catch {
    return formula
  }
  const isNamed = (name: string, other: string) =>
    vocabulary === 'notes' ? name === other : name.toLowerCase() === other.toLowerCase()
  let written = ''
  let done = 0
  const replace = (from: number, to: number, text: string) => {
    written += formula.slice(done, from) + text
    done = to
  }
  for (let i = 0; i < tokens.length; i += 1) {
    const token = tokens[i]!
    if (change.kind === 'rename') {
      if (token.kind === 'column' && isNamed(token.text.trim(), change.from.trim())) {
        replace(token.from, token.to, columnToken(change.to))
      }
      continue
    }
    if (vocabulary === 'notes') continue
    const { of } = change
    if (token.kind === 'wholeColumns' && of === 'columns') {
      replace(token.from, token.to, wholeColumnsAfter(token.text, change))
    }
    if (token.kind !== 'cell') continue
    const end = tokens[i + 1]?.text === ':' ? tokens[i + 2] : undefined
    const cells = end?.kind === 'cell' ? [token, end] : [token]
    i += (cells.length - 1) * 2
    const [first, last = first] = cells.map((cell) => indexOf(cell, of))
    const places = edgesAfter(first!, last!, change)
    const moved = cells.map((cell, side) => {
      const place = places[side]
      return place === undefined ? undefined : movedTo(cell, of, place)
    })
    const text = moved.includes(undefined) ? deletedReference : moved.join(':')
    replace(token.from, cells.at(-1)!.to, text)
  }
  return written + formula.slice(done)
}
