import type { FileFolder } from '#lib/database.generated.ts'
import { invokePresign } from './invokePresign.ts'
import { assertStorageKey, publicUrlOf } from './storageObjects.ts'
import { largeFile, uploadInParts } from './uploadInParts.ts'

type Result<T> = { data: T; error: null } | { data: null; error: Error }

export interface UploadOptions {
  contentType?: string
  /** Told the whole percentage that was sent. */
  onProgress?: (percent: number) => void
  /** Ends the upload of a large file, which can be taken up again under the same key. */
  signal?: AbortSignal
}

export interface UploadedFile {
  publicUrl: string
  /** The full path, as some records keep it. */
  key: string
  shortKey: string
  app: string
  workspaceId: string
}

/** What a new file of an app may be called: its folder is one that the database opens. */
export type KeyIn<App extends string, Folder extends string = FileFolder> = Folder extends string
  ? App extends Folder | `${Folder}/${string}`
    ? string
    : Folder extends `${App}/${infer Rest}`
      ? `${Rest}/${string}`
      : never
  : never

/** The files of one app in one workspace. Failures come back in `error`. */
export function s3Bucket<App extends string>(app: App, workspaceId: string) {
  return {
    upload: (
      key: KeyIn<App>,
      file: Blob,
      options: UploadOptions = {},
    ): Promise<Result<UploadedFile>> =>
      outcome(async () => {
        assertStorageKey(key)
        const contentType = options.contentType || file.type || 'application/octet-stream'
        if (file.size > largeFile) {
          const stored = await uploadInParts({ key, workspaceId, app }, file, {
            ...options,
            contentType,
          })
          return { publicUrl: stored.publicUrl, key: stored.key, shortKey: key, app, workspaceId }
        }
        const place = { key, contentType, workspaceId, app, size: file.size }
        const { uploadUrl, publicUrl, key: fullKey } = await invokePresign('upload', place)
        await put(uploadUrl, file, contentType, options.onProgress)
        return { publicUrl, key: fullKey, shortKey: key, app, workspaceId }
      }),

    /** Where the file lies; it opens only once it is signed. */
    getPublicUrl(key: string) {
      assertStorageKey(key)
      return { data: { publicUrl: publicUrlOf({ workspaceId, app, key }) } }
    },

    /** The name is what a browser saves the file under; its key says nothing to people. */
    createSignedUrl: (
      key: string,
      expiresIn: number,
      fileName?: string,
    ): Promise<Result<{ signedUrl: string }>> =>
      outcome(async () => {
        const asked = { key, workspaceId, app, expiresIn, fileName }
        const { signedUrl } = await invokePresign('get', asked)
        return { signedUrl }
      }),

    async remove(keys: string[]): Promise<{ error: Error | null }> {
      const { error } = await outcome(() => invokePresign('delete', { keys, workspaceId, app }))
      return { error }
    },
  }
}

async function outcome<T>(work: () => Promise<T>): Promise<Result<T>> {
  try {
    return { data: await work(), error: null }
  } catch (error) {
    return { data: null, error: error instanceof Error ? error : new Error(String(error)) }
  }
}

const timeout = 120_000

/** One PUT. `fetch` can't tell how much of a body was sent. */
function put(
  url: string,
  file: Blob,
  contentType: string,
  onProgress?: (percent: number) => void,
): Promise<void> {
  const host = URL.parse(url)?.host ?? 'S3'
  const origin = globalThis.location?.origin ?? 'this origin'
  const blocked = new Error(
    `Upload to ${host} was blocked (likely CORS). The S3 bucket needs a CORS rule allowing PUT from ${origin}. ` +
      'Configure it in AWS Console → S3 → bucket → Permissions → CORS ' +
      '(AllowedMethods: PUT,GET,HEAD; AllowedHeaders: *; AllowedOrigins includes this origin).',
  )
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open('PUT', url)
    request.setRequestHeader('Content-Type', contentType)
    request.timeout = timeout
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      if (lengthComputable) onProgress?.(Math.round((loaded / total) * 100))
    }
    request.onload = () => {
      const { status, statusText, responseText } = request
      if (status >= 200 && status < 300) return resolve()
      if (status === 0) {
        console.error('[s3] PUT status 0 (likely CORS)', { host, origin })
        return reject(blocked)
      }
      const body = responseText.slice(0, 200)
      console.error('[s3] PUT failed', status, statusText, body)
      reject(new Error(`S3 upload failed: ${status} ${statusText}${body && ` — ${body}`}`))
    }
    request.onerror = () => {
      console.error('[s3] XHR error (likely CORS or network)', { host, origin })
      reject(blocked)
    }
    request.ontimeout = () => reject(new Error(`S3 upload timed out after ${timeout}ms`))
    request.onabort = () => reject(new Error('S3 upload aborted'))
    request.send(file)
  })
}
