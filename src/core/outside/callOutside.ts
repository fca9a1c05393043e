import { pageSettings } from '#core/data/pageSettings.ts'
import type { EdgeFunctions } from '#lib/functions.generated.ts'
import { isObject, type JsonObject, readFilled } from '#lib/read.ts'

/** An answer that is no success, with its body: `error` says why, in words for the reader. */
export class PortalHttpError extends Error {
  readonly status: number
  readonly body: JsonObject

  constructor(status: number, body: JsonObject, message: string) {
    super(message)
    this.name = 'PortalHttpError'
    this.status = status
    this.body = body
  }
}

interface OutsideCall {
  /** Sent as JSON; without one the call is a GET. */
  body?: object
  /** Without the question mark. */
  query?: string
  /** The session that a code has opened. */
  session?: string
  /** What an answer without a reason comes to. */
  failure?: string
  /** Gets out also while the page is being left. */
  isLast?: boolean
}

/** A phone without reception may wait for ever. A signature or a picture needs its time on a slow line. */
const patience = 60_000

const disconnected = (cause: unknown) =>
  new Error('There is no connection at the moment. Check it and try again.', { cause })

/** Calls a function that is open to outsiders: no key, no account, no client library. */
export async function callOutside<T>(
  name: keyof EdgeFunctions,
  call: OutsideCall = {},
): Promise<T> {
  const { body, query, session, failure, isLast } = call
  const headers: Record<string, string> = {}
  if (body) headers['Content-Type'] = 'application/json'
  if (session) headers.Authorization = `Bearer ${session}`
  const address = `${pageSettings().url}/functions/v1/${name}${query ? `?${query}` : ''}`
  const response = await fetch(address, {
    method: body ? 'POST' : 'GET',
    headers,
    keepalive: isLast,
    signal: AbortSignal.timeout(patience),
    ...(body && { body: JSON.stringify(body) }),
  }).catch((cause) => {
    throw disconnected(cause)
  })
  const parsed: unknown = await response.json().catch((cause) => {
    // An answer that broke off on its way says nothing.
    if (response.ok) throw disconnected(cause)
  })
  const answer = isObject(parsed) ? parsed : {}
  if (response.ok) return answer as T
  throw new PortalHttpError(
    response.status,
    answer,
    readFilled(answer.error) ?? failure ?? `HTTP ${response.status}`,
  )
}
