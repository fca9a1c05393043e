import { isStorageKey } from '#lib/storageKey.ts'
import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import { objectStoreOf } from '../files/objectStoreOf.ts'
import { presign } from '../files/presign.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'

interface VisitorFile {
  /** Its folder in the store, closed to all but whom its app lets in. */
  folder: string
  name: string
  /** In bytes. */
  size: number
  mostMB: number
  /** With the dot, as in ".pdf"; any kind without. */
  kinds?: readonly string[]
  /** Whose store it fills: the person who asked for it. */
  ownerId: string
}

/** Whatever it is, it is saved where it arrives, and never opened in a page of ours. */
const contentType = 'application/octet-stream'

/** How long a file may be on its way, in seconds: a phone has little of a network. */
const uploadLife = 3600

/**
 * Lets somebody without an account put one file into the store: gives its path, and the address to which the page sends it,
 * which takes this size and this type alone.
 */
export async function takeFile(host: FunctionHost, file: VisitorFile) {
  const { folder, size, mostMB, kinds = [], ownerId } = file
  const name = file.name
    .replace(/[\p{Cc}\\/?#]+/gu, ' ')
    .trim()
    .slice(-150)
  const path = `${folder}/${name}`
  if (!name || !isStorageKey(path)) {
    throw new Refusal(422, 'invalid_name', 'A file can’t be stored under this name.')
  }
  if (size > mostMB * 1024 * 1024) {
    throw new Refusal(413, 'too_large', `This file is too large: ${mostMB} MB at most.`)
  }
  if (kinds.length > 0 && !kinds.some((kind) => name.toLowerCase().endsWith(kind.toLowerCase()))) {
    throw new Refusal(415, 'unsupported_file', `Only these files are taken: ${kinds.join(', ')}`)
  }
  const { error } = await asService(host).rpc('note_upload', {
    p_user_id: ownerId,
    p_path: path,
    p_size: size,
    p_type: contentType,
  })
  if (error) throw databaseRefusal(error)
  const uploadUrl = presign(objectStoreOf(host), {
    method: 'PUT',
    path,
    expiresIn: uploadLife,
    contentType,
    size,
    isNew: true,
  })
  return { path, name, uploadUrl, contentType }
}
