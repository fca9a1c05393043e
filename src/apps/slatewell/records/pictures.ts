import { s3Bucket } from '#core/files/s3Bucket.ts'
import { resolveStorageSource } from '#core/files/storageObjects.ts'
import { openPictureStore } from '#core/stage/picture/pictureStore.ts'

const app = 'slatewell'
const { store, upload, own } = openPictureStore(app)

export const uploadBoardImage = upload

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
      const address = await own(String(content[key]), boardId, workspaceId)
      return { ...element, content: { ...content, [key]: address } }
    }),
  )
