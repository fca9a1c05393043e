import { cellOf, isEmptyCell, type LinkedTables } from '#lib/databases/model.ts'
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

/** Longer cells aren't searched by an expression, whose time grows faster than the text. */
const longest = 50_000
/** An expression that takes longer than this, in milliseconds, is given up: the page would stand still. */
const patience = 1500

/** The text of a cell that is searched. A number counts with all its digits, which its format may hide. */
export const searchedText = (
  property: PropertyRecord,
  value: unknown,
  linked: LinkedTables,
): string =>
  typeof value === 'number'
    ? String(value)
    : isEmptyCell(value)
      ? ''
      : cellText(property, value, linked)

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

export function findMatches(
  rows: readonly RowRecord[],
  properties: readonly PropertyRecord[],
  linked: LinkedTables,
  query: string,
  options: FindOptions,
): FindMatch[] {
  const pattern = findPattern(query, options)
  if (!pattern) return []
  const matches: FindMatch[] = []
  const searched = [...properties.entries()].filter(
    ([, { type }]) => type !== 'checkbox' && type !== 'attachment',
  )
  const end = performance.now() + patience
  for (const [rowIndex, row] of rows.entries()) {
    if (options.useRegex && performance.now() > end) break
    for (const [colIndex, property] of searched) {
      const text = searchedText(property, cellOf(row, property.id), linked)
      if (!text || (options.useRegex && text.length > longest)) continue
      for (const match of text.matchAll(pattern)) {
        matches.push({
          rowId: row.id,
          colId: property.id,
          rowIndex,
          colIndex,
          startIndex: match.index,
          matchLength: match[0].length,
        })
      }
    }
  }
  return matches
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
