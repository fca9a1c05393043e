import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'

const side = 256

/** The middle square of a picture, small enough to stand beside a name anywhere. */
async function cropPicture(file: File): Promise<Blob> {
  const picture = await createImageBitmap(file).catch(() => {
    throw new Error('This file is no picture that can be read. Try a PNG or JPEG.')
  })
  const edge = Math.min(picture.width, picture.height)
  const canvas = new OffscreenCanvas(side, side)
  const [left, top] = [(picture.width - edge) / 2, (picture.height - edge) / 2]
  canvas.getContext('2d')?.drawImage(picture, left, top, edge, edge, 0, 0, side, side)
  return canvas.convertToBlob({ type: 'image/webp', quality: 0.9 })
}

const bucket = () => supabase.storage.from('avatars')

/** Keeps a new picture in the person's own folder and gives the address that everyone may open. */
export async function uploadAvatar(userId: string, file: File): Promise<string> {
  const path = `${userId}/${crypto.randomUUID()}.webp`
  dataOf(await bucket().upload(path, await cropPicture(file), { contentType: 'image/webp' }))
  return bucket().getPublicUrl(path).data.publicUrl
}

/** Best effort: a picture that stays behind harms nobody. */
export async function removeAvatar(userId: string, address: string): Promise<void> {
  const name = address.split(`/avatars/${userId}/`)[1]
  if (name) await bucket().remove([`${userId}/${name}`])
}
