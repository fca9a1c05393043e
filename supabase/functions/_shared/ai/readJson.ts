import type { z } from 'zod'

/** Where the bracket that opens at `start` closes; nothing when it never does. */
function endOf(text: string, start: number): number | undefined {
  let depth = 0
  let isInText = false
  for (let i = start; i < text.length; i++) {
    const sign = text[i]!
    if (isInText) {
      if (sign === '\\') i += 1
      else if (sign === '"') isInText = false
    } else if (sign === '"') isInText = true
    else if ('{['.includes(sign)) depth += 1
    else if ('}]'.includes(sign)) {
      depth -= 1
      if (depth === 0) return i + 1
    }
  }
  return undefined
}

/** So many brackets are looked at; a text that has more of them before its JSON is none. */
const mostBrackets = 50

/** Each piece of JSON in an answer, which may be wrapped in pleasantries, remarks in brackets or a code block. */
function jsonIn(text: string): unknown[] {
  const found: unknown[] = []
  let from = 0
  for (let n = 0; n < mostBrackets; n++) {
    const start = text.slice(from).search(/[[{]/) + from
    if (start < from) break
    const end = endOf(text, start)
    from = start + 1
    try {
      if (end) {
        found.push(JSON.parse(text.slice(start, end)))
        from = end
      }
    } catch {
      // A remark.
    }
  }
  return found
}

/** Many models write null where there is nothing to say, and a shape often leaves that out. */
function withoutRefusedNulls(value: unknown, { issues }: z.ZodError): unknown {
  const copy = structuredClone(value)
  for (const { path } of issues) {
    const key = path.at(-1)
    const holder = path
      .slice(0, -1)
      .reduce<unknown>((held, step) => (held as Record<PropertyKey, unknown>)?.[step], copy)
    const fields = holder as Record<PropertyKey, unknown> | undefined
    if (key !== undefined && fields?.[key] === null) delete fields[key]
  }
  return copy
}

/** What an answer says in the wanted shape, or what is wrong with it. */
export function readJson<T>(text: string, shape: z.ZodType<T>): z.ZodSafeParseResult<T> {
  let result = shape.safeParse(undefined)
  for (const value of jsonIn(text)) {
    result = shape.safeParse(value)
    if (!result.success) result = shape.safeParse(withoutRefusedNulls(value, result.error))
    if (result.success) break
  }
  return result
}
