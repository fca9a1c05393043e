import { liveConditions } from '../limits.ts'
import { Reader } from './reader.ts'
import { badRequest } from './restError.ts'

/** A column, or a value inside a JSON column: `data->address->>city`. */
export interface Field {
  column: string
  path: { key: string; asText: boolean }[]
}

export interface SelectedField extends Field {
  alias?: string
  cast?: string
}

export interface Embed {
  alias?: string
  target: string
  /** Column, constraint or join table that tells two relationships apart. */
  hint?: string
  inner: boolean
  spread: boolean
  select: SelectItem[]
  /** Only helps to decide which rows there are. */
  unseen?: boolean
}

export type SelectItem =
  | ({ kind: 'field' } & SelectedField)
  | ({ kind: 'embed' } & Embed)
  | { kind: 'all' }
  | { kind: 'count'; alias?: string }

export interface Comparison {
  kind: 'comparison'
  field: Field
  negated: boolean
  operator: string
  /** "any" or "all" of several values, or the language of a text search. */
  modifier?: string
  value: string
}

export interface Group {
  kind: 'group'
  join: 'and' | 'or'
  negated: boolean
  conditions: Condition[]
}

export type Condition = Comparison | Group

export interface Order {
  /** The embedded record whose column orders the rows. */
  relation?: string
  field: Field
  descending: boolean
  nulls?: 'first' | 'last'
}

function readPath(reader: Reader): Field['path'] {
  const path: Field['path'] = []
  while (reader.peek('->')) {
    const asText = reader.take('->>')
    if (!asText) reader.take('->')
    path.push({ key: reader.match(/-\d+/) ?? reader.name(), asText })
  }
  return path
}

const readField = (reader: Reader): Field => ({ column: reader.name(), path: readPath(reader) })

export function parseField(text: string): Field {
  const reader = new Reader(text)
  const field = readField(reader)
  if (!reader.done) reader.fail('unexpected text after the column')
  return field
}

export function parseSelect(text: string): SelectItem[] {
  const reader = new Reader(text.replace(/\s*([,()])\s*/g, '$1').trim())
  const items = readItems(reader)
  if (!reader.done) reader.fail('unexpected text after the selected columns')
  return items
}

function readItems(reader: Reader): SelectItem[] {
  const items: SelectItem[] = []
  while (!reader.done && !reader.peek(')')) {
    items.push(readItem(reader))
    if (!reader.take(',')) break
  }
  return items
}

function readItem(reader: Reader): SelectItem {
  if (reader.take('*')) return { kind: 'all' }
  const spread = reader.take('...')
  let column = reader.name()
  let alias: string | undefined
  if (reader.peek(':') && !reader.peek('::')) {
    reader.take(':')
    alias = column
    column = reader.name()
  }
  if (column === 'count' && reader.take('()')) return { kind: 'count', alias }
  const hints: string[] = []
  while (reader.take('!')) hints.push(reader.name())
  if (reader.peek('(')) {
    const select = reader.inside(() => readItems(reader))
    const hint = hints.find((name) => name !== 'inner' && name !== 'left')
    return {
      kind: 'embed',
      alias,
      target: column,
      hint,
      inner: hints.includes('inner'),
      spread,
      select,
    }
  }
  const path = readPath(reader)
  const cast = reader.take('::') ? reader.name() : undefined
  return { kind: 'field', alias, column, path, cast }
}

const operation =
  /(?:not\.)?(?:(?:fts|plfts|phfts|wfts)(?:\([\w ]+\))?|[a-z]+(?:\((?:any|all)\))?)\./

function readOperation(reader: Reader): Pick<Comparison, 'negated' | 'operator' | 'modifier'> {
  const text = reader.match(operation) ?? reader.fail('expecting an operator such as "eq."')
  const negated = text.startsWith('not.')
  const [, operator = '', modifier] =
    /^([a-z]+)(?:\((.+)\))?\.$/.exec(negated ? text.slice(4) : text) ?? []
  return { negated, operator, modifier }
}

/** One filter of the address: `age=gte.18`. */
export function parseComparison(name: string, text: string): Comparison {
  const reader = new Reader(text)
  const parsed = readOperation(reader)
  return { kind: 'comparison', field: parseField(name), ...parsed, value: text.slice(reader.at) }
}

/** A group of filters: `or=(age.lt.18,and(name.eq.Ann,age.gt.60))`. */
export function parseGroup(join: 'and' | 'or', negated: boolean, text: string): Group {
  const reader = new Reader(text.trim())
  const group = readGroup(reader, join, negated)
  if (!reader.done) reader.fail('unexpected text after the group')
  return group
}

function readGroup(reader: Reader, join: 'and' | 'or', negated: boolean): Group {
  const conditions: Condition[] = []
  reader.inside(() => {
    do {
      reader.match(/\s+/)
      const nested = reader.match(/(?:not\.)?(?:and|or)(?=\()/)
      conditions.push(
        nested
          ? readGroup(reader, nested.endsWith('or') ? 'or' : 'and', nested.startsWith('not.'))
          : readComparison(reader),
      )
    } while (reader.take(','))
  })
  return { kind: 'group', join, negated, conditions }
}

function readComparison(reader: Reader, sign: '.' | '=' = '.'): Comparison {
  const field = readField(reader)
  reader.expect(sign)
  const parsed = readOperation(reader)
  return { kind: 'comparison', field, ...parsed, value: readValue(reader) }
}

/** The filter of a subscription: `name=eq.Ann,age=not.lt.18`. */
export function parseFilter(text: string): Comparison[] {
  const reader = new Reader(text)
  const comparisons: Comparison[] = []
  while (!reader.done) {
    const comparison = readComparison(reader, '=')
    if (comparisons.push(comparison) > liveConditions) reader.fail('too many filters')
    if (!reader.done) reader.expect(',')
  }
  return comparisons
}

/** In a list a value ends at a comma or bracket, unless it is quoted or has brackets of its own. */
function readValue(reader: Reader): string {
  if (reader.peek('"')) return reader.quoted()
  const start = reader.at
  let depth = 0
  while (!reader.done) {
    if (depth === 0 && /[,)]/.test(reader.text[reader.at] ?? '')) break
    if (depth > 0 && reader.peek('"')) reader.quoted()
    else if (reader.match(/[([{]/)) depth += 1
    else if (reader.match(/[)\]}]/)) depth -= 1
    else reader.at += 1
  }
  return reader.text.slice(start, reader.at)
}

/** The values of `in.(a,"b,c")`. */
export function parseList(text: string): string[] {
  const [, inner] = /^\((.*)\)$/s.exec(text.trim()) ?? badList(text)
  const reader = new Reader(inner ?? '')
  const values: string[] = []
  if (reader.done) return values
  do {
    values.push(reader.peek('"') ? reader.quoted() : (reader.match(/[^,]+/) ?? ''))
  } while (reader.take(','))
  return reader.done ? values : badList(text)
}

function badList(text: string): never {
  throw badRequest(`"failed to parse filter (in.${text})"`, 'expecting values as in (1,2,"a,b")')
}

export function parseOrder(text: string): Order[] {
  const reader = new Reader(text)
  const terms: Order[] = []
  do {
    let field = readField(reader)
    let relation: string | undefined
    if (reader.peek('(')) {
      relation = field.column
      field = reader.inside(() => readField(reader))
    }
    const descending = reader.take('.desc')
    if (!descending) reader.take('.asc')
    const nulls = reader.take('.nullsfirst')
      ? 'first'
      : reader.take('.nullslast')
        ? 'last'
        : undefined
    terms.push({ relation, field, descending, nulls })
  } while (reader.take(','))
  if (!reader.done) reader.fail('unexpected text after the order')
  return terms
}
