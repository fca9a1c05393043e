import { BackendError } from '#core/data/errors.ts'
import { invokePresign } from './invokePresign.ts'

interface PartsOptions {
  contentType: string
  onProgress?: (percent: number) => void
  signal?: AbortSignal
}

const partSize = 8 * 1024 * 1024

/** From here on a file comes in parts: one request would have to last too long. */
export const largeFile = 2 * partSize

/** Which upload a file belongs to, for when the page is opened again. Some browsers keep nothing. */
const begun = {
  keyOf: (place: string) => `upload ${place}`,
  read: (place: string) => {
    try {
      return localStorage.getItem(begun.keyOf(place)) ?? undefined
    } catch {
      return undefined
    }
  },
  write: (place: string, id?: string) => {
    try {
      if (id) localStorage.setItem(begun.keyOf(place), id)
      else localStorage.removeItem(begun.keyOf(place))
    } catch {
      // Then it begins anew after a reload.
    }
  },
}

/**
 * Stores a large file part by part. A lost connection is waited for, and whoever calls this again with the same name and
 * the same file, after a restart too, sends only what is missing.
 */
export async function uploadInParts(
  place: { key: string; workspaceId: string; app: string },
  file: Blob,
  { contentType, onProgress, signal }: PartsOptions,
): Promise<{ publicUrl: string; key: string }> {
  // Parts of two files that only share their name would make a broken one.
  const path = `${place.workspaceId}/${place.app}/${place.key} ${file.size}`
  const again = <Answer>(work: () => Promise<Answer>) => patiently(work, signal)
  let uploadId = begun.read(path)
  const known =
    uploadId && (await again(() => invokePresign('parts', { ...place, uploadId: uploadId! }))).parts
  if (!uploadId || !known) {
    if (uploadId) {
      // The whole of it may lie there already: only the answer got lost.
      const ended = await invokePresign('end', { ...place, uploadId }).catch(() => undefined)
      if (ended) {
        begun.write(path)
        return ended
      }
    }
    const size = file.size
    uploadId = (await again(() => invokePresign('begin', { ...place, contentType, size }))).uploadId
    begun.write(path, uploadId)
  }
  const id = uploadId
  const stored = new Map((known || []).map(({ number, size }) => [number, size]))
  for (let number = 1, from = 0; from < file.size; number += 1, from += partSize) {
    const part = file.slice(from, from + partSize)
    if (stored.get(number) !== part.size) {
      await again(async () => {
        const { uploadUrl } = await invokePresign('part', {
          ...place,
          uploadId: id,
          number,
          size: part.size,
        })
        const limit = AbortSignal.timeout(10 * 60_000)
        const response = await fetch(uploadUrl, {
          method: 'PUT',
          body: part,
          signal: signal ? AbortSignal.any([signal, limit]) : limit,
        })
        if (!response.ok) throw new Error(`The file store answered ${response.status}.`)
      })
    }
    onProgress?.(Math.round((Math.min(from + partSize, file.size) / file.size) * 100))
  }
  const done = await again(() => invokePresign('end', { ...place, uploadId: id }))
  begun.write(path)
  return done
}

const longestPause = 30_000
const mostTries = 200

/** Tries again for as long as only the way there fails; what was refused stays refused. */
async function patiently<Answer>(
  work: () => Promise<Answer>,
  signal?: AbortSignal,
): Promise<Answer> {
  for (let tries = 1; ; tries += 1) {
    signal?.throwIfAborted()
    try {
      return await work()
    } catch (error) {
      const isRefusal =
        error instanceof BackendError && !['network', 'server', 'throttled'].includes(error.kind)
      if (isRefusal || signal?.aborted || tries >= mostTries) throw error
      await nextChance(Math.min(1000 * 2 ** tries, longestPause))
    }
  }
}

/** After a pause, or as soon as there is a connection again. */
const nextChance = (pause: number) =>
  new Promise<void>((done) => {
    const end = () => {
      clearTimeout(timer)
      removeEventListener('online', end)
      done()
    }
    const timer = setTimeout(end, pause)
    addEventListener('online', end)
  })
