import { readObject, readText } from '#lib/read.ts'

type AiErrorKind =
  | 'cap_exceeded'
  | 'unauthorized'
  | 'model_unavailable'
  | 'throttled'
  | 'content_filtered'
  | 'server'
  | 'network'
  | 'unknown'

/** Why the assistant could not help, and the one thing to do about it. */
export interface AiErrorInfo {
  kind: AiErrorKind
  title: string
  message: string
  remediation?: { label: string; href: string } | { label: string; action: 'retry' }
  /** The body of the answer, or what was thrown. */
  raw?: unknown
}

const retry = { label: 'Retry', action: 'retry' } as const

/** What an answer that is no success means. It is read from a copy. */
export async function classifyAiError(response: Response): Promise<AiErrorInfo> {
  const raw: unknown = await response
    .clone()
    .json()
    .catch(() => undefined)
  const body = readObject(raw)
  const code = typeof body.error === 'string' ? body.error : String(body.error ?? '')
  const { status } = response
  const detail = typeof body.detail === 'string' ? body.detail : undefined

  if (status === 402 || code === 'spend_cap_exceeded') {
    const isLeft = code === 'budget_too_low' && detail
    const cap = typeof body.cap === 'number' ? `$${body.cap.toFixed(2)} ` : ''
    return {
      kind: 'cap_exceeded',
      title: isLeft ? 'Too little of the AI budget is left' : 'Monthly AI cap reached',
      message: isLeft || `You've used the full ${cap}monthly AI budget for this workspace.`,
      remediation: { label: 'View usage & limits', href: '/jotwell/ai-usage' },
      raw,
    }
  }
  if (status === 401 || code === 'unauthorized') {
    return {
      kind: 'unauthorized',
      title: 'Session expired',
      message: 'Please sign in again to continue chatting with Jotwell AI.',
      remediation: { label: 'Sign in', href: '/auth' },
      raw,
    }
  }
  if (code === 'model_unavailable' || code === 'provider_disabled') {
    return {
      kind: 'model_unavailable',
      title: 'Model unavailable',
      message: 'The selected model is temporarily disabled. Try a different model from the header.',
      raw,
    }
  }
  if (status === 429 || /throttl/i.test(code)) {
    return {
      kind: 'throttled',
      title: 'Rate limited',
      message: 'The model is over capacity. Wait a moment and try again.',
      remediation: retry,
      raw,
    }
  }
  if (/content[_-]?filter|blocked|safety/i.test(code)) {
    return {
      kind: 'content_filtered',
      title: 'Response blocked',
      message: 'The response was blocked by the safety filter. Try rephrasing the request.',
      raw,
    }
  }
  if (status >= 500) {
    return {
      kind: 'server',
      title: 'AI service error',
      message: detail ?? 'Something went wrong on the server.',
      remediation: retry,
      raw,
    }
  }
  return {
    kind: 'unknown',
    title: 'Something went wrong',
    message: detail ?? `Request failed (${status}).`,
    remediation: retry,
    raw,
  }
}

/** What it means that a request threw instead of answering. */
export function classifyAiFetchError(raw: unknown): AiErrorInfo {
  if (readObject(raw).name === 'AbortError') {
    return { kind: 'network', title: 'Cancelled', message: 'The request was cancelled.', raw }
  }
  const message =
    raw instanceof Error ? raw.message : readText(readObject(raw).message, String(raw))
  if (/failed to fetch|networkerror|econnrefused|enotfound/i.test(message)) {
    return {
      kind: 'network',
      title: 'Network error',
      message: "Couldn't reach the AI service. Check your connection and try again.",
      remediation: retry,
      raw,
    }
  }
  return {
    kind: 'unknown',
    title: 'Something went wrong',
    message: message || 'Failed to send message',
    remediation: retry,
    raw,
  }
}

/** The same for what a call of the backend threw, which carries the refusing answer or the first cause. */
export function classifyAiFailure(error: unknown): AiErrorInfo | Promise<AiErrorInfo> {
  const cause = error instanceof Error ? error.cause : undefined
  return cause instanceof Response ? classifyAiError(cause) : classifyAiFetchError(cause ?? error)
}
