import { isObject, readObject, readText } from '#lib/read.ts'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { Refusal } from '../reply.ts'
import { type Model, modelsOf } from './models.ts'
import { signedHeaders } from './signRequest.ts'
import { beginCall, type Payer, type Settle, type Usage } from './spend.ts'

export type ContentPart =
  { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } }

interface CalledTool {
  id: string
  type: 'function'
  function: { name: string; arguments: string }
}

/** One message in the usual chat-completions form. */
export type Message =
  | { role: 'system' | 'user'; content: string | ContentPart[] }
  | { role: 'assistant'; content: string | null; tool_calls?: CalledTool[] }
  | { role: 'tool'; tool_call_id: string; content: string }

export interface Asked {
  payer: Payer
  messages: readonly Message[]
  /** One of the settings' models by its name; without one, or with one that is gone, the first. */
  model?: string
  /** The most tokens that an answer may have, for which money is held back. Else it goes by the question. */
  longest?: number
  signal: AbortSignal
  /** Told what the call has cost, in US dollars. */
  onCost?: (usd: number) => void
}

export interface Call {
  model: Model
  response: Response
  /** Tokens that were sent, for a service that doesn't count. */
  sent: number
  settle: Settle
}

/** Room for a short answer, with the thoughts that some models have before it. */
const shortAnswer = 4000
const longestAnswer = 32_000

/** The most tokens that are needed for an answer about as long as its question. */
export const lengthFor = (asked: number): number => Math.min(shortAnswer + asked * 2, longestAnswer)

/** About how many tokens a text has: only Latin letters share one. */
export const tokensIn = (text: string): number => {
  const others = text.match(/[^\0-\u024f]/g)?.length ?? 0
  return Math.ceil((text.length - others) / 4) + others
}

const tokensOf = ({ content, ...message }: Message): number => {
  const calls = 'tool_calls' in message ? tokensIn(JSON.stringify(message.tool_calls ?? '')) : 0
  if (!content || typeof content === 'string') return tokensIn(content ?? '') + calls
  return content.reduce((sum, part) => sum + (part.type === 'text' ? tokensIn(part.text) : 1500), 0)
}

const isAmount = (value: unknown) => Number.isFinite(value) && Number(value) >= 0

/**
 * What a service says it has used, or what we count where it says nothing, or what can't be: less than nothing would
 * free the budget.
 */
export function usageOf(stated: unknown, counted: Usage): Usage {
  if (!isObject(stated)) return counted
  const { prompt_tokens, completion_tokens, cost } = stated
  return {
    input_tokens: (isAmount(prompt_tokens) && Number(prompt_tokens)) || counted.input_tokens,
    output_tokens:
      (isAmount(completion_tokens) && Number(completion_tokens)) || counted.output_tokens,
    ...(isAmount(cost) && { cost: Number(cost) }),
  }
}

/**
 * Calls the service of the settings AI_BASE_URL, AI_MODEL and AI_API_KEY once its budget allows it, and
 * gives a response that has begun well. The caller settles the call when the answer has ended and was checked, or
 * hands what broke it to `breakOff`; the first of these counts.
 */
export async function callService(
  host: FunctionHost,
  { payer, messages, model: wanted, longest: most, signal, onCost }: Asked,
  more: Record<string, unknown> = {},
): Promise<Call> {
  const models = await modelsOf(host, payer.app)
  const model = models.find(({ name }) => name === wanted) ?? models[0]
  if (!model) throw unavailable('AI is not set up. An administrator can add a service.')

  const tools = more.tools ? tokensIn(JSON.stringify(more.tools)) : 0
  const sent = messages.reduce((sum, message) => sum + tokensOf(message), tools)
  // Nobody waits any more: a question that was never asked costs nothing.
  if (signal.aborted) throw tookTooLong()
  const longest = most ?? lengthFor(sent)
  // Figures and code have fewer letters to a token than prose.
  const held = { input_tokens: sent * 2, output_tokens: longest }
  const settle = await beginCall(host, payer, model, held, {
    isStreaming: more.stream === true,
    onCost,
  })
  try {
    const asked = { model: model.service?.model ?? model.name, messages, ...more }
    const response = await send(host, model, asked, longest, signal)
    if (response.ok) return { model, response, sent, settle }
    const refusal = failureOf(response.status, await response.json().catch(() => undefined))
    await settle({
      failure: { status: 'error', message: refusal.message, httpStatus: response.status },
    })
    throw refusal
  } catch (error) {
    throw await breakOff(error, { settle, signal, usage: { input_tokens: sent, output_tokens: 0 } })
  }
}

/** What not every service knows or takes, and what can be done without. */
const optional = ['max_tokens', 'max_completion_tokens', 'tools', 'stream_options']

/**
 * Sends a question, and again without what the service refuses by its name. A model that refuses the length
 * can't write as much anyway, and its own bound holds.
 */
async function send(
  host: FunctionHost,
  model: Model,
  body: object,
  longest: number,
  signal: AbortSignal,
) {
  const asked = new Map<string, unknown>([...Object.entries(body), ['max_tokens', longest]])
  for (;;) {
    const response = await post(host, model, JSON.stringify(Object.fromEntries(asked)), signal)
    if (response.status !== 400) return response
    const reason = await response.clone().text()
    const refused = optional.find((name) => asked.has(name) && reason.includes(name))
    if (!refused) return response
    asked.delete(refused)
    if (refused === 'max_tokens' && reason.includes('max_completion_tokens')) {
      asked.set('max_completion_tokens', longest)
    }
  }
}

/** The service of the settings file may stand on this machine; one that was typed into the console may not. */
function post(host: FunctionHost, { service }: Model, body: string, signal: AbortSignal) {
  const json = { 'content-type': 'application/json' }
  if (service) {
    const address = `${service.address}/chat/completions`
    const signed = service.signing && signedHeaders(address, body, service.signing)
    const headers = { ...json, ...service.headers, ...signed }
    const limits = { timeLimit: 600_000, sizeLimit: 50_000_000 }
    return outgoingFetch(host, address, {
      method: 'POST',
      headers,
      body,
      signal,
      isStreamed: true,
      ...limits,
    })
  }
  const key = host.env('AI_API_KEY')
  return host.fetch(`${host.env('AI_BASE_URL')?.replace(/\/$/, '')}/chat/completions`, {
    method: 'POST',
    headers: { ...json, ...(key && { authorization: `Bearer ${key}` }) },
    body,
    signal,
  })
}

interface BrokenCall {
  settle: Settle
  signal: AbortSignal
  /** What was used until then: a service that was reached has read the question. */
  usage: Usage
}

/** Settles a call that ended badly, and gives the refusal that says so. */
export async function breakOff(error: unknown, { settle, signal, usage }: BrokenCall) {
  const isStopped = signal.aborted
  await settle({
    ...((isStopped || usage.output_tokens > 0) && { usage }),
    failure: { status: isStopped ? 'cancelled' : 'error', message: String(error) },
  })
  if (isStopped) return tookTooLong()
  // An address that somebody typed into the console is reached by other means, which word this as their own refusal.
  const isReached = error instanceof Refusal && error.code !== 'address_unreachable'
  return isReached ? error : new Refusal(502, 'server_error', "The AI service can't be reached.")
}

const tookTooLong = () =>
  new Refusal(504, 'server_error', 'The AI took too long to answer. Please try again.')

const unavailable = (detail: string) => new Refusal(503, 'model_unavailable', detail)
/** What only whoever looks after the settings can mend. */
const refusedByService = (detail: string) => new Refusal(503, 'service_refused', detail)
/** For texts that are read from a document and written back into it. */
export const namesStay =
  'Leave variables such as {{client_name}}, and signs such as {image-1}, as they are and where they belong: they stand for things in the text.'

export const cutOff = () =>
  new Refusal(
    422,
    'answer_cut',
    'The answer got too long and was cut off. Try it with a shorter text.',
  )
/** An answer that says nothing, or not what was asked for. */
export class Unusable extends Refusal {
  readonly answer: string
  readonly problem: string

  constructor(answer = '', problem = '') {
    super(502, 'server_error', 'The AI gave no usable answer. Please try again.')
    this.answer = answer
    this.problem = problem
  }
}
export const filtered = () =>
  new Refusal(422, 'content_filtered', 'The AI refused to work on this content.')

export function failureOf(status: number, body: unknown): Refusal {
  const code = readText(readObject(readObject(body).error).code, '')
  if (status === 402 || code === 'insufficient_quota') {
    return refusedByService(
      'The account at the AI service is empty. Whoever looks after it can top it up.',
    )
  }
  if (status === 429) {
    return new Refusal(429, 'throttled', 'The AI service is busy. Wait a moment and try again.')
  }
  // Not the caller's sign-in: a 401 of ours would ask them to sign in again, in vain.
  if (status === 401 || status === 403) {
    return refusedByService(
      'The AI service refuses the key in the settings. An administrator can correct it.',
    )
  }
  if (status === 404) {
    return refusedByService(
      "The AI service doesn't know the model in the settings. An administrator can correct it.",
    )
  }
  if (/content_?(filter|policy)/.test(code)) return filtered()
  return new Refusal(502, 'server_error', `The AI service failed (${status}).`)
}

/** Tries a model with the shortest question there is, and gives what is wrong with it, if anything. */
export async function askService(host: FunctionHost, model: Model): Promise<string | undefined> {
  const signal = AbortSignal.timeout(20_000)
  const messages: Message[] = [{ role: 'user', content: 'Say yes.' }]
  const question = { model: model.service?.model ?? model.name, messages }
  try {
    const response = await send(host, model, question, 20, signal)
    if (response.ok) return undefined
    return failureOf(response.status, await response.json().catch(() => undefined)).message
  } catch (error) {
    return error instanceof Refusal ? error.message : "The service can't be reached."
  }
}
