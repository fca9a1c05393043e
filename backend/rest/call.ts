import type { Context } from 'hono'
import type { Caller, Engine } from '../engine/engine.ts'
import { type Answer, readShape, type Shape } from './answer.ts'
import type { Catalogue } from './catalogue.ts'
import { type Preferences, readPreferences } from './preferences.ts'
import { RestError } from './restError.ts'
import type { Statement } from './statement.ts'

/** One request to a table or function, as far as it is the same for all of them. */
export interface Call {
  catalogue: Catalogue
  /** The table or function. */
  name: string
  method: string
  search: URLSearchParams
  range: string | null
  shape: Shape
  preferences: Preferences
  body: () => Promise<Body>
  /** Runs a statement as the caller. */
  run: (statement: Statement, sql: string) => Promise<Answer>
}

/** A JSON body: what it holds, and the text as it came, with every digit of its numbers. */
export interface Body {
  text: string
  rows: Record<string, unknown>[]
  isList: boolean
}

export function readCall(c: Context, caller: Caller, catalogue: Catalogue, engine: Engine): Call {
  const { method, headers } = c.req.raw
  const isRead = method === 'GET' || method === 'HEAD'
  const schema = headers.get(isRead ? 'accept-profile' : 'content-profile') ?? 'public'
  if (schema !== 'public') {
    throw new RestError(406, 'PGRST106', 'The schema must be one of the following: public')
  }
  const preferences = readPreferences(headers.get('prefer'))
  return {
    catalogue,
    name: c.req.param('name') ?? '',
    method,
    search: new URL(c.req.url).searchParams,
    range: headers.get('range'),
    shape: readShape(headers.get('accept') ?? ''),
    preferences,
    body: async () => readBody(await c.req.text()),
    async run(statement, sql) {
      const mode = { readOnly: isRead, undo: preferences.tx === 'rollback' }
      const { rows } = await engine.statement(caller, sql, statement.params, mode)
      const [body = null, found, total] = rows[0] ?? []
      return { body, found: Number(found), ...(total && { total: Number(total) }) }
    },
  }
}

function readBody(text: string): Body {
  let body: unknown
  try {
    body = text ? JSON.parse(text) : {}
  } catch {
    throw new RestError(400, 'PGRST102', 'Empty or invalid json')
  }
  const isList = Array.isArray(body)
  const rows: unknown[] = isList ? (body as unknown[]) : [body]
  const isRow = (row: unknown): row is Record<string, unknown> =>
    typeof row === 'object' && row !== null && !Array.isArray(row)
  if (rows.every(isRow)) return { text: text || '{}', rows, isList }
  const reason = 'Expecting an object or a list of objects'
  throw new RestError(400, 'PGRST102', 'Invalid body', reason)
}
