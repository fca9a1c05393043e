import type { FunctionHandler, FunctionHost } from './host.ts'

/** A function's answer, which keeps the type of what it holds for those who call it. */
export interface Reply<Answer> extends Response {
  /** Never there. In this form, an answer with less doesn't pass for one with more. */
  readonly holds?: (answer: Answer) => Answer
}

export const reply = <Answer>(answer: Answer, init?: ResponseInit): Reply<Answer> =>
  Response.json(answer, init)

/** Ends a function with an answer that tells the caller what went wrong. */
export class Refusal extends Error {
  readonly status: number
  readonly code: string
  /** Further fields of the answer's body. */
  readonly more: object

  constructor(status: number, code: string, detail: string, more: object = {}) {
    super(detail)
    this.status = status
    this.code = code
    this.more = more
  }
}

/**
 * What a failure says to its caller, where it is the caller's to mend: pasted text may hold what no database keeps, a
 * zero character or half an emoji.
 */
export function refusalOf(error: unknown): Refusal | undefined {
  if (error instanceof Refusal) return error
  const { code = '', details } = (error ?? {}) as { code?: string; details?: unknown }
  const isOdd = ['22P05', '22021'].includes(code) || /surrogate/.test(String(details))
  return isOdd
    ? new Refusal(400, 'invalid_request', 'The text holds a character that can’t be stored.')
    : undefined
}

/** Work that goes on after the answer; nobody is left who could be told that it failed. */
export const logFailure = (work: Promise<unknown>): Promise<unknown> =>
  work.catch((error) => console.error('Work after an answer failed:', error))

/**
 * The answer to a caller without a valid key, which only functions for outsiders are let see. Every
 * other one refuses as a hosted project's gateway does.
 */
export const refuseOutsider = (): Response =>
  Response.json({ error: 'unauthorized', detail: 'Please sign in again.' }, { status: 401 })

/** Runs a function and turns what it throws into the answer that its callers know how to read. */
export async function answer(
  handler: FunctionHandler,
  request: Request,
  host: FunctionHost,
): Promise<Response> {
  try {
    return await handler(request, host)
  } catch (error) {
    const refusal = refusalOf(error)
    if (refusal) {
      const { code, message, status, more } = refusal
      return Response.json({ ...more, error: code, detail: message }, { status })
    }
    console.error('A function failed:', error)
    return Response.json(
      { error: 'server_error', detail: 'Something went wrong on the server.' },
      { status: 500 },
    )
  }
}
