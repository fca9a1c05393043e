import { lookup as resolveName } from 'node:dns'
import { request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import type { LookupFunction } from 'node:net'
import { Readable } from 'node:stream'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { isPublicAddress } from './publicAddress.ts'

interface OutgoingRequest {
  method?: string
  headers?: Record<string, string>
  body?: string | Uint8Array
  /** In milliseconds, redirects included. */
  timeLimit?: number
  /** The longest answer that is taken, in bytes. */
  sizeLimit?: number
  /** Stops it earlier. */
  signal?: AbortSignal
  /** Hands over the answer as soon as it begins, for one that comes bit by bit. */
  isStreamed?: boolean
}

const mostRedirects = 5

/**
 * Calls an address that someone typed in. Only public https addresses are reached, or it would lead
 * to the machines around the backend; the setting ALLOW_LOCAL_CALLS=true lifts this for local use.
 */
export async function outgoingFetch(
  host: FunctionHost,
  address: string,
  { timeLimit = 30_000, sizeLimit = 10_000_000, signal: stop, ...request }: OutgoingRequest = {},
): Promise<Response> {
  const anywhere = host.env('ALLOW_LOCAL_CALLS') === 'true'
  const limit = AbortSignal.timeout(timeLimit)
  const signal = stop ? AbortSignal.any([limit, stop]) : limit
  let call = request
  let url = allowed(address, anywhere)

  for (let redirects = 0; redirects <= mostRedirects; redirects++) {
    const response = await send(url, call, { anywhere, signal, sizeLimit })
    const { status, headers } = response
    const next = [301, 302, 303, 307, 308].includes(status) && headers.get('location')
    if (!next) return response

    const target = allowed(new URL(next, url).href, anywhere)
    // As browsers do: most redirects are read, not sent to again, and keys stay with their address.
    if (status < 307) call = { headers: call.headers, isStreamed: call.isStreamed }
    if (target.origin !== url.origin) call = { ...call, headers: {} }
    url = target
  }
  throw unreachable('It redirects too often.')
}

const unreachable = (reason: string) =>
  new Refusal(400, 'address_unreachable', `This address can't be called. ${reason}`)

function allowed(address: string, anywhere: boolean): URL {
  const url = URL.canParse(address) ? new URL(address) : undefined
  const literal = url?.hostname.replace(/^\[|\]$/g, '') ?? ''
  const isFine = anywhere
    ? url?.protocol === 'https:' || url?.protocol === 'http:'
    : url?.protocol === 'https:' && isPublicAddress(literal) !== false
  if (url && isFine) return url
  throw unreachable('It must be a public address that begins with https://.')
}

/** Looks a name up and refuses private addresses, in the same step that connects to them. */
const publicOnly: LookupFunction = (name, options, done) =>
  resolveName(name, { ...options, all: true }, (error, addresses) => {
    const inside = addresses?.some(({ address }) => !isPublicAddress(address))
    const refusal = inside ? unreachable('It is not public.') : null
    if (options.all) done(error ?? refusal, addresses)
    else done(error ?? refusal, addresses?.[0]?.address ?? '', addresses?.[0]?.family)
  })

async function* upTo(sizeLimit: number, answer: AsyncIterable<Uint8Array>) {
  let size = 0
  for await (const chunk of answer) {
    size += chunk.length
    if (size > sizeLimit) throw unreachable('Its answer is too long.')
    yield chunk
  }
}

interface Limits {
  anywhere: boolean
  signal: AbortSignal
  sizeLimit: number
}

function send(
  url: URL,
  { method = 'GET', headers, body, isStreamed }: OutgoingRequest,
  { anywhere, signal, sizeLimit }: Limits,
): Promise<Response> {
  return new Promise((done, fail) => {
    const failed = (error: Error) =>
      fail(
        error instanceof Refusal
          ? error
          : unreachable(signal.aborted ? 'It took too long.' : 'There was no answer.'),
      )
    const open = url.protocol === 'http:' ? requestHttp : requestHttps
    const sent = open(
      url,
      {
        method,
        headers: { 'accept-encoding': 'identity', ...headers },
        lookup: anywhere ? undefined : publicOnly,
        signal,
      },
      (answer) => {
        const { statusCode = 502, rawHeaders } = answer
        const received = new Headers()
        for (let i = 0; i < rawHeaders.length; i += 2) {
          received.append(rawHeaders[i] ?? '', rawHeaders[i + 1] ?? '')
        }
        const isEmpty = [204, 205, 304].includes(statusCode)
        if (isStreamed && statusCode < 300 && !isEmpty) {
          const content = Readable.toWeb(Readable.from(upTo(sizeLimit, answer)))
          done(new Response(content as ReadableStream, { status: statusCode, headers: received }))
          return
        }
        const chunks: Uint8Array<ArrayBuffer>[] = []
        let size = 0
        answer.on('data', (chunk: Uint8Array<ArrayBuffer>) => {
          chunks.push(chunk)
          size += chunk.length
          if (size > sizeLimit) answer.destroy(unreachable('Its answer is too long.'))
        })
        answer.on('error', failed)
        answer.on('end', () => {
          const content = isEmpty ? null : new Blob(chunks)
          done(new Response(content, { status: statusCode, headers: received }))
        })
      },
    )
    sent.on('error', failed)
    sent.end(body)
  })
}
