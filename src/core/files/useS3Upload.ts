import { useRef, useState } from 'react'
import { type KeyIn, s3Bucket, type UploadedFile, type UploadOptions } from './s3Bucket.ts'

/** Uploads files of an app, with what a screen shows meanwhile. */
export function useS3Upload<App extends string>(app: App, workspaceId: string) {
  const [isUploading, setUploading] = useState(false)
  const [progress, setProgress] = useState(0)
  const [error, setError] = useState<Error>()
  const last = useRef<Error | undefined>(undefined)

  async function upload(
    key: KeyIn<App>,
    file: Blob,
    options?: UploadOptions,
  ): Promise<Pick<UploadedFile, 'publicUrl' | 'key'> | undefined> {
    setUploading(true)
    setProgress(0)
    setError(undefined)
    last.current = undefined
    const result = await s3Bucket(app, workspaceId).upload(key, file, {
      ...options,
      onProgress(percent) {
        setProgress(percent)
        options?.onProgress?.(percent)
      },
    })
    setUploading(false)
    if (result.data?.publicUrl) return { publicUrl: result.data.publicUrl, key: result.data.key }
    last.current = result.error ?? new Error('Upload returned no URL')
    setError(last.current)
  }

  /** For the code that awaited an upload: `error` is there only from the next render on. */
  const lastError = () => last.current

  return { upload, isUploading, progress, error, lastError }
}
