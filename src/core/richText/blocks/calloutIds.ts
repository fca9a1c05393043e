import type { Editor } from '@tiptap/core'

type Place = () => number | undefined

const waiting = new WeakMap<Editor, Set<Place>>()

/** Names callouts that have no name yet, all of a page in one change that Undo passes over. */
export function nameCallout(editor: Editor, getPos: Place): void {
  const others = waiting.get(editor)
  if (others) {
    others.add(getPos)
    return
  }
  const places = new Set([getPos])
  waiting.set(editor, places)
  queueMicrotask(() => {
    waiting.delete(editor)
    if (editor.isDestroyed) return
    const { tr } = editor.state
    for (const place of places) {
      const position = place()
      const node = position === undefined ? null : tr.doc.nodeAt(position)
      if (position === undefined || node?.type.name !== 'callout' || node.attrs.id) continue
      tr.setNodeAttribute(position, 'id', crypto.randomUUID())
    }
    if (tr.docChanged) editor.view.dispatch(tr.setMeta('addToHistory', false))
  })
}
