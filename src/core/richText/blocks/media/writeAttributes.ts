import type { NodeViewProps } from '@tiptap/react'
import { immediateSave } from '../../keeping/keepText.ts'

type Place = Pick<NodeViewProps, 'editor' | 'getPos' | 'updateAttributes'>

/**
 * Writes what an upload gave into its node and has the text stored at once. The view's own way fails
 * where the node was drawn anew meanwhile, so the document is changed as well.
 */
export function writeAttributes(
  { editor, getPos, updateAttributes }: Place,
  type: string,
  attributes: Record<string, unknown>,
): void {
  try {
    updateAttributes(attributes)
  } catch (error) {
    console.warn(`[${type}] The node's view could not be updated`, error)
  }
  try {
    const position = getPos()
    const { doc, tr } = editor.state
    if (typeof position !== 'number' || position < 0 || position > doc.content.size) return
    const node = doc.nodeAt(position)
    if (node?.type.name !== type) return
    const change = tr.setNodeMarkup(position, undefined, { ...node.attrs, ...attributes })
    editor.view.dispatch(change.setMeta(immediateSave, true))
  } catch (error) {
    console.warn(`[${type}] The text could not be updated`, error)
  }
}
