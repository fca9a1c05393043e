import { z } from 'zod'
import { readList, readObject, readText } from './read.ts'

interface NamedField {
  name: string
  isRequired: boolean
  /** As in "text", "email", "number", "list". */
  kind: string
}

const kinds: Record<string, string> = {
  string: 'text',
  integer: 'number',
  boolean: 'true or false',
  array: 'list',
  'date-time': 'time',
  uuid: 'id',
}

function kindOf(schema: Record<string, unknown>): string {
  const choices = readList(schema.anyOf ?? schema.oneOf).map(readObject)
  if (choices.length > 0) return kindOf(choices.find(({ type }) => type !== 'null') ?? {})
  const kind = readText(schema.format, readText(schema.type, 'object'))
  return kinds[kind] ?? kind
}

/** What a program can send, from the schema that checks it: a list beside it would fall behind. */
export function fieldsOf(schema: z.ZodType): NamedField[] {
  const { properties, required } = z.toJSONSchema(schema, { io: 'input', unrepresentable: 'any' })
  const needed = new Set(required)
  return Object.entries(properties ?? {}).map(([name, field]) => ({
    name,
    isRequired: needed.has(name),
    kind: kindOf(readObject(field)),
  }))
}
