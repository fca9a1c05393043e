import { quoted } from '../engine/engine.ts'
import { toResponse } from './answer.ts'
import type { Call } from './call.ts'
import { readSource } from './callTable.ts'
import type { Catalogue, Relation, Routine } from './catalogue.ts'
import { parseQuery } from './parseQuery.ts'
import { emptyQuery } from './readRows.ts'
import { RestError, tooMuch } from './restError.ts'
import { Statement } from './statement.ts'

export async function callFunction(call: Call): Promise<Response> {
  const { catalogue, name, method, preferences, range, search, shape } = call
  // Nobody can tell what a function changes.
  if (preferences.maxAffected !== undefined) {
    throw new RestError(400, 'PGRST122', 'A function takes no limit of the rows that it changes.')
  }
  const isRead = method !== 'POST'
  const known = new Set(
    catalogue.routines.get(name)?.flatMap(({ args }) => args.map((arg) => arg.name)),
  )
  const isArgument = (key: string) => isRead && known.has(key)
  const args = isRead
    ? JSON.stringify(Object.fromEntries([...search].filter(([key]) => isArgument(key))))
    : (await call.body()).text
  const values = JSON.parse(args) as Record<string, unknown>
  if (recordsIn(values) > call.limits.records) throw tooMuch('records', call.limits.records)
  const given = Object.keys(values)
  const routine = routineFor(catalogue, name, given)
  const statement = new Statement()
  const from = callSql(statement, routine, given, args)

  const relation = resultOf(catalogue, routine)
  if (relation) {
    const { select, query } = parseQuery(search, range, isArgument)
    const source = () => ({ relation, from: 'called', alias: statement.alias() })
    const asked = routine.isSet ? query : { ...emptyQuery(), embedded: query.embedded }
    const own = routine.isSet ? call : { ...call, shape: { ...shape, kind: 'object' as const } }
    const prefix = `with called as (select result.* from ${from} result) `
    return readSource(own, statement, source, select, asked, prefix)
  }
  if (routine.isVoid) {
    await call.run(statement, `select null from ${from} result`)
    return new Response(null, { status: 204 })
  }
  if (routine.isSet) {
    const { query } = parseQuery(search, range, isArgument)
    const values = { name, columns: new Map([['value', value]]), primaryKey: [], uniqueKeys: [] }
    const source = () => ({ relation: values, from: 'called', alias: statement.alias() })
    const kind = method === 'HEAD' ? ('list' as const) : ('values' as const)
    const own = { ...call, shape: { ...shape, kind } }
    const prefix = `with called as (select result as value from ${from} result) `
    return readSource(own, statement, source, [{ kind: 'all' }], query, prefix)
  }
  const answer = await call.run(statement, `select to_json(result)::text from ${from} result`)
  return toResponse({ ...shape, kind: 'list' }, { body: answer.body ?? 'null', found: 1 })
}

function recordsIn(value: unknown): number {
  let count = 0
  const waiting = [value]
  while (waiting.length > 0) {
    const next = waiting.pop()
    if (typeof next !== 'object' || next === null) continue
    if (!Array.isArray(next)) count += 1
    for (const part of Object.values(next)) waiting.push(part)
  }
  return count
}

/** The one function that takes these arguments, and perhaps more that have defaults. */
function routineFor(catalogue: Catalogue, name: string, given: string[]): Routine {
  const fitting = (catalogue.routines.get(name) ?? []).filter(
    ({ args }) =>
      given.every((arg) => args.some((known) => known.name === arg)) &&
      args.every((arg) => !arg.required || given.includes(arg.name)),
  )
  const [routine, ...others] = fitting
  if (routine && others.length === 0) return routine
  if (routine) {
    const ways = fitting.map(
      ({ args }) => `public.${name}(${args.map((arg) => `${arg.name} => ${arg.type}`).join(', ')})`,
    )
    throw new RestError(
      300,
      'PGRST203',
      `Could not choose the best candidate function between: ${ways.join(', ')}`,
      null,
      'Try renaming the parameters or the function itself in the database so function overloading can be resolved',
    )
  }
  const call = `public.${name}${given.length > 0 ? `(${given.join(', ')})` : ' without parameters'}`
  const details = `Searched for the function public.${name} ${given.length > 0 ? `with parameters ${given.join(', ')}` : 'without parameters'}, but no matches were found in the schema cache.`
  throw new RestError(
    404,
    'PGRST202',
    `Could not find the function ${call} in the schema cache`,
    details,
  )
}

/** What a function that returns single values is read as: a column of them. */
const value = { name: 'value', type: 'text', fallback: null }

/** The call as a source of rows. Arguments arrive as JSON and are read as the function's own types. */
function callSql(statement: Statement, routine: Routine, given: string[], args: string): string {
  const named = routine.args.filter(({ name }) => given.includes(name))
  const call = (list: string) => `public.${quoted(routine.name)}(${list})`
  if (named.length === 0) return call('')
  const columns = named.map(({ name, type }) => `${quoted(name)} ${type}`).join(', ')
  const list = named.map(({ name }) => `${quoted(name)} => given.${quoted(name)}`).join(', ')
  return `jsonb_to_record(${statement.value(args, 'jsonb')}) as given(${columns}), lateral ${call(list)}`
}

/** What a function returns, as a table that can be selected from; nothing when it returns one value. */
function resultOf(catalogue: Catalogue, routine: Routine): Relation | undefined {
  const table = catalogue.relations.get(routine.table ?? '')
  if (table) return table
  if (routine.outputs.length === 0) return undefined
  const columns = new Map(routine.outputs.map((column) => [column.name, column]))
  return { name: routine.name, columns, primaryKey: [], uniqueKeys: [] }
}
