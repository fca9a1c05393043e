import type { AnswerUsage } from '#lib/assistant.ts'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import {
  type Asked,
  breakOff,
  callService,
  cutOff,
  failureOf,
  filtered,
  tokensIn,
  Unusable,
  usageOf,
} from './service.ts'

export interface Tool {
  name: string
  description: string
  /** JSON schema of its input. */
  parameters: unknown
}

/** What arrives of an answer, in its order. */
export type AnswerPart =
  | { type: 'text'; text: string }
  /** Comes twice: when the model begins to write the input, and with the whole of it. */
  | { type: 'tool_call'; toolUseId: string; name: string; input?: unknown }
  | ({ type: 'usage' } & AnswerUsage)

interface StreamedQuestion extends Asked {
  tools?: readonly Tool[]
}

/**
 * Asks a model and gives its answer while it is written. A refusal before the first word is thrown here;
 * later ones by the parts. Whoever stops, by the signal or by reading no further, pays for what was written
 * until then.
 */
export async function streamModel(
  host: FunctionHost,
  { tools = [], ...asked }: StreamedQuestion,
): Promise<AsyncGenerator<AnswerPart, void>> {
  const call = await callService(host, asked, {
    stream: true,
    stream_options: { include_usage: true },
    ...(tools.length > 0 && {
      tools: tools.map((tool) => ({ type: 'function', function: tool })),
    }),
  })
  const { model, response, sent, settle } = call

  async function* read(): AsyncGenerator<AnswerPart, void> {
    let written = ''
    let stated: unknown
    let isAnswered = false
    let ending = ''
    /** By the places that the service gives them, whatever those are. */
    const calls = new Map<number, { id: string; name: string; input: string }>()
    const usage = () => usageOf(stated, { input_tokens: sent, output_tokens: tokensIn(written) })
    try {
      for await (const chunk of eventsIn(response)) {
        if (isObject(chunk.error)) throw failureOf(Number(chunk.error.code) || 502, chunk)
        if (chunk.usage) stated = chunk.usage
        const choice = readObject(readList(chunk.choices)[0])
        const delta = readObject(choice.delta)
        const text = readText(delta.content, '')
        // Thoughts aren't shown, and cost as much as words.
        written += text + readText(delta.reasoning_content ?? delta.reasoning, '')
        isAnswered ||= text.trim() !== ''
        if (text) yield { type: 'text', text }
        for (const entry of readList(delta.tool_calls)) {
          const { index, id, function: called } = readObject(entry)
          const { name, arguments: input } = readObject(called)
          const place = Number(index) || 0
          const known = calls.get(place)
          const piece = readText(input, '')
          written += piece
          if (known) known.input += piece
          else {
            const begun = {
              id: readText(id, '') || crypto.randomUUID(),
              name: readText(name, ''),
              input: piece,
            }
            calls.set(place, begun)
            yield { type: 'tool_call', toolUseId: begun.id, name: begun.name }
          }
        }
        if (choice.finish_reason === 'content_filter') throw filtered()
        ending = readText(choice.finish_reason, ending)
      }
      if (!ending) throw new Refusal(502, 'server_error', 'The AI broke off its answer.')
      // Some think until no room is left for an answer.
      if (!isAnswered && calls.size === 0) throw ending === 'length' ? cutOff() : new Unusable()
      for (const { id, name, input } of calls.values()) {
        yield { type: 'tool_call', toolUseId: id, name, input: parsed(input) }
      }
      const { input_tokens, output_tokens } = usage()
      yield {
        type: 'usage',
        model: model.name,
        inputTokens: input_tokens,
        outputTokens: output_tokens,
        costUsd: await settle({ usage: usage() }),
        ...(ending === 'length' && { isCut: true }),
      }
    } catch (error) {
      throw await breakOff(error, { settle, signal: asked.signal, usage: usage() })
    } finally {
      // Unless it has ended by itself.
      const failure = { status: 'cancelled', message: 'Nobody read on.' } as const
      await settle({ usage: usage(), failure })
    }
  }
  return read()
}

/** The input as it was written; null when it is no JSON, which no tool takes. */
function parsed(input: string): unknown {
  try {
    return JSON.parse(input || '{}')
  } catch {
    return null
  }
}

/** The values of a stream of server-sent events. */
async function* eventsIn(response: Response): AsyncGenerator<Record<string, unknown>> {
  const decoder = new TextDecoder()
  let rest = ''
  for await (const bytes of response.body ?? []) {
    const lines = (rest + decoder.decode(bytes, { stream: true })).split(/\r?\n/)
    rest = lines.pop() ?? ''
    for (const line of lines) {
      const data = /^data: ?(.+)/.exec(line)?.[1]
      if (data && data !== '[DONE]') yield readObject(parsed(data))
    }
  }
}
