import {
  type AnswerLine,
  type AnswerUsage,
  type MessagePart,
  textOf,
  withPart,
} from '#lib/assistant.ts'
import type { BackendError } from '../data/errors.ts'
import { failureOf } from '../data/functions.ts'

/** An answer as far as it has come. */
export interface Answer {
  text: string
  /** Texts, tool calls and their results, in their order. */
  parts: readonly MessagePart[]
  usage?: AnswerUsage
}

export const noAnswer: Answer = { text: '', parts: [] }

/**
 * Reads an answer that a function streams, from `openFunction`, and tells of each step. Whoever aborts the
 * request stops it, and keeps what was told last.
 */
export async function readAnswer(
  response: Response,
  onChange: (answer: Answer) => void,
): Promise<Answer> {
  let answer = noAnswer
  let isWhole = false
  let rest = ''
  const take = async (text: string) => {
    const line = JSON.parse(text) as AnswerLine
    if (line.type === 'error') throw await brokenBy(line)
    if (line.type === 'end') isWhole = true
    else if (line.type === 'usage') {
      const { type: _, ...usage } = line
      answer = { ...answer, usage }
    } else {
      const parts = withPart(answer.parts, line)
      answer = { ...answer, parts, text: textOf(parts) }
    }
  }
  const reader = response.body!.pipeThrough(new TextDecoderStream()).getReader()
  for (;;) {
    const { done, value = '' } = await reader.read().catch((cause: unknown) => {
      // A connection that breaks halfway, which each browser words in its own way.
      throw cause instanceof TypeError ? new TypeError('Failed to fetch', { cause }) : cause
    })
    const lines = (rest + value).split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) if (line) await take(line)
    onChange(answer)
    if (done) break
  }
  if (isWhole) return answer
  throw await brokenBy({ error: 'server_error', detail: 'The answer broke off. Please try again.' })
}

/** A failure after the answer had begun, as if it had come before. */
const brokenBy = ({ error, detail }: { error: string; detail: string }): Promise<BackendError> =>
  failureOf(Response.json({ error, detail }, { status: 500 }))
