import type { Editor } from '@tiptap/core'

/**
 * Where a passage stands in a page, word for word and within one block; nothing when it stands nowhere, or
 * in several places.
 */
function placeOf(editor: Editor, passage: string): { from: number; to: number } | undefined {
  const places: { from: number; to: number }[] = []
  editor.state.doc.descendants((node, position) => {
    if (!node.isTextblock) return true
    // A leaf between words, such as a mention, counts as one place in the text as well as in the document.
    const text = node.textBetween(0, node.content.size, undefined, '\ufffc')
    for (let at = text.indexOf(passage); at >= 0; at = text.indexOf(passage, at + 1)) {
      places.push({ from: position + 1 + at, to: position + 1 + at + passage.length })
    }
    return false
  })
  return places.length === 1 ? places[0] : undefined
}

/** Puts another wording in the place of a passage, in its own style. False when it isn't there as given. */
export function replaceText(editor: Editor, original: string, proposed: string): boolean {
  const place = original.trim() ? placeOf(editor, original.trim()) : undefined
  if (!place) return false
  editor
    .chain()
    .focus()
    .command(({ tr }) => {
      tr.insertText(proposed.trim(), place.from, place.to)
      return true
    })
    .scrollIntoView()
    .run()
  return true
}
