import type { Catalogue, Relation } from './catalogue.ts'
import { columnOf, conditionSql, fieldSql } from './conditions.ts'
import type { Condition, Embed, Order, SelectItem } from './grammar.ts'
import { findRelationship, type Relationship } from './relationships.ts'
import { badRequest } from './restError.ts'
import { quoted, type Statement } from './statement.ts'

/** What a request asks of the rows of one table, and of the records embedded in them. */
export interface Query {
  conditions: Condition[]
  order: Order[]
  limit?: number
  offset: number
  /** By the name under which an embedded record appears. */
  embedded: Map<string, Query>
  /** "is null" on an embedded record: rows without one, or only those with one. */
  exists?: boolean
}

export const emptyQuery = (): Query => ({
  conditions: [],
  order: [],
  offset: 0,
  embedded: new Map(),
})

const casts =
  /^(?:text|varchar|int|int2|int4|int8|integer|bigint|smallint|numeric|real|float4|float8|bool|boolean|date|time|timestamp|timestamptz|uuid|json|jsonb)$/

interface Source {
  relation: Relation
  /** The SQL that gives the rows: the table, or a statement's result. */
  from: string
}

/** A sub-select whose rows have exactly the selected columns. */
export function selectSql(
  catalogue: Catalogue,
  statement: Statement,
  source: Source,
  select: SelectItem[],
  query: Query,
  link?: (alias: string) => string,
): string {
  const { relation } = source
  const alias = statement.alias()
  const columns: string[] = []
  const joins: string[] = []
  const where = link ? [link(alias)] : []
  let counts = false

  for (const item of select) {
    if (item.kind === 'all') columns.push(`${alias}.*`)
    else if (item.kind === 'embed') embed(item)
    else if (item.kind === 'count' || (item.column === 'count' && !relation.columns.has('count'))) {
      counts = true
      columns.push(`count(*) as ${quoted(item.alias ?? 'count')}`)
    } else {
      const { sql } = fieldSql(statement, relation, alias, item)
      if (item.cast && !casts.test(item.cast))
        throw badRequest(`"failed to parse select parameter"`, `unknown type "${item.cast}"`)
      const name = item.alias ?? item.path.at(-1)?.key ?? item.column
      columns.push(`${item.cast ? `(${sql})::${item.cast}` : sql} as ${quoted(name)}`)
    }
  }

  function embed(item: Embed) {
    const relationship = findRelationship(catalogue, relation, item.target, item.hint)
    const name = item.alias ?? item.target
    const own = query.embedded.get(name) ?? query.embedded.get(item.target) ?? emptyQuery()
    const rows = (asked: SelectItem[], what: Query) =>
      selectSql(catalogue, statement, tableSource(relationship.target), asked, what, (inner) =>
        linkSql(statement, relationship, alias, inner),
      )
    if (item.inner || own.exists)
      where.push(`exists (${rows([], { ...own, order: [], limit: undefined, offset: 0 })})`)
    if (own.exists === false) where.push(`not exists (${rows([], { ...own, order: [] })})`)
    if (item.select.length === 0) return
    const record = statement.alias()
    if (item.spread) {
      if (!relationship.toOne)
        throw badRequest(
          `A spread operation on '${name}' is not possible`,
          `'${relation.name}' and '${name}' do not form a many-to-one or one-to-one relationship`,
        )
      joins.push(`left join lateral (${rows(item.select, { ...own, limit: 1 })}) ${record} on true`)
      columns.push(`${record}.*`)
    } else if (relationship.toOne) {
      columns.push(
        `(select row_to_json(${record}) from (${rows(item.select, { ...own, limit: 1 })}) ${record}) as ${quoted(name)}`,
      )
    } else {
      columns.push(
        `(select coalesce(json_agg(${record}), '[]') from (${rows(item.select, own)}) ${record}) as ${quoted(name)}`,
      )
    }
  }

  for (const condition of query.conditions)
    where.push(conditionSql(statement, relation, alias, condition))
  const order = query.order.map((term) =>
    orderSql(catalogue, statement, relation, alias, select, term),
  )
  return [
    `select ${columns.join(', ') || '1'} from ${source.from} ${alias}`,
    ...joins,
    where.length > 0 ? `where ${where.join(' and ')}` : '',
    // A count of an ordered list has nothing to order.
    order.length > 0 && !counts ? `order by ${order.join(', ')}` : '',
    query.limit === undefined ? '' : `limit ${query.limit}`,
    query.offset > 0 ? `offset ${query.offset}` : '',
  ]
    .filter(Boolean)
    .join(' ')
}

export const tableSource = (relation: Relation): Source => ({
  relation,
  from: `public.${quoted(relation.name)}`,
})

function linkSql(
  statement: Statement,
  { pairs, through }: Relationship,
  parent: string,
  target: string,
): string {
  const equal = (left: string, right: string, columns: [string, string][]) =>
    columns.map(([a, b]) => `${left}.${quoted(a)} = ${right}.${quoted(b)}`).join(' and ')
  if (!through) return equal(parent, target, pairs)
  const join = statement.alias()
  const condition = `${equal(parent, join, through.parentPairs)} and ${equal(join, target, through.targetPairs)}`
  return `exists (select from public.${quoted(through.table)} ${join} where ${condition})`
}

function orderSql(
  catalogue: Catalogue,
  statement: Statement,
  relation: Relation,
  alias: string,
  select: SelectItem[],
  { relation: by, field, descending, nulls }: Order,
): string {
  const ending = `${descending ? ' desc' : ''}${nulls ? ` nulls ${nulls}` : ''}`
  if (!by) {
    columnOf(relation, field.column)
    return fieldSql(statement, relation, alias, field).sql + ending
  }
  const item = select.find(
    (candidate) => candidate.kind === 'embed' && (candidate.alias ?? candidate.target) === by,
  )
  if (item?.kind !== 'embed')
    throw badRequest(
      `'${by}' is not an embedded resource in this request`,
      `Verify that '${by}' is included in the 'select' query parameter.`,
    )
  const relationship = findRelationship(catalogue, relation, item.target, item.hint)
  if (!relationship.toOne)
    throw badRequest(
      `A related order on '${by}' is not possible`,
      `'${relation.name}' and '${by}' do not form a many-to-one or one-to-one relationship`,
    )
  const target = statement.alias()
  const { sql } = fieldSql(statement, relationship.target, target, field)
  const from = `public.${quoted(relationship.target.name)} ${target}`
  return `(select ${sql} from ${from} where ${linkSql(statement, relationship, alias, target)} limit 1)${ending}`
}
