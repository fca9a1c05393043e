import { AsyncLocalStorage } from 'node:async_hooks'
import { decodePDFRawStream, PDFContext, PDFRawStream } from '@cantoo/pdf-lib'

/** The buffer that every packed part of a PDF is unpacked into, layer by layer, whatever the file calls it. */
interface Unpacking {
  buffer: Uint8Array
  ensureBuffer(this: Unpacking, size: number): Uint8Array
}

/** How many bytes the work at hand may still unpack. */
const allowance = new AsyncLocalStorage<{ left: number }>()

// The library knows no limit, and a few kilobytes may stand for gigabytes, while everyone else waits.
const packed = PDFRawStream.of(
  PDFContext.create().obj({ Filter: 'RunLengthDecode' }),
  new Uint8Array(),
)
const unpacking: Unpacking = Object.getPrototypeOf(
  Object.getPrototypeOf(decodePDFRawStream(packed)),
)
const { ensureBuffer } = unpacking
unpacking.ensureBuffer = function (size) {
  const before = this.buffer.length
  const buffer = ensureBuffer.call(this, size)
  const room = allowance.getStore()
  if (room && buffer.length > before) {
    room.left -= buffer.length - before
    if (room.left < 0) throw tooMuch()
  }
  return buffer
}

const tooMuch = () => new Error('This PDF unpacks to too much.')

/** Does something with a PDF, and throws when more than so many bytes had to be unpacked for it. */
export async function unpackModestly<T>(most: number, work: () => Promise<T>): Promise<T> {
  const room = { left: most }
  const done = await allowance.run(room, work)
  // The reader takes what it can't unpack for damaged, and goes on.
  if (room.left < 0) throw tooMuch()
  return done
}
