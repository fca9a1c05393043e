import { quoted } from '../engine/engine.ts'

/** The conditions of a subscription to row changes, ready for a `where`; values stay parameters. */
export interface RowFilter {
  columns: string[]
  sql: string
  params: string[]
}

export class BadFilter extends Error {}

const operators: Record<string, string> = {
  eq: '=',
  neq: '<>',
  lt: '<',
  lte: '<=',
  gt: '>',
  gte: '>=',
  like: 'like',
  ilike: 'ilike',
  match: '~',
  imatch: '~*',
  isdistinct: 'is distinct from',
}

const quotedText = '"(?:[^"\\\\]|\\\\.)*"'
const condition = new RegExp(
  `([^=,]+)=(not\\.)?(\\w+)\\.(\\((?:${quotedText}|[^")])*\\)|${quotedText}|[^,]*)(?:,|$)`,
  'y',
)

/**
 * Reads what the client library sends: `column=operator.value`, several joined by commas, `not.`
 * before an operator, and double quotes around values that hold a comma or a bracket.
 */
export function readFilter(text: string, firstParam: number): RowFilter {
  const filter: RowFilter = { columns: [], sql: 'true', params: [] }
  const param = (value: string) => {
    filter.params.push(value)
    return `$${firstParam + filter.params.length - 1}`
  }
  condition.lastIndex = 0
  while (condition.lastIndex < text.length) {
    const [, column, not, operator, value] = condition.exec(text) ?? []
    if (column === undefined || operator === undefined || value === undefined) {
      throw new BadFilter(`The filter "${text}" can't be read`)
    }
    const test = testOf(operator, value, param)
    if (!test) throw new BadFilter(`"${operator}.${value}" is no condition that a filter can have`)
    filter.columns.push(column)
    filter.sql += ` and ${not ? 'not ' : ''}(${quoted(column)} ${test})`
  }
  return filter
}

function testOf(
  operator: string,
  value: string,
  param: (value: string) => string,
): string | undefined {
  if (operator === 'is')
    return /^(null|true|false|unknown)$/.test(value) ? `is ${value}` : undefined
  if (operator === 'in') {
    const items = /^\((.+)\)$/s.exec(value)?.[1]?.match(new RegExp(`${quotedText}|[^,]+`, 'g'))
    return items ? `in (${items.map((item) => param(unquote(item))).join(', ')})` : undefined
  }
  const sign = Object.hasOwn(operators, operator) ? operators[operator] : undefined
  return sign && `${sign} ${param(unquote(value))}`
}

const unquote = (value: string): string =>
  /^".*"$/s.test(value) ? value.slice(1, -1).replace(/\\(.)/gs, '$1') : value
