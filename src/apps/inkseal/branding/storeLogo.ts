import { supabase } from '#core/data/client.ts'
import { drawAnew } from '#core/files/drawAnew.ts'

/** Stores a logo where signers and their mail programs can read it, and gives its address. */
export async function storeLogo(workspaceId: string, file: File): Promise<string> {
  // Sharp on every screen, and small enough for a letter.
  const picture = await drawAnew(file, 800, 320)
  const path = `${workspaceId}/logo/${crypto.randomUUID()}.png`
  const bucket = supabase.storage.from('branding')
  const { error } = await bucket.upload(path, picture, { contentType: 'image/png' })
  if (error) throw error
  return bucket.getPublicUrl(path).data.publicUrl
}
