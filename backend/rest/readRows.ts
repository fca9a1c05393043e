import { quoted } from '../engine/engine.ts'
import type { Catalogue, Relation } from './catalogue.ts'
import { columnOf, conditionSql, fieldSql, type Scope } from './conditions.ts'
import type { Condition, Embed, Order, SelectItem } from './grammar.ts'
import { findRelationship, type Relationship } from './relationships.ts'
import { badRequest, RestError } from './restError.ts'
import type { Statement } from './statement.ts'

/** What a request asks of the rows of one table, and of the records embedded in them. */
export interface Query {
  conditions: Condition[]
  order: Order[]
  limit?: number
  offset: number
  /** By the name under which an embedded record appears. */
  embedded: Map<string, Query>
}

export const emptyQuery = (): Query => ({
  conditions: [],
  order: [],
  offset: 0,
  embedded: new Map(),
})

const casts =
  /^(?:text|varchar|int|int2|int4|int8|integer|bigint|smallint|numeric|real|float4|float8|bool|boolean|date|time|timestamp|timestamptz|uuid|json|jsonb)$/

export interface Source {
  relation: Relation
  /** The SQL that gives the rows: the table, or a statement's result. */
  from: string
  /** The name it has in this statement. */
  alias: string
  /** The tables whose rows are listed on the way here, and those of them that were left again for one of their links. */
  listed?: readonly string[]
  left?: readonly string[]
}

/**
 * The records of a list, the company of each, and all records of that company again: the square of the list. No
 * screen needs that, and a few thousand rows would keep the database busy for seconds.
 */
function stepTo(
  { relation, listed = [], left = [] }: Source,
  { toOne, target }: Relationship,
): Pick<Source, 'listed' | 'left'> {
  if (toOne) return { listed, left: listed }
  if (left.includes(target.name)) {
    throw badRequest(
      'The request asks for too much at once',
      `It lists the rows of '${target.name}' again, for each '${relation.name}' that they belong to.`,
    )
  }
  return { listed: [...listed, target.name], left }
}

export const tableSource = (statement: Statement, relation: Relation): Source => ({
  relation,
  from: `public.${quoted(relation.name)}`,
  alias: statement.alias(),
})

/** What decides which rows there are, when their contents don't matter. */
export const onlyEmbeds = (select: SelectItem[]): SelectItem[] =>
  select
    .filter((item) => item.kind === 'embed')
    .map((item) => ({ ...item, unseen: true, select: onlyEmbeds(item.select) }))

export const unlimited = (query: Query): Query => ({
  ...query,
  order: [],
  limit: undefined,
  offset: 0,
})

const nameOf = (item: Embed) => item.alias ?? item.target

/** A sub-select whose rows have exactly the selected columns. */
export function selectSql(
  catalogue: Catalogue,
  statement: Statement,
  source: Source,
  select: SelectItem[],
  query: Query,
  link?: string,
): string {
  const { relation, from, alias } = source
  const columns: string[] = []
  const joins: string[] = []
  const where = link ? [link] : []
  let counts = false

  const embeds = select.filter((item) => item.kind === 'embed')
  for (const name of query.embedded.keys()) {
    if (embeds.some((item) => nameOf(item) === name || item.target === name)) continue
    throw notEmbedded(name)
  }
  const queryOf = (item: Embed) =>
    query.embedded.get(nameOf(item)) ?? query.embedded.get(item.target) ?? emptyQuery()

  /** The embedded records of a row, in the shape of `asked`. */
  const recordsOf = (item: Embed, asked: SelectItem[], what: Query) => {
    const relationship = findRelationship(catalogue, relation, item.target, item.hint)
    const target = {
      ...tableSource(statement, relationship.target),
      ...stepTo(source, relationship),
    }
    const own = linkSql(statement, relationship, alias, target.alias)
    return selectSql(catalogue, statement, target, asked, what, own)
  }
  const existsSql = (item: Embed) =>
    `exists (${recordsOf(item, onlyEmbeds(item.select), unlimited(queryOf(item)))})`
  const embedded = (name: string) => {
    const item = embeds.find((candidate) => nameOf(candidate) === name)
    return item && existsSql(item)
  }
  const scope = { statement, relation, alias, embedded }

  for (const item of select) {
    if (item.kind === 'all') columns.push(statement.column(alias, '*'))
    else if (item.kind === 'embed') embed(item)
    else if (item.kind === 'count' || (item.column === 'count' && !relation.columns.has('count'))) {
      counts = true
      columns.push(`count(*) as ${quoted(item.alias ?? 'count')}`)
    } else {
      const { sql } = fieldSql(scope, item)
      if (item.cast && !casts.test(item.cast))
        throw badRequest(`"failed to parse select parameter"`, `unknown type "${item.cast}"`)
      const name = item.alias ?? item.path.at(-1)?.key ?? item.column
      columns.push(`${item.cast ? `(${sql})::${item.cast}` : sql} as ${quoted(name)}`)
    }
  }

  function embed(item: Embed) {
    if (item.inner) where.push(existsSql(item))
    if (item.unseen || item.select.length === 0) return
    const { toOne } = findRelationship(catalogue, relation, item.target, item.hint)
    const name = nameOf(item)
    const record = statement.alias()
    const records = recordsOf(item, item.select, { ...queryOf(item), ...(toOne && { limit: 1 }) })
    if (item.spread) {
      if (!toOne) throw notToOne('PGRST119', 'A spread operation', relation, name)
      joins.push(`left join lateral (${records}) ${record} on true`)
      columns.push(`${record}.*`)
    } else {
      const shape = toOne ? `row_to_json(${record}.*)` : `coalesce(json_agg(${record}.*), '[]')`
      columns.push(`(select ${shape} from (${records}) ${record}) as ${quoted(name)}`)
    }
  }

  for (const condition of query.conditions) where.push(conditionSql(scope, condition))
  const order = query.order.map((term) => orderSql(catalogue, scope, embeds, term))
  return [
    `select ${columns.join(', ') || '1'} from ${from} ${alias}`,
    ...joins,
    where.length > 0 ? `where ${where.join(' and ')}` : '',
    // A count of an ordered list has nothing to order.
    order.length > 0 && !counts ? `order by ${order.join(', ')}` : '',
    query.limit === undefined ? '' : `limit ${statement.value(String(query.limit), 'bigint')}`,
    query.offset > 0 ? `offset ${statement.value(String(query.offset), 'bigint')}` : '',
  ]
    .filter(Boolean)
    .join(' ')
}

const notToOne = (code: string, wish: string, relation: Relation, name: string) =>
  new RestError(
    400,
    code,
    `${wish} on '${name}' is not possible`,
    `'${relation.name}' and '${name}' do not form a many-to-one or one-to-one relationship`,
  )

const notEmbedded = (name: string) =>
  new RestError(
    400,
    'PGRST108',
    `'${name}' is not an embedded resource in this request`,
    null,
    `Verify that '${name}' is included in the 'select' query parameter.`,
  )

function linkSql(
  statement: Statement,
  { pairs, through }: Relationship,
  parent: string,
  target: string,
): string {
  const equal = (left: string, right: string, columns: [string, string][]) =>
    columns
      .map(([a, b]) => `${statement.column(left, a)} = ${statement.column(right, b)}`)
      .join(' and ')
  if (!through) return equal(parent, target, pairs)
  const join = statement.alias()
  const condition = `${equal(join, parent, through.parentPairs)} and ${equal(join, target, through.targetPairs)}`
  return `exists (select from public.${quoted(through.table)} ${join} where ${condition})`
}

function orderSql(
  catalogue: Catalogue,
  scope: Scope & { relation: Relation },
  embeds: Embed[],
  { relation: by, field, descending, nulls }: Order,
): string {
  const { statement, relation, alias } = scope
  const ending = `${descending ? ' desc' : ''}${nulls ? ` nulls ${nulls}` : ''}`
  if (!by) return fieldSql(scope, field).sql + ending
  const item = embeds.find((candidate) => nameOf(candidate) === by)
  if (!item) throw notEmbedded(by)
  const relationship = findRelationship(catalogue, relation, item.target, item.hint)
  if (!relationship.toOne) throw notToOne('PGRST118', 'A related order', relation, by)
  columnOf(relationship.target, field.column)
  const target = tableSource(statement, relationship.target)
  const { sql } = fieldSql({ statement, ...target }, field)
  const link = linkSql(statement, relationship, alias, target.alias)
  return `(select ${sql} from ${target.from} ${target.alias} where ${link} limit 1)${ending}`
}
