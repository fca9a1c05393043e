import type { z } from 'zod'
import { Refusal } from './reply.ts'

/** The JSON body of a request, checked; a body of another shape is refused with the first reason. */
export async function readBody<T>(request: Request, schema: z.ZodType<T>): Promise<T> {
  return readSent(await jsonOf(request), schema)
}

/** What a request says; undefined where it says nothing, and null where that is no JSON. */
export async function jsonOf(request: Request): Promise<unknown> {
  const text = await request.text()
  try {
    return text.trim() ? JSON.parse(text) : undefined
  } catch {
    return null
  }
}

/** The same for what was read from a request already. */
export function readSent<T>(body: unknown, schema: z.ZodType<T>): T {
  const result = schema.safeParse(body)
  if (result.success) return result.data
  const [issue] = result.error.issues
  // Its name would say nothing to whoever marked or pasted it.
  if (issue?.code === 'too_big' && issue.origin === 'string') {
    const most = Number(issue.maximum).toLocaleString('en')
    const detail = `This text is too long: ${most} characters can be worked on at once.`
    throw new Refusal(400, 'text_too_long', detail)
  }
  // Our own checks say it to whoever typed it.
  if (issue?.code === 'custom') throw new Refusal(400, 'invalid_request', issue.message)
  const place = issue?.path.join('.')
  throw new Refusal(
    400,
    'invalid_request',
    `The request can't be read: ${place ? `${place}: ` : ''}${issue?.message ?? 'not valid JSON'}`,
  )
}
