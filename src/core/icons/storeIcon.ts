import { drawAnew } from '#core/files/drawAnew.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'

/** Sharp at the size of a page's head on a fine screen. */
const side = 256

interface IconPlace {
  workspaceId: string
  /** What the icon is for, and whose: they name its file. */
  purpose: string
  owner: string
}

/** Keeps a picture among the workspace's icons, and gives its value. */
export async function storeIcon(
  picture: Blob,
  { workspaceId, purpose, owner }: IconPlace,
): Promise<string> {
  // A stored file is never replaced: where it is shown by link, it would change unseen.
  const key = `${purpose}/${owner}-${crypto.randomUUID()}.png`
  const { data, error } = await s3Bucket('glyphen', workspaceId).upload(
    key,
    await drawAnew(picture, side),
    { contentType: 'image/png' },
  )
  if (error) throw error
  return `${data.key || `${workspaceId}/glyphen/${key}`}?v=${Date.now()}`
}
