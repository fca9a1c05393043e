import { supabase } from '#core/data/client.ts'
import { drawAnew } from '#core/files/drawAnew.ts'
import { toast } from '#core/ui/toast.tsx'

/** Stores a picture as somebody's logo and gives its address, or nothing where that failed. */
export async function uploadLogo(
  userId: string | undefined,
  file: File,
): Promise<string | undefined> {
  if (!userId) return undefined
  try {
    // Everybody can open it, so it carries neither scripts nor the place where it was taken.
    const picture = await drawAnew(file, 600, 200)
    const path = `${userId}/logo.png`
    const files = supabase.storage.from('avatars')
    const { error } = await files.upload(path, picture, { contentType: 'image/png', upsert: true })
    if (error) throw error
    // A new picture has a new address, or pages went on showing the old one.
    return `${files.getPublicUrl(path).data.publicUrl}?v=${Date.now()}`
  } catch (error) {
    toast.error('Failed to upload logo', { description: (error as Error).message })
    return undefined
  }
}
