import { type CellReference, columnIndex, type RangeReference } from './reference.ts'
import { FormulaSyntaxError, type Token, tokenize, type Vocabulary } from './tokenize.ts'

export type BinaryOperator =
  '+' | '-' | '*' | '/' | '^' | '&' | '=' | '<>' | '<' | '<=' | '>' | '>=' | 'and' | 'or'

export type FormulaNode =
  | { kind: 'value'; value: number | string | boolean | null }
  | { kind: 'property'; name: string }
  | { kind: 'cell'; cell: CellReference }
  | { kind: 'range'; range: RangeReference }
  | { kind: 'unary'; operator: '-' | '+' | '%' | 'not'; operand: FormulaNode }
  | { kind: 'binary'; operator: BinaryOperator; left: FormulaNode; right: FormulaNode }
  | { kind: 'function'; name: string; args: FormulaNode[] }

/** From the loosest to the tightest, with the other spellings that people know. */
const levels: Record<string, BinaryOperator>[] = [
  { or: 'or', '||': 'or' },
  { and: 'and', '&&': 'and' },
  { '=': '=', '==': '=', '<>': '<>', '!=': '<>', '<': '<', '<=': '<=', '>': '>', '>=': '>=' },
  { '&': '&' },
  { '+': '+', '-': '-' },
  { '*': '*', '/': '/' },
  { '^': '^' },
]

// More than anyone writes would exhaust the stack.
const deepest = 200
const longest = 4000

/** As many as other spreadsheets have. */
const lastRow = 1_048_576

class Parser {
  readonly #tokens: Token[]
  readonly #vocabulary: Vocabulary
  readonly #end: number
  #at = 0
  #depth = 0

  constructor(formula: string, vocabulary: Vocabulary) {
    this.#tokens = tokenize(formula)
    this.#vocabulary = vocabulary
    this.#end = formula.length
    const tooMany = this.#tokens[longest]
    if (tooMany) throw new FormulaSyntaxError('The formula is too long', tooMany.from)
  }

  parse(): FormulaNode {
    const node = this.#binary(0)
    const rest = this.#tokens[this.#at]
    if (rest) throw this.#unexpected(rest)
    return node
  }

  #unexpected(token: Token | undefined): FormulaSyntaxError {
    return token
      ? new FormulaSyntaxError(`Unexpected “${token.text}”`, token.from)
      : new FormulaSyntaxError('The formula ends too early', this.#end)
  }

  /** The next mark or word, in small letters. */
  #peek(): string {
    const token = this.#tokens[this.#at]
    return token?.kind === 'mark' || token?.kind === 'name' ? token.text.toLowerCase() : ''
  }

  #skip(...marks: string[]): boolean {
    const isNext = marks.includes(this.#peek())
    if (isNext) this.#at += 1
    return isNext
  }

  #expect(mark: string) {
    const token = this.#tokens[this.#at]
    if (this.#skip(mark)) return
    if (!token) throw new FormulaSyntaxError(`“${mark}” is missing`, this.#end)
    throw this.#unexpected(token)
  }

  #binary(level: number): FormulaNode {
    const operators = levels[level]
    if (!operators) return this.#unary()
    let left = this.#binary(level + 1)
    for (;;) {
      const word = this.#peek()
      if (!Object.hasOwn(operators, word)) return left
      this.#at += 1
      left = { kind: 'binary', operator: operators[word]!, left, right: this.#binary(level + 1) }
    }
  }

  /** A sign belongs to its number before any power: -2^2 is 4, as in other spreadsheets. */
  #unary(): FormulaNode {
    this.#depth += 1
    if (this.#depth > deepest) {
      throw new FormulaSyntaxError('The formula is nested too deeply', this.#end)
    }
    const node = this.#signed()
    this.#depth -= 1
    return node
  }

  #signed(): FormulaNode {
    for (const operator of ['-', '+'] as const) {
      if (this.#skip(operator)) return { kind: 'unary', operator, operand: this.#unary() }
    }
    if (this.#skip('!')) return { kind: 'unary', operator: 'not', operand: this.#unary() }
    if (this.#peek() === 'not' && this.#tokens[this.#at + 1]?.text !== '(') {
      this.#at += 1
      return { kind: 'unary', operator: 'not', operand: this.#binary(2) }
    }
    let node = this.#operand()
    while (this.#skip('%')) node = { kind: 'unary', operator: '%', operand: node }
    return node
  }

  #operand(): FormulaNode {
    const token = this.#tokens[this.#at]
    if (this.#skip('(')) {
      const node = this.#binary(0)
      this.#expect(')')
      return node
    }
    this.#at += 1
    if (token && this.#peek() === '!') {
      const advice = 'Another tab is reached by a relation and a rollup column, not by its name'
      throw new FormulaSyntaxError(advice, token.from)
    }
    if (token?.kind === 'number') {
      const value = Number(token.text)
      if (Number.isFinite(value)) return { kind: 'value', value }
      throw new FormulaSyntaxError('The number is too large', token.from)
    }
    if (token?.kind === 'text') return { kind: 'value', value: token.text }
    if (token?.kind === 'column') return { kind: 'property', name: token.text.trim() }
    if (token?.kind === 'cell') return this.#cells(token)
    if (token?.kind === 'wholeColumns') return this.#wholeColumns(token)
    if (token?.kind === 'name') return this.#named(token)
    throw this.#unexpected(token)
  }

  #allowCells({ text, from }: Token) {
    if (this.#vocabulary === 'sheet') return
    throw new FormulaSyntaxError(`“${text}” is no column: write its name in braces`, from)
  }

  /** B:B has every row, however many come. */
  #wholeColumns(token: Token): FormulaNode {
    this.#allowCells(token)
    const [first = '', last = ''] = token.text.replaceAll('$', '').toUpperCase().split(':')
    const start = { col: first, row: 1 }
    const end = { col: last, row: Number.POSITIVE_INFINITY }
    return { kind: 'range', range: fromTopLeft(start, end) }
  }

  #cells(token: Token): FormulaNode {
    this.#allowCells(token)
    const start = readCell(token)
    if (!this.#skip(':')) return { kind: 'cell', cell: start }
    const last = this.#tokens[this.#at]
    if (last?.kind !== 'cell') throw this.#unexpected(last)
    this.#at += 1
    return { kind: 'range', range: fromTopLeft(start, readCell(last)) }
  }

  #named(token: Token): FormulaNode {
    const name = token.text.toUpperCase()
    if (this.#skip('(')) return { kind: 'function', name, args: this.#args() }
    if (name === 'TRUE' || name === 'FALSE') return { kind: 'value', value: name === 'TRUE' }
    throw new FormulaSyntaxError(
      `“${token.text}” is no function: write column names in braces and texts in quotation marks`,
      token.from,
    )
  }

  #args(): FormulaNode[] {
    const args: FormulaNode[] = []
    if (this.#skip(')')) return args
    do {
      // An argument may be left empty: IF({Paid},, "open").
      const isLeftOut = [',', ';', ')'].includes(this.#peek())
      args.push(isLeftOut ? { kind: 'value', value: null } : this.#binary(0))
    } while (this.#skip(',', ';'))
    this.#expect(')')
    return args
  }
}

function readCell({ text, from }: Token): CellReference {
  const [, col = '', row = ''] = /^\$?([a-z]+)\$?(\d+)$/i.exec(text) ?? []
  if (Number(row) > lastRow) throw new FormulaSyntaxError(`There is no row ${row}`, from)
  return { col: col.toUpperCase(), row: Number(row) }
}

/** People drag ranges from any corner: C7:B3 is B3:C7. */
function fromTopLeft(one: CellReference, other: CellReference): RangeReference {
  const columns = [one.col, other.col].sort((a, b) => columnIndex(a) - columnIndex(b))
  const rows = [one.row, other.row].sort((a, b) => a - b)
  return {
    start: { col: columns[0]!, row: rows[0]! },
    end: { col: columns[1]!, row: rows[1]! },
  }
}

/** Reads a formula into its tree, or fails with a message that says what is wrong and where. */
export const parseFormula = (formula: string, vocabulary: Vocabulary): FormulaNode =>
  new Parser(formula, vocabulary).parse()
