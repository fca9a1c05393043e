import { createHash } from 'node:crypto'
import { createReadStream, existsSync, openAsBlob } from 'node:fs'
import { join } from 'node:path'
import type { SupabaseClient } from '@supabase/supabase-js'
import type { Engine } from '../../backend/engine/engine.ts'
import { type ObjectStore, presign } from '../../supabase/functions/_shared/files/presign.ts'

interface StoredObject {
  bucket_id: string
  name: string
  version: string
  type: string
}

/** Most files lie in the store that the functions' settings name, the others in buckets of the project. */
const storeBucket = 'orvane-hub'

/**
 * Copies the stored files; one that is there with the same contents is passed over. Gives how many there are, and
 * which were lost before, so that one of them doesn't keep the others from moving.
 */
export async function moveFiles(
  source: Engine,
  folder: string,
  project: SupabaseClient,
  store: ObjectStore | undefined,
): Promise<{ count: number; lost: string[] }> {
  const objects = await source.asOwner(
    async (db) =>
      (
        await db.query<StoredObject>(`
          select bucket_id, name, version, coalesce(metadata ->> 'mimetype', 'application/octet-stream') as type
          from storage.objects order by bucket_id, name`)
      ).rows,
  )
  if (!store && objects.some(({ bucket_id }) => bucket_id === storeBucket)) {
    throw new Error('Set STORAGE_URL, STORAGE_KEY_ID and STORAGE_SECRET, as for the functions.')
  }
  const lost: string[] = []
  const moveNext = async () => {
    for (let object = objects.pop(); object; object = objects.pop()) {
      const { bucket_id, name, version, type } = object
      const file = join(folder, 'files', version)
      if (!existsSync(file)) {
        lost.push(`${bucket_id}/${name}`)
        continue
      }
      const digest = await digestOf(file)
      const body = await openAsBlob(file, { type })
      if (store && bucket_id === storeBucket) {
        await putInStore(store, name, body, digest)
        continue
      }
      const bucket = project.storage.from(bucket_id)
      const there = await bucket.info(name)
      if (there.data?.etag?.includes(digest)) continue
      const { error } = await bucket.upload(name, body, { contentType: type, upsert: true })
      if (error) throw new Error(`${bucket_id}/${name}: ${error.message}`)
    }
  }
  const count = objects.length
  await Promise.all(Array.from({ length: 8 }, moveNext))
  return { count: count - lost.length, lost }
}

async function putInStore(store: ObjectStore, path: string, body: Blob, digest: string) {
  const there = await fetch(presign(store, { method: 'HEAD', path, expiresIn: 600 }), {
    method: 'HEAD',
  })
  if (there.ok && there.headers.get('etag')?.includes(digest)) return
  const answer = await fetch(
    presign(store, { method: 'PUT', path, expiresIn: 3600, contentType: body.type }),
    { method: 'PUT', headers: { 'content-type': body.type }, body },
  )
  if (!answer.ok) throw new Error(`${path}: the store answered ${answer.status}.`)
}

/** As the stores write it into their "etag". */
async function digestOf(file: string): Promise<string> {
  const hash = createHash('md5')
  for await (const part of createReadStream(file)) hash.update(part)
  return hash.digest('hex')
}
