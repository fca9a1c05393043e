import { Unzip, UnzipInflate } from 'fflate'

const mebibyte = 1024 * 1024
/** The text of a few thousand pages. Its reader needs many times as much memory, and blocks the window. */
const mostText = 24 * mebibyte
/** What costs its reader time and memory are the elements, however short the text: so many take some seconds. */
const mostElements = 500_000
const mostInAll = 256 * mebibyte
/** For each tag that never ends, its reader looks through all that follows: a hundred kilobytes of them take minutes. */
const mostUnfinished = 100
const step = 16 * 1024

const [lessThan, greaterThan, slash] = [60, 62, 47]
/** Spaces, and the mark that some writers put before a text. */
const blanks = new Set([9, 10, 13, 32, 0xef, 0xbb, 0xbf])

export class DamagedDocument extends Error {
  override message = 'This document is damaged and can’t be shown here.'
}

/**
 * Throws for a Word file that would unpack to more than a window can take: less than a megabyte can hold
 * gigabytes. What a file says of its sizes and names may be wrong, so it is unpacked, piece by piece, to be
 * measured.
 */
export function requireModestDocx(bytes: Uint8Array): void {
  let [text, elements, unfinished, all] = [0, 0, 0, 0]
  const archive = new Unzip((file) => {
    let isText: boolean | undefined
    file.ondata = (_, chunk) => {
      if (!chunk) return
      all += chunk.length
      const first = chunk.find((byte) => !blanks.has(byte))
      isText ??= first === undefined ? undefined : first === lessThan
      if (isText === false) return
      text += chunk.length
      for (let at = chunk.indexOf(lessThan); at >= 0; ) {
        if (chunk[at + 1] !== slash) elements++
        const next = chunk.indexOf(lessThan, at + 1)
        if (next > 0 && !chunk.subarray(at, next).includes(greaterThan)) unfinished++
        at = next
      }
    }
    file.start()
  })
  archive.register(UnzipInflate)
  for (let from = 0; from < bytes.length; from += step) {
    try {
      archive.push(bytes.subarray(from, from + step), from + step >= bytes.length)
    } catch {
      // Damaged, or no archive at all: its reader says so.
      return
    }
    if (unfinished > mostUnfinished) throw new DamagedDocument()
    if (text > mostText || elements > mostElements || all > mostInAll) {
      throw new Error('This document is too large to show here. Download it to read it.')
    }
  }
}
