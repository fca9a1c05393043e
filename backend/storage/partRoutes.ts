import { randomUUID } from 'node:crypto'
import { Readable } from 'node:stream'
import { Hono } from 'hono'
import type { ObjectStore, Place, Run } from './objectStore.ts'
import { StorageFault } from './storageFault.ts'

/** Parts are objects of their own until the upload ends: they outlast a restart. */
const bucket = 'orvane-parts'
const about = '0'

interface Part {
  name: string
  version: string
  type: string
  size: number
  tag: string
}

/**
 * Uploads in parts, in the form of every S3-compatible store. Whoever asks has been let in by the address. An upload
 * belongs to its file's name, so that nobody puts another one's parts under their own.
 */
export function partRoutes(run: Run, store: ObjectStore): Hono {
  const app = new Hono()
  const folderOf = (file: Place, id: string) => `${file.bucket}/${file.key}/${id}/`
  const partsIn = (folder: string) =>
    run(async (db) => {
      const { rows } = await db.query<Part>(
        `select name, version, metadata ->> 'mimetype' as type, (metadata ->> 'size')::float8 as size, metadata ->> 'eTag' as tag
         from storage.objects where bucket_id = $1 and starts_with(name, $2) order by name`,
        [bucket, folder],
      )
      if (rows.length === 0) throw new StorageFault('NoSuchKey')
      return rows
    })

  app.post('/:bucket/:key{.+}', async (c, next) => {
    if (c.req.query('uploads') === undefined) return next()
    const id = randomUUID()
    const type = c.req.header('content-type') ?? 'application/octet-stream'
    const { rows: old } = await run((db) =>
      db.query<{ name: string }>(
        `select name from storage.objects where bucket_id = $1 and created_at < now() - interval '7 days' limit 1000`,
        [bucket],
      ),
    )
    if (old.length > 0)
      await store.remove(
        run,
        bucket,
        old.map(({ name }) => name),
      )
    const key = folderOf(c.req.param(), id) + about
    await store.put(run, { bucket, key }, { body: null, type, cacheControl: '' }, false)
    return c.body(
      `<InitiateMultipartUploadResult><UploadId>${id}</UploadId></InitiateMultipartUploadResult>`,
    )
  })

  app.use('/:bucket/:key{.+}', async (c, next) => {
    const id = c.req.query('uploadId')
    if (!id) return next()
    const file = c.req.param()
    const folder = folderOf(file, id)
    const [head, ...parts] = await partsIn(folder)
    if (c.req.method === 'PUT') {
      const key = folder + String(Number(c.req.query('partNumber'))).padStart(5, '0')
      const type = 'application/octet-stream'
      await store.put(run, { bucket, key }, { body: c.req.raw.body, type, cacheControl: '' }, true)
      return c.body(null, 200)
    }
    if (c.req.method === 'GET') {
      const list = parts.map(
        ({ name, size, tag }) =>
          `<Part><PartNumber>${Number(name.slice(folder.length))}</PartNumber><ETag>${tag.replaceAll('"', '&quot;')}</ETag><Size>${size}</Size></Part>`,
      )
      return c.body(
        `<ListPartsResult><IsTruncated>false</IsTruncated>${list.join('')}</ListPartsResult>`,
      )
    }
    if (c.req.method !== 'POST') return next()
    const body = Readable.toWeb(Readable.from(joined(parts, store))) as ReadableStream<Uint8Array>
    await store.put(run, file, { body, type: head!.type, cacheControl: 'private, no-cache' }, false)
    await store.remove(
      run,
      bucket,
      [head!, ...parts].map(({ name }) => name),
    )
    return c.body('<CompleteMultipartUploadResult></CompleteMultipartUploadResult>')
  })
  return app
}

async function* joined(parts: readonly Part[], { files }: ObjectStore): AsyncGenerator<Uint8Array> {
  for (const { version, size } of parts) {
    const part = files.read(version, 0, size - 1)
    if (part) yield* part
  }
}
