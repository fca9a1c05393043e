import { parsePresignedExpiry } from './presignedExpiry.ts'
import { s3Bucket } from './s3Bucket.ts'
import { objectPath, type StorageObjectRef } from './storageObjects.ts'

interface SignedUrl {
  url: string
  expiresAt: number
  /** A request for a newer address, while it is under way. */
  promise?: Promise<string>
}

/** An address this close to its end is not handed out any more. */
export const margin = 60_000

/** Signed addresses of the whole page: a screen full of the same picture asks once. */
const signedUrlCache = new Map<string, SignedUrl>()

export async function getCachedSignedUrl(
  app: string,
  workspaceId: string,
  key: string,
  ttlSeconds: number,
): Promise<string> {
  const now = Date.now()
  const id = objectPath({ workspaceId, app, key })
  const known = signedUrlCache.get(id)
  if (known && known.expiresAt > now + margin) return known.url
  if (known?.promise) return known.promise

  const promise = sign(app, workspaceId, key, ttlSeconds).then(
    (url) => {
      const expiresAt = parsePresignedExpiry(url) ?? now + ttlSeconds * 1000
      signedUrlCache.set(id, { url, expiresAt })
      return url
    },
    (error) => {
      signedUrlCache.delete(id)
      throw error
    },
  )
  signedUrlCache.set(id, { url: known?.url ?? '', expiresAt: known?.expiresAt ?? 0, promise })
  return promise
}

/** When the address that is handed out for this file ends. */
export const expiryOf = (file: StorageObjectRef): number =>
  signedUrlCache.get(objectPath(file))?.expiresAt ?? 0

async function sign(app: string, workspaceId: string, key: string, ttl: number): Promise<string> {
  const { data, error } = await s3Bucket(app, workspaceId).createSignedUrl(key, ttl)
  if (!data?.signedUrl) throw error ?? new Error('Sign failed')
  return data.signedUrl
}
