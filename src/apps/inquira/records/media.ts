import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'

const bucket = 'inquira-media'

interface Limits {
  mostMB: number
  /** The beginning of its type: "image/". */
  kind: string
  /** Where the name has no extension. */
  extension: string
}

/** Why a file can't be taken, if it can't. */
export const tooLarge = (file: File, mostMB: number): boolean => file.size > mostMB * 1024 * 1024

/** Puts a file of a form where everybody may see it, under a name of its own, and gives its address. */
export async function uploadMedia(
  userId: string,
  file: File,
  { mostMB, kind, extension: usual }: Limits,
): Promise<string> {
  if (tooLarge(file, mostMB)) throw new Error(`The file must be under ${mostMB} MB`)
  // A drawing may carry scripts.
  if (!file.type.startsWith(kind) || file.type.includes('svg')) {
    throw new Error('A file of this kind can’t be shown here.')
  }
  const extension = /\.([a-z\d]{1,5})$/i.exec(file.name)?.[1]?.toLowerCase() ?? usual
  const path = `${userId}/${crypto.randomUUID()}.${extension}`
  const store = supabase.storage.from(bucket)
  dataOf(await store.upload(path, file, { contentType: file.type, upsert: false }))
  return store.getPublicUrl(path).data.publicUrl
}

export const pictureLimits: Limits = { mostMB: 5, kind: 'image/', extension: 'jpg' }
