import { uploadMedia } from '#core/richText/blocks/media/uploads.ts'
import { type RichNode, textAttribute } from '#lib/richText/document.ts'

/** Moves the pictures that a file brought along into the workspace's store. One that fails stays in the text. */
export async function storePictures(node: RichNode, workspaceId: string): Promise<RichNode> {
  const source = textAttribute(node, 'src') ?? ''
  if (node.type === 'image' && source.startsWith('data:')) {
    try {
      const picture = await (await fetch(source)).blob()
      const name = `${textAttribute(node, 'alt') ?? 'picture'}.${picture.type.split('/')[1]}`
      const file = new File([picture], name, { type: picture.type })
      const stored = await uploadMedia('image', file, workspaceId)
      return { ...node, attrs: { ...stored, ...node.attrs, src: stored.src } }
    } catch (error) {
      console.error('A picture of this file could not be stored:', error)
      return node
    }
  }
  if (!node.content) return node
  const content = await Promise.all(node.content.map((child) => storePictures(child, workspaceId)))
  return { ...node, content }
}
