import { Unzip, UnzipInflate } from 'fflate'

const step = 64 * 1024

/**
 * The wanted files of an archive. What it says of its sizes may be wrong, and less than a megabyte can hold gigabytes: so
 * they are measured while they are unpacked, and the rest isn't unpacked at all.
 */
export function readZip(
  bytes: Uint8Array,
  isWanted: (name: string) => boolean,
  most: number,
): Map<string, Uint8Array> {
  const files = new Map<string, Uint8Array>()
  let size = 0
  const archive = new Unzip((file) => {
    if (!isWanted(file.name)) return
    const parts: Uint8Array[] = []
    file.ondata = (error, chunk, isLast) => {
      if (error) throw error
      size += chunk.length
      if (size > most) throw new Error('This file holds too much to be read.')
      parts.push(chunk)
      if (!isLast) return
      const whole = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
      let at = 0
      for (const part of parts) {
        whole.set(part, at)
        at += part.length
      }
      files.set(file.name, whole)
    }
    file.start()
  })
  archive.register(UnzipInflate)
  for (let from = 0; from < bytes.length; from += step) {
    archive.push(bytes.subarray(from, from + step), from + step >= bytes.length)
  }
  return files
}
