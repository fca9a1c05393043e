import { type Context, Hono } from 'hono'
import { BadToken, callerOf } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import type { Caller, Db } from '../engine/engine.ts'
import { callSql, resultOf, routineFor } from './callRoutine.ts'
import { type Catalogue, type Relation, readCatalogue } from './catalogue.ts'
import type { SelectItem } from './grammar.ts'
import { parseQuery, rowLimit } from './parseQuery.ts'
import { type Preferences, readPreferences } from './preferences.ts'
import { emptyQuery, type Query, selectSql, tableSource } from './readRows.ts'
import { fromDatabase, RestError } from './restError.ts'
import { Statement } from './statement.ts'
import { deleteSql, insertSql, readRowsBody, relationNamed, updateSql } from './writeRows.ts'

const objectType = 'application/vnd.pgrst.object+json'

interface Call {
  catalogue: Catalogue
  caller: Caller
  preferences: Preferences
  /** The caller wants one object and nothing else. */
  single: boolean
  search: URLSearchParams
}

/** The tables and functions of the database, as the client library asks for them. */
export function restRoutes(context: BackendContext): Hono {
  let catalogue: Promise<Catalogue> | undefined
  const app = new Hono()

  /** Runs the work as the caller and turns whatever goes wrong into the contract's error. */
  const answer =
    (work: (call: Call, c: Context, db: Db) => Promise<Response>) => async (c: Context) => {
      let signedIn = false
      try {
        const caller = await callerOf(c.req.raw, context)
        signedIn = caller.role !== 'anon'
        catalogue ??= readCatalogue(context.engine).catch((error) => {
          catalogue = undefined
          throw error
        })
        const accept = c.req.header('accept') ?? ''
        const call: Call = {
          catalogue: await catalogue,
          caller,
          preferences: readPreferences(c.req.header('prefer') ?? null),
          single: accept.includes(objectType),
          search: new URL(c.req.url).searchParams,
        }
        let response: Response | undefined
        const done = context.engine.as(caller, async (db) => {
          response = await work(call, c, db)
          if (call.preferences.tx === 'rollback') throw new RolledBack()
          return response
        })
        return await done.catch((error) => {
          if (error instanceof RolledBack && response) return response
          throw error
        })
      } catch (error) {
        return refusal(c, error, signedIn)
      }
    }

  app.on(['GET', 'HEAD'], '/:table', answer(readTable))
  app.post('/:table', answer(insertRows))
  app.patch('/:table', answer(changeRows('PATCH')))
  app.delete('/:table', answer(changeRows('DELETE')))
  app.on(['GET', 'HEAD', 'POST'], '/rpc/:name', answer(callFunction))
  return app
}

class RolledBack extends Error {}

function refusal(c: Context, error: unknown, signedIn: boolean): Response {
  if (error instanceof BadToken) {
    const expired = (error.cause as Error | undefined)?.name === 'JwtTokenExpired'
    return c.json(
      new RestError(
        401,
        expired ? 'PGRST303' : 'PGRST301',
        expired ? 'JWT expired' : error.message,
      ),
      401,
    )
  }
  const known = error instanceof RestError ? error : fromDatabase(error, signedIn)
  if (!known) throw error
  return Response.json(known, { status: known.status })
}

async function readBody(c: Context): Promise<unknown> {
  const text = await c.req.text()
  try {
    return text ? JSON.parse(text) : {}
  } catch {
    throw new RestError(400, 'PGRST102', 'Empty or invalid json')
  }
}

interface Answer {
  body: string
  found: number
}

const collected = (sql: string) =>
  `select coalesce(json_agg(r), '[]')::text as body, count(*)::int as found from (${sql}) r`

async function readTable({ catalogue, preferences, single, search }: Call, c: Context, db: Db) {
  const relation = relationNamed(catalogue, c.req.param('table') ?? '')
  const { select, query } = parseQuery(search, c.req.header('range') ?? null)
  query.limit = Math.min(query.limit ?? rowLimit, rowLimit)
  const total = preferences.count && (await countRows(catalogue, db, relation, select, query))
  if (total !== undefined && query.offset > total) {
    throw new RestError(
      416,
      'PGRST103',
      'Requested range not satisfiable',
      `An offset of ${query.offset} was requested, but there are only ${total} rows.`,
    )
  }
  if (c.req.method === 'HEAD' && total !== undefined) {
    return respond(200, '', Math.max(0, Math.min(query.limit, total - query.offset)), {
      query,
      total,
    })
  }
  const statement = new Statement()
  const sql = selectSql(catalogue, statement, tableSource(relation), select, query)
  const { rows } = await db.query<Answer>(collected(sql), statement.params)
  const { body, found } = rows[0] ?? { body: '[]', found: 0 }
  if (single) return respondSingle(200, body, found)
  return respond(200, body, found, { query, total })
}

async function countRows(
  catalogue: Catalogue,
  db: Db,
  relation: Relation,
  select: SelectItem[],
  query: Query,
) {
  const statement = new Statement()
  const embeds = select
    .filter((item) => item.kind === 'embed')
    .map((item) => ({ ...item, select: [] }))
  const all = { ...query, order: [], limit: undefined, offset: 0 }
  const sql = selectSql(catalogue, statement, tableSource(relation), embeds, all)
  const { rows } = await db.query<{ total: number }>(
    `select count(*)::int as total from (${sql}) r`,
    statement.params,
  )
  return rows[0]?.total ?? 0
}

function respondSingle(status: number, body: string, found: number): Response {
  if (found !== 1) {
    throw new RestError(
      406,
      'PGRST116',
      'Cannot coerce the result to a single JSON object',
      `The result contains ${found} rows`,
    )
  }
  const object = body.slice(body.indexOf('[') + 1, body.lastIndexOf(']'))
  return new Response(object, {
    status,
    headers: { 'content-type': `${objectType}; charset=utf-8` },
  })
}

function respond(
  status: number,
  body: string,
  found: number,
  { query, total }: { query?: Query; total?: number } = {},
): Response {
  const offset = query?.offset ?? 0
  const range = found > 0 ? `${offset}-${offset + found - 1}` : '*'
  const isPart = status === 200 && total !== undefined && found < total
  return new Response(body, {
    status: isPart ? 206 : status,
    headers: {
      'content-type': 'application/json; charset=utf-8',
      'content-range': `${range}/${total ?? '*'}`,
    },
  })
}

/** Runs a change and gives back what the caller wants to see of it. */
async function finish(
  call: Call,
  db: Db,
  relation: Relation,
  statement: Statement,
  change: string,
  status: number,
) {
  const { catalogue, preferences, single, search } = call
  const { maxAffected } = preferences
  const checkAffected = (count: number) => {
    if (maxAffected === undefined || count <= maxAffected) return
    throw new RestError(
      400,
      'PGRST124',
      'Query result exceeds max-affected preference constraint',
      `The query affects ${count} rows`,
    )
  }
  if (preferences.return !== 'representation') {
    const { affectedRows } = await db.query(change, statement.params)
    checkAffected(affectedRows)
    return new Response(null, {
      status: status === 200 ? 204 : status,
      headers: { 'content-range': `*/${preferences.count ? affectedRows : '*'}` },
    })
  }
  const { select, query } = parseQuery(
    new URLSearchParams({ select: search.get('select') ?? '*' }),
    null,
  )
  if (search.has('order'))
    query.order = parseQuery(
      new URLSearchParams({ order: search.get('order') ?? '' }),
      null,
    ).query.order
  const returned = change.startsWith('insert') ? '*' : 'target.*'
  const shown = selectSql(catalogue, statement, { relation, from: 'changed_rows' }, select, query)
  const { rows } = await db.query<Answer>(
    `with changed_rows as (${change} returning ${returned}) ${collected(shown)}`,
    statement.params,
  )
  const { body, found } = rows[0] ?? { body: '[]', found: 0 }
  checkAffected(found)
  if (single) return respondSingle(status, body, found)
  return respond(status, body, found, { total: preferences.count && found })
}

async function insertRows(call: Call, c: Context, db: Db) {
  const relation = relationNamed(call.catalogue, c.req.param('table') ?? '')
  const statement = new Statement()
  const change = insertSql(statement, relation, readRowsBody(await readBody(c)), {
    columns: call.search.get('columns'),
    onConflict: call.search.get('on_conflict'),
    preferences: call.preferences,
  })
  return finish(call, db, relation, statement, change, 201)
}

const changeRows = (verb: 'PATCH' | 'DELETE') => async (call: Call, c: Context, db: Db) => {
  const relation = relationNamed(call.catalogue, c.req.param('table') ?? '')
  const search = new URLSearchParams(
    [...call.search].filter(([name]) => name !== 'order' && name !== 'limit'),
  )
  const { query } = parseQuery(search, null)
  const statement = new Statement()
  const change =
    verb === 'DELETE'
      ? deleteSql(statement, relation, query.conditions)
      : updateSql(
          statement,
          relation,
          readRowsBody(await readBody(c)),
          call.search.get('columns'),
          query.conditions,
        )
  if (!change) return respond(200, '[]', 0)
  return finish(call, db, relation, statement, change, 200)
}

async function callFunction(call: Call, c: Context, db: Db) {
  const { catalogue, preferences, single, search } = call
  const name = c.req.param('name') ?? ''
  const known = new Set(
    catalogue.routines.get(name)?.flatMap(({ args }) => args.map((arg) => arg.name)),
  )
  const isRead = c.req.method !== 'POST'
  const values = isRead
    ? Object.fromEntries([...search].filter(([key]) => known.has(key)))
    : (readRowsBody(await readBody(c)) as Record<string, unknown>)
  const routine = routineFor(catalogue, name, Object.keys(values))
  const statement = new Statement()
  if (isRead) await db.exec('set transaction read only')
  const source = callSql(statement, routine, values)
  if (routine.isVoid) {
    await db.query(`select ${source}`, statement.params)
    return new Response(null, { status: 204 })
  }
  const relation = resultOf(catalogue, routine)
  if (!relation) {
    const value = routine.isSet
      ? `coalesce((select json_agg(v) from ${source} v), '[]')`
      : `to_json(${source})`
    const { rows } = await db.query<{ body: string | null }>(
      `select (${value})::text as body`,
      statement.params,
    )
    return respond(200, rows[0]?.body ?? 'null', 1)
  }
  const { select, query } = parseQuery(
    search,
    c.req.header('range') ?? null,
    (key) => isRead && known.has(key),
  )
  query.limit = Math.min(query.limit ?? rowLimit, rowLimit)
  const asked = routine.isSet ? query : { ...emptyQuery(), embedded: query.embedded }
  const sql = selectSql(catalogue, statement, { relation, from: source }, select, asked)
  const { rows } = await db.query<Answer>(collected(sql), statement.params)
  const { body, found } = rows[0] ?? { body: '[]', found: 0 }
  if (single || !routine.isSet) return respondSingle(200, body, found)
  return respond(200, body, found, { query, total: preferences.count && found })
}
