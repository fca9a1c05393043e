import { withPicture } from '#core/files/openPicture.ts'
import { getCachedSignedUrl } from '#core/files/signedUrls.ts'
import { resolveStorageSource } from '#core/files/storageObjects.ts'

const mostBytes = 1_500_000
const patience = 4000

/** PNG and JPEG go onto paper as they are; anything else is drawn. */
async function paperPicture(file: Blob): Promise<Uint8Array> {
  if (file.type === 'image/png' || file.type === 'image/jpeg') {
    return new Uint8Array(await file.arrayBuffer())
  }
  return withPicture(file, async (picture) => {
    const canvas = document.createElement('canvas')
    const scale = 600 / (picture.naturalHeight || 600)
    canvas.width = Math.max(1, Math.round((picture.naturalWidth || 600) * scale))
    canvas.height = 600
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    const png = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png'))
    if (!png) throw new Error('The logo could not be drawn.')
    return new Uint8Array(await png.arrayBuffer())
  })
}

/** A company's logo as a paper takes it; nothing when it is slow, too large or no picture. */
export async function inlineLogo(url: string | null | undefined): Promise<Uint8Array | undefined> {
  if (!url?.trim()) return undefined
  try {
    const { resolved, passthrough } = resolveStorageSource({ url })
    const address = resolved
      ? await getCachedSignedUrl(
          resolved.app,
          resolved.workspaceId,
          resolved.key,
          resolved.ttlSeconds,
        )
      : passthrough!
    const response = await fetch(address, {
      credentials: 'omit',
      signal: AbortSignal.timeout(patience),
    })
    const file = await response.blob()
    return response.ok && file.size <= mostBytes ? await paperPicture(file) : undefined
  } catch {
    return undefined
  }
}
