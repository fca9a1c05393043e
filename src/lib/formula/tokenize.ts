/** Where people write formulas: notes know the columns of a row, spreadsheets also cells and ranges. */
export type Vocabulary = 'notes' | 'sheet'

export interface Token {
  kind: 'number' | 'text' | 'column' | 'cell' | 'wholeColumns' | 'name' | 'mark'
  /** What it says: a text without its quotation marks, a column without its braces. */
  text: string
  /** Where it begins and ends in the formula. */
  from: number
  to: number
}

/** The formula can't be read at all. The place lets an editor point at it. */
export class FormulaSyntaxError extends Error {
  readonly position: number

  constructor(message: string, position: number) {
    super(message)
    this.position = position
  }
}

const patterns: [Token['kind'] | 'blank', RegExp][] = [
  ['blank', /\s+/y],
  ['number', /(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?(?![\p{L}\d_])/iuy],
  ['text', /"(?:[^"]|"")*"|'(?:[^']|'')*'/y],
  ['column', /\{(?:[^}]|\}\})*\}/y],
  ['wholeColumns', /\$?[A-Z]{1,3}:\$?[A-Z]{1,3}(?![\p{L}\d_]|\s*\()/iuy],
  ['cell', /\$?[A-Z]{1,3}\$?[1-9]\d{0,6}(?![\p{L}\d_]|\s*\()/iuy],
  ['name', /[\p{L}_][\p{L}\d_.]*/uy],
  ['mark', /<>|<=|>=|==|!=|&&|\|\||[-+*/^&=<>%(),;:!]/y],
]

/** Quotation marks and closing braces inside are written twice. */
function unwrap(text: string): string {
  const mark = text.at(-1)!
  return text.slice(1, -1).replaceAll(mark + mark, mark)
}

/** How a formula names a column. */
export const columnToken = (name: string): string => `{${name.replaceAll('}', '}}')}}`

/** Stands in a formula where a cell was whose column is gone. */
export const deletedReference = '#REF!'

function unreadable(formula: string, at: number): FormulaSyntaxError {
  const sign = String.fromCodePoint(formula.codePointAt(at)!)
  if (sign === '"' || sign === "'") {
    return new FormulaSyntaxError('A text is missing its closing quotation mark', at)
  }
  if (sign === '{') return new FormulaSyntaxError('A column name is missing its closing brace', at)
  if (formula.startsWith(deletedReference, at)) {
    return new FormulaSyntaxError('A column that the formula used was deleted', at)
  }
  return new FormulaSyntaxError(`Unexpected “${sign}”`, at)
}

export function tokenize(formula: string): Token[] {
  const tokens: Token[] = []
  // The equals sign that begins a formula elsewhere means nothing here.
  let at = /^\s*=?/.exec(formula)![0].length
  while (at < formula.length) {
    const from = at
    for (const [kind, pattern] of patterns) {
      pattern.lastIndex = from
      const match = pattern.exec(formula)?.[0]
      if (!match) continue
      at += match.length
      const text = kind === 'text' || kind === 'column' ? unwrap(match) : match
      if (kind !== 'blank') tokens.push({ kind, text, from, to: at })
      break
    }
    if (at === from) throw unreadable(formula, at)
  }
  return tokens
}
