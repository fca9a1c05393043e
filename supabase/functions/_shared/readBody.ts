import type { z } from 'zod'
import { Refusal } from './reply.ts'

/** The JSON body of a request, checked; a body of another shape is refused with the first reason. */
export async function readBody<T>(request: Request, schema: z.ZodType<T>): Promise<T> {
  const body: unknown = await request.json().catch(() => undefined)
  const result = schema.safeParse(body)
  if (result.success) return result.data
  const [issue] = result.error.issues
  // Its name would say nothing to whoever marked or pasted it.
  if (issue?.code === 'too_big' && issue.origin === 'string') {
    const most = Number(issue.maximum).toLocaleString('en')
    const detail = `This text is too long: ${most} characters can be worked on at once.`
    throw new Refusal(400, 'text_too_long', detail)
  }
  const place = issue?.path.join('.')
  throw new Refusal(
    400,
    'invalid_request',
    `The request can't be read: ${place ? `${place}: ` : ''}${issue?.message ?? 'not valid JSON'}`,
  )
}
