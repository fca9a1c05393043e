import { Unzip, UnzipInflate } from 'fflate'

const mebibyte = 1024 * 1024
/** The text of a few thousand pages. Its reader needs many times as much memory, and blocks the window. */
const mostText = 24 * mebibyte
const mostInAll = 256 * mebibyte
const step = 16 * 1024

/**
 * Throws for a Word file that would unpack to more than a window can take: less than a megabyte can hold
 * gigabytes. What a file says of its sizes may be wrong, so it is unpacked, piece by piece, to be measured.
 */
export function requireModestDocx(bytes: Uint8Array): void {
  let [text, all] = [0, 0]
  const archive = new Unzip((file) => {
    const isText = /\.(xml|rels)$/i.test(file.name)
    file.ondata = (_, chunk) => {
      all += chunk?.length ?? 0
      if (isText) text += chunk?.length ?? 0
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
    if (text > mostText || all > mostInAll) {
      throw new Error('This document is too large to show here. Download it to read it.')
    }
  }
}
