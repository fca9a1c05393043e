import { type Context, Hono } from 'hono'
import { sign, verify } from 'hono/jwt'
import { z } from 'zod'
import { longestLife } from '#functions/_shared/files/presign.ts'
import { bounded, TooLarge } from '../bounded.ts'
import { BadToken, callerOf } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import type { Caller } from '../engine/engine.ts'
import { ListRequest, listFolder } from './listFolder.ts'
import type { ObjectStore, Run, Upload } from './objectStore.ts'
import { sendObject } from './sendObject.ts'
import { StorageFault } from './storageFault.ts'

const Lifetime = z.number().positive()
const Ticket = z.object({
  object: z.string(),
  replace: z.boolean().default(false),
  role: z.enum(['anon', 'authenticated', 'service_role']).default('anon'),
  sub: z.string().optional(),
})
const Lists = { paths: z.array(z.string()).max(1000) }
const Transfer = z.object({
  bucketId: z.string(),
  sourceKey: z.string(),
  destinationKey: z.string(),
  destinationBucket: z.string().optional(),
})

/** Calls of the client library on buckets, each under the row rules of `storage.objects`. */
export function bucketRoutes(context: BackendContext, store: ObjectStore): Hono {
  const { engine, secret } = context
  const asOwner: Run = engine.asOwner
  const as =
    (caller: Caller): Run =>
    (work) =>
      engine.as(caller, work)
  const asCaller = async (c: Context) => as(await callerOf(c.req.raw, context))

  /** A token that opens one object for reading, or for one kind of upload, until it runs out. */
  const ticket = (claims: object, seconds: number) =>
    sign({ ...claims, exp: Math.floor(Date.now() / 1000 + seconds) }, secret, 'HS256')
  const checkTicket = async (c: Context, use: 'read' | 'upload') => {
    const claims = await verify(c.req.query('token') ?? '', secret, 'HS256').catch(() => ({}))
    const { bucket, key } = c.req.param() as { bucket: string; key: string }
    const ticket = Ticket.safeParse(claims).data
    if (ticket?.object !== `${use}:${bucket}/${key}`) throw new StorageFault('InvalidJWT')
    return ticket
  }

  const app = new Hono()

  app.get('/object/public/:bucket/:key{.+}', async (c) => {
    const bucket = await store.bucketOf(c.req.param('bucket'))
    if (!bucket.public) throw new StorageFault('NoSuchBucket')
    const object = await store.find(asOwner, c.req.param())
    return sendObject(c.req.raw, object, store.files, {
      downloadAs: c.req.query('download'),
    })
  })

  app.get('/object/sign/:bucket/:key{.+}', async (c) => {
    await checkTicket(c, 'read')
    const object = await store.find(asOwner, c.req.param())
    return sendObject(c.req.raw, object, store.files, {
      downloadAs: c.req.query('download'),
    })
  })
  app.post('/object/sign/:bucket/:key{.+}', async (c) => {
    const { expiresIn } = await bodyOf(c, z.object({ expiresIn: Lifetime }))
    const { bucket_id, name } = await store.find(await asCaller(c), c.req.param())
    return c.json({ signedURL: await readAddress(bucket_id, name, expiresIn) })
  })
  app.post('/object/sign/:bucket', async (c) => {
    const { expiresIn, paths } = await bodyOf(c, z.object({ expiresIn: Lifetime, ...Lists }))
    const bucket = c.req.param('bucket')
    const known = await store.known(await asCaller(c), bucket, paths)
    return c.json(
      await Promise.all(
        paths.map(async (path) =>
          known.has(path)
            ? { path, error: null, signedURL: await readAddress(bucket, path, expiresIn) }
            : { path, error: 'Either the object does not exist or you do not have access to it' },
        ),
      ),
    )
  })
  const readAddress = async (bucket: string, key: string, seconds: number) => {
    // Nobody can take a link back, and its maker may lose access tomorrow.
    if (seconds > longestLife) throw new StorageFault('LinkTooLong')
    return `/object/sign/${bucket}/${key}?token=${await ticket({ object: `read:${bucket}/${key}` }, seconds)}`
  }

  app.post('/object/upload/sign/:bucket/:key{.+}', async (c) => {
    const { bucket, key } = c.req.param()
    const replace = c.req.header('x-upsert') === 'true'
    const caller = await callerOf(c.req.raw, context)
    await store.rehearse(as(caller), { bucket, key }, replace)
    const { role, claims } = caller
    const token = await ticket(
      { object: `upload:${bucket}/${key}`, replace, role, sub: claims?.sub },
      2 * 3600,
    )
    return c.json({ url: `/object/upload/sign/${bucket}/${key}?token=${token}` })
  })
  app.put('/object/upload/sign/:bucket/:key{.+}', async (c) => {
    const { replace, role, sub } = await checkTicket(c, 'upload')
    const { bucket, key } = c.req.param()
    // Whoever got the address may have lost the right since, or the file may be signed by now.
    const run = as({ role, claims: { role, sub } })
    const { size } = await store.rehearse(run, { bucket, key }, replace)
    await store.put(run, { bucket, key }, await uploadOf(c.req.raw, size), replace)
    return c.json({ Key: `${bucket}/${key}` })
  })

  app.post('/object/list/:bucket', async (c) =>
    c.json(
      await listFolder(await asCaller(c), c.req.param('bucket'), await bodyOf(c, ListRequest)),
    ),
  )
  app.get('/object/info/:bucket/:key{.+}', async (c) => {
    const object = await store.find(await asCaller(c), c.req.param())
    const { size, mimetype, cacheControl, eTag } = object.metadata
    return c.json({
      ...object,
      size,
      content_type: mimetype,
      cache_control: cacheControl,
      etag: eTag,
      last_modified: object.updated_at,
    })
  })
  app.post('/object/move', async (c) => {
    const { from, to } = ends(await bodyOf(c, Transfer))
    await store.move(await asCaller(c), from, to)
    return c.json({ message: 'Successfully moved' })
  })
  app.post('/object/copy', async (c) => {
    const { from, to } = ends(await bodyOf(c, Transfer))
    const run = await asCaller(c)
    await store.rehearse(run, to, false)
    const { version, metadata } = await store.find(run, from)
    const body = store.files.read(version, 0, metadata.size - 1)
    const { mimetype: type, cacheControl } = metadata
    await store.put(run, to, { body, type, cacheControl }, false)
    return c.json({ Key: `${to.bucket}/${to.key}` })
  })

  app.delete('/object/:bucket', async (c) => {
    const { prefixes } = await bodyOf(c, z.object({ prefixes: Lists.paths }))
    return c.json(await store.remove(await asCaller(c), c.req.param('bucket'), prefixes))
  })
  app.get('/object/:bucket/:key{.+}', async (c) =>
    sendObject(c.req.raw, await store.find(await asCaller(c), c.req.param()), store.files),
  )
  app.on(['POST', 'PUT'], '/object/:bucket/:key{.+}', async (c) => {
    const { bucket, key } = c.req.param()
    const replace = c.req.method === 'PUT' || c.req.header('x-upsert') === 'true'
    const run = await asCaller(c)
    const { size } = await store.rehearse(run, { bucket, key }, replace)
    const id = await store.put(run, { bucket, key }, await uploadOf(c.req.raw, size), replace)
    return c.json({ Id: id, Key: `${bucket}/${key}` })
  })

  app.onError((error, c) => {
    const fault = error instanceof BadToken ? new StorageFault('InvalidJWT') : error
    if (!(fault instanceof StorageFault)) throw error
    const { status, code, message } = fault
    return c.json({ statusCode: String(status), error: code, code, message }, status)
  })
  return app
}

async function bodyOf<T>(c: Context, schema: z.ZodType<T>): Promise<T> {
  const { body } = c.req.raw
  const json = body && new Response(bounded(body, 1_000_000)).json().catch(() => undefined)
  const result = schema.safeParse(await json)
  if (!result.success) throw new StorageFault('InvalidRequest')
  return result.data
}

const ends = ({ bucketId, sourceKey, destinationKey, ...rest }: z.infer<typeof Transfer>) => ({
  from: { bucket: bucketId, key: sourceKey },
  to: { bucket: rest.destinationBucket ?? bucketId, key: destinationKey },
})

/** The file in a request: the client library sends a Blob as a form and anything else as it is. */
async function uploadOf(request: Request, limit: number): Promise<Upload> {
  const type = request.headers.get('content-type') ?? 'application/octet-stream'
  if (request.headers.has('x-metadata')) throw new StorageFault('InvalidMetadata')
  if (!type.startsWith('multipart/form-data')) {
    return {
      body: request.body,
      type,
      cacheControl: request.headers.get('cache-control') ?? 'no-cache',
    }
  }
  if (!request.body) throw new StorageFault('InvalidRequest')
  // A form is held in memory while it is taken apart, so it must be bounded on the way in.
  const body = bounded(request.body, limit + 65_536)
  const form = await new Response(body, { headers: { 'content-type': type } })
    .formData()
    .catch((error) => {
      throw new StorageFault(error instanceof TooLarge ? 'EntityTooLarge' : 'InvalidRequest')
    })
  if (form.has('metadata')) throw new StorageFault('InvalidMetadata')
  const file = [...form.values()].find((value) => value instanceof Blob)
  if (!file) throw new StorageFault('InvalidRequest')
  return {
    body: file.stream(),
    type: file.type || 'application/octet-stream',
    cacheControl: `max-age=${Number(form.get('cacheControl')) || 0}`,
  }
}
