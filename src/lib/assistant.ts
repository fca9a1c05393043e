/** What page and server say to each other about a chat. */

/** A piece of an answer, as it is stored and shown. */
export type MessagePart =
  | { type: 'text'; text: string }
  | { type: 'tool_call'; toolUseId: string; name: string; input?: unknown }
  | { type: 'tool_result'; toolUseId: string; result: unknown }

export interface AnswerUsage {
  model: string
  inputTokens: number
  outputTokens: number
  costUsd: number
  /** The answer ends before its end, since it got too long. */
  isCut?: boolean
}

/** One line of a streamed answer. */
export type AnswerLine =
  | MessagePart
  | ({ type: 'usage' } & AnswerUsage)
  | { type: 'error'; error: string; detail: string }
  | { type: 'end' }

/** Takes the next line of an answer into its parts: text grows, and a tool call gets its input. */
export function withPart(parts: readonly MessagePart[], next: MessagePart): MessagePart[] {
  const last = parts.at(-1)
  if (next.type === 'text' && last?.type === 'text') {
    return [...parts.slice(0, -1), { type: 'text', text: last.text + next.text }]
  }
  const isKnown =
    next.type === 'tool_call' &&
    parts.some((part) => part.type === 'tool_call' && part.toolUseId === next.toolUseId)
  if (!isKnown) return [...parts, next]
  return parts.map((part) =>
    part.type === 'tool_call' && part.toolUseId === next.toolUseId ? next : part,
  )
}

export const textOf = (parts: readonly MessagePart[]): string =>
  parts.map((part) => (part.type === 'text' ? part.text : '')).join('')
