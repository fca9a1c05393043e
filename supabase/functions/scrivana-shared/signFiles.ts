import { type RichDocument, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { presign } from '../_shared/files/presign.ts'
import { storedPath } from '../_shared/files/storedPath.ts'
import type { FunctionHost } from '../_shared/host.ts'

const lifetime = 3600

/**
 * Gives the pictures and files of a text addresses that open for its readers. Only those that the document
 * holds: a text can name any file, also one that its writer may not see.
 */
export function signFiles(
  host: FunctionHost,
  held: readonly string[],
  document: RichDocument,
): RichDocument {
  const sign = (node: RichNode): RichNode => {
    if (!/^(image|video|audio|file)$/.test(node.type)) {
      return node.content ? { ...node, content: node.content.map(sign) } : node
    }
    const [key, app, workspace] = ['data-s3-key', 'data-s3-app', 'data-s3-workspace'].map((name) =>
      textAttribute(node, name),
    )
    const kept = textAttribute(node, 'src') ?? textAttribute(node, 'url')
    const path = key && app && workspace ? `${workspace}/${app}/${key}` : storedPath(kept)
    const attrs = Object.fromEntries(
      Object.entries(node.attrs ?? {}).filter(([name]) => !name.startsWith('data-s3')),
    )
    if (!path) return { ...node, attrs }
    const address = held.includes(path)
      ? presign(objectStoreOf(host), { method: 'GET', path, expiresIn: lifetime })
      : null
    return { ...node, attrs: { ...attrs, [node.type === 'file' ? 'url' : 'src']: address } }
  }
  return sign(document)
}
