import type { ContentfulStatusCode } from 'hono/utils/http-status'

/** A refusal with a code that the client library knows; the message is shown to people as it is. */
export class AuthError extends Error {
  readonly status: ContentfulStatusCode
  readonly code: string
  readonly extra: Record<string, unknown>

  constructor(
    status: ContentfulStatusCode,
    code: string,
    message: string,
    extra: Record<string, unknown> = {},
  ) {
    super(message)
    this.status = status
    this.code = code
    this.extra = extra
  }

  get body() {
    return { code: this.status, error_code: this.code, msg: this.message, ...this.extra }
  }
}
