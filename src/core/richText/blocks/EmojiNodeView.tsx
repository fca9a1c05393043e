import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { EmojiGrid } from './EmojiGrid.tsx'

/** Offers emojis until one is chosen, which then stands in the text like any letter. */
export function EmojiNodeView({ node, editor, getPos, deleteNode }: NodeViewProps) {
  const emoji = String(node.attrs.emoji ?? '')
  if (emoji || !editor.isEditable) {
    return (
      <NodeViewWrapper>
        <span>{emoji}</span>
      </NodeViewWrapper>
    )
  }
  const choose = (chosen: string) => {
    const position = getPos()
    const line = { type: 'paragraph', content: [{ type: 'text', text: chosen }] }
    if (position === undefined) {
      editor.chain().focus().insertContent(chosen).run()
      deleteNode()
      return
    }
    const place = { from: position, to: position + node.nodeSize }
    editor.chain().insertContentAt(place, line).focus().run()
  }
  return (
    <NodeViewWrapper
      contentEditable={false}
      className="my-2 w-fit max-w-full rounded-lg border bg-card p-3"
    >
      <p className="m-0! mb-2! font-medium">Pick an emoji</p>
      <EmojiGrid onSelect={choose} />
    </NodeViewWrapper>
  )
}
