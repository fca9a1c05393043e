import type { FunctionHost } from '../host.ts'
import { objectStoreOf } from './objectStoreOf.ts'
import { presign } from './presign.ts'
import { isFileOf, storedPath } from './storedPath.ts'

/** Long enough to read a page and open its papers; the page asks again sooner. */
const seconds = 900

/** An address under which someone outside opens a stored file, or null where it isn't theirs to see. */
export function openableUrl(host: FunctionHost, workspaceId: string, url: string): string | null {
  const path = storedPath(url)
  // Files elsewhere are as open as whoever put them there wanted them; ours belong to a workspace.
  if (!path) return /^https:\/\//i.test(url) && !url.includes('/storage/v1/') ? url : null
  // One bad address must not keep the whole page from its reader.
  if (!isFileOf(workspaceId, path) || !host.env('STORAGE_URL')) return null
  return presign(objectStoreOf(host), { method: 'GET', path, expiresIn: seconds })
}
