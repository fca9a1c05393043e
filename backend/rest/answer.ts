import { RestError } from './restError.ts'
import type { Statement } from './statement.ts'

const objectType = 'application/vnd.pgrst.object+json'

/** The form that the caller wants: a list, the one record itself, or a table as text. */
export interface Shape {
  kind: 'list' | 'object' | 'csv'
  withoutNulls: boolean
}

export function readShape(accept: string): Shape {
  const withoutNulls = accept.includes('nulls=stripped')
  if (accept.startsWith(objectType)) return { kind: 'object', withoutNulls }
  if (accept.startsWith('text/csv')) return { kind: 'csv', withoutNulls }
  if (/vnd\.pgrst\.plan|geo\+json/.test(accept)) {
    throw new RestError(406, 'PGRST107', `None of these media types are available: ${accept}`)
  }
  return { kind: 'list', withoutNulls }
}

/** What the database answers: the finished body, how many records it holds, and how many there are. */
export interface Answer {
  body: string | null
  found: number
  total?: number
}

export interface Checks {
  /** The number of changed rows, in SQL, and the most that there may be. */
  changed?: { count: string; most: number }
  /** Give the answer, and undo what led to it. */
  undo?: boolean
}

/** One row with the answer. A failed check undoes the whole statement, whatever it changed. */
export function answerSql(
  statement: Statement,
  { kind, withoutNulls }: Shape,
  rows: string,
  total: string | undefined,
  { changed, undo }: Checks = {},
): string {
  const row = statement.alias()
  const list = withoutNulls ? `json_strip_nulls(json_agg(${row}.*))` : `json_agg(${row}.*)`
  const bodies = {
    list: `coalesce(${list}, '[]')::text`,
    object: `(${list} -> 0)::text`,
    csv: csvSql(row, list),
  }
  const checks: string[] = []
  if (kind === 'object') {
    checks.push(`when count(*) <> 1 then rest.refuse('RE116', count(*)::text)`)
  }
  if (changed) {
    const most = statement.value(String(changed.most), 'bigint')
    checks.push(
      `when ${changed.count} > ${most} then rest.refuse('RE124', (${changed.count})::text)`,
    )
  }
  const body = undo ? `rest.refuse('RE000', ${bodies[kind]}, count(*)::text)` : bodies[kind]
  const checked = checks.length > 0 ? `case ${checks.join(' ')} else ${body} end` : body
  return `select ${checked}, count(*), ${total ?? 'null'} from (${rows}) ${row}`
}

/** PostgreSQL writes a row as text almost as CSV wants it: in brackets, and with doubled backslashes. */
function csvSql(row: string, list: string): string {
  const line = `replace(substr(${row}::text, 2, length(${row}::text) - 2), '\\\\', '\\')`
  const names = `(select string_agg(name, ',') from json_object_keys(${list} -> 0) name)`
  return `${names} || chr(10) || string_agg(${line}, chr(10))`
}

export function toResponse(
  { kind }: Shape,
  { body, found, total }: Answer,
  { status = 200, offset = 0 }: { status?: number; offset?: number } = {},
): Response {
  const types = { list: 'application/json', object: objectType, csv: 'text/csv' }
  const range = found > 0 ? `${offset}-${offset + found - 1}` : '*'
  const isPart = status === 200 && total !== undefined && found < total
  return new Response(body, {
    status: isPart ? 206 : status,
    headers: {
      'content-range': `${range}/${total ?? '*'}`,
      ...(body !== null && { 'content-type': `${types[kind]}; charset=utf-8` }),
    },
  })
}
