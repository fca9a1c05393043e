import { readObject } from '#lib/read.ts'

/** A message of the socket: to or about one channel, with references that tie answers to questions. */
export interface Message {
  joinRef: string | null
  ref: string | null
  topic: string
  event: string
  payload: unknown
}

/** What one page tells all others in a channel; its content passes through unread. */
export interface Broadcast {
  event: string
  /** 1 for JSON, 0 for bytes. */
  encoding: number
  content: Uint8Array
}

export class BadFrame extends Error {}

const isRef = (value: unknown): value is string | null | undefined =>
  value === null || value === undefined || typeof value === 'string'

/** What clients say whose library is older: the same as an object, and broadcasts as JSON. */
interface OlderMessage {
  topic: string
  event: string
  payload: unknown
  ref: string | null
  join_ref?: string | null
}

const isOlder = (value: unknown): value is OlderMessage =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export function readText(text: string): Message {
  const parts = readJson(text)
  const [joinRef, ref, topic, event, payload] = isOlder(parts)
    ? [parts.join_ref, parts.ref, parts.topic, parts.event, renewed(parts)]
    : Array.isArray(parts)
      ? parts
      : []
  if (!isRef(joinRef) || !isRef(ref) || typeof topic !== 'string' || typeof event !== 'string') {
    throw new BadFrame('A message is a list: join reference, reference, topic, event, payload.')
  }
  return { joinRef: joinRef ?? null, ref: ref ?? null, topic, event, payload }
}

function renewed({ event, payload }: OlderMessage): unknown {
  const { config, ...said } = readObject(payload)
  if (event === 'phx_join') {
    // These clients don't say that they want to know who is there.
    const presence = { enabled: true, ...readObject(readObject(config).presence) }
    return { ...said, config: { ...readObject(config), presence } }
  }
  if (event !== 'broadcast') return payload
  const content = new TextEncoder().encode(JSON.stringify(said.payload ?? {}))
  return { event: said.event, encoding: 1, content }
}

/** A message as older clients read it; undefined for bytes, which they can't. */
export function writeOlder(frame: string | Uint8Array): string | undefined {
  const write = (message: OlderMessage) => JSON.stringify(message)
  if (typeof frame === 'string') {
    const { joinRef, ref, topic, event, payload } = readText(frame)
    return write({ topic, event, payload, ref, join_ref: joinRef })
  }
  const [, topicLength = 0, eventLength = 0, , encoding] = frame
  if (encoding !== 1) return undefined
  const text = (from: number, to?: number) => new TextDecoder().decode(frame.subarray(from, to))
  const [event, content] = [5 + topicLength, 5 + topicLength + eventLength]
  const payload = {
    type: 'broadcast',
    event: text(event, content),
    payload: readJson(text(content)),
  }
  return write({ topic: text(5, event), event: 'broadcast', payload, ref: null })
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new BadFrame('The message is not valid JSON.')
  }
}

export const writeText = ({ joinRef, ref, topic, event, payload }: Message): string =>
  JSON.stringify([joinRef, ref, topic, event, payload])

const pushKind = 3
const broadcastKind = 4

/** A page's broadcast: kind, five lengths and the encoding, then the five texts and the content. */
export function readBroadcast(bytes: Uint8Array): Message & { payload: Broadcast } {
  const [kind, ...lengths] = bytes.subarray(0, 6)
  const encoding = bytes[6]
  const start = 7 + lengths.reduce((sum, length) => sum + length, 0)
  if (kind !== pushKind || encoding === undefined || start > bytes.length) {
    throw new BadFrame('The bytes are no broadcast.')
  }
  let at = 7
  const [joinRef, ref, topic, event] = lengths.map((length) => {
    at += length
    return new TextDecoder().decode(bytes.subarray(at - length, at))
  })
  return {
    joinRef: joinRef || null,
    ref: ref || null,
    topic: topic!,
    event: 'broadcast',
    payload: { event: event!, encoding, content: bytes.subarray(start) },
  }
}

export function writeBroadcast(topic: string, { event, encoding, content }: Broadcast): Uint8Array {
  const texts = [topic, event].map((text) => new TextEncoder().encode(text))
  if (texts.some((text) => text.length > 255)) throw new BadFrame('The name is too long.')
  // Pages take JSON apart as it arrives and would stumble over anything else.
  if (encoding === 1) readJson(new TextDecoder().decode(content))
  return Buffer.concat([
    Uint8Array.of(broadcastKind, texts[0]!.length, texts[1]!.length, 0, encoding),
    ...texts,
    content,
  ])
}
