import type { FunctionHandler, FunctionHost } from './host.ts'

/** Ends a function with an answer that tells the caller what went wrong. */
export class Refusal extends Error {
  readonly status: number
  readonly code: string

  constructor(status: number, code: string, detail: string) {
    super(detail)
    this.status = status
    this.code = code
  }
}

/** Runs a function and turns what it throws into the answer that its callers know how to read. */
export async function answer(
  handler: FunctionHandler,
  request: Request,
  host: FunctionHost,
): Promise<Response> {
  try {
    return await handler(request, host)
  } catch (error) {
    if (error instanceof Refusal) {
      const { code, message, status } = error
      return Response.json({ error: code, detail: message }, { status })
    }
    console.error('A function failed:', error)
    return Response.json(
      { error: 'server_error', detail: 'Something went wrong on the server.' },
      { status: 500 },
    )
  }
}
