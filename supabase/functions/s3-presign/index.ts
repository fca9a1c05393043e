import { z } from 'zod'
import { isStorageKey } from '#lib/storageKey.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { beginParts, endParts, storedParts } from '../_shared/files/parts.ts'
import { longestLife, presign } from '../_shared/files/presign.ts'
import { removeStored } from '../_shared/files/removeStored.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireFiles } from '../_shared/rights/access.ts'
import { type Caller, caller } from '../_shared/rights/caller.ts'

const place = { workspaceId: z.guid(), app: z.string() }
const key = z.string()
const uploadId = z.string().min(1).max(1000)

export const body = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('upload'),
    ...place,
    key,
    contentType: z.string().min(1),
    /** In bytes. Needed where there are rules for it. */
    size: z.int().nonnegative().optional(),
  }),
  z.object({
    action: z.literal('get'),
    ...place,
    key,
    expiresIn: z.number().positive().max(longestLife).default(3600),
    fileName: z.string().max(255).optional(),
  }),
  z.object({ action: z.literal('delete'), ...place, keys: z.array(key).max(1000) }),
  z.object({ action: z.literal('download'), key }),
  // A large file comes in parts, which go on where they broke off.
  z.object({
    action: z.literal('begin'),
    ...place,
    key,
    contentType: z.string().min(1),
    size: z.int().nonnegative(),
  }),
  z.object({
    action: z.literal('part'),
    ...place,
    key,
    uploadId,
    number: z.int().min(1).max(10_000),
    size: z.int().positive(),
  }),
  z.object({ action: z.literal('parts'), ...place, key, uploadId }),
  z.object({ action: z.literal('end'), ...place, key, uploadId }),
])

/** How long an address waits for its upload to begin. */
const uploadLife = 600

/** Signs addresses of stored files for the members of the workspace that they belong to. */
export default async function handler(request: Request, host: FunctionHost) {
  const asked = await readBody(request, body)
  const person = await caller(request, host)
  const store = objectStoreOf(host)

  switch (asked.action) {
    case 'upload': {
      const path = await newFile(person, host, asked)
      const uploadUrl = presign(store, {
        method: 'PUT',
        path,
        expiresIn: uploadLife,
        contentType: asked.contentType,
        size: asked.size,
        // Each upload has a name of its own. Before the address ends, the file may be what people sign or book.
        isNew: true,
      })
      return reply({ uploadUrl, publicUrl: `${store.url}/${path}`, key: path })
    }
    case 'begin': {
      const path = await newFile(person, host, asked)
      return reply({ uploadId: await beginParts(host, path, asked.contentType), key: path })
    }
    case 'part': {
      const path = pathOf(asked, asked.key)
      await requireFiles(person, [path], true)
      const query = { partNumber: String(asked.number), uploadId: asked.uploadId }
      const { size } = asked
      return reply({
        uploadUrl: presign(store, { method: 'PUT', path, expiresIn: 3600, size, query }),
      })
    }
    case 'parts': {
      const path = pathOf(asked, asked.key)
      await requireFiles(person, [path], true)
      const parts = await storedParts(host, path, asked.uploadId)
      return reply({ parts: parts?.map(({ number, size }) => ({ number, size })) ?? null })
    }
    case 'end': {
      const path = pathOf(asked, asked.key)
      await requireFiles(person, [path], true)
      await endParts(host, path, asked.uploadId)
      return reply({ publicUrl: `${store.url}/${path}`, key: path })
    }
    case 'get': {
      const path = pathOf(asked, asked.key)
      await requireFiles(person, [path])
      const { expiresIn, fileName } = asked
      const signedUrl = presign(store, { method: 'GET', path, expiresIn, fileName })
      return reply({ signedUrl })
    }
    case 'download': {
      const workspaceId = z.guid().safeParse(asked.key.split('/')[0])
      if (!workspaceId.success || !isStorageKey(asked.key)) throw badKey()
      await requireFiles(person, [asked.key])
      const signedUrl = presign(store, { method: 'GET', path: asked.key, expiresIn: 3600 })
      return reply({ signedUrl })
    }
    case 'delete': {
      const paths = asked.keys.map((each) => pathOf(asked, each))
      await requireFiles(person, paths, true)
      await removeStored(host, paths)
      return reply({})
    }
  }
}

/** Where a new file may lie, once everybody's rules for it are kept. */
async function newFile(
  person: Caller,
  host: FunctionHost,
  asked: { workspaceId: string; app: string; key: string; contentType: string; size?: number },
): Promise<string> {
  const path = pathOf(asked, asked.key)
  // Whoever approves opens it, so it is nothing that runs.
  if (
    /^[^/]+\/fiscora\/receipts\//.test(path) &&
    !/^(image\/(?!svg)|application\/pdf$)/i.test(asked.contentType)
  ) {
    throw new Refusal(415, 'unsupported_file', 'A receipt is a picture or a PDF.')
  }
  await requireFiles(person, [path], true)
  const { error } = await asService(host).rpc('note_upload', {
    p_user_id: person.user.id,
    p_path: path,
    p_size: (asked.size ?? null) as number,
    p_type: asked.contentType,
  })
  if (error) throw databaseRefusal(error)
  return path
}

function pathOf({ workspaceId, app }: { workspaceId: string; app: string }, key: string): string {
  const path = `${workspaceId}/${app}/${key}`
  if (!isStorageKey(path)) throw badKey()
  return path
}

const badKey = () => new Refusal(400, 'invalid_key', "A file can't be stored under this name.")
