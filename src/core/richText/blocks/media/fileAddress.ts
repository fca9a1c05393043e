import { parseS3Url, type StorageObjectRef } from '#core/files/storageObjects.ts'
import { readFilled } from '#lib/read.ts'

/** What a node says of its picture, video, sound or file. */
export type MediaAttributes = Record<string, unknown>

/** Where it can be shown from. A stored file has an address only once that is signed. */
export interface FileAddress {
  url?: string
  isLoading: boolean
  error?: Error
}

/** How a screen finds the address: as a member of the workspace, or as a guest with a link. */
export type UseFileAddress = (attributes: MediaAttributes) => FileAddress

/** The stored file that a node names, in its own attributes or by its address. */
export function storedFileOf(attributes: MediaAttributes): StorageObjectRef | undefined {
  const key = readFilled(attributes['data-s3-key'])
  const app = readFilled(attributes['data-s3-app'])
  const workspaceId = readFilled(attributes['data-s3-workspace'])
  if (key && app && workspaceId) return { key, app, workspaceId }
  const address = readFilled(attributes.src) ?? readFilled(attributes.url)
  return address ? parseS3Url(address) : undefined
}

/** The address of a file elsewhere, if it is one that a page may load. */
export function outsideAddress({ src, url }: MediaAttributes): string | undefined {
  const address = (readFilled(src) ?? readFilled(url))?.trim()
  return address && /^(https?:|blob:|data:image\/)/i.test(address) ? address : undefined
}
