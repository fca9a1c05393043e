import { type RichDocument, type RichNode, textAttribute } from '#lib/richText/document.ts'
import type { FunctionHost } from '../host.ts'
import { objectStoreOf } from './objectStoreOf.ts'
import { presign } from './presign.ts'
import { storedPath } from './storedPath.ts'

const lifetime = 3600

/**
 * Gives the pictures and files of a text addresses that open for its readers. Only those that belong
 * to the document: a text can name any file, also one that its writer may not see.
 */
export function signFiles(
  host: FunctionHost,
  isOwn: (path: string) => boolean,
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
    const address = isOwn(path)
      ? presign(objectStoreOf(host), { method: 'GET', path, expiresIn: lifetime })
      : null
    return { ...node, attrs: { ...attrs, [node.type === 'file' ? 'url' : 'src']: address } }
  }
  return sign(document)
}
