import type { Column } from './catalogue.ts'
import { type Comparison, type Condition, type Field, parseList } from './grammar.ts'
import { badRequest, RestError } from './restError.ts'
import type { Statement } from './statement.ts'

export type TypedColumn = Pick<Column, 'name' | 'type'>

/** A table as far as conditions need to know it. */
export interface Columns {
  name: string
  columns: Map<string, TypedColumn>
}

/** What a condition may speak of: the columns of a table, and the records embedded in it. */
export interface Scope {
  statement: Statement
  relation: Columns
  alias: string
  /** Tells in SQL whether a row has the embedded record; nothing when there is none of that name. */
  embedded?: (name: string) => string | undefined
}

/** Those of a hosted project, but for regular expressions: a short one can take minutes to read. */
const comparisons = new Map(
  Object.entries({
    eq: '=',
    neq: '<>',
    gt: '>',
    gte: '>=',
    lt: '<',
    lte: '<=',
    like: 'like',
    ilike: 'ilike',
    isdistinct: 'is distinct from',
    cs: '@>',
    cd: '<@',
    ov: '&&',
    sl: '<<',
    sr: '>>',
    nxr: '&<',
    nxl: '&>',
    adj: '-|-',
  }),
)
const patterns = ['like', 'ilike']
const ofSeveral = ['eq', 'gt', 'gte', 'lt', 'lte', ...patterns]
const searches = new Map(
  Object.entries({
    fts: 'to_tsquery',
    plfts: 'plainto_tsquery',
    phfts: 'phraseto_tsquery',
    wfts: 'websearch_to_tsquery',
  }),
)
const truths = new Map(
  Object.entries({
    null: 'null',
    not_null: 'not null',
    true: 'true',
    false: 'false',
    unknown: 'unknown',
  }),
)

export function columnOf(relation: Columns, name: string): TypedColumn {
  const column = relation.columns.get(name)
  if (!column) throw new RestError(400, '42703', `column ${relation.name}.${name} does not exist`)
  return column
}

/** A column or a value inside it, with the type it has. */
export function fieldSql(
  { statement, relation, alias }: Scope,
  field: Field,
): { sql: string; type: string } {
  const { type } = columnOf(relation, field.column)
  let sql = statement.column(alias, field.column)
  if (field.path.length === 0) return { sql, type }
  if (type !== 'json' && type !== 'jsonb') sql = `to_jsonb(${sql})`
  for (const { key, asText } of field.path) {
    const place = statement.value(key, /^-?\d{1,9}$/.test(key) ? 'integer' : 'text')
    sql = `(${sql} ${asText ? '->>' : '->'} ${place})`
  }
  return { sql, type: field.path.at(-1)?.asText ? 'text' : type === 'json' ? 'json' : 'jsonb' }
}

export function conditionSql(scope: Scope, condition: Condition): string {
  if (condition.kind === 'group') {
    const parts = condition.conditions.map((part) => conditionSql(scope, part))
    return `${condition.negated ? 'not ' : ''}(${parts.join(` ${condition.join} `)})`
  }
  const test = embeddedSql(scope, condition) ?? comparisonSql(scope, condition)
  return condition.negated ? `not (${test})` : test
}

/** `posts=is.null`: the rows without an embedded record. */
function embeddedSql({ relation, embedded }: Scope, { field, operator, value }: Comparison) {
  if (relation.columns.has(field.column)) return undefined
  const exists = embedded?.(field.column)
  if (!exists) return undefined
  if (operator === 'is' && value === 'null') return `not ${exists}`
  const reason = 'Only is null or not is null filters are allowed on embedded resources'
  throw new RestError(
    400,
    'PGRST120',
    `Bad operator on the '${field.column}' embedded resource`,
    reason,
  )
}

function comparisonSql(scope: Scope, { field, operator, modifier, value }: Comparison): string {
  const { statement } = scope
  const { sql, type } = fieldSql(scope, field)
  const unknown = (reason: string) =>
    badRequest(`"failed to parse filter (${operator}.${value})"`, reason)

  if (operator === 'is') {
    const truth = truths.get(value.toLowerCase())
    if (!truth) throw unknown('expecting null, not_null, true, false or unknown')
    return `${sql} is ${truth}`
  }
  if (operator === 'in') return `${sql} = any (${statement.values(parseList(value), type)})`

  const search = searches.get(operator)
  if (search) {
    const language = modifier ? `${statement.value(modifier, 'regconfig')}, ` : ''
    const document = type === 'tsvector' ? sql : `to_tsvector(${language}${sql})`
    return `${document} @@ ${search}(${language}${statement.value(value)})`
  }

  const symbol = comparisons.get(operator)
  if (!symbol) throw unknown(`unknown operator "${operator}"`)
  const isPattern = patterns.includes(operator)
  const left = isPattern && type !== 'text' ? `${sql}::text` : sql
  const operand = isPattern ? 'text' : type
  // An asterisk spares callers from escaping the percent sign in an address.
  const written = operator.endsWith('like') ? value.replaceAll('*', '%') : value
  if (!modifier) return `${left} ${symbol} ${statement.value(written, operand)}`
  if (!ofSeveral.includes(operator)) throw unknown(`"${operator}" takes a single value`)
  return `${left} ${symbol} ${modifier} (${statement.value(written, `${operand}[]`)})`
}
