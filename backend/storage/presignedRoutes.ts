import { createHmac } from 'node:crypto'
import { type Context, Hono } from 'hono'
import { faultOf, nameParameter } from '#functions/_shared/files/presign.ts'
import type { BackendContext } from '../context.ts'
import type { ObjectStore } from './objectStore.ts'
import { partRoutes } from './partRoutes.ts'
import { sendObject } from './sendObject.ts'
import { StorageFault } from './storageFault.ts'

const path = '/storage/v1/s3'
const keyId = 'embedded'
const region = 'local'
const secretOf = ({ secret }: BackendContext) =>
  createHmac('sha256', secret).update('object store').digest('hex')

/**
 * What `s3-presign` signs with: the store of this backend, unless the settings name one outside,
 * which the function then finds for itself.
 */
export function objectStoreEnv(context: BackendContext): Record<string, string> {
  if (context.env('STORAGE_URL')) return {}
  return {
    STORAGE_URL: `${context.url}${path}/orvane-hub`,
    STORAGE_REGION: region,
    STORAGE_KEY_ID: keyId,
    STORAGE_SECRET: secretOf(context),
  }
}

/** The object store behind signed addresses: whoever holds one may do what it was signed for. */
export function presignedRoutes(context: BackendContext, store: ObjectStore): Hono {
  const keys = { url: context.url, region, keyId, secret: secretOf(context) }
  const run = context.engine.asOwner

  const app = new Hono()
  app.use(async (c, next) => {
    const fault = faultOf(c.req.raw, keys)
    if (!fault) return next()
    const code = fault === 'wrong' ? 'SignatureDoesNotMatch' : 'AccessDenied'
    return refuse(c, code, fault === 'expired' ? 'Request has expired' : 'Access denied')
  })
  app.route('/', partRoutes(run, store))
  app.get('/:bucket/:key{.+}', async (c) =>
    sendObject(c.req.raw, await store.find(run, c.req.param()), store.files, {
      name: fileNameIn(c.req.query(nameParameter)),
    }),
  )
  app.put('/:bucket/:key{.+}', async (c) => {
    const type = c.req.header('content-type') ?? 'application/octet-stream'
    // The same key can hold another file tomorrow, so a browser asks again before it shows its copy.
    const upload = { body: c.req.raw.body, type, cacheControl: 'private, no-cache' }
    await store.put(run, c.req.param(), upload, c.req.query('x-new') !== 'true')
    return c.body(null, 200)
  })
  app.delete('/:bucket/:key{.+}', async (c) => {
    const { bucket, key } = c.req.param()
    await store.remove(run, bucket, [key])
    return c.body(null, 204)
  })
  app.onError((error, c) => {
    if (!(error instanceof StorageFault)) throw error
    return refuse(c, error.code, error.message, error.status)
  })
  return app
}

/** Failures in the form of every S3-compatible store. */
const refuse = (c: Context, code: string, message: string, status: StorageFault['status'] = 403) =>
  c.body(`<Error><Code>${code}</Code><Message>${message}</Message></Error>`, status, {
    'content-type': 'application/xml',
  })

/** Whether a browser shows the file or saves it is for the store to say. */
function fileNameIn(disposition = ''): string | undefined {
  const [, name] = /filename\*=UTF-8''(.+)$/.exec(disposition) ?? []
  return name && decodeURIComponent(name)
}
