import { openAsBlob } from 'node:fs'
import { join } from 'node:path'
import type { SupabaseClient } from '@supabase/supabase-js'
import type { Engine } from '../../backend/engine/engine.ts'

interface StoredObject {
  bucket_id: string
  name: string
  version: string
  size: number
  type: string
}

/** Copies the stored files; one that is there with the same size is passed over. */
export async function moveFiles(
  source: Engine,
  folder: string,
  project: SupabaseClient,
  put: (object: StoredObject, body: Blob) => Promise<boolean>,
): Promise<number> {
  const objects = await source.asOwner(
    async (db) =>
      (
        await db.query<StoredObject>(`
          select bucket_id, name, version, (metadata ->> 'size')::float8 as size,
            coalesce(metadata ->> 'mimetype', 'application/octet-stream') as type
          from storage.objects order by bucket_id, name`)
      ).rows,
  )
  const moveNext = async () => {
    for (let object = objects.pop(); object; object = objects.pop()) {
      const { bucket_id, name, version, size, type } = object
      const body = await openAsBlob(join(folder, 'files', version), { type })
      if (await put(object, body)) continue
      const bucket = project.storage.from(bucket_id)
      const there = await bucket.info(name)
      if (there.data?.size === size) continue
      const { error } = await bucket.upload(name, body, { contentType: type, upsert: true })
      if (error) throw new Error(`${bucket_id}/${name}: ${error.message}`)
    }
  }
  const count = objects.length
  await Promise.all(Array.from({ length: 8 }, moveNext))
  return count
}
