import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { bounded } from '../bounded.ts'

type Body = ReadableStream<Uint8Array> | null

/** The bytes of stored objects, each under a name of its own that never changes what it holds. */
export interface ObjectFiles {
  /** Keeps the whole body or, when it breaks off or grows past the limit, nothing. Gives its size. */
  write(name: string, body: Body, limit: number): Promise<number>
  /** From the first to the last byte, both included. */
  read(name: string, first: number, last: number): Body
  remove(name: string): Promise<void>
}

export function openObjectFiles(folder?: string): ObjectFiles {
  return folder ? filesOnDisk(join(folder, 'files')) : filesInMemory()
}

/** How the name of an upload ends that isn't whole yet. */
export const unfinished = '.part'

function filesOnDisk(folder: string): ObjectFiles {
  const ready = mkdir(folder, { recursive: true, mode: 0o700 }).then(async () => {
    // Uploads that were under way when the backend last ended.
    const left = (await readdir(folder)).filter((name) => name.endsWith(unfinished))
    await Promise.all(left.map((name) => rm(join(folder, name), { force: true })))
  })
  // Reported by the first write, which can't do without the folder.
  ready.catch(() => {})

  return {
    async write(name, body, limit) {
      await ready
      const path = join(folder, name)
      // On the disk before the database says so, or a power cut could leave a row without its file.
      const file = createWriteStream(path + unfinished, { mode: 0o600, flush: true })
      try {
        await pipeline(streamOf(body, limit), file)
        await rename(path + unfinished, path)
      } catch (error) {
        await rm(path + unfinished, { force: true })
        throw error
      }
      return file.bytesWritten
    },
    read: (name, first, last) =>
      last < first
        ? null
        : (Readable.toWeb(
            createReadStream(join(folder, name), { start: first, end: last }),
          ) as ReadableStream<Uint8Array>),
    // Windows keeps a file that someone still reads for a moment.
    remove: (name) => rm(join(folder, name), { force: true, maxRetries: 5 }),
  }
}

function filesInMemory(): ObjectFiles {
  const files = new Map<string, Uint8Array<ArrayBuffer>>()
  return {
    async write(name, body, limit) {
      const bytes = await buffer(streamOf(body, limit))
      files.set(name, new Uint8Array(bytes))
      return bytes.length
    },
    read: (name, first, last) => new Response(files.get(name)?.subarray(first, last + 1)).body,
    remove: async (name) => void files.delete(name),
  }
}

const streamOf = (body: Body, limit: number): Readable =>
  body
    ? Readable.fromWeb(bounded(body, limit) as Parameters<typeof Readable.fromWeb>[0])
    : Readable.from([])
