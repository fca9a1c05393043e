import type { Column, Relation } from './catalogue.ts'
import { type Comparison, type Condition, type Field, parseList } from './grammar.ts'
import { badRequest, RestError } from './restError.ts'
import { quoted, type Statement } from './statement.ts'

const simple: Record<string, string> = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'like',
  ilike: 'ilike',
  match: '~',
  imatch: '~*',
  isdistinct: 'is distinct from',
  cs: '@>',
  cd: '<@',
  ov: '&&',
  sl: '<<',
  sr: '>>',
  nxr: '&<',
  nxl: '&>',
  adj: '-|-',
}
const patterns = ['like', 'ilike', 'match', 'imatch']
const searches: Record<string, string> = {
  fts: 'to_tsquery',
  plfts: 'plainto_tsquery',
  phfts: 'phraseto_tsquery',
  wfts: 'websearch_to_tsquery',
}
const truths: Record<string, string> = {
  null: 'null',
  not_null: 'not null',
  true: 'true',
  false: 'false',
  unknown: 'unknown',
}

export function columnOf(relation: Relation, name: string): Column {
  const column = relation.columns.get(name)
  if (!column) throw new RestError(400, '42703', `column ${relation.name}.${name} does not exist`)
  return column
}

/** A column or a value inside it, with the type it has. */
export function fieldSql(
  statement: Statement,
  relation: Relation,
  alias: string,
  field: Field,
): { sql: string; type: string } {
  const { type } = columnOf(relation, field.column)
  let sql = `${alias}.${quoted(field.column)}`
  if (field.path.length === 0) return { sql, type }
  if (type !== 'json' && type !== 'jsonb') sql = `to_jsonb(${sql})`
  for (const { key, asText } of field.path) {
    const place = /^-?\d+$/.test(key) ? statement.value(key, 'integer') : statement.value(key)
    sql = `(${sql} ${asText ? '->>' : '->'} ${place})`
  }
  return { sql, type: field.path.at(-1)?.asText ? 'text' : type === 'json' ? 'json' : 'jsonb' }
}

export function conditionSql(
  statement: Statement,
  relation: Relation,
  alias: string,
  condition: Condition,
): string {
  if (condition.kind === 'comparison') return comparisonSql(statement, relation, alias, condition)
  const parts = condition.conditions.map((part) => conditionSql(statement, relation, alias, part))
  const joined = `(${parts.join(` ${condition.join} `)})`
  return condition.negated ? `not ${joined}` : joined
}

function comparisonSql(
  statement: Statement,
  relation: Relation,
  alias: string,
  comparison: Comparison,
): string {
  const { sql, type } = fieldSql(statement, relation, alias, comparison.field)
  const test = testSql(statement, sql, type, comparison)
  return comparison.negated ? `not (${test})` : test
}

function testSql(
  statement: Statement,
  sql: string,
  type: string,
  { operator, modifier, value }: Comparison,
): string {
  if (operator === 'is') {
    const truth = truths[value.toLowerCase()]
    if (!truth)
      throw badRequest(
        `"failed to parse filter (is.${value})"`,
        'expecting null, not_null, true, false or unknown',
      )
    return `${sql} is ${truth}`
  }
  if (operator === 'in') return `${sql} = any (${statement.values(parseList(value), type)})`
  const search = searches[operator]
  if (search) {
    const language = modifier ? `${statement.value(modifier)}::regconfig, ` : ''
    const document = type === 'tsvector' ? sql : `to_tsvector(${language}${sql})`
    return `${document} @@ ${search}(${language}${statement.value(value)})`
  }
  const symbol = simple[operator]
  if (!symbol)
    throw badRequest(
      `"failed to parse filter (${operator}.${value})"`,
      `unknown operator "${operator}"`,
    )
  const isPattern = patterns.includes(operator)
  const operand = isPattern ? 'text' : type
  const left = isPattern && type !== 'text' ? `${sql}::text` : sql
  // An asterisk spares callers from escaping the percent sign in an address.
  const written = (text: string) => (operator.endsWith('like') ? text.replaceAll('*', '%') : text)
  if (modifier)
    return `${left} ${symbol} ${modifier} (${statement.values(parseList(value).map(written), operand)})`
  return `${left} ${symbol} ${statement.value(written(value), operand)}`
}
