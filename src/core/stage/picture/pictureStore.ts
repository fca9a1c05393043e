import { type KeyIn, s3Bucket } from '#core/files/s3Bucket.ts'
import { getCachedSignedUrl } from '#core/files/signedUrls.ts'
import { resolveStorageSource } from '#core/files/storageObjects.ts'
import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'

const extensionOf = (file: Blob): string => {
  const name = file instanceof File ? file.name.split('.').at(-1) : ''
  return (
    name
      ?.toLowerCase()
      .replace(/[^a-z\d]/g, '')
      .slice(0, 8) || 'png'
  )
}

/** The address at which a stored picture opens for a member. */
export function useMemberPicture(stored: string): { url?: string; failed?: boolean } {
  const { url, error } = useSignedStorageUrl({ url: stored })
  return { url, failed: Boolean(error) && !url }
}

export async function pictureAddress(stored: string): Promise<string | undefined> {
  const { resolved, passthrough } = resolveStorageSource({ url: stored })
  if (!resolved) return passthrough
  return getCachedSignedUrl(resolved.app, resolved.workspaceId, resolved.key, 3600)
}

/**
 * An app's pictures. Each board or deck has a folder of its own, "images/<its id>/…": its link shows those and no others,
 * so whatever is put there brings its pictures along.
 */
export function openPictureStore<const App extends string>(app: App) {
  async function store(
    workspaceId: string,
    key: KeyIn<App>,
    file: Blob,
    contentType: string,
  ): Promise<string> {
    const { data, error } = await s3Bucket(app, workspaceId).upload(key, file, { contentType })
    if (!data) throw error
    return data.publicUrl
  }

  /** Puts a picture into a record's folder and gives its address. */
  const upload = (file: Blob, recordId: string, workspaceId: string): Promise<string> =>
    store(
      workspaceId,
      `images/${recordId}/${crypto.randomUUID()}.${extensionOf(file)}` as KeyIn<App>,
      file,
      file.type || 'image/png',
    )

  /**
   * A picture that came from another board or deck, in this record's folder. An element can name any file, and whoever
   * pastes it may open more than those who look here, so nothing else is copied.
   */
  async function own(stored: string, recordId: string, workspaceId: string): Promise<string> {
    const { resolved } = resolveStorageSource({ url: stored })
    if (!resolved?.key.startsWith('images/')) return stored
    const isOwn =
      resolved.workspaceId === workspaceId &&
      resolved.app === app &&
      resolved.key.startsWith(`images/${recordId}/`)
    if (isOwn) return stored
    const response = await fetch((await pictureAddress(stored)) ?? '')
    if (!response.ok) throw new Error('The picture could not be read.')
    const extension = resolved.key.split('.').at(-1)
    const file = await response.blob()
    return upload(
      new File([file], `picture.${extension}`, { type: file.type }),
      recordId,
      workspaceId,
    )
  }

  return { store, upload, own }
}
