import { z } from 'zod'
import { isStorageKey } from '#lib/storageKey.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { longestLife, type ObjectStore, presign } from '../_shared/files/presign.ts'
import type { FunctionHandler, FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal } from '../_shared/reply.ts'
import { requireFiles } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const place = { workspaceId: z.guid(), app: z.string() }
const key = z.string()

const Body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('upload'), ...place, key, contentType: z.string().min(1) }),
  z.object({
    action: z.literal('get'),
    ...place,
    key,
    expiresIn: z.number().positive().max(longestLife).default(3600),
  }),
  z.object({ action: z.literal('delete'), ...place, keys: z.array(key).max(1000) }),
  z.object({ action: z.literal('download'), key }),
])

/** How long an address waits for its upload to begin. */
const uploadLife = 600

/** Signs addresses of stored files for the members of the workspace that they belong to. */
const handler: FunctionHandler = async (request, host) => {
  const body = await readBody(request, Body)
  const person = await caller(request, host)
  const store = objectStoreOf(host)

  switch (body.action) {
    case 'upload': {
      const path = pathOf(body, body.key)
      // Whoever approves opens it, so it is nothing that runs.
      if (
        /^[^/]+\/fiscora\/receipts\//.test(path) &&
        !/^(image\/(?!svg)|application\/pdf$)/i.test(body.contentType)
      ) {
        throw new Refusal(415, 'unsupported_file', 'A receipt is a picture or a PDF.')
      }
      await requireFiles(person, [path], true)
      const uploadUrl = presign(store, {
        method: 'PUT',
        path,
        expiresIn: uploadLife,
        contentType: body.contentType,
        // Each upload has a name of its own. Before the address ends, the file may be what people sign or book.
        isNew: true,
      })
      return Response.json({ uploadUrl, publicUrl: `${store.url}/${path}`, key: path })
    }
    case 'get': {
      const path = pathOf(body, body.key)
      await requireFiles(person, [path])
      const signedUrl = presign(store, { method: 'GET', path, expiresIn: body.expiresIn })
      return Response.json({ signedUrl })
    }
    case 'download': {
      const workspaceId = z.guid().safeParse(body.key.split('/')[0])
      if (!workspaceId.success || !isStorageKey(body.key)) throw badKey()
      await requireFiles(person, [body.key])
      const signedUrl = presign(store, { method: 'GET', path: body.key, expiresIn: 3600 })
      return Response.json({ signedUrl })
    }
    case 'delete': {
      const paths = body.keys.map((each) => pathOf(body, each))
      await requireFiles(person, paths, true)
      await Promise.all(paths.map((path) => remove(store, path, host)))
      return Response.json({})
    }
  }
}
export default handler

function pathOf({ workspaceId, app }: { workspaceId: string; app: string }, key: string): string {
  const path = `${workspaceId}/${app}/${key}`
  if (!isStorageKey(path)) throw badKey()
  return path
}

const badKey = () => new Refusal(400, 'invalid_key', "A file can't be stored under this name.")

async function remove(store: ObjectStore, path: string, host: FunctionHost): Promise<void> {
  const url = presign(store, { method: 'DELETE', path, expiresIn: 60 })
  const response = await host.fetch(url, { method: 'DELETE' })
  // A file that is already gone is what the caller asked for.
  if (!response.ok && response.status !== 404) {
    throw new Refusal(502, 'storage_failed', `The file store did not remove ${path}.`)
  }
}
