/** Every failure of the backend is sorted once, here; screens choose what to do for a kind. */
export type FailureKind =
  | 'refused' // the caller lacks the right, or the row is gone
  | 'unauthorized' // signed out
  | 'conflict' // breaks a rule between rows, such as a name taken
  | 'invalid' // a value the database does not accept
  | 'missing_function'
  | 'cap_exceeded'
  | 'model_unavailable'
  | 'service_refused' // by a service that the backend uses, until its settings are corrected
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

/** What a refused request answers, as far as it says. */
interface Answer {
  code?: string
  message?: string
  details?: string | null
}

/** What the database says by itself names tables and constraints; people read this instead. */
const sentences: readonly [RegExp, string][] = [
  [/^duplicate key value/, 'There is one like this already.'],
  [/^update or delete on .* foreign key/, 'Other records still use this one.'],
  [/^insert or update on .* foreign key/, 'Something that this belongs to no longer exists.'],
  [/row-level security policy|^permission denied/, "You don't have the right to do this."],
  [/^null value in column/, 'Something that is needed here is missing.'],
  [
    /violates check constraint|^invalid (input|byte)|out of range|^value too long|^unsupported Unicode/,
    "One of these values can't be stored.",
  ],
  [/^canceling statement/, 'It takes longer than the backend allows. Try it in smaller parts.'],
  [/^JWT expired|^invalid jwt/i, 'Your session has ended. Sign in again.'],
  [
    /^(JSON object requested|Cannot coerce the result)/,
    'It no longer exists, or you may not see it.',
  ],
]

/** The server's own troubles: too many connections, a deadlock, a table that isn't there. */
const trouble = /^(40|42(?!501)|53|54|55|57|58|XX)/

/** Reasons that were written for people stay as they are. */
function inWords({ message = '', code = '', details }: Answer): string {
  const taken =
    code === '23505' && /\(.*(name|title|email|number|code)\b.*\)=/.exec(details ?? '')?.[1]
  if (taken && /^duplicate key/.test(message)) return `Another one has this ${taken} already.`
  const known = sentences.find(([pattern]) => pattern.test(message))
  if (known) return known[1]
  const isInternal = trouble.test(code) && !/^\p{Lu}/u.test(message)
  return isInternal ? 'The backend could not do this. Try again in a moment.' : message
}

export function toBackendError(error: unknown): BackendError {
  if (error instanceof BackendError) return error
  const answer = (error ?? {}) as Answer
  const { message = '' } = answer
  // The browser's own errors have a number there.
  const code = typeof answer.code === 'string' ? answer.code : undefined
  if (!code && offline.test(message)) return unreachable(error)
  const kind =
    (code && kindsByCode[code]) ||
    (/could not find the function/i.test(message) ? 'missing_function' : 'unknown')
  return new BackendError(kind, inWords(answer) || 'The backend gave no reason.', {
    code,
    cause: error,
  })
}

/** The data of an answer, or its error thrown. */
export function dataOf<T>({ data, error }: { data: T; error: unknown }): T {
  if (error) throw toBackendError(error)
  return data
}

export const messageOf = (error: unknown): string => toBackendError(error).message
