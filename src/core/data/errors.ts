/** Every failure of the backend is sorted once, here; screens choose what to do for a kind. */
export type FailureKind =
  | 'refused' // the caller lacks the right, or the row is gone
  | 'unauthorized' // signed out
  | 'conflict' // breaks a rule between rows, such as a name taken
  | 'invalid' // a value the database does not accept
  | 'missing_function'
  | 'cap_exceeded'
  | 'model_unavailable'
  | 'throttled'
  | 'content_filtered'
  | 'network'
  | 'server'
  | 'unknown'

export class BackendError extends Error {
  readonly kind: FailureKind
  readonly code?: string
  /** Set by whoever shows the failure in its place, so that no toast says it again. */
  isShown = false

  constructor(
    kind: FailureKind,
    message: string,
    options: { code?: string; cause?: unknown } = {},
  ) {
    super(message, { cause: options.cause })
    this.name = 'BackendError'
    this.kind = kind
    this.code = options.code
  }
}

const kindsByCode: Record<string, FailureKind> = {
  '42501': 'refused',
  '23505': 'conflict',
  '23503': 'conflict',
  '23514': 'invalid',
  '23502': 'invalid',
  '22P02': 'invalid',
  '22003': 'invalid',
  PGRST116: 'refused',
  PGRST202: 'missing_function',
  PGRST301: 'unauthorized',
  PGRST303: 'unauthorized',
}

/** The request never got there, or its answer never came back. */
export const unreachable = (cause: unknown): BackendError =>
  new BackendError('network', "Can't reach the backend. Check the connection and try again.", {
    cause,
  })

const offline = /failed to fetch|networkerror|load failed|econnrefused|enotfound/i

export function toBackendError(error: unknown): BackendError {
  if (error instanceof BackendError) return error
  const { code, message = '' } = (error ?? {}) as { code?: string; message?: string }
  if (!code && offline.test(message)) return unreachable(error)
  const kind =
    (code && kindsByCode[code]) ||
    (/could not find the function/i.test(message) ? 'missing_function' : 'unknown')
  return new BackendError(kind, message || 'The backend gave no reason.', { code, cause: error })
}

/** The data of an answer, or its error thrown. */
export function dataOf<T>({ data, error }: { data: T; error: unknown }): T {
  if (error) throw toBackendError(error)
  return data
}

export const messageOf = (error: unknown): string => toBackendError(error).message
