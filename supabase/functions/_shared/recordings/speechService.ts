import { readList, readNumber, readObject, readText } from '#lib/read.ts'
import { type Model, modelsBehind, ownModels } from '../ai/models.ts'
import { beginCall, type Payer } from '../ai/spend.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { Refusal } from '../reply.ts'

export interface SpeechService {
  address: string
  headers: Record<string, string>
  model: string
  pricePerMinute: number
  /** Whether it says when each sentence was spoken. Others give bare text, and get short pieces. */
  knowsTimes: boolean
}

export interface SpokenSegment {
  start: number
  end: number
  text: string
  speaker?: string
  confidence?: number
}

/** The service that writes down what is said, as the console names it. */
export async function speechServiceOf(host: FunctionHost): Promise<SpeechService> {
  const { services, config } = readObject(dataOf(await asService(host).rpc('ai_services')))
  const { service: id, model, pricePerMinute } = readObject(readObject(config).speech)
  const name = readText(model, '')
  const common = {
    model: name,
    pricePerMinute: readNumber(pricePerMinute, 0.006),
    knowsTimes: /whisper|diarize/i.test(name),
  }
  if (name && id === 'own' && ownModels(host).length > 0) {
    const key = host.env('AI_API_KEY')
    return {
      ...common,
      address: host.env('AI_BASE_URL')!,
      headers: key ? { authorization: `Bearer ${key}` } : {},
    }
  }
  const stored = readList(services)
    .map(readObject)
    .find((each) => each.id === id)
  const [found] = stored ? modelsBehind({ ...stored, models: [name] }) : []
  if (name && found?.service) {
    return { ...common, address: found.service.address, headers: found.service.headers }
  }
  throw new Refusal(
    503,
    'not_set_up',
    'No service for speech is set up. An administrator can choose one under AI models in the console.',
  )
}

/** What is said in a piece of audio. Its times count from the piece's beginning. */
export async function recognise(
  host: FunctionHost,
  service: SpeechService,
  payer: Payer,
  piece: { content: Uint8Array<ArrayBuffer>; name: string; type: string; seconds: number },
): Promise<{ segments: SpokenSegment[]; language?: string }> {
  const { address, headers, model: name, knowsTimes, pricePerMinute } = service
  const cost = (piece.seconds / 60) * pricePerMinute
  const usage = { input_tokens: 0, output_tokens: 0, cost }
  const model: Model = { name, inputPrice: 0, outputPrice: 0 }
  const settle = await beginCall(host, payer, model, usage)
  const form = new FormData()
  form.set('model', name)
  form.set('file', new File([piece.content], piece.name, { type: piece.type }))
  form.set(
    'response_format',
    /diarize/i.test(name) ? 'diarized_json' : knowsTimes ? 'verbose_json' : 'json',
  )
  if (/diarize/i.test(name)) form.set('chunking_strategy', 'auto')
  const request = new Response(form)
  try {
    const response = await outgoingFetch(
      host,
      `${address.replace(/\/+$/, '')}/audio/transcriptions`,
      {
        method: 'POST',
        headers: { ...headers, 'content-type': request.headers.get('content-type')! },
        body: new Uint8Array(await request.arrayBuffer()),
        timeLimit: 240_000,
      },
    )
    const answer = readObject(await response.json().catch(() => undefined))
    if (!response.ok) {
      const reason =
        readText(readObject(answer.error).message, '') || `It answered ${response.status}.`
      // What the service can't read today, it can't read tomorrow.
      const isFinal = [400, 401, 403, 404, 413, 415, 422].includes(response.status)
      throw new Refusal(
        isFinal ? 422 : 502,
        'service_refused',
        `The speech service refused: ${reason}`,
      )
    }
    await settle({ usage })
    return {
      segments: segmentsOf(answer, piece.seconds),
      language: readText(answer.language, '') || undefined,
    }
  } catch (error) {
    await settle({ failure: { status: 'error', message: (error as Error).message } })
    throw error
  }
}

function segmentsOf(answer: Record<string, unknown>, seconds: number): SpokenSegment[] {
  const segments = readList(answer.segments).map(readObject)
  if (segments.length === 0) {
    const text = readText(answer.text, '').trim()
    return text ? [{ start: 0, end: seconds, text }] : []
  }
  return segments.flatMap(({ start, end, text, speaker, avg_logprob }) => {
    const said = readText(text, '').trim()
    if (!said) return []
    return [
      {
        start: readNumber(start, 0),
        end: readNumber(end, seconds),
        text: said,
        ...(typeof speaker === 'string' && speaker && { speaker }),
        ...(typeof avg_logprob === 'number' && { confidence: Math.exp(Math.min(avg_logprob, 0)) }),
      },
    ]
  })
}
