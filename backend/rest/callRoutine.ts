import type { Catalogue, Relation, Routine } from './catalogue.ts'
import { RestError } from './restError.ts'
import { quoted, type Statement } from './statement.ts'

/** The function that takes exactly these arguments, or more that have defaults. */
export function routineFor(catalogue: Catalogue, name: string, given: string[]): Routine {
  const fitting = (catalogue.routines.get(name) ?? []).filter(
    ({ args }) =>
      given.every((arg) => args.some((known) => known.name === arg)) &&
      args.every((arg) => !arg.required || given.includes(arg.name)),
  )
  const [routine] = fitting.sort((a, b) => a.args.length - b.args.length)
  if (routine) return routine
  const call = `public.${name}(${given.join(', ')})`
  throw new RestError(
    404,
    'PGRST202',
    `Could not find the function ${given.length > 0 ? call : `public.${name} without parameters`} in the schema cache`,
    `Searched for the function public.${name} ${given.length > 0 ? `with parameters ${given.join(', ')}` : 'without parameters'}, but no matches were found in the schema cache.`,
  )
}

/** The call as a source of rows. Arguments arrive as JSON and are read as the function's own types. */
export function callSql(
  statement: Statement,
  routine: Routine,
  values: Record<string, unknown>,
): string {
  const args = routine.args.filter(({ name }) => values[name] !== undefined)
  const call = (list: string) => `public.${quoted(routine.name)}(${list})`
  if (args.length === 0) return call('')
  const typed = args.map(({ name, type }) => `${quoted(name)} ${type}`).join(', ')
  const given = `jsonb_to_record(${statement.value(JSON.stringify(values), 'jsonb')}) as given(${typed})`
  return call(
    args.map(({ name }) => `${quoted(name)} => (select ${quoted(name)} from ${given})`).join(', '),
  )
}

/** What a function returns, as a table that can be selected from; nothing when it returns one value. */
export function resultOf(catalogue: Catalogue, routine: Routine): Relation | undefined {
  if (routine.table) return catalogue.relations.get(routine.table)
  if (routine.outputs.length === 0) return undefined
  const columns = new Map(routine.outputs.map((column) => [column.name, column]))
  return { name: routine.name, columns, primaryKey: [], uniqueKeys: [] }
}
