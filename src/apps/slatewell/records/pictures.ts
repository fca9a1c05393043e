import { s3Bucket } from '#core/files/s3Bucket.ts'
import { getCachedSignedUrl } from '#core/files/signedUrls.ts'
import { resolveStorageSource } from '#core/files/storageObjects.ts'
import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'

const app = 'slatewell'

async function store(
  workspaceId: string,
  key: string,
  file: Blob,
  contentType: string,
): Promise<string> {
  const { data, error } = await s3Bucket(app, workspaceId).upload(key, file, { contentType })
  if (!data) throw error
  return data.publicUrl
}

const extensionOf = (file: Blob): string => {
  const name = file instanceof File ? file.name.split('.').at(-1) : ''
  return (
    name
      ?.toLowerCase()
      .replace(/[^a-z\d]/g, '')
      .slice(0, 8) || 'png'
  )
}

/** Puts a picture into the board's own folder, from which alone its link shows any, and gives its address. */
export const uploadBoardImage = (
  file: Blob,
  boardId: string,
  workspaceId: string,
): Promise<string> =>
  store(
    workspaceId,
    `images/${boardId}/${crypto.randomUUID()}.${extensionOf(file)}`,
    file,
    file.type || 'image/png',
  )

/** A picture of a board for lists, in place of the one before. */
export async function uploadThumbnail(
  file: Blob,
  boardId: string,
  workspaceId: string,
  former: string | null,
): Promise<string> {
  const address = await store(
    workspaceId,
    `thumbnails/${boardId}/${crypto.randomUUID()}.jpg`,
    file,
    'image/jpeg',
  )
  const { resolved } = resolveStorageSource({ url: former })
  if (resolved?.app === app && resolved.workspaceId === workspaceId) {
    void s3Bucket(app, workspaceId).remove([resolved.key])
  }
  return address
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

/** A picture that came from another board, in this one's folder: there its link shows it. */
export async function ownPicture(
  stored: string,
  boardId: string,
  workspaceId: string,
): Promise<string> {
  const { resolved } = resolveStorageSource({ url: stored })
  if (!resolved) return stored
  const isOwn =
    resolved.workspaceId === workspaceId &&
    resolved.app === app &&
    resolved.key.startsWith(`images/${boardId}/`)
  if (isOwn) return stored
  const response = await fetch((await pictureAddress(stored)) ?? '')
  if (!response.ok) throw new Error('The picture could not be read.')
  const extension = resolved.key.split('.').at(-1)
  const file = await response.blob()
  return uploadBoardImage(
    new File([file], `picture.${extension}`, { type: file.type }),
    boardId,
    workspaceId,
  )
}

/** Elements whose pictures lie in the folder of the board on which they will stand. */
export const withOwnPictures = <E extends { content?: Record<string, unknown> }>(
  elements: readonly E[],
  boardId: string,
  workspaceId: string,
): Promise<E[]> =>
  Promise.all(
    elements.map(async (element) => {
      const { content = {} } = element
      const key = ['src', 'imageUrl'].find((name) => typeof content[name] === 'string')
      if (!key) return element
      const address = await ownPicture(String(content[key]), boardId, workspaceId)
      return { ...element, content: { ...content, [key]: address } }
    }),
  )
