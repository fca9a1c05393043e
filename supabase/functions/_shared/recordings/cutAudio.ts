import {
  AdtsOutputFormat,
  ALL_FORMATS,
  BufferTarget,
  EncodedAudioPacketSource,
  type EncodedPacket,
  EncodedPacketSink,
  FlacOutputFormat,
  Input,
  type InputAudioTrack,
  Mp3OutputFormat,
  Output,
  type OutputFormat,
  UrlSource,
  WavOutputFormat,
  WebMOutputFormat,
} from 'mediabunny'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'

/** A recording in its store, of which only the parts are read that are needed. */
export async function openAudio(host: FunctionHost, url: string) {
  const input = new Input({
    source: new UrlSource(url, { fetchFn: host.fetch }),
    formats: ALL_FORMATS,
  })
  try {
    const track = await input.getPrimaryAudioTrack()
    if (track?.codec) return { input, track, seconds: await track.computeDuration() }
  } catch (error) {
    console.error('A recording could not be read:', error)
  }
  throw new Refusal(422, 'unsupported_file', 'This file holds no sound that can be read.')
}

/** In seconds: a piece ends at the quietest moment between the two. */
export interface PieceLength {
  least: number
  most: number
}

export interface Piece {
  content: Uint8Array<ArrayBuffer>
  name: string
  type: string
  start: number
  end: number
}

/** As large as every service takes them. */
const mostBytes = 20 * 1024 * 1024

/** The piece of a recording that begins at a moment; nothing behind its end. */
export async function nextPiece(
  track: InputAudioTrack,
  from: number,
  { least, most }: PieceLength,
): Promise<Piece | undefined> {
  const sink = new EncodedPacketSink(track)
  const first = await sink.getPacket(from)
  const packets: EncodedPacket[] = []
  let bytes = 0
  let isLast = true
  for await (const packet of sink.packets(first ?? undefined)) {
    if (packet.timestamp < from - 0.001) continue
    bytes += packet.byteLength
    if (packet.timestamp - from > most || bytes > mostBytes) {
      isLast = false
      break
    }
    packets.push(packet)
  }
  if (packets.length === 0) return undefined
  const count = isLast ? packets.length : pauseIn(packets, from + least)
  const own = packets.slice(0, count)
  const end = own.at(-1)!
  return {
    ...(await fileOf(track, own)),
    start: own[0]!.timestamp,
    end: end.timestamp + end.duration,
  }
}

/** Silence takes up less room than speech, so the smallest packets in a row are the pause. */
function pauseIn(packets: readonly EncodedPacket[], after: number): number {
  const width = Math.max(1, Math.round(0.3 / (packets[0]!.duration || 0.02)))
  let quietest = { size: Number.POSITIVE_INFINITY, at: packets.length }
  let size = 0
  for (const [i, packet] of packets.entries()) {
    size += packet.byteLength - (packets[i - width]?.byteLength ?? 0)
    // Of several that are alike the last one, or a file without pauses came in more pieces than it has to.
    if (i >= width && packet.timestamp >= after && size <= quietest.size) {
      quietest = { size, at: i - Math.floor(width / 2) }
    }
  }
  return Math.max(1, quietest.at)
}

function formatOf(codec: string): [format: OutputFormat, ending: string, type: string] {
  if (codec === 'mp3') return [new Mp3OutputFormat(), 'mp3', 'audio/mpeg']
  if (codec === 'aac') return [new AdtsOutputFormat(), 'aac', 'audio/aac']
  if (codec === 'flac') return [new FlacOutputFormat(), 'flac', 'audio/flac']
  if (codec === 'opus' || codec === 'vorbis') return [new WebMOutputFormat(), 'webm', 'audio/webm']
  return [new WavOutputFormat(), 'wav', 'audio/wav']
}

async function fileOf(track: InputAudioTrack, packets: readonly EncodedPacket[]) {
  const codec = track.codec!
  const [format, ending, type] = formatOf(codec)
  const output = new Output({ format, target: new BufferTarget() })
  const source = new EncodedAudioPacketSource(codec)
  output.addAudioTrack(source)
  await output.start()
  const decoderConfig = (await track.getDecoderConfig()) ?? undefined
  const begin = packets[0]!.timestamp
  for (const packet of packets) {
    await source.add(packet.clone({ timestamp: packet.timestamp - begin }), { decoderConfig })
  }
  await output.finalize()
  return { content: new Uint8Array(output.target.buffer!), name: `piece.${ending}`, type }
}
