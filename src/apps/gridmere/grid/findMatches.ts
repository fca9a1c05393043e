import { findInTexts } from '#core/patterns/findInTexts.ts'
import { cellOf, isEmptyCell, type LinkedTables } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'

export interface FindOptions {
  caseSensitive: boolean
  wholeWord: boolean
  useRegex: boolean
}

export interface FindMatch {
  rowId: string
  colId: string
  rowIndex: number
  colIndex: number
  startIndex: number
  matchLength: number
}

export interface Searched {
  rows: readonly RowRecord[]
  properties: readonly PropertyRecord[]
  linked: LinkedTables
}

/** Longer cells aren't searched by an expression, whose time grows faster than the text. */
const longest = 50_000

/** The text of a cell that is searched. A number counts with all its digits, which its format may hide. */
export function searchedText(
  property: PropertyRecord,
  value: unknown,
  linked: LinkedTables,
): string {
  if (isEmptyCell(value)) return ''
  return typeof value === 'number'
    ? ownWriting.plainNumber(value)
    : cellText(property, value, linked)
}

/** Nothing for an expression that isn't valid. */
export function findPattern(query: string, options: FindOptions): RegExp | undefined {
  const { caseSensitive, wholeWord, useRegex } = options
  const text = useRegex ? query : query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  // Letters of every language make words, which \b doesn't know.
  const whole = wholeWord ? `(?<![\\p{L}\\p{N}_])(?:${text})(?![\\p{L}\\p{N}_])` : text
  try {
    return new RegExp(whole, caseSensitive ? 'gu' : 'giu')
  } catch {
    return undefined
  }
}

type SearchedCell = Omit<FindMatch, 'startIndex' | 'matchLength'> & { text: string }

function* cellsOf({ rows, properties, linked }: Searched): Generator<SearchedCell> {
  const columns = [...properties.entries()].filter(
    ([, { type }]) => type !== 'checkbox' && type !== 'attachment',
  )
  for (const [rowIndex, row] of rows.entries()) {
    for (const [colIndex, property] of columns) {
      const text = searchedText(property, cellOf(row, property.id), linked)
      if (text) yield { rowId: row.id, colId: property.id, rowIndex, colIndex, text }
    }
  }
}

const matchIn = ({ text: _, ...cell }: SearchedCell, startIndex: number, matchLength: number) => ({
  ...cell,
  startIndex,
  matchLength,
})

/** Every place where a text stands. */
export function findMatches(searched: Searched, query: string, options: FindOptions): FindMatch[] {
  const pattern = findPattern(query, { ...options, useRegex: false })!
  const matches: FindMatch[] = []
  for (const cell of cellsOf(searched)) {
    for (const match of cell.text.matchAll(pattern)) {
      matches.push(matchIn(cell, match.index, match[0].length))
    }
  }
  return matches
}

/** The same for an expression; nothing when it takes too long. */
export async function findByExpression(
  searched: Searched,
  query: string,
  options: FindOptions,
  signal: AbortSignal,
): Promise<FindMatch[] | undefined> {
  const pattern = findPattern(query, options)
  if (!pattern) return []
  const cells = [...cellsOf(searched)].filter(({ text }) => text.length <= longest)
  const found = await findInTexts(
    pattern,
    cells.map(({ text }) => text),
    { signal },
  )
  if (!found) return undefined
  return Array.from({ length: found.length / 3 }, (_, n) =>
    matchIn(cells[found[n * 3]!]!, found[n * 3 + 1]!, found[n * 3 + 2]!),
  )
}

/** The text with one match replaced, by exactly what was typed. */
export const replaceAt = (
  text: string,
  { startIndex, matchLength }: Pick<FindMatch, 'startIndex' | 'matchLength'>,
  replacement: string,
): string => text.slice(0, startIndex) + replacement + text.slice(startIndex + matchLength)

/** The text with all matches replaced. Here $& stands for the match, and $1 for a part of it. */
export function replaceAllIn(
  text: string,
  query: string,
  options: FindOptions,
  replacement: string,
): string {
  const pattern = findPattern(query, options)
  return pattern ? text.replace(pattern, replacement) : text
}
