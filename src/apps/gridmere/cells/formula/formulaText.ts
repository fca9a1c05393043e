import type { DatabaseProperty } from '#lib/databases/model.ts'
import { functionGuide } from '#lib/formula/functionGuide.ts'
import { functions } from '#lib/formula/functions/index.ts'
import { cellReference, columnIndex, columnLetters } from '#lib/formula/reference.ts'
import { columnToken, FormulaSyntaxError, type Token, tokenize } from '#lib/formula/tokenize.ts'

/** A block of the table, counted from 0 in stored order. Whole columns have no last row. */
export interface Area {
  columns: readonly [number, number]
  rows: readonly [number, number]
}

/** A cell by its place among all rows and columns. */
export interface StoredPlace {
  row: number
  column: number
}

export interface FormulaReference extends Area {
  from: number
  to: number
  /** The same cells have the same colour wherever they are named. */
  shade: number
}

/** As much as can be read: while somebody types, the end seldom can. */
function readTokens(formula: string): { tokens: Token[]; stoppedAt: string } {
  try {
    return { tokens: tokenize(formula), stoppedAt: '' }
  } catch (failure) {
    const at = failure instanceof FormulaSyntaxError ? failure.position : 0
    return { tokens: readTokens(formula.slice(0, at)).tokens, stoppedAt: formula[at] ?? '' }
  }
}

/** The cells that a formula names, for the row at an index. */
export function referencesIn(
  formula: string,
  properties: readonly DatabaseProperty[],
  row: number,
): FormulaReference[] {
  const { tokens } = readTokens(formula)
  const shades = new Map<string, number>()
  const found: FormulaReference[] = []
  const add = (from: number, to: number, { columns, rows }: Area) => {
    const key = [...columns, ...rows].join()
    const shade = shades.get(key) ?? shades.size
    shades.set(key, shade)
    found.push({ from, to, columns, rows, shade })
  }
  const sorted = (a: number, b: number) => [Math.min(a, b), Math.max(a, b)] as const
  const placeOf = (text: string): StoredPlace => {
    const [letters = '', digits = ''] = text.replaceAll('$', '').match(/[a-z]+|\d+/gi) ?? []
    return { column: columnIndex(letters), row: Number(digits) - 1 }
  }
  for (let i = 0; i < tokens.length; i += 1) {
    const token = tokens[i]!
    if (token.kind === 'column') {
      const name = token.text.trim().toLowerCase()
      const column = properties.findIndex((each) => each.name.trim().toLowerCase() === name)
      if (column >= 0) add(token.from, token.to, { columns: [column, column], rows: [row, row] })
    }
    if (token.kind === 'wholeColumns') {
      const [first, last] = token.text.split(':').map((side) => placeOf(side).column)
      const rows = [0, Number.POSITIVE_INFINITY] as const
      add(token.from, token.to, { columns: sorted(first!, last!), rows })
    }
    if (token.kind === 'cell') {
      const end = tokens[i + 1]?.text === ':' ? tokens[i + 2] : undefined
      const last = end?.kind === 'cell' ? end : token
      if (last !== token) i += 2
      const [one, other] = [placeOf(token.text), placeOf(last.text)]
      add(token.from, last.to, {
        columns: sorted(one.column, other.column),
        rows: sorted(one.row, other.row),
      })
    }
  }
  return found
}

export interface OpenCall {
  name: string
  /** Which of its values is being written, counted from 0. */
  argument: number
}

/** The function between whose brackets the caret stands. */
export function callAt(formula: string, caret: number): OpenCall | undefined {
  const calls: OpenCall[] = []
  const { tokens } = readTokens(formula.slice(0, caret))
  for (const [index, { text }] of tokens.entries()) {
    const before = tokens[index - 1]
    if (text === '(') {
      calls.push({ name: before?.kind === 'name' ? before.text.toUpperCase() : '', argument: 0 })
    }
    if (text === ')') calls.pop()
    if ((text === ',' || text === ';') && calls.length) calls.at(-1)!.argument += 1
  }
  return calls.findLast(({ name }) => name)
}

const isInText = (before: string) => /["']/.test(readTokens(before).stoppedAt)

/** With the brackets closed that were left open at the end. */
export function closeBrackets(formula: string): string {
  const { tokens, stoppedAt } = readTokens(formula)
  const count = (mark: string) =>
    tokens.filter(({ kind, text }) => kind === 'mark' && text === mark).length
  return stoppedAt ? formula : formula + ')'.repeat(Math.max(count('(') - count(')'), 0))
}

/** Whether a cell can be named where the caret stands: after an operator, a bracket or a comma. */
export const takesReference = (formula: string, caret: number): boolean => {
  const before = formula.slice(0, caret)
  return /(?:^|[=(,;+\-*/^&<>])\s*$/.test(before) && !isInText(before)
}

export interface Suggestion {
  kind: 'function' | 'column'
  name: string
  about: string
  /** What takes the place of the letters from `from` to the caret. */
  text: string
  from: number
}

const most = 7

/** The columns and functions that begin with what is being written. */
export function suggestionsAt(
  formula: string,
  caret: number,
  properties: readonly DatabaseProperty[],
): Suggestion[] {
  const before = formula.slice(0, caret)
  const column = (from: number) => (property: DatabaseProperty, index: number) => ({
    kind: 'column' as const,
    name: property.name,
    about: `Column ${columnLetters(index)}, this row`,
    text: columnToken(property.name),
    from,
  })
  const all = properties.map((property, index) => ({ property, index }))
  const { stoppedAt } = readTokens(before)
  if (stoppedAt === '{') {
    const from = before.lastIndexOf('{')
    const typed = before.slice(from + 1).toLowerCase()
    return all
      .filter(({ property }) => property.name.toLowerCase().includes(typed))
      .slice(0, most)
      .map(({ property, index }) => column(from)(property, index))
  }
  const word = /[\p{L}_][\p{L}\d_.]*$/u.exec(before)?.[0]
  if (!word || stoppedAt || /^(?:true|false|and|or|not)$/i.test(word)) return []
  const from = caret - word.length
  if (/[$:\d}]$/.test(before.slice(0, from))) return []
  const typed = word.toLowerCase()
  const columns = all
    .filter(({ property }) => property.name.toLowerCase().startsWith(typed))
    .map(({ property, index }) => column(from)(property, index))
  const called = functionGuide.sheet
    .filter(({ name }) => name.toLowerCase().startsWith(typed))
    // The shortest name is the one that was written out.
    .sort((a, b) => Number(b.name === word.toUpperCase()) - Number(a.name === word.toUpperCase()))
    .map(({ name, about, takes }) => ({
      kind: 'function' as const,
      name,
      about,
      text: takes ? `${name}(` : `${name}()`,
      from,
    }))
  return [...columns.slice(0, 3), ...called].slice(0, most)
}

/** Whether a function looks at many cells, so that a column pressed inside it means all of them. */
export function takesRanges(call: OpenCall | undefined): boolean {
  if (!call) return false
  const help = functionGuide.sheet.find(({ name }) => name === call.name)
  return functions.get(call.name)?.cells === true || /range/.test(help?.takes ?? '')
}

/** How a formula names cells that were pointed at: one of its own row by the column's name. */
export function nameCells(
  from: StoredPlace,
  to: StoredPlace,
  row: number,
  properties: readonly DatabaseProperty[],
): string {
  if (from.row === to.row && from.column === to.column) {
    const isOwn = from.row === row && properties[from.column]
    return isOwn ? columnToken(isOwn.name) : cellReference(from.row, from.column)
  }
  const first = cellReference(Math.min(from.row, to.row), Math.min(from.column, to.column))
  const last = cellReference(Math.max(from.row, to.row), Math.max(from.column, to.column))
  return `${first}:${last}`
}

const cellsNamedIn = (formula: string) => {
  try {
    return tokenize(formula).filter(
      ({ kind }, i, tokens) =>
        kind === 'cell' && tokens[i - 1]?.text !== ':' && tokens[i + 1]?.text !== ':',
    )
  } catch {
    return []
  }
}

/**
 * A cell of its own row that was typed as D1 is meant for each row, as in other spreadsheets, and becomes the
 * column's name. D$1, and what was stored before, goes on meaning that one cell.
 */
export function nameOwnRow(
  formula: string,
  stored: string,
  row: number,
  properties: readonly DatabaseProperty[],
): string {
  const known = new Set(cellsNamedIn(stored).map(({ text }) => text.toUpperCase()))
  let named = formula
  for (const { text, from, to } of cellsNamedIn(formula).toReversed()) {
    const [, letters = '', place] = /^\$?([a-z]+)(\d+)$/i.exec(text) ?? []
    const property = properties[columnIndex(letters)]
    if (!property || Number(place) !== row + 1 || known.has(text.toUpperCase())) continue
    named = named.slice(0, from) + columnToken(property.name) + named.slice(to)
  }
  return named
}

/** The whole column in a function over many cells; elsewhere its value in the row. */
export function nameColumn(
  column: number,
  call: OpenCall | undefined,
  properties: readonly DatabaseProperty[],
): string {
  const letters = columnLetters(column)
  return takesRanges(call) ? `${letters}:${letters}` : columnToken(properties[column]!.name)
}
