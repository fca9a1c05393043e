import type { Catalogue, Relation } from './catalogue.ts'
import { columnOf, conditionSql } from './conditions.ts'
import type { Condition } from './grammar.ts'
import type { Preferences } from './preferences.ts'
import { RestError } from './restError.ts'
import { quoted, type Statement } from './statement.ts'

type Body = Record<string, unknown> | Record<string, unknown>[]

export function readRowsBody(body: unknown): Body {
  const isRow = (value: unknown) =>
    typeof value === 'object' && value !== null && !Array.isArray(value)
  if (isRow(body) || (Array.isArray(body) && body.every(isRow))) return body as Body
  throw new RestError(
    400,
    'PGRST102',
    'Invalid or missing JSON body: expecting an object or a list of objects',
  )
}

function namedColumns(relation: Relation, body: Body, asked: string | null): string[] {
  const names = asked
    ? asked.split(',').map((name) => name.trim().replace(/^"(.*)"$/, '$1'))
    : [...new Set((Array.isArray(body) ? body : [body]).flatMap(Object.keys))]
  for (const name of names) {
    if (relation.columns.has(name)) continue
    throw new RestError(
      400,
      'PGRST204',
      `Could not find the '${name}' column of '${relation.name}' in the schema cache`,
    )
  }
  return names
}

const listOf = (names: string[]) => names.map(quoted).join(', ')

export function insertSql(
  statement: Statement,
  relation: Relation,
  body: Body,
  {
    columns,
    onConflict,
    preferences,
  }: { columns: string | null; onConflict: string | null; preferences: Preferences },
): string {
  const names = namedColumns(relation, body, columns)
  const table = `public.${quoted(relation.name)}`
  const conflict = conflictSql(relation, names, onConflict, preferences)
  if (names.length === 0) {
    // An empty row takes every default; an empty list adds nothing.
    return Array.isArray(body)
      ? `insert into ${table} select * from ${table} where false`
      : `insert into ${table} default values ${conflict}`
  }
  const rows = statement.value(JSON.stringify(Array.isArray(body) ? body : [body]), 'jsonb')
  // Where some rows leave out a column that others fill, the client may ask for its default.
  const fallbacks =
    preferences.missing === 'default'
      ? names.filter((name) => relation.columns.get(name)?.fallback)
      : []
  const filled =
    fallbacks.length === 0
      ? rows
      : `(select jsonb_agg(jsonb_build_object(${fallbacks
          .map((name) => `'${name.replaceAll("'", "''")}', ${relation.columns.get(name)?.fallback}`)
          .join(', ')}) || r) from jsonb_array_elements(${rows}) r)`
  return `insert into ${table} (${listOf(names)}) select ${listOf(names)} from jsonb_populate_recordset(null::${table}, ${filled}) ${conflict}`
}

function conflictSql(
  relation: Relation,
  names: string[],
  onConflict: string | null,
  { resolution }: Preferences,
): string {
  if (!resolution) return ''
  const keys = onConflict
    ? onConflict.split(',').map((name) => columnOf(relation, name.trim()).name)
    : relation.primaryKey
  if (keys.length === 0) return ''
  const target = `on conflict (${listOf(keys)})`
  if (resolution === 'ignore-duplicates') return `${target} do nothing`
  return `${target} do update set ${names.map((name) => `${quoted(name)} = excluded.${quoted(name)}`).join(', ')}`
}

/** An update or delete without a filter is a mistake, not a wish. */
function whereSql(
  statement: Statement,
  relation: Relation,
  alias: string,
  conditions: Condition[],
  verb: string,
): string {
  if (conditions.length === 0) throw new RestError(400, '21000', `${verb} requires a WHERE clause`)
  return conditions
    .map((condition) => conditionSql(statement, relation, alias, condition))
    .join(' and ')
}

export function updateSql(
  statement: Statement,
  relation: Relation,
  body: Body,
  columns: string | null,
  conditions: Condition[],
): string | undefined {
  const names = namedColumns(relation, body, columns)
  if (names.length === 0) return undefined
  const table = `public.${quoted(relation.name)}`
  const row = statement.value(JSON.stringify(Array.isArray(body) ? body[0] : body), 'jsonb')
  const changes = names.map((name) => `${quoted(name)} = changed.${quoted(name)}`).join(', ')
  return `update ${table} target set ${changes} from jsonb_populate_record(null::${table}, ${row}) changed
    where ${whereSql(statement, relation, 'target', conditions, 'UPDATE')}`
}

export function deleteSql(
  statement: Statement,
  relation: Relation,
  conditions: Condition[],
): string {
  return `delete from public.${quoted(relation.name)} target where ${whereSql(statement, relation, 'target', conditions, 'DELETE')}`
}

export function relationNamed(catalogue: Catalogue, name: string): Relation {
  const relation = catalogue.relations.get(name)
  if (relation) return relation
  throw new RestError(
    404,
    'PGRST205',
    `Could not find the table 'public.${name}' in the schema cache`,
  )
}
