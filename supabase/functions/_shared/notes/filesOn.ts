import { readFilled } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'
import { isFileOf, storedPath } from '../files/storedPath.ts'

const media = new Set(['image', 'video', 'audio', 'file'])
/** What the editor stores there. Everything else of a workspace has access rules of its own. */
const places = /^[^/]+\/(editor\/(images|videos|audio)|jotwell)\//

/**
 * The stored files that a document shows, of its own workspace. Who writes a document names its files,
 * so a name alone gives no right to any other file.
 */
export function filesOn(document: RichDocument | null, workspaceId: string): Set<string> {
  const paths = new Set<string>()
  if (!document) return paths
  walkDoc(document, ({ type, attrs = {} }) => {
    if (!media.has(type)) return
    const parts = ['data-s3-workspace', 'data-s3-app', 'data-s3-key'].map((name) =>
      readFilled(attrs[name]),
    )
    const path = parts.every(Boolean)
      ? parts.join('/')
      : storedPath(readFilled(attrs.src) ?? readFilled(attrs.url))
    if (path && places.test(path) && isFileOf(workspaceId, path)) paths.add(path)
  })
  return paths
}

/** The uploaded icons that a page shows: its own, and those of its callouts. Every member may see and use them. */
export function iconsOn(
  { icon, document }: { icon: string | null; document: RichDocument | null },
  workspaceId: string,
): Set<string> {
  const paths = new Set<string>()
  const add = (value: unknown) => {
    const path = readFilled(value)?.split('?')[0]
    if (path?.startsWith(`${workspaceId}/glyphen/`) && isFileOf(workspaceId, path)) paths.add(path)
  }
  add(icon)
  if (document) walkDoc(document, ({ type, attrs }) => type === 'callout' && add(attrs?.icon))
  return paths
}
